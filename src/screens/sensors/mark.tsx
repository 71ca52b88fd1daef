import type { ReactNode } from 'react';

/** A word that says how something is, in its colour. */
export const Mark = ({ good, children }: { good: boolean | undefined; children: ReactNode }) => (
  <strong style={{ color: good ? 'var(--green-deep)' : 'var(--red-deep)' }}>{children}</strong>
);
