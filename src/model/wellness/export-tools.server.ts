/*
 * Writes CSV files about one team: its answers, surveys, averages, compliance and the difficulty
 * of its days. An export reads the records, shapes them into rows and passes them to `writeTable`
 * with its columns, each a name and a function that picks the cell from a row. `writeTable` makes
 * the text through `tableOf` and logs how the writing ended. The exports share no state and need
 * no order among themselves.
 */
import { writeExport } from '../../platform/export-files.server';
import { groupBy } from '../../platform/group-by';
import { log } from '../../platform/log.server';
import { textOfDay } from '../../platform/time/calendar';
import { dayOf } from '../../platform/time/zones';
import { groups, players } from '../people/records.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { getTimezoneForTeam } from '../people/zones.server';
import { averageZScore } from '../scores/player-state';
import { nameOf } from '../surveys/question';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import type { ResponseDoc, SurveyInstanceDoc } from '../surveys/surveys';
import { takenAmong } from '../surveys/taken';
import { type Columns, tableOf } from './export-table';
import { groupNameIn, type SpanOfTeam } from './survey-exports.server';
import { idsOf } from './team-context.server';
import { localDays } from './team-days.server';
import { averageDifficulty } from './team-load.server';

interface OfTeam {
  teamId: string;
}

const plainDay = (of: Date | undefined | null, zone: string) => of && textOfDay(dayOf(of, zone));
const playersOf = (teamId: string) => players.find({ teams: teamId });

/** Files for a team's own analysis. Nobody waits for them: how the writing ended is for the log. */
export const exportTools = {
  async exportAllResponses({ teamId }: OfTeam): Promise<void> {
    const [roster, divided, zone] = await Promise.all([
      playersOf(teamId),
      groups.find({ teams: teamId }),
      surveyZoneOfTeam(teamId),
    ]);
    // The query goes by player alone, so answers to surveys of other teams would be included.
    // Oldest first here means oldest first in the file, as `tableOf` keeps the order.
    const answers = await responses.find({ playerId: { $in: idsOf(roster) } }, { sort: { created: 1 } });
    const asked = await questions.find({ _id: { $in: [...new Set(answers.map(({ questionId }) => questionId))] } });
    const questionOf = new Map(asked.map((question) => [question._id, question]));
    const labelOf = ({ questionId }: ResponseDoc) => {
      // An answer whose question is not found keeps its row, with the label and group cells empty.
      const question = questionOf.get(questionId);
      return question && nameOf(question);
    };
    const labels = [...new Set(asked.map(nameOf))];
    // After the fixed columns comes one for each distinct label, filled only where the row's
    // answer has that label. An answer of 4 to a question named "Stress" shows 4 under `answer`
    // and under "Stress", and nothing under the other labels.
    await writeTable<ResponseDoc>(`${teamId}-teamResponseExport.csv`, answers, [
      ['playerGroup', ({ playerId }) => groupNameIn(divided, playerId)],
      ['playerId', ({ playerId }) => playerId],
      ['questionLabel', labelOf],
      ['answer', ({ answer }) => answer],
      ['responseDate', ({ created }) => plainDay(created, zone)],
      ['questionGroup', ({ questionId }) => questionOf.get(questionId)?.questionGroup],
      ...labels.map((label): Columns<ResponseDoc>[number] => [
        label,
        (response) => (labelOf(response) === label ? response.answer : undefined),
      ]),
    ]);
  },

  async exportAllSurveyInstances({ teamId }: OfTeam): Promise<void> {
    const [playerIds, zone] = await Promise.all([idsOfPlayersIn(teamId), surveyZoneOfTeam(teamId)]);
    const instances = await surveyInstances.find({ playerId: { $in: playerIds } }, { sort: { created: 1 } });
    // Unfinished surveys are listed too. `timeToComplete` is in milliseconds and needs both dates:
    // a survey done in two minutes shows 120000.
    await writeTable<SurveyInstanceDoc>(`${teamId}-teamSurveyScores.csv`, instances, [
      ['instanceId', ({ _id }) => _id],
      ['surveyId', ({ surveyId }) => surveyId],
      ['playerId', ({ playerId }) => playerId],
      ['score', ({ score }) => score],
      ['body', ({ groupScores }) => groupScores?.body],
      ['mind', ({ groupScores }) => groupScores?.mind],
      ['complete', ({ complete }) => complete],
      ['startedOn', ({ startedOn }) => plainDay(startedOn, zone)],
      ['completeOn', ({ completedOn }) => plainDay(completedOn, zone)],
      [
        'timeToComplete',
        ({ startedOn, completedOn }) => startedOn && completedOn && completedOn.getTime() - startedOn.getTime(),
      ],
      ['created', ({ created }) => plainDay(created, zone)],
    ]);
  },

  async exportPlayerAveragesAndZScores({ teamId }: OfTeam): Promise<void> {
    const rows = (await playersOf(teamId)).flatMap(({ _id, scoreDetail, stats }) => {
      const average = scoreDetail?.sevenDayAverage?.scorePercent;
      // Compared with `undefined`, so that an average of 0 keeps its row; players without an
      // average or without `stats` are left out.
      return average === undefined || !stats ? [] : [{ _id, average, zScore: averageZScore(stats.dailyZScores) }];
    });
    // The metric shifts the average by a tenth of the z-score: 0.8 with a z-score of 1.5 gives
    // 0.95.
    await writeTable('teamAvgAndZScores.csv', rows, [
      ['playerId', ({ _id }) => _id],
      ['sevenDayAverage', ({ average }) => average],
      ['sevenDayZScore', ({ zScore }) => zScore],
      ['playerHealthMetric', ({ average, zScore }) => average + 0.1 * zScore],
    ]);
  },

  /** How many of the team's surveys each player has completed. Days are those of the head coach's clock. */
  async exportOverallTeamComplianceCSV({ teamId, startDate, endDate = new Date() }: SpanOfTeam): Promise<void> {
    const [roster, all, ofCoach] = await Promise.all([
      playersOf(teamId),
      surveys.find({ teamId }, { fields: { _id: 1 } }),
      getTimezoneForTeam(teamId),
    ]);
    const zone = ofCoach ?? (await surveyZoneOfTeam(teamId));
    // Widens the span to whole days in that zone, from the start of the first day to the end of
    // the last; the query includes both edges.
    const [{ start }, { end }] = [localDays(zone, startDate, 0), localDays(zone, endDate, 0)];
    const sent = await surveyInstances.find({ surveyId: { $in: idsOf(all) }, created: { $gte: start, $lte: end } });
    const isTaken = takenAmong(sent, zone);
    const byPlayer = groupBy(sent, ({ playerId }) => playerId);
    // Surveys can belong to players who are not on the roster; their ids are logged and they get
    // no row.
    for (const playerId of byPlayer.keys()) {
      if (!roster.some(({ _id }) => _id === playerId)) log.info(`no player doc found ${playerId}`);
    }
    // Players who were sent nothing in the span get no row, so `sent` is at least 1 when the share
    // is divided. With 4 sent and 3 completed the column shows 0.75.
    const rows = roster.flatMap((player) => {
      const instances = byPlayer.get(player._id);
      const completed = instances?.filter(isTaken).length ?? 0;
      return instances ? [{ player, sent: instances.length, completed }] : [];
    });
    await writeTable(`${teamId}-complianceReport.csv`, rows, [
      ['firstName', ({ player }) => player.firstName],
      ['lastName', ({ player }) => player.lastName],
      ['jerseyNumber', ({ player }) => player.playerNumber],
      ['surveysSent', (row) => row.sent],
      ['surveysCompleted', ({ completed }) => completed],
      ['compliancePercent', (row) => row.completed / row.sent],
    ]);
  },
};

/** How hard the players found each day of the last 300. */
export async function exportAverageRPEForTeam({ teamId }: OfTeam): Promise<void> {
  await writeTable(
    `${teamId}-rpeScores-300days.csv`,
    [...(await averageDifficulty(teamId, new Date(), 300))],
    [
      ['date', ([day]) => day],
      ['rpeScore', ([, average]) => average],
    ],
  );
}

async function writeTable<Row>(name: string, rows: readonly Row[], columns: Columns<Row>): Promise<void> {
  // Both outcomes of the write are handled here, so a failed one does not reject and the caller
  // can't tell it from success.
  await writeExport(name, tableOf(rows, columns)).then(
    () => log.info(`Wrote the export ${name}`),
    (error) => log.error(`The export ${name} could not be written`, error),
  );
}
