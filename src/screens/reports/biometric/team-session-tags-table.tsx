/*
 * Turns a session's drills into printed sheets of one table each. The list is cut into runs of at
 * most twelve drills, and each run becomes a heading with its own table. For every row, the table
 * asks for ten name and figure pairs, whose names serve as React keys and whose order has to match
 * the headings. Sums of the whole team are divided there, some by the players in the drill and
 * some by those in the session.
 */
import { ZoneTimes } from '../../../model/people/time-utils';
import type { TeamSessionOverviewRecord } from '../../../model/results/session-totals.server';
import { rounded } from '../../../platform/statistics';
import { ColumnHeads } from '../printed/column-heads';
import { figureText, type ReportUnits } from './report-units';

type Tag = TeamSessionOverviewRecord['tags'][number];

/** Drills have notes below their names, so a sheet holds fewer of them than players. */
const mostTags = 12;

/** A session's drills on as many sheets as they need. One without drills has the headings alone. */
export function tagSheets(
  { tags, playerCount }: Pick<TeamSessionOverviewRecord, 'tags' | 'playerCount'>,
  units: ReportUnits,
) {
  const sheetOf = (index: number) => (
    <>
      <h2>Team Session Tags</h2>
      <TeamSessionTagsTable
        tags={tags.slice(index * mostTags, (index + 1) * mostTags)}
        playerCount={playerCount}
        units={units}
      />
    </>
  );
  // 25 drills give Math.ceil(25 / 12) = 3 sheets, with 12, 12 and 1 rows. Without drills the
  // length would be 0, so || makes it 1 and the headings are still printed.
  return Array.from({ length: Math.ceil(tags.length / mostTags) || 1 }, (_, index) => sheetOf(index));
}

interface TableInputs {
  tags: readonly Tag[];
  playerCount: number;
  units: ReportUnits;
}

const TeamSessionTagsTable = ({ tags, playerCount, units }: TableInputs) => (
  <div className="sheet-table">
    <table className="session-tags">
      <thead>
        <tr>
          <ColumnHeads
            names={[
              ...['Tag', 'Duration', 'Active Time', 'Load', 'Load / Min', 'Load / Active Min'],
              ...[`Distance (${units.unit.distance})`, `Avg Speed (${units.unit.speed})`],
              ...['# Accels', '# Decels', '# Jumps'],
            ]}
          />
        </tr>
      </thead>
      <tbody>
        {tags.map((tag) => (
          <tr key={`${tag._id} ${tag.sequence}`}>
            <th scope="row">
              {tag.name}
              {tag.notes && <small>{tag.notes}</small>}
            </th>
            {figuresOf(tag, playerCount, units).map(([name, figure]) => (
              <td key={name}>{figure}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
);

/** Load and active time are of a player in the drill, the others of a player in the session. */
export function figuresOf(tag: Tag, playerCount: number, units: Pick<ReportUnits, 'distance' | 'speed'>) {
  // An empty list counts as 0 players, because ?? passes over null and undefined alone. The
  // divisions below then give NaN or Infinity, which clock shows as a dash.
  const inDrill = tag.playerData?.length ?? tag.playerIds?.length ?? 1;
  const seconds = tag.actualDurationSecs ?? 0;
  // Milliseconds of all players become whole seconds of one: 5,400,000 with 3 in the drill is
  // 5,400 / 3 = 1,800.
  const active = Math.round((tag.totalActiveTime ?? 0) / 1000 / inDrill);
  const load = rounded((tag.traditionalPlayerLoad ?? 0) / inDrill, 1);
  const clock = (of: number) => (Number.isFinite(of) ? ZoneTimes.displaySecondsAsClock({ seconds: of }) : '–');
  const each = (sum: number | undefined) => figureText((sum ?? 0) / playerCount, 1);
  // The order is that of the headings after "Tag", so a new figure needs its heading at the same
  // place. Active time is rounded to whole minutes before it divides the load: 90 seconds count as
  // 2 minutes.
  return [
    ['duration', clock(seconds)],
    ['active', clock(active)],
    ['load', figureText(load, 1)],
    ['per minute', figureText(load / (seconds / 60), 1)],
    ['per active minute', figureText(load / Math.round(active / 60), 1)],
    ['distance', `${rounded(units.distance(tag.totalDistance) / playerCount, 2)}`],
    ['speed', `${units.speed(tag.averageSpeed)}`],
    ['accelerations', each((tag.positiveAccelerationZoneFour ?? 0) + (tag.positiveAccelerationZoneFive ?? 0))],
    ['decelerations', each((tag.decelerationZoneFour ?? 0) + (tag.decelerationZoneFive ?? 0))],
    ['jumps', each(tag.countJumps)],
  ] as const;
}
