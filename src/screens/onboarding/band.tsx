import type { ReactNode } from 'react';
import './onboarding.css';

/** What a step of the set-up is about. */
export const Band = ({ title, logo, children }: { title?: string; logo?: boolean; children: ReactNode }) => (
  <header className="onboarding__band">
    {logo && <Mark />}
    {title && <strong>{title}</strong>}
    <p>{children}</p>
  </header>
);

/** The sign of the app: a runner's pulse in a ring. */
const Mark = () => (
  <svg width="64" height="57" viewBox="3 3 58 58" fill="none" aria-hidden="true">
    <circle cx="32" cy="32" r="27" stroke="var(--accent)" strokeWidth="5" />
    <path
      d="M12 34h10l5-13 9 24 6-17 3 6h7"
      stroke="#fff"
      strokeWidth="4"
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  </svg>
);
