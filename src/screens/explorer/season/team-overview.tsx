/*
 * Draws the load of a team over a range of days as one bar chart, with two date fields above it.
 * The days are kept as calendar days in the head coach's zone, and the question turns them into
 * the first and last moments of the range. A new team or day asks again, and an empty answer shows
 * a sentence in place of the chart.
 */
import { useState } from 'react';
import { forTeam } from '../../../frame/for-team';
import type { MeanLoadPointRecord } from '../../../model/biometrics/mean-loads.server';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { addDays, dayOf, endOfDay, startOfDay } from '../../../platform/time/zones';
import { ReportBarGraph } from '../../../ui/charts/report/report-bar-graph';
import { colors } from '../../../ui/colors';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import { DateField } from '../../../ui/kit/moment-fields';
import { Empty } from '../../../ui/kit/states';
import { headCoachZone } from '../../../ui/zones';

/** `x` is a moment in the answer, and a place in a chart. */
const asPoint = ({ label, value, color }: MeanLoadPointRecord) => ({ label, value, color });

/** How hard the team worked, every five minutes. */
export const TeamOverview = forTeam(function TeamOverview({ teamId }) {
  const zone = headCoachZone(teamId);
  // The chart opens on yesterday: on 10 March this is 9 March in the coach's zone, whatever the
  // zone of the device.
  const [startDate, setStartDate] = useState(() => addDays(dayOf(new Date(), zone), -1));
  // Starts as the same day, so the first range is one day long. The value is copied once; moving
  // the start later leaves the end where it is.
  const [endDate, setEndDate] = useState(startDate);
  // One day chosen twice still spans that whole day, from its start to its end.
  const loads = useLoadedOf({ teamId, startDate, endDate }, (of) =>
    PlayerBiometrics.getRpeLoadForTeamByInterval({
      teamId: of.teamId,
      startDate: startOfDay(of.startDate, zone),
      endDate: endOfDay(of.endDate, zone),
    }),
  );
  return (
    <div className="card-column card-column--wide">
      <div className="card card-fields">
        <DateField label="Start Date" value={startDate} change={setStartDate} />
        <DateField label="End Date" value={endDate} change={setEndDate} />
      </div>
      <LoadedView of={loads} failure="The chart could not be loaded.">
        {(values) =>
          values.length > 0 ? (
            <section className="card">
              <ReportBarGraph
                chartId="playerLoadOverTime"
                graphData={{ key: 'Load', color: colors.blue, values: values.map(asPoint) }}
                height={150}
                xAxisLabel="Time"
                yAxisLabel="Load"
                isTime
                showLabelsInBars
                numTicks={15}
                includeBrush
              />
            </section>
          ) : (
            <Empty>No device has sent data on these days.</Empty>
          )
        }
      </LoadedView>
    </div>
  );
});
