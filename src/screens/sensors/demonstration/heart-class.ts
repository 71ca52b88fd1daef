type HeartClass = 'heartGreen' | 'heartYellow' | 'heartRed';

let latest: HeartClass | undefined;

/** How hard a heart works. On a limit it counts as it did before. */
export function heartClassAt(rate: number | undefined): HeartClass | undefined {
  if (!rate || rate < 135) latest = 'heartGreen';
  else if (rate > 155) latest = 'heartRed';
  else if (rate > 135 && rate < 155) latest = 'heartYellow';
  return latest;
}
