import type { ReactNode } from 'react';
import './metric-row.css';

const names: Readonly<Record<string, string>> = {
  L: 'Load',
  D: 'Distance',
  J: 'Jumps',
  EM: 'Explosive movements',
  IL: 'Internal load',
};

/** A round label that says which figure follows. */
export const MetricLabel = ({ metricText = '' }: { metricText?: string }) => (
  <abbr className="metric-label" title={names[metricText]}>
    {metricText}
  </abbr>
);

/** Figures in a row, each behind its letters. */
export const MetricRow = ({ of }: { of: Readonly<Record<string, ReactNode>> }) => (
  <p className="metric-row">
    {Object.entries(of).map(([letters, value]) => (
      <span key={letters}>
        <MetricLabel metricText={letters} /> {value}
      </span>
    ))}
  </p>
);
