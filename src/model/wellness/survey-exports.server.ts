import { date, flag, id, optional } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { writeExport } from '../../platform/export-files.server';
import { groupBy } from '../../platform/group-by';
import { mean } from '../../platform/statistics';
import { dateOf } from '../../platform/time/calendar';
import { isZone } from '../../platform/time/zone-names';
import { addDays, type Day, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { coachOfTeam } from '../people/access.server';
import { groups, players } from '../people/records.server';
import { fullNameOf, type GroupDoc, type PlayerDoc } from '../people/roster';
import { noteMade } from '../report-delivery/made-files.server';
import type { ReportKind } from '../report-delivery/send-times';
import { type DayOrInstant, dayOrInstant } from '../reports/report-days.server';
import { Team } from '../roster/team.server';
import { nameOf } from '../surveys/question';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import type { SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';
import { takenAmong } from '../surveys/taken';
import { questionsAnswered } from './answer-sums.server';
import { type Columns, tableOf } from './export-table';
import { idsOf } from './team-context.server';

/** A file as the caller gets it; the same text stands in the export folder. */
interface ExportedFile {
  filename: string;
  data: string;
}

export interface SpanOfTeam {
  teamId: string;
  startDate: Date;
  endDate?: Date | undefined;
  includeNames?: boolean | undefined;
  /** Whoever gets the file; the caller unless named. */
  coachId?: string | undefined;
}

type DaysOfTeam = Omit<SpanOfTeam, 'startDate' | 'endDate'> & { startDate: DayOrInstant; endDate?: DayOrInstant };
type DayOfTeam = Pick<SpanOfTeam, 'teamId' | 'coachId'> & ({ day: Day } | { startDate: Date });

/** The name of the player's first group. */
export const groupNameIn = (divided: readonly GroupDoc[], playerId = '') =>
  divided.find((group) => group.players.includes(playerId))?.groupName;

/** A team's answers as tables for spreadsheets, which the reports send to coaches. */
export const surveyExports = {
  /**
   * One row for each player and local day with a completed survey, one column for each question ever answered. Where it begins and
   * ends with a day, that is a whole one of the team's calendar.
   */
  async exportAllSurveyInstancesByDay({
    teamId,
    startDate: first,
    endDate: last = new Date(),
    includeNames = false,
    coachId,
  }: DaysOfTeam): Promise<ExportedFile> {
    const [roster, divided, zone, labels] = await Promise.all([
      Team.getPlayersInTeam({ teamId, coachId }),
      groups.find({ teams: teamId }),
      surveyZoneOfTeam(teamId),
      labelsEverAnswered(teamId),
    ]);
    const startDate = typeof first === 'string' ? startOfDay(first, zone) : first;
    const endDate = typeof last === 'string' ? endOfDay(last, zone) : last;
    const rows = await answeredDays(roster, { startDate, endDate, zone });
    const names: Columns<AnsweredDay> = [['playerName', ({ player }) => fullNameOf(player)]];
    const data = tableOf<AnsweredDay>(rows, [
      ['responseDate', ({ day }) => [dateOf(day).month, dateOf(day).day, dateOf(day).year].join('/')],
      ['playerGroup', ({ player }) => groupNameIn(divided, player._id)],
      ['playerId', ({ player }) => player._id],
      ...(includeNames ? names : []),
      ...labels.map((label): Columns<AnsweredDay>[number] => [label, ({ answers }) => answers.get(label)]),
      ['average', ({ average }) => average],
    ]);
    await writeExport('surveyAnswersByDay.csv', data);
    return { filename: `${teamId}_surveyAnswersByDay.csv`, data };
  },

  /** Who answered which of the day's surveys, one column of names for each case. The day is one of the surveys' calendar. */
  async exportPlayersMissingSurveysSimplified({ teamId, coachId, ...of }: DayOfTeam): Promise<ExportedFile> {
    const [roster, { all, zone }] = await Promise.all([
      Team.getPlayersInTeam({ teamId, coachId }),
      surveysWithZone(teamId),
    ]);
    const day = 'day' in of ? of.day : dayOf(of.startDate, zone);
    const sent = await surveyInstances.find({
      playerId: { $in: idsOf(roster) },
      created: { $gte: startOfDay(day, zone), $lte: endOfDay(day, zone) },
    });
    const typeOf = new Map(all.map(({ _id, surveyType }) => [_id, surveyType]));
    const isTaken = takenAmong(sent, zone);
    const typesOf = (instances: readonly SurveyInstanceDoc[]) => instances.map(({ surveyId }) => typeOf.get(surveyId));
    const columnOf = new Map(
      [...groupBy(sent, ({ playerId }) => playerId)].map(([playerId, instances]) => {
        const open = instances.filter((instance) => !isTaken(instance));
        return [playerId, complianceOf(typesOf(instances.filter(isTaken)), typesOf(open))];
      }),
    );
    const listed = complianceColumns.map((column) =>
      roster.filter(({ _id }) => columnOf.get(_id) === column).map(fullNameOf),
    );
    const rows = Array.from({ length: Math.max(...listed.map(({ length }) => length)) }, (_, row) => row);
    const data = tableOf(
      rows,
      complianceColumns.map((name, column) => [name, (row) => listed[column]?.[row]]),
    );
    const filename = `${teamId}_surveyCompliance.csv`;
    await writeExport(filename, data);
    return { filename, data };
  },

  /** The same; before the day's first survey has gone out, of the day before. */
  async exportComplianceOfDay({ day, ...of }: Pick<SpanOfTeam, 'teamId' | 'coachId'> & { day: Day }) {
    const { all, zone } = await surveysWithZone(of.teamId);
    const [start, end] = [startOfDay(day, zone), endOfDay(day, zone)];
    const isToCome =
      end.getTime() > Date.now() &&
      !(await surveyInstances.findOne({ surveyId: { $in: idsOf(all) }, created: { $gte: start, $lte: end } }));
    const told = isToCome ? addDays(day, -1) : day;
    return { day: told, ...(await surveyExports.exportPlayersMissingSurveysSimplified({ ...of, day: told })) };
  },
};

/** The team's surveys, and whose calendar tells their days: that of the wellness survey first. */
async function surveysWithZone(teamId: string): Promise<{ all: SurveyDoc[]; zone: string }> {
  const all = await surveys.find({ teamId });
  const zonesOf = (type: SurveyDoc['surveyType']) =>
    all.filter(({ surveyType }) => surveyType === type).map(({ localTimeZone }) => localTimeZone);
  return { all, zone: [...zonesOf('wellness'), ...zonesOf('rpe')].find(isZone) ?? (await surveyZoneOfTeam(teamId)) };
}

const complianceColumns = [
  'Players (All Surveys)',
  'Players (No Surveys)',
  'Players (Took Wellness Only)',
  'Players (Took RPE Only)',
] as const;

/** Where a player stands who has taken some surveys and left others open. With only one of another kind open: nowhere. */
function complianceOf(
  taken: readonly SurveyDoc['surveyType'][],
  open: readonly SurveyDoc['surveyType'][],
): (typeof complianceColumns)[number] | undefined {
  if (open.length === 0) return 'Players (All Surveys)';
  const isOpen = { wellness: open.includes('wellness'), rpe: open.includes('rpe') };
  if (taken.length === 0 || (isOpen.wellness && isOpen.rpe)) return 'Players (No Surveys)';
  if (isOpen.rpe && taken.includes('wellness')) return 'Players (Took Wellness Only)';
  return isOpen.wellness && taken.includes('rpe') ? 'Players (Took RPE Only)' : undefined;
}

/** The names of all questions that the team's players have answered in its surveys, in order. */
async function labelsEverAnswered(teamId: string): Promise<string[]> {
  const [roster, all] = await Promise.all([players.find({ teams: teamId }), surveys.find({ teamId })]);
  const answered = await questions.find({ _id: { $in: await questionsAnswered(idsOf(all), idsOf(roster)) } });
  return [...new Set(answered.map(nameOf))].sort();
}

/** What a player answered on one day of the team's calendar. */
interface AnsweredDay {
  day: Day;
  player: PlayerDoc;
  /** By the question's name; of two with one name the later counts. */
  answers: Map<string, number>;
  average: number | undefined;
}

/** By day. */
async function answeredDays(
  roster: readonly PlayerDoc[],
  { startDate, endDate, zone }: { startDate: Date; endDate: Date; zone: string },
): Promise<AnsweredDay[]> {
  const completed = await surveyInstances.find({
    playerId: { $in: idsOf(roster) },
    complete: true,
    created: { $gte: startDate, $lt: endDate },
  });
  const given = await responses.find({ surveyInstanceId: { $in: idsOf(completed) } });
  const asked = await questions.find({ _id: { $in: [...new Set(given.map(({ questionId }) => questionId))] } });
  const labelOf = new Map(asked.map((question) => [question._id, nameOf(question)]));
  const byInstance = groupBy(given, ({ surveyInstanceId }) => surveyInstanceId);
  const byPlayer = groupBy(completed, ({ playerId }) => playerId);
  const days = roster.flatMap((player) => {
    const byDay = groupBy(byPlayer.get(player._id) ?? [], ({ created }) => dayOf(created, zone));
    return [...byDay].map(([day, instances]) => {
      const answers = instances.flatMap(({ _id }) => byInstance.get(_id) ?? []);
      return {
        day,
        player,
        answers: new Map(answers.map(({ questionId, answer }) => [labelOf.get(questionId) ?? '', answer])),
        average: answers.length > 0 ? mean(answers.map(({ answer }) => answer)) : undefined,
      };
    });
  });
  return days.sort((a, b) => Date.parse(a.day) - Date.parse(b.day));
}

/** The caller may have it mailed. */
function noted(kind: ReportKind, { teamId, endDate, startDate }: DaysOfTeam, file: ExportedFile): ExportedFile {
  noteMade(callerId() ?? '', file.data, { filename: file.filename, teamId, kind, day: endDate ?? startDate });
  return file;
}

export const surveyExportMethods = methods({
  exportAllSurveyInstancesByDay: {
    args: { teamId: id, startDate: dayOrInstant, endDate: dayOrInstant, includeNames: optional(flag) },
    may: coachOfTeam,
    run: async (asked) => noted('CSVWeeklyDump', asked, await surveyExports.exportAllSurveyInstancesByDay(asked)),
    again: true,
    onlyReads: true,
  },
  exportPlayersMissingSurveysSimplified: {
    args: { teamId: id, startDate: date },
    may: coachOfTeam,
    run: async (asked) =>
      noted('surveyCompliance', asked, await surveyExports.exportPlayersMissingSurveysSimplified(asked)),
    again: true,
    onlyReads: true,
  },
});
