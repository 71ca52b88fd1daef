/*
 * Keeps when a coach is to get which kind of report of a team, and offers the methods by which
 * coaches change that. Calls that name a team and a coach are checked by `ownReports` directly;
 * calls that name only a record go through `ownRecord`, which loads it first to learn whose it is.
 * Switching a kind on or off is an ordinary update of one field, whose name comes from `switchOf`.
 */
import { z } from 'zod';
import { date, flag, id, number, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { teams } from '../roster/records.server';
import { ownReports } from './access.server';
import { reportSendTimes } from './records.server';
import { type ReportKind, type ReportSendTime, reportKinds, switchOf } from './send-times';

type OfCoach = Pick<ReportSendTime, 'teamId' | 'coachId' | 'typeOfReport'>;

/** When each coach gets which report of a team. */
export const ReportSendTimes = {
  // Inserts without looking for a record of the same coach, team and kind. The two biometric
  // switches are stored as `false` when absent or null; other fields go in as given.
  add: (record: ReportSendTime): Promise<string> =>
    reportSendTimes.insert({
      ...record,
      enableBiometricReportSending: record.enableBiometricReportSending ?? false,
      enableBiometricWeeklyReportSending: record.enableBiometricWeeklyReportSending ?? false,
    }),

  /** Answers how many records it found, 0 or 1. */
  update: (recordId: string, fields: Partial<ReportSendTime>): Promise<number> =>
    reportSendTimes.updateOne({ _id: recordId }, { $set: fields }),

  remove: ({ id: recordId }: { id: string }): Promise<number> => reportSendTimes.remove({ _id: recordId }),

  /** The coach's record of one kind, beside the team's name, which is there without a record too. */
  async getReportSendTimesForTeam({ teamId, coachId, typeOfReport }: OfCoach) {
    const [team, record] = await Promise.all([
      teams.get(teamId),
      reportSendTimes.findOne({ teamId, coachId, typeOfReport }),
    ]);
    if (!team) throw new Failure(404, 'There is no such team');
    // Spreading a missing record adds nothing, so the answer is then the team's name alone,
    // without an `_id`.
    return { teamName: team.teamName, ...record };
  },
};

/** Whether the record is one's own, and stays that with the changes. */
async function ownRecord(recordId: string, changes: Partial<ReportSendTime> = {}): Promise<boolean> {
  const record = await reportSendTimes.get(recordId);
  // A missing record is refused just as somebody else's is, so removing the same id twice ends in
  // a refusal and not in 0.
  if (!record || !(await ownReports(record))) return false;
  // The changes are laid over the record before the second check: with only a new `teamId`, the
  // stored coach is checked against the new team. Otherwise a record could be moved to a team that
  // isn't the caller's.
  return changes.teamId || changes.coachId ? ownReports({ ...record, ...changes }) : true;
}

/**
 * The switches are taken from `switchOf`, so a new kind of report brings its own argument.
 * `Object.fromEntries` forgets the exact names, and the cast gives them back to the types.
 */
const fields = {
  coachId: id,
  teamId: id,
  typeOfReport: z.enum(reportKinds),
  dayOfWeek: optional(z.int().min(0).max(6)),
  timeOfDay: date.nullish(),
  localTimeOfDay: optional(text),
  typeOfBiometricReport: optional(number),
  ...(Object.fromEntries(Object.values(switchOf).map((name) => [name, optional(flag)])) as Record<
    (typeof switchOf)[ReportKind],
    ReturnType<typeof optional<typeof flag>>
  >),
};

/**
 * Any field may be left out, and Zod drops names that aren't in `fields`, so an `_id` among the
 * changes doesn't survive parsing.
 */
const changes = z.object(fields).partial();

/**
 * `switched('daily', false)` makes a method that takes a record's id and sets the field
 * `switchOf.daily` to `false`. Neither the record's kind nor its present state is looked at.
 */
const switched = (kind: ReportKind, on: boolean) => ({
  args: [id] as [typeof id],
  may: (recordId: string) => ownRecord(recordId),
  run: (recordId: string) => ReportSendTimes.update(recordId, { [switchOf[kind]]: on }),
  unblock: true as const,
  again: true as const,
});

/**
 * Three methods share this. Which kind is read depends on `typeOfReport`, not on the name of the
 * method called.
 */
const reading = {
  args: { teamId: id, coachId: id, typeOfReport: z.enum(reportKinds) },
  may: ownReports,
  run: ReportSendTimes.getReportSendTimesForTeam,
  unblock: true as const,
  again: true as const,
};

/**
 * Adding is the one method without `again`: run twice it would insert twice, while repeating an
 * update or a switch leaves the same state.
 */
export const reportSendTimeMethods = methods({
  addReportSendTime: { args: fields, may: ownReports, run: ReportSendTimes.add, unblock: true },
  updateReportSendTime: {
    args: [id, changes],
    may: ownRecord,
    run: ReportSendTimes.update,
    unblock: true,
    again: true,
  },
  removeReportSendTime: {
    args: { id },
    may: ({ id: recordId }) => ownRecord(recordId),
    run: ReportSendTimes.remove,
    unblock: true,
    again: true,
  },
  enableDailyReportSendTime: switched('daily', true),
  disableDailyReportSendTime: switched('daily', false),
  enableReportSendTime: switched('weekly', true),
  disableReportSendTime: switched('weekly', false),
  enableBiometricReportSendTime: switched('biometric', true),
  disableBiometricReportSendTime: switched('biometric', false),
  enableCSVDumpSendTime: switched('CSVWeeklyDump', true),
  disableCSVDumpSendTime: switched('CSVWeeklyDump', false),
  enableSurveyComplianceSendTime: switched('surveyCompliance', true),
  disableSurveyComplianceSendTime: switched('surveyCompliance', false),
  enableBiometricWeeklyReportSendTime: switched('biometricWeekly', true),
  disableBiometricWeeklyReportSendTime: switched('biometricWeekly', false),
  getReportSendTimesForTeam: reading,
  getCSVDumpSendTimesForTeam: reading,
  getSurveyComplianceSendTime: reading,
});
