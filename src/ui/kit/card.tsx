import ChevronRightIcon from '@mui/icons-material/ChevronRight';
import type { ReactNode } from 'react';
import { Tap } from './tap';

interface CardInputs {
  title: ReactNode;
  note?: ReactNode;
  /** At the right of the title. A card that can be tapped as a whole shows an arrow there. */
  side?: ReactNode;
  onTouchTap?: (() => void) | undefined;
  className?: string;
  id?: string;
  children?: ReactNode;
}

/** One subject: a heading, what there is to say, and where it leads. */
export const Card = ({ title, note, side, onTouchTap, className = '', id, children }: CardInputs) => (
  <Tap id={id} className={`card ${className}`.trim()} onTouchTap={onTouchTap}>
    <div className="card__head">
      <div className="card__titles">
        <h2 className="card__title">{title}</h2>
        {note && <p className="card__note">{note}</p>}
      </div>
      {side ?? (onTouchTap && <ChevronRightIcon className="card__go" />)}
    </div>
    {children}
  </Tap>
);
