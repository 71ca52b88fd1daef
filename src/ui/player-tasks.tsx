import Button from '@mui/material/Button';
import type { ReactNode } from 'react';
import './player-tasks.css';

/** What waits for a player, and below it a list of what was. */
export const PlayerTasks = ({ children }: { children: ReactNode }) => <div className="card-column">{children}</div>;

interface TaskInputs {
  icon: ReactNode;
  /** A bold line, and what there is to say below it. */
  children: ReactNode;
  button: string;
  onTouchTap: () => void;
}

export const PlayerTask = ({ icon, children, button, onTouchTap }: TaskInputs) => (
  <section className="card player-task">
    {icon}
    <p>{children}</p>
    <Button variant="contained" onClick={onTouchTap}>
      {button}
    </Button>
  </section>
);
