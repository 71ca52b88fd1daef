/*
 * Lists the team's reports in sections, each row leading to its screen. The sending times are
 * loaded beside that, one request for each kind that can be mailed, and turned into a map from
 * kind to sentence. A row looks itself up there by its `mailed` kind and shows the sentence as a
 * note.
 */
import { withTeam } from '../../frame/for-team';
import { masterController } from '../../frame/master-controller';
import { goTo } from '../../frame/navigation';
import { GetReportSendTimesForTeam } from '../../model/report-delivery/data-access.client';
import { type ReportKind, reportKinds, switchOf } from '../../model/report-delivery/send-times';
import type { RouteKey } from '../../model/routes';
import { useLoadedOf } from '../../ui/kit/loaded';
import { Row } from '../../ui/kit/rows';
import { whenItComes } from './delivery/when-it-comes';
import './report-list.css';

interface Entry {
  text: string;
  key: RouteKey;
  /** What of it comes by mail. */
  mailed?: ReportKind;
}

/**
 * An entry without `mailed` never shows a note, so a report that starts to come by mail needs its
 * kind set here.
 */
const sections: readonly (readonly [heading: string, entries: readonly Entry[]])[] = [
  [
    'Wellness',
    [
      { text: 'Correlations', key: 'COACH_SETTINGS_REPORTS_CORRELATIONS' },
      { text: 'Trends', key: 'COACH_SETTINGS_REPORTS_TRENDS' },
      { text: 'Daily Report', key: 'COACH_SETTINGS_REPORTS_DAILY_REPORTS', mailed: 'daily' },
      { text: 'Weekly Report', key: 'COACH_SETTINGS_REPORTS_WEEKLY_REPORTS', mailed: 'weekly' },
      { text: 'Player Distribution', key: 'COACH_SETTINGS_REPORTS_PLAYER_DISTRIBUTION' },
      {
        text: 'Survey Compliance',
        key: 'COACH_SETTINGS_REPORTS_SURVEY_COMPLIANCE_REPORT',
        mailed: 'surveyCompliance',
      },
      { text: 'Survey Delivery Report', key: 'COACH_SETTINGS_SURVEY_DELIVERY_REPORT' },
      { text: 'CSV Weekly Data Dump', key: 'COACH_SETTINGS_REPORTS_CSV_WEEKLY_DATA_DUMP', mailed: 'CSVWeeklyDump' },
    ],
  ],
  [
    'Calyxa',
    [
      { text: 'Monthly Load Calendar', key: 'COACH_SETTINGS_REPORTS_MONTHLY_LOAD' },
      { text: 'Biometric Report', key: 'COACH_SETTINGS_REPORTS_BIOMETRIC_REPORTS', mailed: 'biometric' },
      {
        text: 'Biometric Weekly Report',
        key: 'COACH_SETTINGS_REPORTS_BIOMETRIC_WEEKLY_REPORTS',
        mailed: 'biometricWeekly',
      },
      { text: 'Biometric CSV Data', key: 'COACH_SETTINGS_REPORTS_BIOMETRIC_CSV_DATA' },
    ],
  ],
];

/** The way to every report of the team, and which of them come by mail, and when. */
export const ReportList = withTeam(function ReportList({ teamId }) {
  const { userId } = masterController;
  const times = useLoadedOf({ teamId, userId }, async (of) => {
    const asked = { teamId: of.teamId, coachId: of.userId };
    // The requests run side by side. If one of them fails, the whole load fails and no kind gets
    // its time from it.
    const all = await Promise.all(
      reportKinds.map((typeOfReport) => GetReportSendTimesForTeam({ ...asked, typeOfReport })),
    );
    return new Map(
      all.flatMap((record, index) => {
        // `Promise.all` keeps the order of its input, so the place of a record tells its kind.
        const kind = reportKinds[index];
        // A missing record or one that is switched off gives an empty list, which `flatMap` drops.
        // The kind is spread in last, so it holds over whatever the record says.
        return kind && record?.[switchOf[kind]] ? [[kind, whenItComes({ ...record, typeOfReport: kind })]] : [];
      }),
    );
  });
  // The rows don't wait for the times: until the answer is there they stand without notes and can
  // already be tapped.
  return (
    <nav className="report-list">
      {sections.map(([heading, entries]) => (
        <section key={heading}>
          <h2>{heading}</h2>
          <div className="card card--flush card--page">
            {entries.map(({ text, key, mailed }) => (
              <Row key={key} note={mailed && times.answer?.get(mailed)} onTouchTap={() => goTo(key, { teamId })}>
                {text}
              </Row>
            ))}
          </div>
        </section>
      ))}
    </nav>
  );
});
