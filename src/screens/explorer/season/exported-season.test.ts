/*
 * Checks the CSV text of a season: its heading, the quoting of labels and the cells without
 * figures.
 */
import { expect, test } from 'vitest';
import { exportedSeason } from './exported-season';

const heading =
  'Session,Load,Distance,% Active Time,Total Active Time,Load / Min,Interal Load,Internal Load / Min, External / Internal\n';

test('an exported season has a line for each session, whatever its kind is called and whatever wasn’t measured', () => {
  const series = (value: number) => [{ key: '', values: [{ label: '03/05/26 walk, then "run" #2', value }] }];
  // A measured 0 has to stay in the line as 0, while the three graphs left out here give the three
  // empty cells at its end.
  const season = {
    playerLoadGraph: series(1),
    playerDistanceGraph: series(2),
    percentActiveTimeGraph: series(3),
    totalActiveTimeGraph: series(4),
    loadPerMinuteGraph: series(0),
    muscleZones: [],
  };
  expect(exportedSeason(season)).toBe(`${heading}"03/05/26 walk, then ""run"" #2",1,2,3,4,0,,,\n`);
  expect(exportedSeason(undefined)).toBe(heading);
});
