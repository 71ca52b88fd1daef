/*
 * Carries out what the menus offer: delete a session, make or mail its report, export its data.
 * Both report actions first go through `coachOf`, which has the session's biometrics tagged and
 * gives the user the report is for. The exports fetch their text from the model and hand it to
 * `download`, which refuses anything but a string. Errors of the calls pass through to the caller,
 * apart from the one that `coachOf` rewords.
 */
import { saveTable } from '../../frame/data-utils';
import { exportPackets, PlayerBiometrics } from '../../model/biometrics/player-biometrics.client';
import { TimeUtils } from '../../model/people/time-utils.client';
import {
  CreateBiometricReportsData,
  sendSpecificDateBiometricReport,
} from '../../model/report-delivery/data-access.client';
import { Team } from '../../model/roster/team.client';
import { pathOf, ROUTES } from '../../model/routes';
import type { TeamSessionDoc } from '../../model/sessions/sessions';
import { TeamSession } from '../../model/sessions/team-session.client';
import { Failure } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { headCoachZone } from '../../ui/zones';
import { sessionIsGone } from './session-gone';

interface OfSession {
  teamSessionDoc: TeamSessionDoc;
}

interface PacketProgress {
  currentPacketIndex: number;
  totalPackets: number;
}

/** What a coach does with a session that is over. Each action fails with a reason that can be shown. */
export const TeamSessionActions = {
  async deleteTeamSession({ teamSessionDoc: { _id: teamSessionId, teamId } }: OfSession): Promise<void> {
    await TeamSession.deleteTeamSession({ teamId, teamSessionId });
  },

  /** Returns where the report is, once it is made. */
  async viewReport({ teamSessionDoc }: OfSession) {
    const { _id: teamSessionId, teamId, date } = teamSessionDoc;
    // Must come before the report is made: it has the biometrics tagged, and it stops here with a
    // clear reason if the session is gone.
    const userId = await coachOf(teamSessionDoc);
    // A falsy answer means that no report was made, so no address is returned for one.
    if (!(await CreateBiometricReportsData({ teamId, userId, reportDate: date, teamSessionId }))) {
      throw new Failure('no-data', 'There is no device data for this session.');
    }
    // The day in the address depends on the zone. A session at 01:00 UTC on 5 March is still on 4
    // March in New York, so the date is written in the head coach's zone.
    const timezone = headCoachZone(teamId);
    const reportDate = TimeUtils.getDateStringForTimezone({ timezone, dateObj: date, dateFormatStr: 'YYYY-MM-DD' });
    const teamName = Team.getOneTeamById({ teamId })?.teamName ?? '';
    // One object serves both as the parameters of the path and as the result, so the two can't
    // differ.
    const of = { reportType: 'Calyxa', reportDate, userId, teamId, teamName, teamSessionId };
    return { ...of, reportUrl: pathOf(ROUTES.GENERATED_TEAM_BIOMETRIC_REPORTS, of) };
  },

  async emailReport({ teamSessionDoc }: OfSession) {
    const { _id: teamSessionId, teamId, date: reportDate } = teamSessionDoc;
    const coachId = await coachOf(teamSessionDoc);
    await sendSpecificDateBiometricReport({ teamId, coachId, reportDate, teamSessionId });
    return { teamId, teamSessionId, message: 'Email Sent!' };
  },

  /** A line for each player, or for each player in each drill. */
  async exportSummaryCSV({ teamSessionDoc, withTags = false }: OfSession & { withTags?: boolean }): Promise<void> {
    const { _id: teamSessionId, teamId } = teamSessionDoc;
    const asked = { teamSessionId, teamId, mode: 'rawData', includePlayerName: true } as const;
    // Without tags the rows are grouped by player. The query by tag gets no `groupBy`.
    const csv = await (withTags
      ? PlayerBiometrics.getStatsPerPlayerForSessionByTag(asked)
      : PlayerBiometrics.getStatsPerPlayerForSession({ ...asked, groupBy: '$playerId' }));
    download(teamSessionDoc, withTags ? 'summary-tags' : 'summary', csv);
  },

  /** Every packet. */
  async exportCSV({
    teamSessionDoc,
    onProgress,
  }: OfSession & { onProgress?: (progress: PacketProgress) => void }): Promise<void> {
    const { _id: teamSessionId, teamId } = teamSessionDoc;
    const csv = await exportPackets({ teamId, teamSessionId }, ({ startPacket, packetsInBatch, totalPackets }) => {
      // A batch of 200 from packet 400 on reports 600 of 1000. The last one, 800 + 200, reaches
      // the total and isn't reported, so no progress notice follows from it.
      const currentPacketIndex = startPacket + packetsInBatch;
      if (currentPacketIndex < totalPackets) onProgress?.({ currentPacketIndex, totalPackets });
    });
    download(teamSessionDoc, 'full', csv);
  },
};

/** Whose report it will be. Of a session that is gone the server says only that it has no day. */
async function coachOf({ _id: teamSessionId, teamId }: TeamSessionDoc): Promise<string> {
  try {
    // Called for its effect and its errors; the answer isn't used. Both flags are off, as the
    // report is made or sent by the caller afterwards.
    await TeamSession.tagPlayerBiometrics({ teamId, teamSessionId, createReport: false, retag: false });
    return account.userId ?? '';
  } catch (error) {
    // This one code is reworded. Any other error is thrown on unchanged and keeps its own reason.
    const isGone = error instanceof Failure && error.error === 'teamSession-upsert-error';
    throw isGone ? new Failure('no-session', sessionIsGone) : error;
  }
}

/** A session without packets has no text. */
function download({ _id, teamId }: TeamSessionDoc, kind: string, csv: unknown): void {
  if (typeof csv !== 'string') throw new Failure('no-data', 'This session has no data to export.');
  // Session `s1` of team `lions` gives `s1-lions-full-team_biometrics_data.csv`. The kind keeps
  // the three exports of a session apart.
  saveTable(`${_id}-${teamId}-${kind}-team_biometrics_data.csv`, csv);
}
