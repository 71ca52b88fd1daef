/*
 * Draws one row of a menu. The whole row is the button, and a tap anywhere on it calls the
 * `onTouchTap` it was given.
 */
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import type { ReactNode } from 'react';

export const DrawerItem = ({ icon, text, onTouchTap }: { icon: ReactNode; text: string; onTouchTap: () => void }) => (
  <ListItemButton onClick={onTouchTap}>
    <ListItemIcon sx={{ minWidth: 44 }}>{icon}</ListItemIcon>
    <ListItemText primary={text} />
  </ListItemButton>
);
