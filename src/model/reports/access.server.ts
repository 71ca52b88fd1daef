import { caller } from '../../platform/ddp/caller.server';
import { isSecret } from '../../platform/same-secret.server';
import { settings } from '../../platform/settings.server';
import { headCoachOf, maySeeTeam } from '../people/access';
import { callingUser } from '../people/access.server';
import { teams, users } from '../people/records.server';
import type { UserDoc } from '../people/roster';

/** Whose report of which team is meant. */
export interface ReportOf {
  teamId: string;
  coachId: string;
}

interface ReportOfUser {
  teamId: string;
  userId: string;
  pdfSig?: string | undefined;
}

/** For calls that name the coach as the user. */
export const reportOf = ({ teamId, userId, pdfSig }: ReportOfUser) => ({ teamId, coachId: userId, pdfSig });

/** The coach's own reports, or those of the head coach whose team an assistant looks after. */
export const ownReports = async (report: ReportOf): Promise<boolean> => mayHave(await callingUser(), report);

export async function mayHave(user: UserDoc | undefined, { teamId, coachId }: ReportOf): Promise<boolean> {
  const team = await teams.get(teamId);
  if (!user || !team || !maySeeTeam(user, team)) return false;
  return coachId === user._id || coachId === headCoachOf(user, teamId);
}

/**
 * Who reads a report: the caller, whose own it is, or the person for whom the server prints its page. Nobody else gets an
 * answer. The reader sees the players in it that this person may see.
 *
 * In the server's own browser nobody is signed in. The address of the page that it prints has the server's signature as
 * `pdfSig`, which the page hands on with its question as it is, and its user agent names the person (`printerFor`). Without
 * the signature that name says nothing.
 */
export async function readerOf({
  pdfSig,
  ...report
}: ReportOf & { pdfSig?: string | undefined }): Promise<string | undefined> {
  const user = (await callingUser()) ?? (await printedFor(pdfSig, report.coachId));
  return (await mayHave(user, report)) ? user?._id : undefined;
}

const printer = 'Electron';

/** What the browser says that it is while it prints for the person. */
export const printerFor = (personId: string): string =>
  `Mozilla/5.0 ${printer}/1.0 For/${encodeURIComponent(personId)}`;

async function printedFor(pdfSig: string | undefined, coachId: string): Promise<UserDoc | undefined> {
  const { userAgent = '' } = caller() ?? {};
  if (!userAgent.includes(printer) || !isSecret(pdfSig, settings().pdfSignature)) return undefined;
  const [, personId] = / For\/(\S+)/.exec(userAgent) ?? [];
  return users.get(personId ? decodeURIComponent(personId) : coachId);
}
