/*
 * Builds the disc icons from strokes on a grid of 36 by 36. `Disc` supplies the line's colour,
 * width and round ends, so a path inside it brings only its coordinates. Discs are hidden from
 * screen readers, so what they mean has to be told in text nearby. The clock at the end comes from
 * the icon library and has no disc.
 */
import ClockIcon from '@mui/icons-material/WatchLater';
import type { ReactNode } from 'react';

/** What the live figures of a player are about: white pictograms on deep blue discs. */

const Disc = ({ children }: { children: ReactNode }) => (
  <svg width="36" height="36" viewBox="0 0 36 36" aria-hidden="true" style={{ flex: 'none' }}>
    <circle cx="18" cy="18" r="18" fill="var(--accent-deep)" />
    <g fill="none" stroke="#fff" strokeWidth="2.4" strokeLinecap="round" strokeLinejoin="round">
      {children}
    </g>
  </svg>
);

/**
 * Sets its own fill because the group in `Disc` has none.
 */
const head = (x: number, y: number) => <circle cx={x} cy={y} r="1.6" fill="#fff" />;
const sprinter = (
  <>
    {head(18, 10.5)}
    <path d="M17 14l-3 5 4 2.5-1 5M14 19l-2.5 4.5M16.5 15l4 2.5 2.5-1" />
  </>
);

/**
 * The ends of the arc are 18 apart, so its radius can't go below 9; the flags take it the long way
 * over the top.
 */
export const SpeedIcon = () => (
  <Disc>
    <path d="M9 23a9.5 9.5 0 1 1 18 0M18 21.5l4.5-6.5M9 23h2.5M24.5 23H27" />
  </Disc>
);
export const DistanceIcon = () => (
  <Disc>
    {head(20.5, 9.5)}
    <path d="M18.5 13.5l-4 5.5 5 2.5-1.5 6M14.5 19L10 24M18.5 13.5l5 2.5 2.5-2M14 13.5l4.5 0" />
  </Disc>
);
export const JumpCountIcon = () => (
  <Disc>
    <path d="M18 27V10M11.5 16.5L18 10l6.5 6.5" />
  </Disc>
);
export const JumpHeightIcon = () => (
  <Disc>
    <path d="M18 27V13.5M12 19l6-6 6 6M11 9h14" />
  </Disc>
);
export const AccelerationIcon = () => (
  <Disc>
    {sprinter}
    <path d="M22 27c3.5-3 5-8 4.5-14M23 15.5l3.5-3.5 2.5 4" />
  </Disc>
);
/**
 * Shares `sprinter` with the acceleration icon. The arrow makes the difference: its tip is at 24,
 * below the middle, instead of at 12.
 */
export const DecelerationIcon = () => (
  <Disc>
    {sprinter}
    <path d="M22 9.5c3.5 3 5 8 4.5 14M23 20.5l3.5 3.5 2.5-4" />
  </Disc>
);
export const ChangeDirectionIcon = () => (
  <Disc>
    <path d="M9.5 14h16M21.5 10l4 4-4 4M26.5 23h-16M14.5 19l-4 4 4 4" />
  </Disc>
);

/** A clock that takes the colour of the text around it. */
export const ReactionTimeIcon = Object.assign(() => <ClockIcon />, { rawSVG: <ClockIcon /> });
