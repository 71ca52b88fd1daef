interface LabelRules {
  showAllTicks?: boolean | undefined;
  /** How many labels, about. */
  numTicks?: number | undefined;
}

/** Which of so many bars have a label. */
export function labelRule(bars: number, { showAllTicks, numTicks }: LabelRules): (index: number) => boolean {
  if (showAllTicks) return () => true;
  if (bars < 10 && numTicks === undefined) return (index) => index < 7;
  const step = bars / (numTicks ?? 4);
  return (index) => index % step < 1;
}

/** Puts those whose label is a number in order, smallest first. The others stay where they are. */
export function inOrderOfNumbers<Point extends { label?: string }>(points: readonly Point[]): Point[] {
  const isNumber = ({ label }: Point) => Boolean(label?.trim()) && Number.isFinite(Number(label));
  const numbers = points.filter(isNumber).sort((a, b) => Number(a.label) - Number(b.label));
  return points.map((point) => (isNumber(point) ? (numbers.shift() ?? point) : point));
}
