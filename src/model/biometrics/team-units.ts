import { own } from '../../platform/own';
import type { TeamDoc } from '../people/roster';
import * as cadence from './cadence';

/** A value as the coach reads it. */
export interface ConvertedValueRecord {
  value: number;
  units: string;
  unitsShorthand: string;
}

export type MetricType = 'distance' | 'speed';

interface Unit {
  factor: number;
  decimals: number;
  units: string;
  unitsShorthand: string;
}

/** What the stored miles and metres per second become, by the unit that the team has chosen. */
const units = {
  distance: {
    miles: { factor: 1, decimals: 2, units: 'miles', unitsShorthand: 'mi' },
    yards: { factor: 1760, decimals: 0, units: 'yards', unitsShorthand: 'yds' },
    kilometers: { factor: 1.609344, decimals: 2, units: 'kilometers', unitsShorthand: 'km' },
    meters: { factor: 1609.34, decimals: 0, units: 'meters', unitsShorthand: 'm' },
  },
  speed: {
    mph: { factor: 2.23694, decimals: 2, units: 'mph', unitsShorthand: 'mph' },
    kph: { factor: 3.6, decimals: 2, units: 'km/h', unitsShorthand: 'km/h' },
    'm/s': { factor: 1, decimals: 2, units: 'm/s', unitsShorthand: 'm/s' },
  },
} as const satisfies Record<MetricType, Record<string, Unit>>;

interface DistanceOf {
  distance: number;
  roundTo?: number;
}

interface SpeedOf {
  speed: number;
  roundTo?: number;
}

/** Whose units count: the given team's record, else that of the id, else the team that is being looked at. */
interface OfTeam {
  teamDoc?: Pick<TeamDoc, 'metrics'> | undefined;
  teamId?: string | null | undefined;
}

interface Metric extends OfTeam {
  metricType: MetricType;
  /** As stored. None counts as 0. */
  metricValue: number | null | undefined;
  roundTo?: number | undefined;
}

/**
 * Distances and speeds in the units of each team. Where no unit can be found there is no answer. `teamOf` finds a team's
 * record, or that of the current team.
 */
export class TeamUnits {
  readonly distanceDefaultUnits = 'miles';
  readonly speedDefaultUnits = 'meterspersecond';
  readonly jumpHeightDefaultUnits = 'inches';
  readonly accelerationDefaultUnits = 'meterspersecondsquared';

  readonly MOTION_MIN_CADENCE = cadence.MOTION_MIN_CADENCE;
  readonly MOTION_MAX_CADENCE = cadence.MOTION_MAX_CADENCE;
  readonly MOTION_MAX_SPEED = cadence.MOTION_MAX_SPEED;
  readonly cadenceInBounds = cadence.cadenceInBounds;
  readonly getSpeedBound = cadence.getSpeedBound;
  readonly getParabolaPeak = cadence.getParabolaPeak;
  readonly cadenceToSpeedInternal = cadence.cadenceToSpeedInternal;
  readonly cadenceToSpeed = cadence.cadenceToSpeed;
  readonly cadenceArrayToSpeedArray = cadence.cadenceArrayToSpeedArray;

  /** The team to fall back on. */
  teamId = '';
  /** The units of reports, which are printed where no team's record is at hand. */
  teamMetrics: TeamDoc['metrics'] | undefined;

  constructor(
    private readonly teamOf: (teamId: string | null | undefined, remembered: string) => TeamDoc | undefined = () =>
      undefined,
    private readonly followTeam: (teamId: string) => void = () => {},
  ) {}

  setTeamId(teamId: string): void {
    this.teamId = teamId;
    this.followTeam(teamId);
  }

  setTeamMetrics(metrics: TeamDoc['metrics']): void {
    this.teamMetrics = metrics;
  }

  convertToTeamUnits(metric: Metric & { format: string }): string | undefined;
  convertToTeamUnits(metric: Metric & { format?: undefined }): ConvertedValueRecord | undefined;
  convertToTeamUnits({ metricType, metricValue, format, roundTo, ...team }: Metric & { format?: string | undefined }) {
    const unit = this.unitOf(metricType, team);
    if (!unit) return undefined;
    const converted = convert(unit, metricValue ?? 0, roundTo);
    return (
      format
        ?.replace('%v', () => `${converted.value}`)
        .replace('%u', converted.units)
        .replace('%s', converted.unitsShorthand) ?? converted
    );
  }

  convertToTeamDistanceValue({ distance, ...of }: Partial<DistanceOf> & OfTeam): number | undefined {
    return this.convertToTeamUnits({ ...of, metricType: 'distance', metricValue: distance })?.value;
  }

  convertToTeamDistanceWithShortHand({ distance, teamId }: Partial<DistanceOf> & OfTeam): string | undefined {
    return this.convertToTeamUnits({ teamId, metricType: 'distance', metricValue: distance, format: '%v %s' });
  }

  convertToTeamSpeedValue({ speed, teamId }: Partial<SpeedOf> & OfTeam): number | undefined {
    return this.convertToTeamUnits({ teamId, metricType: 'speed', metricValue: speed })?.value;
  }

  convertToTeamSpeedWithShortHand({ speed }: Partial<SpeedOf>): string | undefined {
    return this.convertToTeamUnits({ metricType: 'speed', metricValue: speed, format: '%v %s' });
  }

  getTeamUnitsShortHand({ metricType, teamId }: { metricType: MetricType } & OfTeam): string | undefined {
    return this.unitOf(metricType, { teamId })?.unitsShorthand;
  }

  readonly distanceToMiles = distanceIn(units.distance.miles);
  readonly distanceToYards = distanceIn(units.distance.yards);
  readonly distanceToKilometers = distanceIn(units.distance.kilometers);
  readonly distanceToMeters = distanceIn(units.distance.meters);
  readonly speedToMilesPerHour = speedIn(units.speed.mph);
  readonly speedToKilometersPerHour = speedIn(units.speed.kph);
  readonly speedToMetersPerSecond = speedIn(units.speed['m/s']);
  readonly precisionRound = precisionRound;

  private unitOf(metricType: MetricType, { teamDoc, teamId }: OfTeam): Unit | undefined {
    const team = teamDoc ?? this.teamOf(teamId, this.teamId);
    const metrics = team ? team.metrics : this.teamMetrics;
    return own<Unit>(units[metricType], metrics?.[metricType] ?? '');
  }
}

const distanceIn =
  (unit: Unit) =>
  ({ distance, roundTo }: DistanceOf): ConvertedValueRecord =>
    convert(unit, distance, roundTo);

const speedIn =
  (unit: Unit) =>
  ({ speed, roundTo }: SpeedOf): ConvertedValueRecord =>
    convert(unit, speed, roundTo);

const convert = ({ factor, decimals, units, unitsShorthand }: Unit, value: number, roundTo = decimals) => ({
  value: precisionRound(value * factor, roundTo),
  units,
  unitsShorthand,
});

/** Rounds the number as the machine holds it, unlike `rounded`. With -1, or without decimals, it stays as it is. */
export function precisionRound(value: number, decimals: number): number {
  const places = Math.trunc(decimals);
  if (Number.isNaN(places) || places === -1) return value;
  const factor = 10 ** places;
  return Math.round(value * factor) / factor;
}
