import IconButton from '@mui/material/IconButton';
import type { ReactNode } from 'react';
import type { HeaderIconRecord } from './master-controller';

/** Holds the place of an icon, so that the title stays in the middle. */
export const EmptyHeaderIcon = () => <span className="empty-header-icon" />;

/** The right side of a header: its icon, which may have a tap action of the slot's own. */
export function Slot({ slot, color }: { slot: HeaderIconRecord | undefined; color: string }) {
  if (!slot?.visible || !slot.icon) return <EmptyHeaderIcon />;
  return (
    <span className="app__header-slot" style={{ color }}>
      {slot.onTouchTap ? <HeaderButton onTouchTap={slot.onTouchTap}>{slot.icon}</HeaderButton> : slot.icon}
    </span>
  );
}

interface HeaderButtonInputs {
  children: ReactNode;
  onTouchTap: () => void;
  label?: string;
}

export const HeaderButton = ({ children, onTouchTap, label }: HeaderButtonInputs) => (
  <IconButton color="inherit" aria-label={label} onClick={onTouchTap}>
    {children}
  </IconButton>
);
