/*
 * Adds up each strength channel over all samples, shows every side with its share of the muscle's
 * whole, and sets the wholes against each other. `groups` decides which channels make a muscle and
 * in what order the results come.
 */
import { rounded, sum } from '../../platform/statistics';
import type { EmgChannelsRecord } from '../sensors/sensors';

/** What an assessment says at a glance: which side and which muscles work harder. */
interface TakeAways {
  muscles: readonly (readonly [name: string, left: string, right: string])[];
  ratios: readonly (readonly [name: string, ratio: string])[];
}

/** Nothing can be said of a whole that is 0. */
const unknown = '–';

const groups = [
  ['Quads', 'quad_left', 'quad_right'],
  ['Hamstring', 'ham_left', 'ham_right'],
  ['Glutes', 'glute_left', 'glute_right'],
] as const;

export function takeAwaysOf(samples: readonly EmgChannelsRecord[]): TakeAways {
  const work = groups.map(([name, left, right]) => {
    // Rounded before they are added, so that the whole is the sum of the sides as shown.
    const sides = [left, right].map((channel) => rounded(sum(samples.map((sample) => sample[channel]))));
    return { name, left: sides[0] ?? 0, right: sides[1] ?? 0, whole: sum(sides) };
  });
  // Taken by position, so `groups` must keep this order. With wholes of 400, 150 and 50, front to
  // back is 400 / 200, shown as 2, and quad to hamstring is 2.67.
  const [quads = 0, hamstrings = 0, glutes = 0] = work.map(({ whole }) => whole);
  const ratio = (part: number, other: number) => (other === 0 ? unknown : String(rounded(part / other, 2)));
  return {
    muscles: work.map(({ name, left, right, whole }) => [name, withShare(left, whole), withShare(right, whole)]),
    ratios: [
      ['Front / Back', ratio(quads, hamstrings + glutes)],
      ['Quad / Hamstring', ratio(quads, hamstrings)],
      ['Glute / Hamstring', ratio(glutes, hamstrings)],
      ['Glute / Quad', ratio(glutes, quads)],
    ],
  };
}

const withShare = (part: number, whole: number) =>
  `${part} (${whole === 0 ? unknown : `${rounded((100 * part) / whole)}%`})`;
