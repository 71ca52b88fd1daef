import type { ReactNode } from 'react';

/** Figures with their names, side by side. */
export const Stats = ({ of }: { of: readonly (readonly [name: string, figure: ReactNode])[] }) => (
  <dl className="report-stats">
    {of.map(([name, figure]) => (
      <div key={name}>
        <dt>{name}:</dt>
        <dd>{figure}</dd>
      </div>
    ))}
  </dl>
);
