/**
 * Draws two SVG icons in a colour that the caller may give, grey otherwise. Both are hidden from
 * assistive technology, so a button that shows nothing else needs a name of its own.
 */
interface IconInputs {
  color?: string;
}

/** A bathroom scale. */
export const PlayerWeightsIcon = ({ color = '#808083' }: IconInputs) => (
  <svg width="24" height="24" viewBox="0 0 24 24" fill={color} fillRule="evenodd" aria-hidden="true">
    <path d="M6 3h12a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3V6a3 3 0 0 1 3-3Zm6 2.2c-3 0-5.4 1.5-5.4 3.4S9 12 12 12s5.4-1.5 5.4-3.4S15 5.2 12 5.2Z" />
    <path d="M11.4 6.2h1.2l.4 4.8h-2Z" />
  </svg>
);

/** A clock. */
export const PlayerReactionTimeIcon = ({ color = '#808083', small = false }: IconInputs & { small?: boolean }) => (
  <svg width={small ? 24 : 36} height={small ? 24 : 36} viewBox="0 0 24 24" fill="none" aria-hidden="true">
    <circle cx="12" cy="12" r="10" fill={color} />
    <path d="M12 6v6l4.3 2.5" stroke="#fff" strokeWidth="2" strokeLinecap="round" strokeLinejoin="round" />
  </svg>
);
