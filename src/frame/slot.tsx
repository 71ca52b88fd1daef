import IconButton from '@mui/material/IconButton';
import type { ReactNode } from 'react';
import type { HeaderIconRecord } from './master-controller';
import { Region } from './region';

/** Holds the place of an icon, so that the title stays in the middle. */
export const EmptyHeaderIcon = () => <span className="empty-header-icon" />;

/** The right side of a header: its icon, which may have a tap action of the slot's own. */
export function Slot({ icon, onTouchTap, visible }: Partial<HeaderIconRecord>) {
  if (!visible || !icon) return <EmptyHeaderIcon />;
  return (
    <span className="app__header-slot">
      <Region waiting={<EmptyHeaderIcon />} broken={<EmptyHeaderIcon />}>
        {onTouchTap ? <HeaderButton onTouchTap={onTouchTap}>{icon}</HeaderButton> : icon}
      </Region>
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
