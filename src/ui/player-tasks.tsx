import Button from '@mui/material/Button';
import type { ReactNode } from 'react';
import { Empty } from './kit/states';
import './player-tasks.css';

/** What waits for a player, and below it a list of what was. */
export const PlayerTasks = ({ children }: { children: ReactNode }) => <div className="card-column">{children}</div>;

/** Who follows the link of a text message answers a survey on any device. All else is on the player's own. */
export const NotSetUp = () => (
  <Empty action={<Button href="/setup">Find My Account</Button>}>This device hasn't been set up yet.</Empty>
);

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
