/*
 * Turns a fixed list of session loads into bars and two running averages, and shows them once for
 * all 21 sessions and once for the last alone.
 */
import { ReportAcuteChronicLoadGraph } from '../../ui/charts/load-chart';
import { colors } from '../../ui/colors';
import type { Examples } from './gallery';

/**
 * Dates and loads are matched by position, so both lists must keep the same length, 21 each.
 */
const dates =
  '02/12 02/13 02/14 02/16 02/17 02/18 02/19 02/20 02/21 02/23 02/24 02/25 02/26 02/28 03/02 03/03 03/04 03/05 03/07 03/09 03/10';
const loads = [
  1620, 1190, 2580, 690, 1880, 2240, 1750, 1330, 2770, 720, 2050, 2410, 1580, 2890, 630, 1940, 3080, 1250, 2830, 780,
  2170,
];
const games = new Set(['02/14', '02/21', '02/28', '03/07']);

const days = dates
  .split(' ')
  .map((label, x) => ({ label, x, value: loads[x] ?? 0, color: games.has(label) ? colors.green : undefined }));

const averageOver = (length: number) =>
  days.map(({ label, x }) => {
    // The window counts sessions, not calendar days, and is shorter at the start: for x = 1 and
    // length 7 it holds two loads, and the average is (1620 + 1190) / 2 = 1405.
    const before = loads.slice(Math.max(0, x + 1 - length), x + 1);
    const y = before.reduce((sum, load) => sum + load, 0) / before.length;
    return { label, x, y, value: y };
  });

/**
 * Averages are taken over the whole list before the cut, so even loadOf(1) has a 7-session mean,
 * 12680 / 7 or about 1811. A count of 0 would return everything, since slice(-0) starts at the
 * beginning.
 */
const loadOf = (count: number) =>
  ({
    bar: { key: 'load', type: 'bar', yAxis: 1, values: days.slice(-count) },
    acute: { key: 'acute', type: 'line', yAxis: 2, color: 'red', values: averageOver(7).slice(-count) },
    chronic: { key: 'chronic', type: 'line', yAxis: 2, color: 'red', values: averageOver(21).slice(-count) },
  }) as const;

export const examples: Examples = {
  'Load of recent sessions': <ReportAcuteChronicLoadGraph chartId="recent" data={loadOf(21)} />,
  'Load of a single session': <ReportAcuteChronicLoadGraph chartId="single" data={loadOf(1)} />,
};
