import { colors } from '../../ui/colors';

/** Made-up figures for the gallery. They are the same each time. */

const dates =
  '02/12 02/13 02/14 02/16 02/17 02/18 02/19 02/20 02/21 02/23 02/24 02/25 02/26 02/28 03/02 03/03 03/04 03/05 03/07 03/09 03/10';
const loads = [
  1620, 1190, 2580, 690, 1880, 2240, 1750, 1330, 2770, 720, 2050, 2410, 1580, 2890, 630, 1940, 3080, 1250, 2830, 780,
  2170,
];
const games = new Set(['02/14', '02/21', '02/28', '03/07']);

export const days = dates.split(' ').map((label, x) => ({
  label,
  x,
  y: loads[x] ?? 0,
  value: loads[x] ?? 0,
  color: games.has(label) ? colors.green : undefined,
}));

/** The mean of so many days that end with each. */
export const averageOver = (length: number) =>
  days.map(({ label, x }) => {
    const before = loads.slice(Math.max(0, x + 1 - length), x + 1);
    const y = before.reduce((sum, load) => sum + load, 0) / before.length;
    return { label, x, y, value: y };
  });

export const names =
  'Bašić Hernandez-Castellanos Lee Okafor Müller Nguyen Rossi Silva Johansson Petrov Kim Dubois Novak Costa Yilmaz Murphy Andersen Kowalski Tanaka Moreau Weber Santos Ivanova O’Brien Papadopoulos'.split(
    ' ',
  );

/** Between 0 and 1, without a pattern that anybody sees. */
export const chance = (seed: number) => {
  const value = Math.sin(12.9898 * (seed + 1)) * 43758.5453;
  return value - Math.floor(value);
};

/** Something that rises and falls over so many points. */
export const wave = (points: number, from: number, to: number, seed = 0) =>
  Array.from({ length: points }, (_, index) => {
    const share = 0.5 + 0.35 * Math.sin(index / (4 + seed) + seed) + 0.3 * (chance(index + 100 * seed) - 0.5);
    return from + (to - from) * Math.min(1, Math.max(0, share));
  });
