import Divider from '@mui/material/Divider';
import ListItemIcon from '@mui/material/ListItemIcon';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import type { ReactNode } from 'react';

/** Where somebody points, in px of the window. */
export interface Spot {
  top: number;
  left: number;
}

/** A mouse event tells it itself, a touch event by its last finger. */
export function spotOf(event: Event | null): Spot {
  if (event instanceof MouseEvent) return { top: event.clientY, left: event.clientX };
  const finger = event && 'changedTouches' in event ? (event as TouchEvent).changedTouches[0] : undefined;
  return { top: finger?.clientY ?? 0, left: finger?.clientX ?? 0 };
}

interface CellMenuInputs {
  at: Spot;
  /** In groups, with a rule between them. */
  entries: readonly (readonly { text: string; icon: ReactNode; choose?: () => void }[])[];
  close: () => void;
}

/** What can be done at a place of the calendar. */
export const CellMenu = ({ at, entries, close }: CellMenuInputs) => (
  <Menu open onClose={close} anchorReference="anchorPosition" anchorPosition={at}>
    {entries.flatMap((group, index) => [
      index > 0 && <Divider key={`before ${group[0]?.text}`} />,
      ...group.map(({ text, icon, choose }) => (
        <MenuItem
          key={text}
          onClick={() => {
            close();
            choose?.();
          }}
        >
          <ListItemIcon>{icon}</ListItemIcon>
          {text}
        </MenuItem>
      )),
    ])}
  </Menu>
);
