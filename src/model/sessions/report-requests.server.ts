/** What sessions ask of the reports. None are built yet, so nothing happens. */

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

/** Has the session's report sent when the team wants it. */
export const scheduleSessionReport = async (_: OfSession): Promise<void> => {};

export const createTeamBiometricReportData = async (
  _: OfSession & { userId: string | null; reportDate: Date },
): Promise<void> => {};

export const sendSpecificDateBiometricReport = async (
  _: OfSession & { coachId: string | null; reportDate: Date },
): Promise<void> => {};
