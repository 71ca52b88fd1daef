import { pdfOf } from '../../platform/browser/browser.server';
import { settings } from '../../platform/settings.server';
import type { Day } from '../../platform/time/zones';
import { getTimezoneForCoach } from '../people/zones.server';
import { printerFor, type ReportOf } from '../reports/access.server';
import { parametersIn, pathOf, ROUTES } from '../routes';
import type { ReportKind } from './send-times';

/** A file as it comes and goes with reports: a printed page, or a table. */
export interface ReportFileRecord {
  filename: string;
  data: Uint8Array | string;
}

/** A page that the server prints. */
export interface ReportPage {
  path: string;
  filename: string;
  report: ReportOf;
  kind: ReportKind;
  /** The day that it is about, or the last one. */
  day: Day;
}

/** The pages that are printed, and how their files are called. A week's address also fits the pattern of a day. */
const printed = [
  [ROUTES.GENERATED_TEAM_BIOMETRIC_WEEKLY_REPORTS, 'Weekly Biometric Report', 'biometricWeekly'],
  [ROUTES.GENERATED_TEAM_BIOMETRIC_REPORTS, 'Biometric Report', 'biometric'],
  [ROUTES.GENERATED_TEAM_DAILY_WELLNESS_REPORTS, 'Daily Wellness Report', 'daily'],
  [ROUTES.GENERATED_TEAM_WEEKLY_REPORTS, 'Weekly Report', 'weekly'],
] as const;

/**
 * The page that an address names, made anew of what it says: it is one of this server, whatever host the address has. Nothing
 * for any other page.
 */
export function reportPageAt(address: string): ReportPage | undefined {
  const { rootUrl } = settings();
  if (!URL.canParse(address, rootUrl)) return undefined;
  const { pathname, searchParams } = new URL(address, rootUrl);
  for (const [pattern, name, kind] of printed) {
    const of = parametersIn(pattern, pathname);
    const { userId, teamId, teamName, reportDate } = of ?? {};
    if (!of || !userId || !teamId || !reportDate) continue;
    const query = { groupOnly: searchParams.get('groupOnly'), ocId: searchParams.get('ocId') };
    const title = [teamName, name, reportDate].join(' ').replace(/[^\p{L}\p{M}\p{N} ._-]/gu, '');
    const report = { teamId, coachId: userId };
    return { path: pathOf(pattern, of, query), filename: `${title}.pdf`, report, kind, day: reportDate };
  }
  return undefined;
}

/** Prints the page as the person may see it. Fails when it has nothing to show. */
export async function printReport(
  { path, filename }: ReportPage,
  personId: string,
  { isAwaited = false } = {},
): Promise<ReportFileRecord> {
  const { rootUrl, pdfSignature } = settings();
  const address = new URL(path, rootUrl);
  address.searchParams.set('pdfSig', pdfSignature);
  const timezoneId = (await getTimezoneForCoach(personId)) ?? 'UTC';
  const data = await pdfOf(address.href, {
    until: '#pdf-content-area[data-whole]',
    unless: '#pdf-content-area[data-failed]',
    isAwaited,
    owner: `user ${personId}`,
    as: { userAgent: printerFor(personId), timezoneId },
    paper: { preferCSSPageSize: true },
  });
  return { filename, data };
}
