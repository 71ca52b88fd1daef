/*
 * Declares the four collections of reports and the one way of storing into them. `storeReport`
 * keeps one record for each key it is given, so a later build overwrites the earlier one in full,
 * stale fields included.
 */
import { type Collection, collection } from '../../platform/store/collection.server';
import { transaction } from '../../platform/store/database.server';
import type { Selector } from '../../platform/store/documents';
import type { ReportsBiometricDataDoc } from './biometric-report';
import type { ReportsBiometricWeeklyDataDoc } from './biometric-weekly-report';
import type { StoredReport } from './stored-report';
import type { ReportsDataDoc } from './wellness-report';
import type { ReportsWeeklyDataDoc } from './wellness-weekly-report';

const byDay = { index: ['teamId', 'reportDate'], together: [['teamId', 'reportDate']] };

/**
 * An `index` after the spread replaces that of `byDay`, so its names have to be repeated.
 * `together` comes along unchanged.
 */
export const biometricReports = collection<ReportsBiometricDataDoc>('reportsbiometricdata', {
  ...byDay,
  index: [...byDay.index, 'biometricReportType', 'teamSessionId'],
});
export const biometricWeeklyReports = collection<ReportsBiometricWeeklyDataDoc>('reportsbiometricweeklydata', byDay);
export const wellnessReports = collection<ReportsDataDoc>('reportsdata', byDay);
export const wellnessWeeklyReports = collection<ReportsWeeklyDataDoc>('reportsweeklydata', byDay);

/** Stores a report whole, in the place of the one with the same key if there is one. Returns its id. */
export const storeReport = <T extends StoredReport>(
  reports: Collection<T>,
  key: Selector<T>,
  figures: Omit<T, '_id'>,
): Promise<string> =>
  transaction(async () => {
    // Set after the spread, so the time of storing wins. Reading a weekly biometric report sorts
    // by it to find the newest.
    const report: Omit<T, '_id'> = { ...figures, builtAt: new Date() };
    const { id, inserted } = await reports.upsert(key, { $set: report as Partial<T> });
    if (!inserted) {
      // `$set` leaves other stored fields alone. If the old record had `teamGroupsLoad` and the
      // new figures lack it, the old loads would stay beside new totals, so it is unset. `_id`
      // isn't in `report` either and must be spared.
      const isOld = (name: string) => name !== '_id' && !Object.hasOwn(report, name);
      await reports.updateMany({ _id: id } as Selector<T>, (stored) => ({
        $unset: Object.fromEntries(
          Object.keys(stored)
            .filter(isOld)
            .map((name) => [name, true]),
        ),
      }));
    }
    return id;
  });
