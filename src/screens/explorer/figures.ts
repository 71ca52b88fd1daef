import { BiometricsConversion } from '../../model/biometrics/conversion.client';
import { muscles } from '../../model/packets/packet';
import type { TeamDoc } from '../../model/people/roster';
import { rounded, sum } from '../../platform/statistics';
import { TableUtils } from './table/table-utils';

/** The figures that the team reports share, as they are shown: of what can't be divided there is 0. */

type Figure = number | null | undefined;

export const ratio = (value: Figure, by: Figure, decimals = 2): number => {
  const quotient = rounded((value ?? 0) / (by ?? 0), decimals);
  return Number.isFinite(quotient) ? quotient : 0;
};

export const whole = (value: Figure): number => rounded(value ?? 0);

export const perMinute = (value: Figure, seconds: Figure): number => ratio(value, (seconds ?? 0) / 60);

/** Such as "42 (65%)": minutes, and their share of the whole time. Files have both as figures. */
export function activeTime(milliseconds: Figure, ofSeconds: Figure) {
  const minutes = whole((milliseconds ?? 0) / 60_000);
  const percent = ratio((milliseconds ?? 0) / 10, ofSeconds, 0);
  return { at: `${minutes} (${percent}%)`, at_csv: minutes, atpercent_csv: percent };
}

/** Stored miles as the team reads them, or `undefined` where it has no unit. */
export function teamDistance(miles: Figure, teamDoc: TeamDoc | undefined): number | undefined {
  const distance = BiometricsConversion.convertToTeamDistanceValue({ distance: miles ?? 0, teamDoc });
  return distance === undefined ? undefined : rounded(distance, 2);
}

/** Such as "4.25 km". */
export const distanceText = (miles: Figure, teamDoc: TeamDoc | undefined): string =>
  BiometricsConversion.convertToTeamUnits({ teamDoc, metricType: 'distance', metricValue: miles, format: '%v %s' }) ??
  '';

/** Stored metres per second as the team reads them. */
export const teamSpeed = (speed: Figure, teamDoc: TeamDoc | undefined): number | undefined =>
  BiometricsConversion.convertToTeamUnits({ teamDoc, metricType: 'speed', metricValue: speed })?.value;

/**
 * How far a figure lies from the usual one, as a bar from -100 to 100. One and a half times more than usual fills its half.
 */
export function barValue(value: Figure, usual: Figure): number {
  if (usual === null || usual === undefined) return 0;
  const percent = rounded((100 * (value ?? 0)) / usual) - 100;
  return Number.isNaN(percent) ? 0 : rounded(Math.min(100, Math.max(-100, (percent * 2) / 3)), 2);
}

interface BarOf {
  value: Figure;
  usual: Figure;
  /** The figure as it is shown, and by which rows are ordered. */
  label: number | undefined;
}

/** The fields of a column whose cells are bars. */
export const barFields = (dataKey: string, { value, usual, label }: BarOf): Record<string, unknown> => ({
  [dataKey]: label,
  ...TableUtils.prefixFields(dataKey, { bar: barValue(value, usual), label }),
});

const zoneFields = (zone: 1 | 2 | 3) => muscles.map((muscle) => `${muscle}FrequencyZone${zone}` as const);
const totalFields = (side: 'Left' | 'Right') =>
  [`total${side}Quad`, `total${side}Hamstring`, `total${side}Glute`] as const;

type ZoneField = ReturnType<typeof zoneFields>[number];
type TotalField = ReturnType<typeof totalFields>[number];

/** What the muscles' shares are worked out from. */
export const shareFields: readonly TotalField[] = [...totalFields('Left'), ...totalFields('Right')];
/** The same, and the times in their zones. */
export const muscleFields: readonly (ZoneField | TotalField)[] = [
  ...([1, 2, 3] as const).flatMap(zoneFields),
  ...shareFields,
];

/** Minutes in which the muscles were rested, engaged and tired. */
export function muscleZones(of: { readonly [Name in ZoneField]?: Figure }, decimals = 0) {
  const minutes = (zone: 1 | 2 | 3) => {
    const counts = zoneFields(zone).map((name) => of[name] ?? 0);
    return rounded(sum(counts) / counts.length / 60, decimals);
  };
  return { muscleZone1: minutes(1), muscleZone2: minutes(2), muscleZone3: minutes(3) };
}

/** What each muscle and each side does of the whole, in per cent. Each is rounded by itself. */
export function muscleShares(of: { readonly [Name in TotalField]?: Figure }) {
  const totalOf = (names: readonly TotalField[]) => sum(names.map((name) => of[name] ?? 0));
  const share = (part: RegExp) =>
    ratio(100 * totalOf(shareFields.filter((name) => part.test(name))), totalOf(shareFields), 0);
  return {
    percentQuad: share(/Quad/),
    percentHamstring: share(/Hamstring/),
    percentGlute: share(/Glute/),
    percentLeft: share(/Left/),
    percentRight: share(/Right/),
  };
}
