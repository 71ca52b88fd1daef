import { BiometricsConversion } from '../../model/biometrics/conversion.client';
import type { PlayerLoadAveragesRecord } from '../../model/results/player-averages.server';
import type { TeamDoc } from '../../model/roster/roster';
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

/** Stored miles as the team reads them, or nothing where it has no unit. */
export function teamDistance(miles: Figure, teamDoc: TeamDoc | undefined): number | undefined {
  const distance = BiometricsConversion.convertToTeamDistanceValue({ distance: miles ?? 0, teamDoc });
  return distance === undefined ? undefined : rounded(distance, 2);
}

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

const muscles = ['Quad', 'Hamstring', 'Glute'] as const;
const sides = ['left', 'right'] as const;

type Muscles = Partial<
  Pick<
    PlayerLoadAveragesRecord,
    Extract<keyof PlayerLoadAveragesRecord, `${string}FrequencyZone${string}` | `total${string}`>
  >
>;

/** Minutes in which the muscles were rested, engaged and tired. */
export function muscleZones(of: Muscles, decimals = 0) {
  const minutes = (zone: 1 | 2 | 3) => {
    const counts = sides.flatMap((side) => muscles.map((muscle) => of[`${side}${muscle}FrequencyZone${zone}`] ?? 0));
    return rounded(sum(counts) / 6 / 60, decimals);
  };
  return { muscleZone1: minutes(1), muscleZone2: minutes(2), muscleZone3: minutes(3) };
}

/** What each muscle and each side does of the whole, in per cent. Each is rounded by itself. */
export function muscleShares(of: Muscles) {
  const left = muscles.map((muscle) => of[`totalLeft${muscle}`] ?? 0);
  const right = muscles.map((muscle) => of[`totalRight${muscle}`] ?? 0);
  const share = (...parts: number[]) => ratio(100 * sum(parts), sum(left) + sum(right), 0);
  const both = (muscle: number) => share(left[muscle] ?? 0, right[muscle] ?? 0);
  return {
    percentQuad: both(0),
    percentHamstring: both(1),
    percentGlute: both(2),
    percentLeft: share(...left),
    percentRight: share(...right),
  };
}
