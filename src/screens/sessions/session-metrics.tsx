/*
 * Shows the averages of a session as a row of short labels with values. Load, distance and
 * explosive movements also carry their distance from the norm in percent, worked out by
 * `percentOf`. Missing data appears as 0, so the row keeps its shape.
 */
import { observer } from 'mobx-react-lite';
import { BiometricsConversion } from '../../model/biometrics/conversion.client';
import type { TeamSessionDoc } from '../../model/sessions/sessions';
import { metricNames } from './results/metric-row';
import './session-metrics.css';

interface MetricsInputs {
  teamSessionDoc: Pick<TeamSessionDoc, 'teamId' | 'sessionData' | 'normalData'>;
}

/** How a player did on average, and how far that is from the team's norm. */
export const TeamSessionMetricsListItem = observer(function TeamSessionMetricsListItem({
  teamSessionDoc: { teamId, sessionData, normalData },
}: MetricsInputs) {
  const { avgLoad, loadPerMinute, avgDistance, avgNumJumps, avgExplosiveMovements } = sessionData ?? {};
  // Converted for display alone. The percentage below uses the stored average and the stored norm.
  const distance = BiometricsConversion.convertToTeamDistanceValue({ teamId, distance: avgDistance ?? 0 });
  // The label is also the key of its item and the key into `metricNames`, so it must be unique;
  // `as const` keeps its literal type for that lookup.
  const chips = [
    ['L', `${Math.round(avgLoad ?? 0)} (${percentOf(avgLoad, normalData?.avgLoad)}%)`],
    ['LPM', loadPerMinute ?? 0],
    ['D', `${distance ?? 0} (${percentOf(avgDistance, normalData?.avgDistance)}%)`],
    ['J', avgNumJumps ?? 0],
    ['EM', `${avgExplosiveMovements ?? 0} (${percentOf(avgExplosiveMovements, normalData?.avgExplosiveMovements)}%)`],
  ] as const;
  return (
    <ul className="session-metrics">
      {chips.map(([label, value]) => (
        <li key={label}>
          <abbr title={metricNames[label]}>{label}</abbr>
          <span>{value}</span>
        </li>
      ))}
    </ul>
  );
});

/** From a norm of nothing nobody can say how far it is. */
function percentOf(value: number | null | undefined, norm: number | null | undefined): number {
  // A value of 330 against a norm of 300 gives 30 / 300 * 100 = 10, and 240 gives -20. A missing
  // number becomes NaN and a norm of 0 leads to NaN or infinity, all of which end as 0.
  const percent = (((value ?? Number.NaN) - (norm ?? Number.NaN)) / (norm ?? Number.NaN)) * 100;
  return Number.isFinite(percent) ? Math.round(percent) : 0;
}
