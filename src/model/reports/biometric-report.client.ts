import { serverOrigin } from '../../platform/phone-shell';
import { account } from '../../platform/server.client';
import { zoneHere } from '../../platform/time/zone-names';
import { getTimezoneForCoach } from '../people/zones.client';
import { biometricReportPath, getBiometricFormType, getReportText, type ReportPage } from './biometric-report';

/** The clock by which the signed-in coach chooses the day of a report. */
const ownZone = (): string => (account.userId && getTimezoneForCoach(account.userId)) || zoneHere();

/** Where the printed page of a biometric report is, and what the mail says that brings it. */
export const ReportsBiometricData = {
  getBiometricFormType,
  getReportUrl: (page: Omit<ReportPage, 'timezone'>): string =>
    serverOrigin() + biometricReportPath({ ...page, timezone: ownZone() }),
  getReportText: (mail: Omit<Parameters<typeof getReportText>[0], 'timezone'>) =>
    getReportText({ ...mail, timezone: ownZone() }),
};
