/*
 * Compares the daily loads of two training groups over a range of dates. The container keeps the
 * range and fetches the loads of all groups at once; `Comparison` keeps which two are chosen, and
 * `weeksOf` cuts their loads into one chart per week. Choosing other groups therefore needs no new
 * request, while a new range does.
 */
import { useState } from 'react';
import { forTeam } from '../../../frame/for-team';
import { GetTeamDailyLoadsByGroup } from '../../../model/report-delivery/data-access.client';
import { endOfDay, startOfDay } from '../../../platform/time/zones';
import { ReportMultiBarLineGraph } from '../../../ui/charts/report/report-multi-bar-line-graph';
import { colors } from '../../../ui/colors';
import { ChoiceField } from '../../../ui/kit/choice-field';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import { Empty } from '../../../ui/kit/states';
import { headCoachZone } from '../../../ui/zones';
import { daysAgo, ReportsCalendar } from '../delivery/report-dates';
import { type GroupLoads, weeksOf } from './weeks';
import './analysis.css';

/** The daily loads of two groups beside each other, a chart a week. */
export const MonthlyLoadContainer = forTeam(function MonthlyLoadContainer({ teamId }) {
  // The range starts out as the fourteen days that end yesterday, leaving out today.
  const [dateRange, setDateRange] = useState(() => ({ startDate: daysAgo(14), endDate: daysAgo(1) }));
  const loads = useLoadedOf({ teamId, ...dateRange }, async (of) => {
    // By the team's clock, as the loads: with another one the last day picked could be the next there.
    const zone = headCoachZone(of.teamId);
    // The range is widened to whole days, from the start of the first to the end of the last, so a
    // single picked day still covers all of its loads.
    const answer = await GetTeamDailyLoadsByGroup({
      teamId: of.teamId,
      startDate: startOfDay(of.startDate, zone),
      endDate: endOfDay(of.endDate, zone),
    });
    return answer?.groupDailyLoad;
  });
  return (
    <div className="card-column card-column--wide analysis">
      <div className="card card-fields analysis__whole">
        <ReportsCalendar dateRange={dateRange} setDateRange={setDateRange} isDateRange />
      </div>
      <LoadedView of={loads} failure="No Data Available">
        {(groups) => <Comparison key={`${dateRange.startDate} ${dateRange.endDate}`} groups={groups} />}
      </LoadedView>
    </div>
  );
});

function Comparison({ groups }: { groups: readonly GroupLoads[] }) {
  // These are places in `groups`, not ids. They hold as long as the list does: the container's key
  // contains the dates, so a new range starts again with the first two groups.
  const [chosen, choose] = useState<readonly [number, number]>([0, 1]);
  // Either may be `undefined` when there are fewer groups, which is why both are checked again
  // before the charts are drawn.
  const [one, another] = [groups[chosen[0]], groups[chosen[1]]];
  if (groups.length < 2) return <Empty>To compare groups, this team needs two of them.</Empty>;
  // One day with a load other than zero, in any group, is enough. The two chosen groups may still
  // have none.
  const hasLoads = groups.some(({ groupTotalLoad }) => groupTotalLoad.some((day) => day.groupTotalLoad));
  if (!hasLoads) return <Empty>No Data Available</Empty>;
  // Replaces one place and keeps the other: from [0, 1], picking the fourth group in the second
  // field gives [0, 3].
  const menu = (place: 0 | 1, label: string) => (
    <ChoiceField
      label={label}
      choices={groups.map(({ groupName }) => groupName)}
      value={chosen[place]}
      change={(value) => choose(place === 0 ? [value, chosen[1]] : [chosen[0], value])}
    />
  );
  // The bars carry only positions along the axis, and `formatX` looks up the day's label for each.
  // The first label also serves as the key of its week, so no two weeks may start with the same
  // one.
  return (
    <>
      <div className="card analysis__whole">
        <p>Choose two groups to compare</p>
        <div className="card-fields">
          {menu(0, 'First group')}
          {menu(1, 'Second group')}
        </div>
      </div>
      {one &&
        another &&
        weeksOf(one, another).map((week, index) => (
          <div key={week.labels[0]} className="card">
            <ReportMultiBarLineGraph
              chartId={`week${index}`}
              height={175}
              bar1={{ key: one.groupName, color: colors.blue, values: week.one }}
              bar2={{ key: another.groupName, color: colors.red, values: week.another }}
              formatX={(at) => week.labels[at]}
            />
          </div>
        ))}
    </>
  );
}
