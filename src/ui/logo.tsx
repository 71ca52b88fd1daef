/*
 * Draws the product's sign as inline SVG, alone or beside its name. Both forms share `Pulse`,
 * whose ring stays blue while the caller picks the colour of the pulse line to suit the ground.
 */
import { colors } from './colors';

/** A runner's pulse in a ring. */
const Pulse = ({ color }: { color: string }) => (
  <g fill="none" strokeLinecap="round" strokeLinejoin="round">
    <circle cx="32" cy="32" r="27" stroke={colors.blue} strokeWidth="5" />
    <path d="M12 34h10l5-13 9 24 6-17 3 6h7" stroke={color} strokeWidth="4" />
  </g>
);

/** The sign alone, on a dark ground. */
export const Sign = () => (
  <svg width="64" height="57" viewBox="3 3 58 58" aria-hidden="true">
    <Pulse color="#fff" />
  </svg>
);

/** The product's sign and its name. */
export function Logo({ width = 200 }: { width?: number }) {
  // Only the width is set, so the height follows from the `viewBox`: 200 wide gives 64 high. The
  // ring ends at 32 + 27 + 2.5 = 61.5, which leaves the texts from 70 on clear of it.
  return (
    <svg width={width} viewBox="0 0 200 64" role="img" aria-label="Brovik Performance" style={{ display: 'block' }}>
      <Pulse color={colors.darkgrey} />
      <text
        x="70"
        y="35"
        fontFamily="NunitoSans-Bold, sans-serif"
        fontSize="27"
        letterSpacing="2"
        fill={colors.darkgrey}
      >
        BROVIK
      </text>
      <text
        x="71"
        y="51"
        fontFamily="NunitoSans-Regular, sans-serif"
        fontSize="11"
        letterSpacing="3.4"
        fill={colors.blue}
      >
        PERFORMANCE
      </text>
    </svg>
  );
}
