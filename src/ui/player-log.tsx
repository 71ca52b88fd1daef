import type { ReactNode } from 'react';
import { SectionBar } from './kit/rows';
import './player-log.css';

interface LogInputs {
  /** What has been measured, such as "Average Weekly Weight". */
  name: string;
  /** Without one there is no average. */
  average: number | undefined;
  unit: string;
  /** The main button. */
  action?: ReactNode;
  chart: ReactNode;
  heading: string;
  count: number;
  /** The rows, the newest first. */
  children: ReactNode;
}

/** What has been measured of one player: the average, how it went, and each single time. */
export const PlayerLog = ({ name, average, unit, action, chart, heading, count, children }: LogInputs) => (
  <div className="card-column card-column--wide player-log">
    <section className="card player-log__summary">
      <h2>{name}</h2>
      <p>
        {average ?? 'N/A'}
        {average !== undefined && <span> {unit}</span>}
      </p>
      {action}
    </section>
    <section className="card player-log__chart">{chart}</section>
    <section className="card card--flush player-log__records">
      <SectionBar count={`(${count})`}>{heading}</SectionBar>
      {children}
    </section>
  </div>
);

/** At the right of a row. */
export const LoggedFigure = ({ value, unit }: { value: ReactNode; unit: string }) => (
  <span className="player-log__figure">
    {value} <small>{unit}</small>
  </span>
);
