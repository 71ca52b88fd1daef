/*
 * Puts the players of several chosen days into tables, one for each day, with a player's figures
 * beside the usual ones. The days are cut into parts, and a part asks once for its days when
 * scrolling brings it on. The answer is one list of rows made by rowOfPlayer, which is then
 * grouped by day and handed out in the chosen order. Column keys, asked figures and row fields are
 * joined by name, so a change to one has to be made in the others.
 */
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';
import type { TeamDoc } from '../../../model/people/roster';
import { TeamSessionData } from '../../../model/results/team-session-data.client';
import { groupBy } from '../../../platform/group-by';
import { shortTextOfDay } from '../../../platform/time/calendar';
import { type Day, endOfDay, startOfDay } from '../../../platform/time/zones';
import { useGrowing } from '../../../ui/kit/growing';
import { activeTime, barFields, muscleShares, ratio, shareFields, teamDistance, whole } from '../figures';
import { calledIn, keyOf } from '../player-figures';
import { exportAs, questionOf, type ReportInputs } from '../report-view';
import { barCell, twoDecimals } from '../table/cells';
import { DataTable } from '../table/data-table';
import { TableUtils } from '../table/table-utils';
import { knownRows, useTableRows } from '../table/use-table-rows';
import { WithoutRows } from '../table/without-rows';
import { dayOfRecord } from './player-days';

const columns = TableUtils.defineColumns([
  { label: 'Name', dataKey: 'name', visible: true, letters: 18 },
  { label: 'Time', dataKey: 'time' },
  { label: 'Active Time', dataKey: 'at', sortKey: 'at_csv', visible: true },
  { label: 'Load', dataKey: 'load', visible: true, columnRenderer: barCell },
  { label: 'Load / Min', dataKey: 'lpm', visible: true, columnRenderer: twoDecimals },
  { label: 'Distance', dataKey: 'distance', visible: true, columnRenderer: barCell },
  { label: 'HS Distance', dataKey: 'hsdistance', visible: true, columnRenderer: barCell },
  { label: 'Internal Load', dataKey: 'internalLoad', visible: true, columnRenderer: barCell },
  { label: 'Efficiency', dataKey: 'eff', visible: true, columnRenderer: twoDecimals },
  { label: '% Quad', dataKey: 'percentQuad' },
  { label: '% Ham', dataKey: 'percentHamstring' },
  { label: '% Glute', dataKey: 'percentGlute' },
  { label: '% Left', dataKey: 'percentLeft' },
  { label: '% Right', dataKey: 'percentRight' },
]);

/**
 * What rowOfPlayer reads has to be asked for here. The names that begin with avg are those it
 * looks up in normalData.
 */
const figures = [
  ...'firstName lastName totalTime totalActiveTime traditionalPlayerLoad distance highSpeedDistance internalLoad'.split(
    ' ',
  ),
  ...'avgLoad avgDistance avgHighSpeedDistance avgInternalLoad'.split(' '),
  ...shareFields,
];

type PlayerDay = NonNullable<
  Awaited<ReturnType<typeof TeamSessionData.getPlayerAveragesForDaysWithNormalData>>
>[number];

/** A player's day beside the player's own usual one. */
function rowOfPlayer(record: PlayerDay, _: number, team: TeamDoc | undefined, all: readonly PlayerDay[]) {
  const { traditionalPlayerLoad, distance, highSpeedDistance, totalTime, normalData: usual } = record;
  // Seconds become minutes here, so 5400 is 90, and a missing time counts as 0. Load / Min and
  // Efficiency are worked out from these rounded numbers: 300 over 90 is 3.33.
  const [load, internalLoad, time] = [
    whole(traditionalPlayerLoad),
    whole(record.internalLoad),
    whole((totalTime ?? 0) / 60),
  ];
  // The id is the player's alone, so it tells rows apart within one day but not across the days of
  // a part.
  return {
    _id: keyOf(record, 'playerId'),
    day: dayOfRecord(record),
    name: calledIn(all, record),
    time,
    ...activeTime(record.totalActiveTime, totalTime),
    ...barFields('load', { value: traditionalPlayerLoad, usual: usual?.avgLoad, label: load }),
    ...barFields('distance', { value: distance, usual: usual?.avgDistance, label: teamDistance(distance, team) }),
    ...barFields('hsdistance', {
      value: highSpeedDistance,
      usual: usual?.avgHighSpeedDistance,
      label: teamDistance(highSpeedDistance, team),
    }),
    ...barFields('internalLoad', {
      value: record.internalLoad,
      usual: usual?.avgInternalLoad,
      label: internalLoad,
    }),
    lpm: ratio(load, time),
    eff: ratio(load, internalLoad),
    ...muscleShares(record),
  };
}

type Days = ReportInputs & { days: readonly Day[] };

/** Days that are asked for at once: those of a season are many, and come as far as somebody scrolls. */
const daysAtOnce = 10;

/** The players of several days: a table for each, in the order in which the days were chosen. */
export function SelectedDayTeamComparisionView({ days, ...of }: Days) {
  // The last part takes what is left: 23 days make parts of 10, 10 and 3, and no days make no
  // parts.
  const parts = Array.from({ length: Math.ceil(days.length / daysAtOnce) }, (_, index) =>
    days.slice(index * daysAtOnce, (index + 1) * daysAtOnce),
  );
  const { shown, end } = useGrowing(parts, 1);
  return (
    <div className="reports__days">
      {shown.map((part) => (
        <DayTables key={part.join()} {...of} days={part} />
      ))}
      {end}
    </div>
  );
}

const DayTables = observer(function DayTables({ days, ...of }: Days) {
  // Each day is a span of its own in the zone of the report, so days that don't follow one another
  // can share one question.
  const asked = {
    ...questionOf(of, figures),
    groupBy: 'player-days',
    daySpans: days.map((day) => ({ from: startOfDay(day, of.zone), to: endOfDay(day, of.zone) })),
  };
  const answer = useTableRows(TeamSessionData.getPlayerAveragesForDaysWithNormalData, asked, rowOfPlayer);
  // Grouped again only when the rows change, so a table gets the same array from one render to the
  // next.
  const tables = useMemo(() => groupBy(answer.rows ?? [], ({ day }) => day), [answer.rows]);
  // Without rows, one message stands for the whole part instead of up to ten empty tables.
  if (tables.size === 0) {
    return (
      <div className="reports__days-to-come">
        <WithoutRows of={answer}>No player has data on these days.</WithoutRows>
      </div>
    );
  }
  // Going through the days and not the groups keeps the chosen order, and gives a day without rows
  // its own empty table.
  return days.map((day) => (
    <DataTable
      key={day}
      saveKey="team-reports-days-compare-view-data-table"
      columns={columns}
      of={knownRows(tables.get(day) ?? none)}
      title={`Player Data from ${shortTextOfDay(day)}:`}
      exportData={exportAs('day-report.csv')}
      whenEmpty="No player has data on this day."
    />
  ));
});

/** The same each time, as a table takes other rows for new ones. */
const none: readonly [] = [];
