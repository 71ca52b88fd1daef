import type { ReactNode } from 'react';
import { Sign } from '../../ui/logo';
import './onboarding.css';

/** What a step of the set-up is about. */
export const Band = ({ title, logo, children }: { title?: string; logo?: boolean; children: ReactNode }) => (
  <header className="onboarding__band">
    {logo && <Sign />}
    {title && <strong>{title}</strong>}
    <p>{children}</p>
  </header>
);
