import Drawer from '@mui/material/Drawer';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import type { ReactNode } from 'react';
import { Logo } from '../ui/logo';

const slotProps = { paper: { sx: { width: 300, maxWidth: '85vw' } } };

/** Slides over the screen, and goes when the visitor taps beside it. */
export const AppDrawer = ({ open, close, children }: { open: boolean; close: () => void; children: ReactNode }) => (
  <Drawer open={open} onClose={close} slotProps={slotProps}>
    <div style={{ padding: '24px 16px 16px' }}>
      <Logo />
    </div>
    {children}
  </Drawer>
);

export const DrawerItem = ({ icon, text, onTouchTap }: { icon: ReactNode; text: string; onTouchTap: () => void }) => (
  <ListItemButton onClick={onTouchTap}>
    <ListItemIcon sx={{ minWidth: 44 }}>{icon}</ListItemIcon>
    <ListItemText primary={text} />
  </ListItemButton>
);
