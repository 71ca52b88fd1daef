/*
 * Draws one day of a team as a set of bar charts, a bar for each player in each. One question
 * brings a record per player, barsOfPlayer turns it into the metrics in the team's units, and
 * every chart picks its metric by name from the same list of players. The charts sit in a pane
 * that the coach can arrange.
 */
import { observer } from 'mobx-react-lite';
import { shortNames, type TeamDoc } from '../../../model/people/roster';
import type { PlayerLoadAveragesRecord } from '../../../model/results/player-averages.server';
import { TeamSessionData } from '../../../model/results/team-session-data.client';
import type { Day } from '../../../platform/time/zones';
import { keyOfData } from '../../../ui/charts/core/key-of-data';
import { BiometricBarChartPerEntityGraph } from '../../../ui/charts/report/biometric-bar-chart-per-entity-graph';
import { perMinute, teamDistance, teamSpeed } from '../figures';
import { CustomizablePane, CustomizablePaneContent } from '../panes/customizable-pane';
import { dayWithin } from '../periods';
import { keyOf } from '../player-figures';
import { questionOf, type ReportInputs } from '../report-view';
import { useTableRows } from '../table/use-table-rows';
import { WithoutRows } from '../table/without-rows';

/**
 * A metric has to be one of the names that barsOfPlayer puts into biometricData. The key is what
 * the chart is called when it is read out, before the players and their values. The literal types
 * of these names survive through "as const".
 */
const charts = [
  {
    title: 'Total Daily Load',
    id: '88713076-854e-4ee0-a2c2-7cf31af7dece',
    metric: 'traditionalPlayerLoad',
    chartId: 'sessionload',
    key: 'Ext. Load Per Player',
  },
  {
    title: 'Internal Load',
    id: '3151ab50-09bb-40ae-9113-807178451079',
    metric: 'internalLoad',
    chartId: 'sessioninternalload',
    key: 'Internal Load Per Player',
  },
  {
    title: 'Total Distance',
    id: 'b86e8e01-cb0a-402a-9696-6844b7c1e7f4',
    metric: 'distance',
    chartId: 'sessiondistance',
    key: 'Distance Per Player',
  },
  {
    title: 'High Speed Distance',
    id: 'ba547916-bb5d-4e5c-a502-1e77104b700a',
    metric: 'highSpeedDistance',
    chartId: 'sessionhighspeedistance',
    key: 'High Speed Distance Per Player',
  },
  {
    title: 'Load / Minute',
    id: '3eed0a28-8f99-407e-a5ec-2fb0128b7484',
    metric: 'loadPerMinute',
    chartId: 'sessionloadperminute',
    key: 'LPM Per Player',
  },
  {
    title: 'Load / Active Minute',
    id: 'aec3ca04-3391-4efc-a8ff-6af6dbf31cb9',
    metric: 'loadPerActiveMinute',
    chartId: 'sessionlpam',
    key: 'LPAM Per Player',
  },
  {
    title: 'Average Speed',
    id: '8f6f087f-be01-4359-8d56-5db788c91cda',
    metric: 'avgSpeed',
    chartId: 'sessionavgspeed',
    key: 'Avg. Speed Per Player',
  },
] as const;

/**
 * The two loads per minute are not asked for, as they are worked out from the load and the two
 * times.
 */
const figures = [
  ...'firstName lastName traditionalPlayerLoad internalLoad totalTime totalActiveTime'.split(' '),
  ...['distance', 'highSpeedDistance', 'avgSpeed'],
];

/**
 * The two times come in different units: totalTime is in seconds already, while totalActiveTime is
 * in milliseconds and is divided by 1000 first, so 90000 becomes 90. A load of 100 over 3600
 * seconds is about 1.67 a minute. A missing active time goes in as 0.
 */
function barsOfPlayer(record: PlayerLoadAveragesRecord, _: number, team: TeamDoc | undefined) {
  const { firstName, lastName, traditionalPlayerLoad: load, totalTime, totalActiveTime, avgSpeed } = record;
  return {
    _id: keyOf(record, 'playerId'),
    firstName: firstName ?? '',
    lastName: lastName ?? '',
    biometricData: {
      traditionalPlayerLoad: load,
      internalLoad: record.internalLoad,
      distance: teamDistance(record.distance, team),
      highSpeedDistance: teamDistance(record.highSpeedDistance, team),
      loadPerMinute: perMinute(load, totalTime),
      loadPerActiveMinute: perMinute(load, (totalActiveTime ?? 0) / 1000),
      avgSpeed: teamSpeed(avgSpeed, team),
    },
  };
}

/** What each player did on one day, as bars. */
export const SelectedDayTeamDetailView = observer(function SelectedDayTeamDetailView({
  day,
  ...of
}: ReportInputs & { day: Day }) {
  // The bounds from dayWithin are spread last, so they replace those of the report. They keep to
  // the part of the day that lies in the report's range, so the bars count the same sessions as
  // the row that was opened.
  const asked = { ...questionOf({ ...of, ...dayWithin(of, day, of.zone) }, figures), groupBy: 'player-days' };
  const answer = useTableRows(TeamSessionData.getPlayerAveragesForDays, asked, barsOfPlayer);
  const trained = answer.rows ?? [];
  // Short names depend on who else is in the list, so they are made from all players of the day at
  // once.
  const nameOf = shortNames(trained);
  // The short name takes the place of the last name for the charts. This list is new in each
  // render, which is why the key of a chart is taken from the rows of the answer instead.
  const players = trained.map((player) => ({ ...player, lastName: nameOf(player) }));
  if (players.length === 0) return <WithoutRows of={answer}>No player has data on this day.</WithoutRows>;
  return (
    <CustomizablePane saveKey="selected-team-detail">
      {charts.map(({ id, title, metric, chartId, key }) => (
        <CustomizablePaneContent key={id} id={id} title={title}>
          <BiometricBarChartPerEntityGraph
            key={keyOfData(answer.rows ?? players)}
            biometricsPerEntity={players}
            graphMetric1={metric}
            graphKey1={key}
            chartId={chartId}
            height={200}
            width="100%"
            showLabelsInBars
            labelInBarsDecimals={1}
            // High speed is a matter of hundredths of a mile.
            noForcedRounding={metric === 'distance' || metric === 'highSpeedDistance'}
          />
        </CustomizablePaneContent>
      ))}
    </CustomizablePane>
  );
});
