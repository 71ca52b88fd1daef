/*
 * Builds and stores the biometric record of a team, for one day of a coach or for one session. The
 * span comes first, as the packets, the loads, the surveys and the search for an earlier record
 * all depend on its start. The packets of that span decide whether there is a record at all.
 * Players are then described as they stood on that day, joined with their figures and put into
 * groups. Last, the changes since the earlier record are added and the whole is stored under a key
 * that finds it again.
 */
import { log } from '../../platform/log.server';
import { addDays, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { periodOfTeam } from '../biometrics/team-period.server';
import { playersIn } from '../packets/packet-selection.server';
import { teams } from '../people/records.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { headCoachZone } from '../people/zones.server';
import { namesIn } from '../results/player-rows.server';
import { playerNameOf } from '../results/summaries';
import { Group } from '../roster/group.server';
import { inGroups } from '../roster/in-groups';
import { TeamSessionType } from '../sessions/sessions';
import { sessionOf } from '../sessions/stored-session.server';
import { tagTeamSession } from '../sessions/tagging.server';
import { viewerZone } from '../surveys/survey-zones.server';
import { contextOf } from '../wellness/team-context.server';
import { TeamStats } from '../wellness/team-stats.server';
import { colorsOf } from '../wellness/team-summary.server';
import { answeredBy } from './answered-days.server';
import { changesSince } from './biometric-changes';
import type { MeasuredPlayer, ReportsBiometricDataDoc } from './biometric-report';
import { biometricReports, storeReport } from './records.server';
import { reportedPlayer } from './reported-player';
import { biometricColor, teamStatusOf } from './status-colors';

interface AskedRecord {
  teamId: string;
  /** Whose day it is. */
  userId: string;
  /**
   * Any moment of the day will do. With a session it isn't read, since the start of the session
   * takes its place.
   */
  reportDate: Date;
  /** Under which the loads stand in the record. */
  sessionType?: string | undefined;
  /** In place of the day. */
  teamSessionId?: string | null | undefined;
}

/** Returns the record's id, or `undefined` without packets. */
export async function buildBiometricRecord({
  sessionType: biometricReportType = TeamSessionType.PRACTICE,
  ...asked
}: AskedRecord): Promise<string | undefined> {
  const { teamId } = asked;
  const [team, span] = await Promise.all([teams.get(teamId), spanOf(asked)]);
  if (!team || !span) return undefined;
  const { from, to, timezone, teamSessionId } = span;
  const [onTeam, measuredIds] = await Promise.all([
    idsOfPlayersIn(teamId),
    teamSessionId ? playersIn({ teamSessionId }) : [],
  ]);
  // Who trained in the session but is no longer on the team. For a day this is empty, because no
  // stamped packets are looked up.
  const leaverIds = measuredIds.filter((playerId) => !onTeam.includes(playerId));
  const period = await periodOfTeam({ ...span, teamId, playerIds: [...onTeam, ...leaverIds] });
  if (!period) {
    log.info(`no biometric data for start: ${from.toISOString()}, end: ${to.toISOString()}`);
    return undefined;
  }
  // Whenever it is made, it tells how the players were then.
  const day = dayOf(from, timezone);
  const context = await contextOf({ teamId, coachId: team.coachId, day });
  // The end of the day is the limit, so a first answer given three days later leaves the player
  // without a colour here, however late the record is built.
  const scored = await answeredBy(onTeam, endOfDay(day, timezone));
  const { teamPlayers: roster } = context;
  const called = await namesIn(teamSessionId ?? '');
  const listed = [
    ...roster.map((player) => ({
      ...reportedPlayer(player),
      // A health that is known to be none counts as 0.
      ...(scored.has(player._id) && { playerHealthColor: biometricColor(player.playerHealth) }),
    })),
    // How they are now is for their new coach alone.
    ...leaverIds.map((_id) => {
      const { playerFirstName: firstName, playerLastName: lastName = playerNameOf({}) } = called.get(_id) ?? {};
      return { _id, firstName, lastName };
    }),
  ];
  // Whoever has no figures in the span drops out, so `measured.length` below counts those who
  // trained and not the whole roster.
  const measured = listed.flatMap((player): MeasuredPlayer | [] => {
    const biometricData = period.players.get(player._id);
    return biometricData ? { ...player, biometricData } : [];
  });
  const loads = { teamId, sessionType: biometricReportType, sessionDate: from, daysBackwards: 7 };
  // These don't need each other and run together. The earlier record has the same type and starts
  // strictly before this one, so building a record again never compares it with itself.
  const [teamBreakdown, teamChronicLoad, teamPlayersLoad, teamGroupsLoad, teamGroups, earlier] = await Promise.all([
    colorsOf(context, { ...context, startingFrom: startOfDay(addDays(day, -7), timezone) }),
    TeamStats.calculateChronicTeamLoad({ teamId, sessionDate: from, daysBackwards: 21 }),
    TeamStats.calculateTeamPlayersLoad(loads),
    TeamStats.calculateTeamGroupsLoad(loads),
    Group.getTeamGroups(teamId),
    biometricReports.findOne({ teamId, biometricReportType, reportDate: { $lt: from } }, { sort: { reportDate: -1 } }),
  ]);
  // Counted over the roster of that day, without the leavers, whose health isn't taken up.
  const teamStatus = teamStatusOf(roster);
  // The spreads stand last, so a figure of the period would win over a key of the same name above.
  const report: Omit<ReportsBiometricDataDoc, '_id'> = {
    teamId,
    teamSessionId,
    reportDate: from,
    avgPlayerDistance: period.team.totalDistance / measured.length,
    biometricReportType,
    teamChronicLoad,
    currentTeamLoad: Math.round(period.team.traditionalPlayerLoad),
    teamRpeLoadArray: period.loads,
    teamStatus,
    teamStatusColor: biometricColor(teamStatus),
    teamPlayersLoad,
    teamGroupsLoad,
    allPlayerDocsWithBiometricData: measured,
    // Without groups the players stand in one list.
    teamGroupsWithPlayerDocs: teamGroups.length > 0 ? inGroups(teamId, teamGroups, measured) : [],
    ...teamBreakdown,
    ...period.intervals,
    ...period.team,
  };
  // A session is found by its id alone. A day needs its start as well, and the `null` session
  // keeps it apart from a session that began at that very moment.
  const key = teamSessionId ? { teamSessionId } : { teamSessionId, reportDate: from };
  return storeReport(
    biometricReports,
    { teamId, biometricReportType, ...key },
    { ...report, ...(earlier && changesSince(earlier, report)) },
  );
}

/** The coach's day, or the time of the session; `undefined` for one that hasn't begun. */
async function spanOf({ teamId, userId, reportDate, teamSessionId }: AskedRecord) {
  if (!teamSessionId) {
    const timezone = await viewerZone({ teamId, coachId: userId });
    const day = dayOf(reportDate, timezone);
    return { from: startOfDay(day, timezone), to: endOfDay(day, timezone), timezone, teamSessionId: null };
  }
  const [session, timezone] = await Promise.all([sessionOf({ teamId, teamSessionId }), headCoachZone(teamId)]);
  // A planned session has no start and so no span; it is turned down before any tagging is done.
  if (!session?.startedAt) return undefined;
  // Right after the end its packets are still being stamped.
  await tagTeamSession({ teamId, teamSessionId, retag: false });
  // A session still running reaches up to now, so building it again later can take in more
  // packets.
  return { from: session.startedAt, to: session.completedAt ?? new Date(), timezone, teamSessionId };
}
