import ChevronRightIcon from '@mui/icons-material/ChevronRight';
import ButtonBase from '@mui/material/ButtonBase';
import type { ReactNode } from 'react';
import './kit.css';

/** A section's heading across a card or the page. */
export const SectionBar = ({ children, count }: { children: ReactNode; count?: ReactNode }) => (
  <div className="section-bar">
    <h2>{children}</h2>
    {count !== undefined && <span>{count}</span>}
  </div>
);

interface RowInputs {
  icon?: ReactNode;
  children: ReactNode;
  /** The second line. */
  note?: ReactNode;
  /** At the right. A row that leads on shows an arrow there. */
  side?: ReactNode;
  onTouchTap?: (() => void) | undefined;
  id?: string;
  className?: string;
}

/** One entry of a list in a card. What it leads to opens by a tap anywhere on it. */
export function Row({ icon, children, note, side, onTouchTap, id, className = '' }: RowInputs) {
  const inner = (
    <>
      {icon}
      <span className="row__text">
        {children}
        {note && <small>{note}</small>}
      </span>
      {side ?? (onTouchTap && <ChevronRightIcon color="action" />)}
    </>
  );
  return onTouchTap ? (
    <ButtonBase component="div" id={id} className={`row ${className}`.trim()} onClick={onTouchTap}>
      {inner}
    </ButtonBase>
  ) : (
    <div id={id} className={`row ${className}`.trim()}>
      {inner}
    </div>
  );
}

interface MenuEntry {
  text: string;
  /** What the entry is good for, where its name doesn't say it. */
  more?: string;
  icon: ReactNode;
  onTouchTap: () => void;
}

/** A list to choose from: one column on a phone, three in a wide window, always read in rows. */
export const EntryList = ({ entries }: { entries: readonly MenuEntry[] }) => (
  <nav className="entry-list">
    {entries.map(({ text, more, icon, onTouchTap }) => (
      <ButtonBase key={text} component="div" className="entry-list__entry" onClick={onTouchTap}>
        {icon}
        <span>
          {text}
          {more && <small>{more}</small>}
        </span>
        <ChevronRightIcon />
      </ButtonBase>
    ))}
  </nav>
);
