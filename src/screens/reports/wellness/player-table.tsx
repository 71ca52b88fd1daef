/*
 * Turns a day's record into the tables of its players, one for each printed sheet. The players
 * first become named lists, one for each shown group or a single one for the team; playerPages
 * divides these into pages, and each page becomes a table. The names in the rows are worked out
 * from the team's full list, whichever list a row stands in.
 */
import { shortNames } from '../../../model/people/roster';
import type { WellnessGroupPlayer, WellnessPlayer } from '../../../model/reports/wellness-report';
import { ColumnHeads } from '../printed/column-heads';
import { GroupedTable } from '../printed/grouped-table';
import { type PlayerList, playerPages } from '../printed/player-pages';
import { ReportStatus } from '../printed/report-status';
import type { DailyReport } from './daily-report';

/** The answers that every player's row shows, by the question's label. */
const questions = [
  ['Sleep', 'Sleep (hrs)'],
  ['Nutrition', 'Nutrition'],
  ['Practice Difficulty', 'Practice Difficulty'],
] as const;

/**
 * A comment of 100 characters stays whole; one of 101 is cut to its first 100 and gets three dots.
 */
const longestComment = 100;

interface TablesInputs {
  report: DailyReport;
  teamName: string;
}

/** The players of each group, or of a team that has no groups, on as many sheets as they need. */
export function wellnessTables({ report, teamName }: TablesInputs) {
  const { teamGroupsWithPlayerDocs: groups = [], teamPlayerDocsWithMoreStats: players = [] } = report;
  const { groupsForCoach = [] } = report;
  // No groups for the coach means no limit, so all groups are shown.
  const shown = groups.filter(({ _id }) => groupsForCoach.length === 0 || groupsForCoach.includes(_id));
  // The test is on `groups`, not on `shown`: a coach whose groups match none here gets no list at
  // all, and not the whole team's.
  const lists: readonly PlayerList<WellnessGroupPlayer | WellnessPlayer>[] =
    groups.length > 0
      ? shown.map((group) => ({ name: group.groupName, players: group.players }))
      : [{ name: teamName, players }];
  const nameOf = shortNames(players);
  // Looked up by id, since the rows may come from the groups' own player records. A player who is
  // missing here is shown by `lastName`.
  const names = new Map(players.map((player) => [player._id, nameOf(player)]));
  // The 6 columns are the name, the status comment, three questions and the player's comment;
  // another entry in `questions` needs a higher number.
  const tableOf = (page: readonly PlayerList<WellnessGroupPlayer | WellnessPlayer>[]) => (
    <GroupedTable
      className="wellness-players"
      page={page}
      columns={6}
      head={
        <tr>
          <ColumnHeads names={['Name', 'Status Comment', ...questions.map(([name]) => name), "Player's Comment"]} />
        </tr>
      }
    >
      {({ _id, lastName, coachWarning, playerColor, playerScoresArr, playerComment = '' }) => (
        <>
          <th scope="row">
            <ReportStatus color={playerColor} /> {names.get(_id) ?? lastName}
          </th>
          <td>{coachWarning}</td>
          {questions.map(([name, label]) => (
            <td key={name}>
              <ReportStatus color={playerScoresArr.find(({ reportLabel }) => reportLabel === label)?.questionColor} />
            </td>
          ))}
          <td>
            {playerComment.length > longestComment ? `${playerComment.slice(0, longestComment)}...` : playerComment}
          </td>
        </>
      )}
    </GroupedTable>
  );
  return playerPages(lists).map(tableOf);
}
