/*
 * Draws the motion charts that the session reports share, all inside the frame that `Chart`
 * provides. `DistanceZones` and `SpeedZones` pick and convert their fields and leave the drawing
 * to `ZoneChart`. `SpeedDistribution` and `Distribution` show values over time, as a line and as
 * bars. The charts hold no state: the report and its units come in as props.
 */
import type { ReactNode } from 'react';
import type { IntervalPointRecord } from '../../../model/biometrics/intervals.server';
import type { BiometricReport } from '../../../model/reports/biometric-report';
import { ReportBarGraph } from '../../../ui/charts/report/report-bar-graph';
import { ReportLineGraph } from '../../../ui/charts/report/report-line-graph';
import type { ReportUnits } from './report-units';

/** How the team moved: by zones of speed, and over the session's time. */

interface ChartInputs {
  report: BiometricReport;
  units: ReportUnits;
}

/**
 * Shared by the charts here, so that those placed side by side line up.
 */
const height = 240;

/**
 * Just the heading and the frame. It is exported because the weekly report puts its daily ratios
 * in the same frame.
 */
export const Chart = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="report-chart">
    <h3>{title}</h3>
    {children}
  </section>
);

interface ZoneInputs {
  title: string;
  /** From the fifth zone to the first. */
  zones: readonly (number | null | undefined)[];
  /**
   * Labels the axis of the zones, whereas `name` labels the values and is the key of the series.
   */
  of: string;
  name: string;
  decimals: number;
}

/**
 * Numbers the zones backwards from the length of the list: of five, index 0 is Zone 5 and index 4
 * is Zone 1. A missing value is drawn as 0. The chart's id comes from its title, so two charts on
 * a page need different titles.
 */
export const ZoneChart = ({ title, zones, of, name, decimals }: ZoneInputs) => (
  <Chart title={title}>
    <ReportBarGraph
      chartId={title.replaceAll(' ', '-')}
      height={height}
      graphData={{
        key: name,
        values: zones.map((value, index) => ({ label: `Zone ${zones.length - index}`, value: value ?? 0 })),
      }}
      isDynamicY
      showLabelsInBars
      labelInBarsDecimals={decimals}
      xAxisLabel={of}
      yAxisLabel={name}
    />
  </Chart>
);

/**
 * `map` also passes an index and the array, but `units.distance` takes a single argument and
 * ignores them.
 */
export const DistanceZones = ({ report, units }: ChartInputs) => (
  <ZoneChart
    title="Distance Zone Breakdown"
    zones={[
      report.distanceZoneFive,
      report.distanceZoneFour,
      report.distanceZoneThree,
      report.distanceZoneTwo,
      report.distanceZoneOne,
    ].map(units.distance)}
    of="Speed"
    name={`Distance (${units.unit.distance})`}
    decimals={1}
  />
);

/**
 * The zones hold seconds and the chart shows minutes, so 330 becomes 5.5. The team's unit appears
 * only in the label, as the values are times.
 */
export const SpeedZones = ({ report, units }: ChartInputs) => (
  <ZoneChart
    title="Speed Zone Breakdown"
    zones={[
      report.speedZoneFive,
      report.speedZoneFour,
      report.speedZoneThree,
      report.speedZoneTwo,
      report.speedZoneOne,
    ].map((seconds) => seconds / 60)}
    of={`Speed (${units.unit.speed})`}
    name="Time Spent (min)"
    decimals={1}
  />
);

/**
 * Points are spaced by their place in the array, and their labels carry the time. Without
 * `numTicks` the property is not passed at all, which leaves the choice of ticks to the graph.
 */
export const SpeedDistribution = ({ report, units, numTicks }: ChartInputs & { numTicks?: number }) => (
  <Chart title="Speed Distribution">
    <ReportLineGraph
      chartId="speed"
      height={height}
      graphData={[
        {
          key: 'Speed',
          values: report.speedIntervalGraphArray.map(({ label, value }, x) => ({ x, y: units.speed(value), label })),
        },
      ]}
      {...(numTicks && { numTicks })}
      xAxisLabel="Time"
      yAxisLabel={`Speed (${units.unit.speed})`}
    />
  </Chart>
);

/** How often something happened, every five minutes. */
export const Distribution = ({ title, counts }: { title: string; counts: readonly IntervalPointRecord[] }) => (
  <Chart title={title}>
    <ReportBarGraph
      chartId={title.replaceAll(' ', '-')}
      height={height}
      graphData={{ key: 'Count', values: counts }}
      isTime
      numTicks={4}
      showLabelsInBars
      xAxisLabel="Time"
      yAxisLabel="Count"
    />
  </Chart>
);
