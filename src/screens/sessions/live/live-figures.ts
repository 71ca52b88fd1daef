import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import type { MetricType } from '../../../model/biometrics/team-units';

/** Where a team has chosen no unit, figures stay as they are stored. */
const storedUnits = { distance: 'mi', speed: 'm/s' } as const satisfies Record<MetricType, string>;

const wholeUnits = new Set<string>(['yds', 'm']);

/** In short, such as "km". */
export const unitOf = (metricType: MetricType): string =>
  BiometricsConversion.getTeamUnitsShortHand({ metricType }) ?? storedUnits[metricType];

/** In the team's unit. A live figure always has as many decimals, so that it keeps its place. */
export function figureOf(metricType: MetricType, metricValue: number): string {
  const { value } = BiometricsConversion.convertToTeamUnits({ metricType, metricValue }) ?? { value: metricValue };
  return value.toFixed(wholeUnits.has(unitOf(metricType)) ? 0 : 2);
}

/** Such as "01:02:05". Hours go on past a day. */
export function toHHMMSS(time: number): string {
  const seconds = Math.max(0, Math.trunc(time));
  const parts = [Math.trunc(seconds / 3600), Math.trunc(seconds / 60) % 60, seconds % 60];
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}
