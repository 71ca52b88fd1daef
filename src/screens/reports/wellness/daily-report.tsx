/*
 * Lays out one day's wellness record as a list of printed sheets. The team's sheet and the groups'
 * sheet are built here, and the players' sheets come from wellnessTables. With `groupOnly` the
 * first two are left out. The fields of the record may be absent, so the parts fall back to empty
 * lists, zero or undefined, and an empty record still gives a page. ReportSheets then gets the
 * finished list together with a name made of team, title and date.
 */
import type { ReportsDataDoc, WellnessReports } from '../../../model/reports/wellness-report';
import { ScatterPlot } from '../../../ui/charts/report/scatter-plot';
import { ZScoreGraph } from '../../../ui/charts/report/z-score-graph';
import { ReportHeader, reportedDates } from '../printed/report-header';
import { PlayerCounts } from '../printed/report-status';
import { ReportSheets } from '../printed/sheets';
import { GroupScoresTable } from './group-tables';
import { wellnessTables } from './player-table';
import './wellness-reports.css';

/** A day's record, as its page has it. */
export type DailyReport = Partial<ReportsDataDoc> & Pick<WellnessReports['data'][number], 'groupsForCoach'>;

interface DailyInputs {
  /** Empty where there is none. */
  report: DailyReport;
  teamName: string;
  /** A day such as "2026-03-09". */
  reportDate: string;
  /** Only what an assistant gets: the players of the own groups. */
  groupOnly?: boolean;
}

/**
 * Stands in the header and in the name of the sheets, so both change together.
 */
const title = 'Daily Wellness Report';

/** How a team's players are today: the team on the first sheet, its groups on the second, then every player. */
export function GeneratedDailyReportsView({ report, teamName, reportDate, groupOnly }: DailyInputs) {
  // These defaults replace only undefined, which is what an empty record gives for each field.
  const { teamStats, teamBreakdown, teamGroupsWithPlayerDocs: groups = [] } = report;
  const { bodyScoreGroup = [], mindScoreGroup = [] } = report;
  // Built with `groupOnly` too, but elements that are not put into the sheets are never rendered,
  // so their charts don't run.
  const team = [
    <div key="team" className="wellness-day">
      <ReportHeader
        reportTitle={title}
        reportDate={reportDate}
        teamName={teamName}
        teamStatusColor={teamStats?.teamStatusColor}
      />
      {!teamStats && <p>There is no report for this day.</p>}
      <div className="report-line">
        <h2>7-Day Team Breakdown</h2>
        <span>({teamBreakdown?.allCount ?? 0} players):</span>
        <PlayerCounts {...teamBreakdown} />
      </div>
      <div className="report-pair">
        <section>
          <h2>Body (7-Day Trend)</h2>
          <ZScoreGraph
            chartId="body"
            graphData={{ zScores: bodyScoreGroup }}
            {...trendSize}
            zone={report.teamZone ?? report.timezone}
            noLabel
          />
        </section>
        <section>
          <h2>Mind (7-Day Trend)</h2>
          <ZScoreGraph
            chartId="mind"
            graphData={{ zScores: mindScoreGroup }}
            {...trendSize}
            zone={report.teamZone ?? report.timezone}
            noLabel
          />
        </section>
      </div>
      <div className="report-pair">
        <section>
          <h2>Player Distribution</h2>
          <ScatterPlot chartId="players" {...plotSize} graphData={report.playersVsTeamScatterPlotData ?? []} />
        </section>
        <section>
          <h2>Group Distribution</h2>
          <ScatterPlot
            chartId="groups"
            {...plotSize}
            graphData={report.groupsVsTeamScatterPlotData ?? []}
            forceScatterX={narrow}
            forceScatterY={narrow}
          />
        </section>
      </div>
    </div>,
    <div key="groups">
      <h2>Group Status Breakdown</h2>
      <GroupScoresTable teamStats={teamStats} groups={groups} />
    </div>,
  ];
  const players = wellnessTables({ report, teamName });
  // With three sheets of players, an assistant gets 3 sheets and a head coach 2 + 3 = 5.
  const sheets = groupOnly ? players : [...team, ...players];
  // An assistant's groups may have no players.
  if (sheets.length === 0) sheets.push(<p key="none">There are no players to report on.</p>);
  // Whether the report is empty goes by the team's stats and not by the number of sheets, which is
  // at least one by now.
  return (
    <ReportSheets
      name={`${teamName} · ${title} · ${reportedDates({ reportDate })}`}
      isEmpty={!teamStats}
      sheets={sheets}
    />
  );
}

/**
 * These sizes stand below the view but are read only when it renders, after the whole module has
 * run.
 */
const trendSize = { chartWidth: 350, chartHeight: 200 };
const plotSize = { width: 230, height: 260 };
/**
 * Given for both axes of the group plot only; the player plot gets no such range.
 */
const narrow = [-0.25, 0.25] as const;
