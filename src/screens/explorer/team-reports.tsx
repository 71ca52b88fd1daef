/*
 * Holds the session type, view and dates that the three report views share, and draws the chosen
 * view with them. useDates keeps the period and its two dates in one state value, so they change
 * together and reach the view as props. Coming back to the page after a while renews a period's
 * dates, but leaves dates picked by hand alone.
 */
import { useEffect, useState } from 'react';
import { forTeam } from '../../frame/for-team';
import { headCoachZone } from '../../ui/zones';
import { DateRangeSelector } from './date-range-selector';
import { TeamReportsDrillsView } from './drills-view';
import { sessionTypeOptions, TeamReportsSideNav, TeamReportsTopNav } from './navigation';
import { type DateRange, rangeOf } from './periods';
import { TeamReportsPlayersView } from './players-view';
import { TeamReportsTeamView } from './team-view';
import './team-reports.css';

const views = [
  { label: 'Team', View: TeamReportsTeamView },
  { label: 'Players', View: TeamReportsPlayersView },
  { label: 'Drills', View: TeamReportsDrillsView },
] as const;

/** Days, players or drills of a season in one table. */
export const TeamReports = forTeam(function TeamReports({ teamId }) {
  const zone = headCoachZone(teamId);
  // Both are positions in lists: sessionType in sessionTypeOptions, view in views. They live here,
  // above the views, so a change of view keeps the session type and the dates.
  const [sessionType, setSessionType] = useState(0);
  const [view, setView] = useState(0);
  const { period, startDate, endDate, choosePeriod, chooseDates } = useDates(zone);
  const { View } = views[view] ?? views[0];
  return (
    <div className="reports">
      <TeamReportsSideNav
        selectedSessionTypeIndex={sessionType}
        onSessionTypeSelect={setSessionType}
        views={views.map(({ label }) => label)}
        selectedViewIndex={view}
        onViewSelect={setView}
      />
      <div className="reports__main">
        <div className="reports__time">
          <TeamReportsTopNav selectedIndex={period} onSelect={choosePeriod} />
          <DateRangeSelector
            startDate={startDate}
            endDate={endDate}
            zone={zone}
            isCustom={period === custom}
            onChange={chooseDates}
          />
        </div>
        <View
          teamId={teamId}
          zone={zone}
          startDate={startDate}
          endDate={endDate}
          sessionTypes={sessionTypeOptions[sessionType]?.sessionTypes ?? []}
        />
      </div>
    </div>
  );
});

/** In place of a period, while the dates are picked by hand. */
const custom = -1;
/**
 * The period on opening. The same number selects the entry in TeamReportsTopNav, so the two must
 * agree.
 */
const last21Days = 1;
/** Milliseconds after which a period has moved on when the page comes back into sight. */
const outdated = 300_000;

/** A period ends at the moment when it is chosen. */
const upToNow = (period: number, zone: string) => ({ period, ...rangeOf(period, new Date(), zone) });

function useDates(zone: string) {
  const [dates, setDates] = useState(() => upToNow(last21Days, zone));
  // Runs again after each change of dates, so look compares with the end now shown and not with an
  // earlier one.
  useEffect(() => {
    const { period, endDate } = dates;
    const look = () => {
      // With an end of 10:00, a return at 10:04 changes nothing and one at 10:06 moves the end to
      // 10:06.
      const isOld = Date.now() - endDate.getTime() > outdated;
      if (document.visibilityState === 'visible' && period !== custom && isOld) {
        setDates(upToNow(period, zone));
      }
    };
    document.addEventListener('visibilitychange', look);
    return () => document.removeEventListener('visibilitychange', look);
  }, [dates, zone]);
  return {
    ...dates,
    // Choosing the period that is already selected also moves its end to now.
    choosePeriod: (period: number) => setDates(upToNow(period, zone)),
    chooseDates: (range: DateRange) => setDates({ period: custom, ...range }),
  };
}
