import type { ReactNode } from 'react';
import './metric-row.css';

/** What the letters on the cards of sessions stand for. */
export const metricNames = {
  L: 'Load',
  LPM: 'Load per minute',
  D: 'Distance',
  J: 'Jumps',
  EM: 'Explosive movements',
  IL: 'Internal load',
} as const;

const names: Readonly<Record<string, string>> = metricNames;

/** One quiet line above them. */
export const MetricLetters = () => (
  <p className="metric-letters">
    {Object.entries(names).map(([letters, name]) => (
      <span key={letters}>
        <b>{letters}</b> {name}
      </span>
    ))}
  </p>
);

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
