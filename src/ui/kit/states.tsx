import CloudOffIcon from '@mui/icons-material/CloudOff';
import Button from '@mui/material/Button';
import type { ReactNode } from 'react';
import './kit.css';

/** Nothing there yet: what is missing and, where somebody can do something about it, how. */
export const Empty = ({ children, action }: { children: ReactNode; action?: ReactNode }) => (
  <div className="state">
    <p>{children}</p>
    {action}
  </div>
);

/** What failed, and the way to try again. */
export const Failed = ({ children, retry }: { children: ReactNode; retry?: (() => void) | undefined }) => (
  <div className="state" role="alert">
    <CloudOffIcon />
    <p>{children}</p>
    {retry && (
      <Button variant="outlined" onClick={retry}>
        Try again
      </Button>
    )}
  </div>
);
