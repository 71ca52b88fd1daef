import { DateTime } from 'luxon';
import { toCsv } from '../../platform/csv';
import { date, flag, id, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { writeExport } from '../../platform/export-files.server';
import { groupBy } from '../../platform/group-by';
import { log } from '../../platform/log.server';
import { coachOfTeam } from '../roster/access.server';
import { groups, players } from '../roster/records.server';
import type { PlayerDoc } from '../roster/roster';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import type { QuestionDoc, ResponseDoc, SurveyInstanceDoc } from '../surveys/surveys';
import { answerTotals, instantOf } from './daily-averages.server';
import { averageZScore } from './player-scores';
import { mean } from './statistics';
import { idsOf } from './team-context.server';
import { localDays, zoneOfTeam } from './team-days.server';
import { averageDifficulty } from './team-load.server';

/** A file as the caller gets it; the same text stands in the export folder. */
export interface ExportedFile {
  filename: string;
  data: string;
}

interface SpanOfTeam {
  teamId: string;
  startDate: Date;
  endDate?: Date | undefined;
  includeNames?: boolean | undefined;
}

type Cell = string | number | boolean | null | undefined;
/** A table: each column's name with what it shows of a row. */
type Columns<Row> = [name: string, cell: (row: Row) => Cell][];

function tableOf<Row>(rows: readonly Row[], columns: Columns<Row>): string {
  const cells = rows.map((row) => columns.map(([, cell]) => cell(row)));
  return toCsv([
    columns.map(([name]) => name),
    ...cells.filter((row) => row.some((cell) => cell !== undefined && cell !== null)),
  ]);
}

const day = 24 * 60 * 60 * 1000;
const nameOf = ({ firstName, lastName }: PlayerDoc) => [firstName, lastName].join(' ').trim();
const plainDay = (of: Date | undefined | null) => of && DateTime.fromJSDate(of).toUTC().toFormat('MM/dd/yyyy');
const playersOf = (teamId: string) => players.find({ teams: teamId });

/** A team's answers as tables for spreadsheets. */
export const surveyExports = {
  /** One row for each player and local day with a completed survey, one column for each question ever answered. */
  async exportAllSurveyInstancesByDay({
    teamId,
    startDate,
    endDate = new Date(),
    includeNames = false,
  }: SpanOfTeam): Promise<ExportedFile> {
    const [roster, divided, all, zone] = await Promise.all([
      playersOf(teamId),
      groups.find({ teams: teamId }),
      surveys.find({ teamId }, { fields: { _id: 1 } }),
      zoneOfTeam(teamId),
    ]);
    const completed = await surveyInstances.find({
      playerId: { $in: idsOf(roster) },
      complete: true,
      created: { $gte: startDate, $lt: endDate },
    });
    const [answers, everAnswered] = await Promise.all([
      responses.find({ surveyInstanceId: { $in: idsOf(completed) } }),
      answerTotals(
        { surveyIds: idsOf(all), playerIds: idsOf(roster), from: new Date(0), to: new Date() },
        'questionId',
      ),
    ]);
    const asked = await questions.find({ _id: { $in: [...everAnswered.keys()] } });
    const labels = new Map(asked.map(({ _id, reportLabel = '' }) => [_id, reportLabel]));
    const byInstance = groupBy(answers, ({ surveyInstanceId }) => surveyInstanceId);
    const { offset } = localDays(zone, new Date(), 0);
    const localDay = ({ created }: SurveyInstanceDoc) => Math.floor((created.getTime() + offset) / day);
    const rows = [...groupBy(completed, (instance) => `${localDay(instance)} ${instance.playerId}`).values()]
      .map((ofDay) => {
        const [first] = ofDay as [SurveyInstanceDoc];
        const given = ofDay.flatMap(({ _id }) => byInstance.get(_id) ?? []);
        return {
          day: localDay(first),
          playerId: first.playerId,
          player: roster.find(({ _id }) => _id === first.playerId),
          byLabel: new Map(given.map(({ questionId, answer }) => [labels.get(questionId), answer])),
          average: given.length > 0 ? mean(given.map(({ answer }) => answer)) : undefined,
        };
      })
      .sort((a, b) => a.day - b.day);
    const columns: Columns<(typeof rows)[number]> = [
      ['responseDate', (row) => DateTime.fromJSDate(instantOf(row.day)).toUTC().toFormat('M/d/yyyy')],
      ['playerGroup', (row) => divided.find((group) => group.players.includes(row.playerId))?.groupName],
      ['playerId', (row) => row.playerId],
      ...(includeNames
        ? ([['playerName', (row) => row.player && nameOf(row.player)]] as Columns<(typeof rows)[number]>)
        : []),
      ...[...new Set(labels.values())]
        .sort()
        .map((label): [string, (row: (typeof rows)[number]) => Cell] => [label, (row) => row.byLabel.get(label)]),
      ['average', (row) => row.average],
    ];
    const data = tableOf(rows, columns);
    await writeExport('surveyAnswersByDay.csv', data);
    return { filename: `${teamId}_surveyAnswersByDay.csv`, data };
  },

  /** Who answered which of the day's surveys, one column of names for each case. */
  async exportPlayersMissingSurveysSimplified({ teamId, startDate }: SpanOfTeam): Promise<ExportedFile> {
    const [roster, all, zone] = await Promise.all([playersOf(teamId), surveys.find({ teamId }), zoneOfTeam(teamId)]);
    const typeOf = new Map(all.map(({ _id, surveyType }) => [_id, surveyType]));
    const { lastMidnight } = localDays(zone, startDate, 0);
    const sent = await surveyInstances.find({ playerId: { $in: idsOf(roster) }, created: { $gt: lastMidnight } });
    const byPlayer = groupBy(sent, ({ playerId }) => playerId);
    const columnOf = (instances: readonly SurveyInstanceDoc[]): string | undefined => {
      const [open, ...more] = instances.filter(({ complete }) => !complete);
      if (!open) return 'Players (All Surveys)';
      if (more.length > 0) return 'Players (No Surveys)';
      const missed = typeOf.get(open.surveyId);
      if (missed === 'wellness') return 'Players (Took RPE Only)';
      return missed === 'rpe' ? 'Players (Took Wellness Only)' : undefined;
    };
    const names = [
      'Players (All Surveys)',
      'Players (No Surveys)',
      'Players (Took Wellness Only)',
      'Players (Took RPE Only)',
    ];
    const listed = names.map((name) =>
      roster.filter(({ _id }) => byPlayer.has(_id) && columnOf(byPlayer.get(_id) ?? []) === name).map(nameOf),
    );
    const rows = Array.from({ length: Math.max(...listed.map(({ length }) => length)) }, (_, row) => row);
    const data = tableOf(
      rows,
      names.map((name, column) => [name, (row) => listed[column]?.[row]]),
    );
    const filename = `${teamId}_surveyCompliance.csv`;
    await writeExport(filename, data);
    return { filename, data };
  },

  async exportAllResponses({ teamId }: { teamId: string }): Promise<void> {
    const [roster, divided] = await Promise.all([playersOf(teamId), groups.find({ teams: teamId })]);
    const answers = await responses.find({ playerId: { $in: idsOf(roster) } }, { sort: { created: 1 } });
    const asked = await questions.find({ _id: { $in: [...new Set(answers.map(({ questionId }) => questionId))] } });
    const questionOf = new Map(asked.map((question) => [question._id, question]));
    const labelOf = ({ questionId }: ResponseDoc) => questionOf.get(questionId)?.reportLabel;
    const columns: Columns<ResponseDoc> = [
      ['playerGroup', ({ playerId = '' }) => divided.find((group) => group.players.includes(playerId))?.groupName],
      ['playerId', ({ playerId }) => playerId],
      ['questionLabel', labelOf],
      ['answer', ({ answer }) => answer],
      ['responseDate', ({ created }) => plainDay(created)],
      ['questionGroup', ({ questionId }) => questionOf.get(questionId)?.questionGroup],
      ...labelsOf(asked).map((label): [string, (response: ResponseDoc) => Cell] => [
        label,
        (response) => (labelOf(response) === label ? response.answer : undefined),
      ]),
    ];
    await writeForTeam(`${teamId}-teamResponseExport.csv`, tableOf(answers, columns));
  },

  async exportAllSurveyInstances({ teamId }: { teamId: string }): Promise<void> {
    const roster = await playersOf(teamId);
    const instances = await surveyInstances.find({ playerId: { $in: idsOf(roster) } }, { sort: { created: 1 } });
    const columns: Columns<SurveyInstanceDoc> = [
      ['instanceId', ({ _id }) => _id],
      ['surveyId', ({ surveyId }) => surveyId],
      ['playerId', ({ playerId }) => playerId],
      ['score', ({ score }) => score],
      ['body', ({ groupScores }) => groupScores?.body],
      ['mind', ({ groupScores }) => groupScores?.mind],
      ['complete', ({ complete }) => complete],
      ['startedOn', ({ startedOn }) => plainDay(startedOn)],
      ['completeOn', ({ completedOn }) => plainDay(completedOn)],
      [
        'timeToComplete',
        ({ startedOn, completedOn }) =>
          startedOn && completedOn ? completedOn.getTime() - startedOn.getTime() : undefined,
      ],
      ['created', ({ created }) => plainDay(created)],
    ];
    await writeForTeam(`${teamId}-teamSurveyScores.csv`, tableOf(instances, columns));
  },

  async exportPlayerAveragesAndZScores({ teamId }: { teamId: string }): Promise<void> {
    const rows = (await playersOf(teamId)).flatMap(({ _id, scoreDetail, stats }) => {
      const sevenDayAverage = scoreDetail?.sevenDayAverage?.scorePercent;
      if (sevenDayAverage === undefined || !stats) return [];
      return [{ playerId: _id, sevenDayAverage, sevenDayZScore: averageZScore(stats.dailyZScores) }];
    });
    const columns: Columns<(typeof rows)[number]> = [
      ['playerId', ({ playerId }) => playerId],
      ['sevenDayAverage', ({ sevenDayAverage }) => sevenDayAverage],
      ['sevenDayZScore', ({ sevenDayZScore }) => sevenDayZScore],
      ['playerHealthMetric', ({ sevenDayAverage, sevenDayZScore }) => sevenDayAverage + 0.1 * sevenDayZScore],
    ];
    await writeForTeam('teamAvgAndZScores.csv', tableOf(rows, columns));
  },

  async exportOverallTeamComplianceCSV({ teamId, startDate, endDate = new Date() }: SpanOfTeam): Promise<void> {
    const [roster, zone] = await Promise.all([playersOf(teamId), zoneOfTeam(teamId)]);
    const [from, to] = [localDays(zone, startDate, 0).start, localDays(zone, endDate, 0).end];
    const sent = await surveyInstances.find({ playerId: { $in: idsOf(roster) }, created: { $gte: from, $lte: to } });
    const byPlayer = groupBy(sent, ({ playerId }) => playerId);
    const rows = roster.flatMap((player) => {
      const own = byPlayer.get(player._id);
      return own ? [{ player, sent: own.length, completed: own.filter(({ complete }) => complete).length }] : [];
    });
    const columns: Columns<(typeof rows)[number]> = [
      ['firstName', ({ player }) => player.firstName],
      ['lastName', ({ player }) => player.lastName],
      ['jerseyNumber', ({ player }) => player.playerNumber],
      ['surveysSent', (row) => row.sent],
      ['surveysCompleted', ({ completed }) => completed],
      ['compliancePercent', (row) => row.completed / row.sent],
    ];
    await writeForTeam(`${teamId}-complianceReport.csv`, tableOf(rows, columns));
  },
};

/** How hard the players found each day of the last 300. */
export async function exportAverageRPEForTeam({ teamId }: { teamId: string }): Promise<void> {
  const days = [...(await averageDifficulty(teamId, new Date(), 300))];
  const columns: Columns<(typeof days)[number]> = [
    ['date', ([of]) => of],
    ['rpeScore', ([, average]) => average],
  ];
  await writeForTeam(`${teamId}-rpeScores-300days.csv`, tableOf(days, columns));
}

const labelsOf = (asked: readonly QuestionDoc[]) => [...new Set(asked.map(({ reportLabel = '' }) => reportLabel))];

/** The tools without a caller who waits: how the writing ended is for the log. */
async function writeForTeam(name: string, content: string): Promise<void> {
  await writeExport(name, content).then(
    () => log.info(`Wrote the export ${name}`),
    (error) => log.error(`The export ${name} could not be written`, error),
  );
}

export const surveyExportMethods = methods({
  exportAllSurveyInstancesByDay: {
    args: { teamId: id, startDate: date, endDate: date, includeNames: optional(flag) },
    may: coachOfTeam,
    run: surveyExports.exportAllSurveyInstancesByDay,
    again: true,
  },
  exportPlayersMissingSurveysSimplified: {
    args: { teamId: id, startDate: date },
    may: coachOfTeam,
    run: surveyExports.exportPlayersMissingSurveysSimplified,
    again: true,
  },
});
