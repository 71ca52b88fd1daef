import WarningIcon from '@mui/icons-material/Warning';
import type { ReactNode } from 'react';
import './kit.css';

export type Status = 'red' | 'yellow' | 'green';

/** A status has a word and a shape of its own, so that nobody has to tell it by its colour. */
export const statusWords: Readonly<Record<Status, string>> = { red: 'Low', yellow: 'Fair', green: 'Good' };

const shapes: Readonly<Record<Status, ReactNode>> = {
  red: <path d="M6 0l6 6-6 6-6-6z" />,
  yellow: <path d="M6 .6 12 11.4H0z" />,
  green: <circle cx="6" cy="6" r="5.6" />,
};

export const StatusMark = ({ status, size = 12 }: { status: Status; size?: number }) => (
  <svg
    viewBox="0 0 12 12"
    width={size}
    height={size}
    fill={`var(--${status})`}
    role="img"
    aria-label={statusWords[status]}
  >
    {shapes[status]}
  </svg>
);

/** What a coach should know about a player today. */
export const Warning = ({ children }: { children: ReactNode }) => (
  <span className="warning">
    <WarningIcon />
    {children}
  </span>
);
