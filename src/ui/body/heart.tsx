/** A heart that beats by its opacity. */
export const Heart = ({ opacity = 1, size = 120 }: { opacity?: number; size?: number }) => (
  <svg viewBox="0 0 100 92" width={size} height={0.92 * size} aria-hidden="true">
    <path
      d="M50 90C20 66 3 49 3 28C3 13 14 3 27 3C37 3 45 8 50 17C55 8 63 3 73 3C86 3 97 13 97 28C97 49 80 66 50 90Z"
      fill="var(--accent)"
      fillOpacity={Math.min(1, Math.max(0, opacity))}
      stroke="var(--accent-deep)"
      strokeWidth="3"
    />
  </svg>
);
