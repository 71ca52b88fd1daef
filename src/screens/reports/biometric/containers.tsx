/*
 * Connects the addresses of printed reports to their data and their forms. Each container gives
 * `PrintedReport` a function that turns an address into a request and another that renders the
 * report it yields. For a session or day, the address also names the form to print, while the
 * weekly report has a single form.
 */
import type { ReactNode } from 'react';
import {
  GetBiometricReportsData,
  GetBiometricWeeklyReportsData,
} from '../../../model/report-delivery/data-access.client';
import { Empty } from '../../../ui/kit/states';
import { PrintedReport, type ReportAddress } from '../printed/printed-report';
import { CalyxaReport } from './calyxa-report';
import { CalyxaWeeklyReport } from './calyxa-weekly-report';
import { HalvexReport } from './halvex-report';
import type { FormInputs } from './session-sections';

/** The pages of the stored biometric reports. */

/** The forms by the names that addresses have for them. Any other name gets the usual one. */
const forms: ReadonlyMap<string, (inputs: FormInputs) => ReactNode> = new Map([['Halvex', HalvexReport]]);

export function GeneratedBiometricReportsView({ reportType, ...inputs }: FormInputs & { reportType: string }) {
  // The name must match a key of the map exactly, capitals included. `Halvex` gets its own form,
  // and an unknown or empty name falls back to `CalyxaReport`.
  const Form = forms.get(reportType) ?? CalyxaReport;
  return <Form {...inputs} />;
}

/**
 * Picks the fields the request needs. The form's name and the team's name stay behind, as they
 * matter only for rendering.
 */
const sessionOrDay = ({ userId, teamId, reportDate, teamSessionId, pdfSig }: ReportAddress) =>
  GetBiometricReportsData({ userId, teamId, reportDate, teamSessionId, pdfSig });

export const GeneratedBiometricReportsContainer = () => (
  <PrintedReport ask={sessionOrDay} missing={noneFound}>
    {(report, { reportType, teamName }) => (
      <GeneratedBiometricReportsView reportType={reportType} report={report} teamName={teamName} />
    )}
  </PrintedReport>
);

/**
 * Declared below the container that uses it, which works because the container reads it on
 * rendering, after the module has loaded.
 */
const noneFound = ({ teamName, reportDate }: ReportAddress) => (
  <Empty>
    <b>No Biometrics Reports Data Found</b>
    <br />
    Team: {teamName}
    <br />
    Date: {reportDate}
  </Empty>
);

/**
 * The weekly request knows the address's user as `coachId`, hence the renaming. It takes no
 * session, since it covers a week.
 */
const weekOf = ({ userId: coachId, teamId, reportDate, pdfSig }: ReportAddress) =>
  GetBiometricWeeklyReportsData({ coachId, teamId, reportDate, pdfSig });

export const GeneratedBiometricWeeklyReportsContainer = () => (
  <PrintedReport ask={weekOf}>
    {(report, { teamName }) => <CalyxaWeeklyReport report={report} teamName={teamName} />}
  </PrintedReport>
);
