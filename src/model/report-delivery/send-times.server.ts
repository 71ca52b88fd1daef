/*
 * Keeps the records of when a coach gets which report, and offers them as remote methods. Each
 * change writes the record first and then calls `scheduleReportSendTimeJob`, because the schedule
 * reads its time from the store; in the other order it would plan by the old settings. Calls that
 * name a record by its id are checked with `ownRecord`, those that name coach and team with
 * `ownReports`.
 */
import { z } from 'zod';
import { date, flag, id, number, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { utcClockOf } from '../../platform/time/utc-clock';
import { teams, users } from '../people/records.server';
import { zoneOfCoach } from '../people/zones';
import { ownReports } from '../reports/access.server';
import { reportSendTimes } from './records.server';
import { scheduleReportSendTimeJob } from './report-schedules.server';
import { isClockTime, type ReportKind, type ReportSendTime, reportKinds, switchOf } from './send-times';

type OfCoach = Pick<ReportSendTime, 'teamId' | 'coachId' | 'typeOfReport'>;

/** When each coach gets which report of a team. */
export const ReportSendTimes = {
  /** One record for each coach, team and kind, wherever else it was added: a second one would send the report twice. */
  async add({ coachId, teamId, typeOfReport, ...settings }: ReportSendTime): Promise<string> {
    // Given settings come last and win over the two defaults. The defaults are also written to a
    // record that exists already, so adding it again without these switches turns them off,
    // whereas other fields left out keep their values.
    const { id: recordId } = await reportSendTimes.upsert(
      { coachId, teamId, typeOfReport },
      { $set: { enableBiometricReportSending: false, enableBiometricWeeklyReportSending: false, ...settings } },
    );
    await scheduleReportSendTimeJob(recordId);
    return recordId;
  },

  /** Returns how many records it found, 0 or 1. Without a time that can be used the report keeps the one that it had. */
  async update(recordId: string, { localTimeOfDay, ...fields }: Partial<ReportSendTime>): Promise<number> {
    // For an unusable time this is `false`, and spreading `false` adds no field, so `$set` leaves
    // the stored time alone.
    const time = isClockTime(localTimeOfDay) && { localTimeOfDay };
    const found = await reportSendTimes.updateOne({ _id: recordId }, { $set: { ...fields, ...time } });
    await scheduleReportSendTimeJob(recordId);
    return found;
  },

  async remove({ id: recordId }: { id: string }): Promise<number> {
    const removed = await reportSendTimes.remove({ _id: recordId });
    // With the record gone the schedule finds no time for this id any more, so the sending is
    // brought to an end here as well.
    await scheduleReportSendTimeJob(recordId);
    return removed;
  },

  /** The coach's time as UTC's clocks show it, by their present difference. Its `dayOfWeek` counts from 1, a Sunday. */
  async getUTCBasedOnOffset({ coachId, localTimeOfDay, dayOfWeek }: Omit<ReportSendTime, 'teamId' | 'typeOfReport'>) {
    const coach = await users.get(coachId);
    if (!coach?.profile) {
      log.info('NO COACH DOC');
      return undefined;
    }
    // An unusable time gives `null`, a coach who isn't there or has no profile `undefined`, so a
    // caller can tell the two apart.
    if (!isClockTime(localTimeOfDay)) {
      log.info('No local time of day provided, cannot schedule job.');
      return null;
    }
    // A coach in Berlin who enters 07:00 in winter gets 06:00. Without a known zone the time is
    // taken to be UTC already.
    return utcClockOf({ at: localTimeOfDay, timezone: zoneOfCoach(coach) ?? 'UTC', weekday: dayOfWeek });
  },

  /** The coach's record of one kind, beside the team's name, which is there without a record too. */
  async getReportSendTimesForTeam({ teamId, coachId, typeOfReport }: OfCoach) {
    const [team, record] = await Promise.all([
      teams.get(teamId),
      reportSendTimes.findOne({ teamId, coachId, typeOfReport }),
    ]);
    if (!team) throw new Failure(404, 'There is no such team');
    // Without a record the spread adds nothing, and the team's name comes back alone.
    return { teamName: team.teamName, ...record };
  },
};

/**
 * The coach and team stored in the record decide, not anything that the call says about them. An
 * id without a record is refused.
 */
async function ownRecord(recordId: string): Promise<boolean> {
  const record = await reportSendTimes.get(recordId);
  return record !== undefined && ownReports(record);
}

/**
 * What a call may write to a record. The switches are built from `switchOf`, so a kind added there
 * brings its own along; the cast is needed because `Object.fromEntries` loses the names of the
 * fields.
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

/** Whose report it is, and of which team, stays. */
const changes = z
  .object(fields)
  .partial()
  .transform(({ coachId: _coachId, teamId: _teamId, ...changed }) => changed);

/**
 * Makes a method that sets the one switch of a kind. It goes through `update`, so turning a report
 * on or off also brings its schedule in line.
 */
const switched = (kind: ReportKind, on: boolean) => ({
  args: [id] as [typeof id],
  may: ownRecord,
  run: (recordId: string) => ReportSendTimes.update(recordId, { [switchOf[kind]]: on }),
  unblock: true as const,
  again: 'unless answered' as const,
});

/**
 * Three methods share this, and the kind is told by the argument, not by the method's name. `as
 * const` keeps `true` from widening to `boolean` in an object that is declared apart.
 */
const reading = {
  args: { teamId: id, coachId: id, typeOfReport: z.enum(reportKinds) },
  may: ownReports,
  run: ReportSendTimes.getReportSendTimesForTeam,
  unblock: true as const,
  again: true as const,
};

export const reportSendTimeMethods = methods({
  addReportSendTime: {
    args: fields,
    may: ownReports,
    run: ReportSendTimes.add,
    unblock: true,
    again: 'unless answered',
  },
  updateReportSendTime: {
    args: [id, changes],
    may: ownRecord,
    run: ReportSendTimes.update,
    unblock: true,
    again: 'unless answered',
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
