/*
 * Prints the table of players' figures at the end of a session's report. `playerSheets` gathers
 * the players into lists, has `playerPages` divide them into pages, and renders a `PlayerTable`
 * for each page. What stands in the table comes from `columnsOf`, whose entries pair a heading
 * with a function that writes the figure. The small formatters at the end decide what counts as no
 * data.
 */
import { shortNames } from '../../../model/people/roster';
import type { BiometricReport, MeasuredPlayer } from '../../../model/reports/biometric-report';
import { readable } from '../../../ui/charts/core/series';
import { GroupedTable } from '../printed/grouped-table';
import { type PlayerList, playerPages } from '../printed/player-pages';
import { ReportStatus } from '../printed/report-status';
import { figureText, type ReportUnits } from './report-units';

interface Column {
  name: string;
  /** A second line. */
  unit?: string;
  /**
   * Returns finished text, so units, decimals and the dash for missing data are settled in the
   * column and not in the table.
   */
  figure: (stats: MeasuredPlayer['biometricData']) => string;
}

interface TableInputs {
  /**
   * Only the two fields used here, so a caller can do with less than a whole report.
   */
  report: Pick<BiometricReport, 'teamGroupsWithPlayerDocs' | 'allPlayerDocsWithBiometricData'>;
  teamName: string;
  units: ReportUnits;
}

/** Every player with data, by group, on as many sheets as they need. */
export function playerSheets({ report, teamName, units }: TableInputs) {
  const { teamGroupsWithPlayerDocs: groups = [], allPlayerDocsWithBiometricData: players } = report;
  // Groups decide who is listed if there are any. Otherwise all measured players form a single
  // list under the team's name.
  const lists: readonly PlayerList<MeasuredPlayer>[] =
    groups.length > 0
      ? groups.map((group) => ({ name: group.groupName, players: group.players }))
      : [{ name: teamName, players }];
  const columns = columnsOf(units);
  // Built once from all measured players and not page by page, so a name does not depend on who
  // else is on the sheet.
  const nameOf = shortNames(players);
  const sheetOf = (page: readonly PlayerList<MeasuredPlayer>[]) => (
    <PlayerTable page={page} columns={columns} nameOf={nameOf} />
  );
  return playerPages(lists).map(sheetOf);
}

/**
 * The spans of the first heading row add up to 4 + 5 + 3 + 2 = 14: the name and the 13 columns of
 * `columnsOf`. Adding, removing or moving a column there means adjusting the spans here.
 */
const PlayerTable = ({
  page,
  columns,
  nameOf,
}: {
  page: readonly PlayerList<MeasuredPlayer>[];
  columns: readonly Column[];
  nameOf: (player: MeasuredPlayer) => string;
}) => (
  <GroupedTable
    className="biometric-players"
    page={page}
    columns={columns.length + 1}
    head={
      <>
        <tr>
          <td colSpan={4} />
          <th colSpan={5} scope="colgroup">
            ZONE: % of MAX SPEED (MIN:SEC)
          </th>
          <th colSpan={3} scope="colgroup">
            JUMPS
          </th>
          <td colSpan={2} />
        </tr>
        <tr>
          <th scope="col">Name</th>
          {columns.map(({ name, unit }) => (
            <th key={name} scope="col">
              {name} <span>{unit}</span>
            </th>
          ))}
        </tr>
      </>
    }
  >
    {(player) => (
      <>
        <th scope="row">
          <ReportStatus color={player.playerHealthColor} /> {nameOf(player)}
        </th>
        {columns.map(({ name, figure }) => (
          <td key={name}>{figure(player.biometricData)}</td>
        ))}
      </>
    )}
  </GroupedTable>
);

/**
 * The order matters: after three general figures come the five zones and then the three for jumps,
 * each set under its own heading in the table. Names serve as React keys and must differ.
 */
function columnsOf({ unit, distanceFigure, speedFigure }: ReportUnits): readonly Column[] {
  const speedUnit = `(${unit.speed.toUpperCase()})`;
  return [
    {
      name: 'DISTANCE',
      unit: `(${unit.distance.toUpperCase()})`,
      figure: ({ totalDistance }) => distanceFigure(totalDistance),
    },
    { name: 'AVG SPEED', unit: speedUnit, figure: ({ averageSpeed }) => speedFigure(averageSpeed) },
    { name: 'TOP SPEED (90TH PERCENTILE)', unit: speedUnit, figure: ({ avgMaxSpeed }) => speedFigure(avgMaxSpeed) },
    { name: 'ZONE 5:', unit: '> 90%', figure: ({ speedZoneFive }) => minutesText(speedZoneFive) },
    { name: 'ZONE 4:', unit: '80-90%', figure: ({ speedZoneFour }) => minutesText(speedZoneFour) },
    { name: 'ZONE 3:', unit: '60-80%', figure: ({ speedZoneThree }) => minutesText(speedZoneThree) },
    { name: 'ZONE 2:', unit: '40-60%', figure: ({ speedZoneTwo }) => minutesText(speedZoneTwo) },
    { name: 'ZONE 1:', unit: '< 40%', figure: ({ speedZoneOne }) => minutesText(speedZoneOne) },
    { name: '# OF JUMPS', figure: ({ numJumps }) => unlessNone(numJumps) },
    { name: 'MAX HEIGHT', unit: '(IN)', figure: ({ maxJumpHeight }) => unlessNone(maxJumpHeight) },
    { name: 'AVG HEIGHT', unit: '(IN)', figure: ({ averageJumpHeight }) => unlessNone(averageJumpHeight) },
    {
      name: 'PRACTICE',
      unit: 'LOAD',
      // A load of 0 is written as a figure. Only a missing or non-finite one gets the dash, unlike
      // the internal load below, where 0 is a dash too.
      figure: ({ traditionalPlayerLoad: load }) => (Number.isFinite(load) ? readable(load) : '-'),
    },
    { name: 'INTERNAL', unit: 'LOAD', figure: ({ internalLoad }) => unlessNone(internalLoad) },
  ];
}

/**
 * Zero, null, undefined and NaN all read as a dash. Other figures get two decimals: 18.5 reads
 * 18.50.
 */
const unlessNone = (value: number | null | undefined) => (value ? figureText(value, 2) : '-');

/** Such as 05:30. */
export function minutesText(seconds: number | null | undefined): string {
  // Rounded before the split, so that 59.6 carries over to a full minute.
  const whole = Math.round(seconds || 0);
  // Tests the value as given, not the rounded one: 0 or nothing is a dash, but 0.3 seconds reads
  // 00:00.
  if (!seconds) return '-';
  // 754 gives 12 and 34, thus 12:34. Hours are not split off, so 3700 seconds read 61:40.
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':');
}
