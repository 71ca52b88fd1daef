/*
 * Draws the menu panel, with the logo above the rows that its parent passes in. Whether it is open
 * is read from the shared `page`, so a change there redraws it as an observer, and closing goes
 * back through `page.closeDrawer`. DrawerItem doesn't touch that state: a tap on it runs just its
 * own handler.
 */
import Drawer from '@mui/material/Drawer';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useLayer } from '../ui/kit/layer';
import { Logo } from '../ui/logo';
import { page } from './page';

const slotProps = { paper: { 'aria-label': 'Menu', sx: { width: 300, maxWidth: '85vw' } } };

/** Slides over the screen, and goes when the visitor taps beside it. */
export const AppDrawer = observer(function AppDrawer({ children }: { children: ReactNode }) {
  useLayer(page.drawerOpen, page.closeDrawer);
  return (
    <Drawer open={page.drawerOpen} onClose={page.closeDrawer} slotProps={slotProps}>
      <div style={{ padding: '24px 16px 16px' }}>
        <Logo />
      </div>
      {children}
    </Drawer>
  );
});

export const DrawerItem = ({ icon, text, onTouchTap }: { icon: ReactNode; text: string; onTouchTap: () => void }) => (
  <ListItemButton onClick={onTouchTap}>
    <ListItemIcon sx={{ minWidth: 44 }}>{icon}</ListItemIcon>
    <ListItemText primary={text} />
  </ListItemButton>
);
