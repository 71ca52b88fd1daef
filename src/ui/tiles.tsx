import type { CSSProperties, ReactNode } from 'react';
import { Tap } from './kit/tap';
import './tiles.css';

interface TileInputs {
  size?: 'large' | 'medium' | 'small';
  id?: string;
  header?: ReactNode;
  value?: ReactNode;
  units?: ReactNode;
  /** In place of all that the tile says by itself. */
  content?: ReactNode;
  /** Of a tile with content of its own. */
  style?: CSSProperties;
  onTouchTap?: (() => void) | undefined;
}

/** A figure of 0 is one. */
const isThere = (value: ReactNode) =>
  value !== undefined && value !== null && value !== '' && value !== false && !Number.isNaN(value);

/** One figure, its name and its unit. */
export function Tile({ size = 'large', id, header, value, units, content, style, onTouchTap }: TileInputs) {
  const block = `${size}-tile`;
  const box = { id, className: `tile ${block}__main-container`, onTouchTap };
  if (content)
    return (
      <Tap {...box} style={style}>
        {content}
      </Tap>
    );
  return (
    <Tap {...box}>
      {isThere(header) && <h2 className={`tile__header ${block}__header-text`}>{header}</h2>}
      {(isThere(value) || isThere(units)) && (
        <div className={`tile__figure ${block}__text-container`}>
          {isThere(value) && <span className={`${block}__value-text`}>{value}</span>}
          {isThere(units) && <span className={`tile__unit ${block}__unit-text`}>{units}</span>}
        </div>
      )}
    </Tap>
  );
}

interface TileGroupInputs {
  id?: string;
  /** Stands above the row; a blank one holds its place. */
  header?: ReactNode;
  children: ReactNode;
}

/** A row of tiles, which share its width. */
export function TileGroup({ id, header, children }: TileGroupInputs) {
  const row = (
    <div id={id} className="tile-group__main-container">
      {children}
    </div>
  );
  if (header === undefined) return row;
  return (
    <div className="tile-group__main-container--with-header">
      <h2 className="tile-group__heading">{header}</h2>
      {row}
    </div>
  );
}

const page = 'tile-page__main-container';

/** The grey page on which tiles lie. */
export const TilePage = ({ className = page, children }: { className?: string; children: ReactNode }) => (
  <div className={className === page ? page : `${page} ${className}`}>{children}</div>
);
