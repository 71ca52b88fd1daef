import { headCoachOf } from '../roster/access';
import { callingUser, coachOfTeam } from '../roster/access.server';

/** Whose report of which team is meant. */
export interface ReportOf {
  teamId: string;
  coachId: string;
}

/** The coach's own reports, or those of the head coach whose team an assistant looks after. */
export async function ownReports({ teamId, coachId }: ReportOf): Promise<boolean> {
  const [user, mayAct] = await Promise.all([callingUser(), coachOfTeam({ teamId })]);
  return mayAct && user !== undefined && (coachId === user._id || coachId === headCoachOf(user, teamId));
}

/**
 * Who reads a report: the caller, whose own it is, or the person for whom the server prints its page. Nobody else gets an
 * answer.
 */
export async function readerOf(report: ReportOf & { pdfSig?: string | undefined }): Promise<string | undefined> {
  return (await ownReports(report)) ? (await callingUser())?._id : undefined;
}
