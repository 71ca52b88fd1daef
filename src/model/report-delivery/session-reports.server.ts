/*
 * Turns two events of a session into background jobs. When a session is over, a mail is queued for
 * later; when one is stamped, either a mail to a certain user or the building of the report's data
 * is queued at once. The jobs carry little more than ids, so `mailReport` reads the session and
 * the team when it runs, not when it was queued. Importing the module is what registers the
 * listeners.
 */
import { jobKind, type Settle } from '../../platform/jobs/queue.server';
import { settings } from '../../platform/settings.server';
import { minutesAfter } from '../../platform/time/spans';
import { teams } from '../people/records.server';
import { ReportsBiometricData } from '../reports/biometric-report.server';
import { Team } from '../roster/team.server';
import { sessionIsOver, sessionStamped } from '../sessions/session-events.server';
import { sessionOf } from '../sessions/stored-session.server';
import { mailLater } from './report-mail.server';
import { biometricReport, knownOf } from './report-runs.server';
import { ownerOf, reportPlaces } from './report-schedules.server';

/** The reports of sessions: built when one is over, and mailed to the head coach when all its packets should have come. */

interface OfSession {
  teamId: string;
  teamSessionId: string;
  /** The head coach unless named. */
  coachId?: string | undefined;
}

/**
 * Ends quietly without a mail if the session has no start, the team has no head coach (even when
 * the job names somebody else), or no report comes out. The report is dated by the session's
 * start, however late the job runs.
 */
async function mailReport({ coachId, ...of }: OfSession, settle: Settle): Promise<void> {
  const [session, team] = await Promise.all([sessionOf(of), teams.get(of.teamId)]);
  if (!session?.startedAt || !team?.coachId) return;
  const known = await knownOf({ ...of, coachId: coachId ?? team.coachId, due: session.startedAt });
  const report = known && (await biometricReport({ ...known, ...of, reportDate: session.startedAt }));
  if (report) await mailLater(report, settle);
}

/**
 * Both kinds of job belong to the team's head coach, whoever the report goes to.
 */
const owner = async ({ teamId }: { teamId: string }) => ownerOf((await teams.get(teamId))?.coachId);

const mails = jobKind('sessionReports', mailReport, { attempts: 2, pause: 10 * 60, owner, ...reportPlaces });

const records = jobKind<OfSession & { userId: string; reportDate: Date }>(
  'sessionRecords',
  ReportsBiometricData.createTeamBiometricReportData,
  { attempts: 2, owner, ...reportPlaces },
);

/** After as many minutes as the team wants. */
export async function scheduleSessionReport({ teamId, teamSessionId }: OfSession): Promise<void> {
  if (!settings().sendExternalEmail) return;
  // A team without a delay of its own counts as 0 minutes, so its mail is due right away.
  const minutes = (await Team.getSessionReportDelayMinsForTeam(teamId)) ?? 0;
  // The session alone is the key here. Mails for a named user add that user's id, so the two don't
  // collide.
  await mails.add({ teamId, teamSessionId }, { at: minutesAfter(Date.now(), minutes), key: teamSessionId });
}

sessionIsOver.hear(scheduleSessionReport);

sessionStamped.hear(async ({ session: { _id: teamSessionId, teamId, startedAt }, coachId, sendReport }) => {
  const userId = coachId ?? (await teams.get(teamId))?.coachId;
  // Without a recipient or a start there is nothing to date or address.
  if (!userId || !startedAt) return;
  const of = { teamId, teamSessionId };
  if (sendReport) await mails.add({ ...of, coachId: userId }, { key: `${teamSessionId} ${userId}` });
  else await records.add({ ...of, userId, reportDate: startedAt }, { key: teamSessionId });
});
