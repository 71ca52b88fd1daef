import { colors } from './colors';

/** The product's sign: a runner's pulse in a ring. */
export function Logo({ width = 200 }: { width?: number }) {
  return (
    <svg width={width} viewBox="0 0 200 64" role="img" aria-label="Brovik Performance" style={{ display: 'block' }}>
      <circle cx="32" cy="32" r="27" fill="none" stroke={colors.blue} strokeWidth="5" />
      <path
        d="M12 34h10l5-13 9 24 6-17 3 6h7"
        fill="none"
        stroke={colors.darkgrey}
        strokeWidth="4"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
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
