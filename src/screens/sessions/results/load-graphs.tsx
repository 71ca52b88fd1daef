/*
 * Draws a team's load over its last sessions and four figures week by week, as bar graphs in
 * cards. Both components load through useKeptListOf and leave waiting and failure to LoadedView.
 * The answers are then brought into one shape by the same helper before they reach ReportBarGraph.
 * The weekly cards come from a table, so a further figure of a week is a further row there.
 */
import { useKeptListOf } from '../../../frame/kept-lists';
import { TeamSessionData } from '../../../model/results/team-session-data.client';
import type { WeekRecord } from '../../../model/results/weekly-summary.server';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { account } from '../../../platform/server.client';
import { decimalsOf } from '../../../ui/charts/core/series';
import { ReportBarGraph } from '../../../ui/charts/report/report-bar-graph';
import { colors } from '../../../ui/colors';
import { LoadedView } from '../../../ui/kit/loaded';
import { viewerZone } from '../../../ui/zones';

/** What a player did on average in each of the last seven sessions. */
export function RecentLoadGraph({ teamId }: { teamId: string }) {
  // The loader gets the team back as its argument and adds the viewer's zone and the coach. A
  // userId of null is passed on as undefined.
  const loads = useKeptListOf(
    'recent loads',
    { teamId },
    (of) =>
      TeamSession.getTeamSessionLoadForDays({
        ...of,
        timezone: viewerZone(),
        numSessions: 7,
        coachId: account.userId ?? undefined,
      }),
    { about: 'sessions' },
  );
  return (
    <section className="card sessions__chart">
      <h2 className="card__title">Load of the last sessions</h2>
      <LoadedView of={loads} failure="The chart could not be loaded.">
        {(points) => (
          <ReportBarGraph
            chartId="playerForRecentSessions"
            graphData={{ color: colors.blue, key: 'recent-session-player-load', values: bars(points) }}
            height={150}
            isTime
            showLabelsInBars
            xAxisLabel="Time"
            yAxisLabel="Load"
            rotateLabels={-30}
            showTooltip={false}
          />
        )}
      </LoadedView>
    </section>
  );
}

/**
 * The place in the list is the x, so two points with the same label still get a bar each. The
 * figure goes in twice, as the height and as the value: the second point, 12 on "Mon", becomes x
 * 1, y 12, label "Mon", value 12.
 */
const bars = (points: readonly { label: string; value: number }[]) =>
  points.map(({ label, value }, x) => ({ x, y: value, label, value }));

/**
 * The cards appear in this order. The name makes the heading and is compared with 'Load' and
 * 'Distance' below, so renaming one of these rows also changes its isTime or its decimals. The
 * axis text makes the chart's id too: "EMs" gives "weekly_ems", so it has to differ from row to
 * row.
 */
const weeklyCharts: readonly (readonly [name: string, axis: string, figure: (week: WeekRecord) => number])[] = [
  ['Distance', 'Distance', ({ avgDistance }) => avgDistance],
  ['Load', 'Load', ({ avgLoad }) => avgLoad],
  ['Jumps', 'Jumps', ({ avgJumps }) => avgJumps],
  ['Explosive Movements', 'EMs', ({ avgExplosiveMovements }) => avgExplosiveMovements],
];

/** What a player did on average in the sessions of each week. */
export function WeeklyCharts({ teamId }: { teamId: string }) {
  // One answer serves all four charts, so they load or fail together.
  const weeks = useKeptListOf(
    'weekly figures',
    { teamId },
    (of) => TeamSessionData.getWeeklySummaryInfo({ ...of, coachId: account.userId ?? undefined }),
    { about: 'sessions' },
  );
  return (
    <LoadedView of={weeks} failure="The weeks could not be loaded.">
      {({ summaryData }) =>
        weeklyCharts.map(([name, axis, figure]) => {
          // Kept apart from the bars because decimalsOf reads these values as well, to choose the
          // decimals of the distance. The other figures are labelled with none. Without weeks the
          // list is empty, and each card says so under its own name.
          const values = summaryData.map((week) => ({ label: week.firstDayOfWeekLabel, value: figure(week) }));
          return (
            <section key={name} className="card sessions__chart">
              {summaryData.length > 0 ? (
                <>
                  <h2 className="card__title">Weekly {name}</h2>
                  <ReportBarGraph
                    chartId={`weekly_${axis.toLowerCase()}`}
                    graphData={{
                      key: `weekly_${axis.toLowerCase()}`,
                      values: bars(values),
                    }}
                    height={150}
                    isTime={name === 'Load'}
                    showLabelsInBars
                    labelInBarsDecimals={name === 'Distance' ? decimalsOf(values) : 0}
                    xAxisLabel="Time"
                    yAxisLabel={axis}
                    numTicks={15}
                    rotateLabels={-50}
                  />
                </>
              ) : (
                <p className="sessions__none">No Weekly {name} Data</p>
              )}
            </section>
          );
        })
      }
    </LoadedView>
  );
}
