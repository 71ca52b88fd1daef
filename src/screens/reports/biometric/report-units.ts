import { TeamUnits } from '../../../model/biometrics/team-units';
import type { TeamDoc } from '../../../model/people/roster';

/** The units that come with a report: whoever prints it knows no team, and a coach may be looking at another one. */
export function reportUnits(metrics: Partial<TeamDoc['metrics']> | undefined) {
  const units = new TeamUnits();
  units.setTeamMetrics({ distance: 'miles', speed: 'mph', ...metrics });
  const unit = {
    distance: units.getTeamUnitsShortHand({ metricType: 'distance' }) ?? '',
    speed: units.getTeamUnitsShortHand({ metricType: 'speed' }) ?? '',
  };
  const distance = (miles: number | null | undefined) =>
    units.convertToTeamDistanceValue({ distance: miles ?? 0 }) ?? 0;
  const speed = (stored: number | null | undefined) => units.convertToTeamSpeedValue({ speed: stored ?? 0 }) ?? 0;
  const distanceFigure = (miles: number | null | undefined) =>
    distance(miles).toFixed(wholeUnits.includes(unit.distance) ? 0 : 2);
  const speedFigure = (stored: number | null | undefined) => speed(stored).toFixed(2);
  return {
    unit,
    distance,
    speed,
    distanceFigure,
    speedFigure,
    /** Nothing to sum up is no distance of 0. */
    distanceText: (miles: number | null | undefined) =>
      isKnown(miles) ? `${distanceFigure(miles)} ${unit.distance}` : '–',
    speedText: (stored: number | null | undefined) => (stored ? `${speedFigure(stored)} ${unit.speed}` : ''),
  };
}

/** Yards and metres have no decimals. */
const wholeUnits = ['yds', 'm'];

export type ReportUnits = ReturnType<typeof reportUnits>;

const isKnown = (value: number | null | undefined): value is number =>
  typeof value === 'number' && Number.isFinite(value);

/** A figure, or a dash where there was nothing to count or to divide by. */
export const figureText = (value: number | null | undefined, decimals: number): string =>
  isKnown(value) ? value.toFixed(decimals) : '–';
