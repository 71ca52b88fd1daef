/*
 * Opens a menu at the button that was tapped and closes it once an entry is chosen. `MenuButton`
 * holds the state and takes any entries as children; `OverflowMenu` fills it from a record of
 * labels and actions.
 */
import MoreVertIcon from '@mui/icons-material/MoreVert';
import IconButton from '@mui/material/IconButton';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { type ReactNode, useState } from 'react';

interface MenuButtonInputs {
  icon?: ReactNode;
  color?: string;
  /** Entries of the menu, which closes when one is tapped. */
  children: ReactNode;
}

/** Three dots that open a menu. */
export function MenuButton({ icon = <MoreVertIcon />, color = 'inherit', children }: MenuButtonInputs) {
  // Both the place and the state of the menu: `null` means closed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // Serves the menu's own ways of closing and clicks that bubble up to its list. An entry's
  // handler runs first, and one that stops the click from bubbling would leave the menu open.
  const close = () => setAnchor(null);
  return (
    <>
      <IconButton
        sx={{ color }}
        aria-label="More"
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        {icon}
      </IconButton>
      <Menu
        anchorEl={anchor}
        open={anchor !== null}
        onClose={close}
        anchorOrigin={{ vertical: 'top', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
        slotProps={{ list: { onClick: close } }}
      >
        {children}
      </Menu>
    </>
  );
}

/** The same for entries that only say what they do. */
export const OverflowMenu = ({ items }: { items: Readonly<Record<string, () => void>> }) => (
  <MenuButton>
    {Object.entries(items).map(([label, choose]) => (
      <MenuItem key={label} onClick={choose}>
        {label}
      </MenuItem>
    ))}
  </MenuButton>
);
