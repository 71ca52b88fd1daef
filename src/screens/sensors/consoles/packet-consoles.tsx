/*
 * Feeds the packets of a transmitter into one `ConsoleTotals` and draws a page from it. A `Member`
 * describes a page as data, and `Packets` is the one component that runs them all. The totals
 * change in place, which React doesn't notice, so the figures and the table are redrawn through
 * `Following`, and each chart reads its value at its own interval. Every number on a page thus
 * comes from the same object, though the parts may show it a moment apart.
 */
import { useEffect, useState } from 'react';
import { router } from '../../../frame/navigation';
import { followPackets } from '../../../model/sensors/packet-feed.client';
import { rounded } from '../../../platform/statistics';
import { SessionGraph } from '../../../ui/charts/live/session-graphs';
import { Card } from '../../../ui/kit/card';
import { PlainTable } from '../../../ui/kit/plain-table';
import { Empty } from '../../../ui/kit/states';
import { body, type Columns, exact, metres, metric, movement, session, shown, source, stored } from './columns';
import { Console, Figures, type FiguresByName, Following } from './console';
import { ConsoleTotals } from './console-totals';

/** Consoles with sums, charts of them, and a table of the newest packets. They differ in what they say of them. */

interface Chart {
  /**
   * Also the key of the card and the id of the chart, so it must differ within a member.
   */
  title: string;
  value: (totals: ConsoleTotals) => number;
  /** Milliseconds. */
  every: number;
}

interface Member {
  /** How many packets the table lists. */
  most: () => number;
  /**
   * Heads and cells are taken from the same object by `Object.keys` and `Object.values`, which
   * keep the same order and so stay aligned.
   */
  columns: Columns;
  charts: readonly Chart[];
  /** What is said of the sums, line by line. */
  lines: (totals: ConsoleTotals) => FiguresByName;
  /** The lines stand below the charts. */
  chartsFirst?: boolean;
}

const minute = 60_000;

interface PacketInputs {
  transmitterId: string;
  of: Member;
}

function Packets({ transmitterId, of: { most, columns, charts, lines, chartsFirst } }: PacketInputs) {
  // `most` is asked once, at mounting. A limit that changes in the path later has no effect on
  // totals that already exist.
  const [totals] = useState(() => new ConsoleTotals(most()));
  useEffect(() => {
    const stop = followPackets({ transmitterId }, (packet) => totals.add(packet));
    // The minutes run from the mounting of the page and not by the clock on the wall.
    const timer = setInterval(() => totals.endMinute(), minute);
    return () => {
      // Both have to stop together; a timer left running would go on changing totals that nobody
      // draws.
      clearInterval(timer);
      stop();
    };
  }, [totals, transmitterId]);
  // Made once and placed either above or below the charts, as `chartsFirst` has it.
  const said = (
    <section className="card console__lines">
      <Following totals={totals}>{() => <Figures of={lines(totals)} />}</Following>
    </section>
  );
  return (
    <>
      {!chartsFirst && said}
      <div className="live-charts">
        {charts.map(({ title, value, every }) => (
          <Card key={title} title={title}>
            <SessionGraph
              chartId={title}
              graphData={() => value(totals)}
              graphUpdateInterval={every}
              chartHeight={400}
              enableAutoSize
            />
          </Card>
        ))}
      </div>
      {chartsFirst && said}
      <section className="card card--flush">
        <Following totals={totals}>
          {() =>
            totals.newest.length > 0 ? (
              <PlainTable
                columns={Object.keys(columns)}
                rows={totals.newest.map(({ count, packet }) => ({
                  id: String(count),
                  cells: Object.values(columns).map((cell) => cell(packet)),
                }))}
              />
            ) : (
              <Empty>No data has come since this page was opened.</Empty>
            )
          }
        </Following>
      </section>
    </>
  );
}

/** A point a minute shows the load of the last full minute before it. */
const loads: Pick<Member, 'charts' | 'lines'> = {
  charts: [{ title: 'Player Load Per Minute', value: ({ lastMinuteLoad }) => lastMinuteLoad, every: 65_000 }],
  // The average is undefined until something moves. The `&&` then leaves its line empty, where
  // `exact` would throw.
  lines: ({ distance, avgSpeed, maxSpeed, load, minuteLoad, accelerations, decelerations }) => ({
    'Total Distance:': exact(distance),
    'Avg Speed': avgSpeed && exact(avgSpeed),
    'Max Speed': exact(maxSpeed),
    'Traditional Player Load:': load.toFixed(2),
    'Current Player Load:': minuteLoad.toFixed(2),
    '# Accel': accelerations,
    '# Decel': decelerations,
  }),
};

const fewPackets = 11;
/**
 * Without a limit this is NaN, which fails the comparison below as 0, negative numbers and words
 * do, and `fewPackets` applies. With `limit=2` the table lists two.
 */
const limitInPath = () => Number.parseInt(router.place.query.get('limit') ?? '', 10);

const load: Member = {
  ...loads,
  most: () => (limitInPath() > 0 ? limitInPath() : fewPackets),
  columns: { ...source, ...movement(shown), ...session },
};

/**
 * Shares charts and lines with `load`, but takes no limit from the path.
 */
const muscles: Member = {
  ...loads,
  most: () => fewPackets,
  columns: { ...source, ...body },
};

/**
 * The totals stay in miles, and `distanceOf` converts them only for showing: 0.62137 miles become
 * 1000 for the metric page. The chart rounds the result to two digits, while the line keeps those
 * that were measured.
 */
const sums = (distanceOf: (miles: number) => number): Omit<Member, 'columns'> => ({
  most: () => 30,
  charts: [
    { title: 'Total Distance', value: ({ distance }) => rounded(distanceOf(distance), 2), every: 5000 },
    { title: 'Total # Jumps', value: ({ jumps }) => jumps, every: 5000 },
    { title: 'Total # Accelerations', value: ({ accelerations }) => accelerations, every: 5000 },
    { title: 'Total # of Decelerations', value: ({ decelerations }) => decelerations, every: 5000 },
  ],
  lines: ({ distance }) => ({ 'Total Distance:': exact(distanceOf(distance)) }),
  chartsFirst: true,
});

const feed: Member = { ...sums((miles) => miles), columns: movement(stored) };
/**
 * The sums and the columns each get their own conversion. Both must be metric, or the total would
 * not fit the distances in the table.
 */
const metricFeed: Member = { ...sums(metres), columns: movement(metric) };

const PacketConsole = ({ of }: { of: Member }) => (
  <Console>{(transmitterId) => <Packets transmitterId={transmitterId} of={of} />}</Console>
);

/**
 * The members are constants of the module, so every drawing passes the same object.
 */
export const LivePlayerLoad = () => <PacketConsole of={load} />;
export const LivePlayerMuscleStream = () => <PacketConsole of={muscles} />;
export const TapLiveFeed = () => <PacketConsole of={feed} />;
export const TapLiveFeedMetric = () => <PacketConsole of={metricFeed} />;
