/** A text that belongs to a position of a chart. */
export interface Label {
  at: number;
  text: string;
}

/** A label where it is drawn: `x` is its middle. */
export interface PlacedLabel extends Label {
  x: number;
}

const font = '700 100px NunitoSans-Regular';
let pen: CanvasRenderingContext2D | null | undefined;

/** How much room a text takes, in px: that of its longest line. Measured bold, so that it fits either way. */
export function widthOf(text: string, em: number): number {
  if (text.includes('\n')) return widestOf(text.split('\n'), em);
  pen ??= document.createElement('canvas').getContext('2d');
  if (!pen) return 0.6 * em * text.length;
  pen.font = `${font}, sans-serif`;
  return (pen.measureText(text).width * em) / 100;
}

/** Until the app's own letters have loaded, texts are measured in others. */
export function whenLettersAreHere(measureAgain: () => void): void {
  if (!document.fonts.check(font)) document.fonts.load(font).then(measureAgain, () => undefined);
}

export const widestOf = (texts: readonly string[], em: number): number =>
  Math.max(0, ...texts.map((text) => widthOf(text, em)));

type Edges = readonly [from: number, to: number];
/** How much room a place needs in the rows beside this one. */
type Needs = (at: number) => number;

/** The labels of a row that have room: whoever would touch the one before gives way. None reaches over the edges. */
export function fitting(labels: readonly PlacedLabel[], edges: Edges, em: number, needs: Needs = () => 0) {
  let end = Number.NEGATIVE_INFINITY;
  return labels.flatMap((label) => {
    const own = within(label, edges, em);
    const half = Math.max(widthOf(label.text, em), needs(label.at)) / 2;
    if (!label.text || own.x - half < end + em / 4) return [];
    end = own.x + half;
    return [own];
  });
}

function within(label: PlacedLabel, [from, to]: Edges, em: number): PlacedLabel {
  const half = widthOf(label.text, em) / 2;
  return { ...label, x: Math.min(Math.max(label.x, from + half), to - half) };
}

/** The first labels, and those of the others that have room between them. Also an empty one keeps its place free. */
export function fittingBetween(
  first: readonly PlacedLabel[],
  others: readonly PlacedLabel[],
  edges: Edges,
  em: number,
): PlacedLabel[] {
  const measured = (label: PlacedLabel) => {
    const half = Math.max(em, widthOf(label.text, em)) / 2;
    return { label: within(label, edges, em), half };
  };
  const taken = first.map(measured);
  // A season has thousands of bars, of which few have room.
  for (const other of others) {
    const { label, half } = measured(other);
    const isFree = taken.every((one) => Math.abs(one.label.x - label.x) >= one.half + half + em / 4);
    if (label.text && isFree) taken.push({ label, half });
  }
  return taken.flatMap(({ label }) => (label.text ? label : []));
}

/** `fitting` for labels that are turned: they need little room beside each other, and reach to the left below their place. */
export function turned(
  labels: readonly PlacedLabel[],
  degrees: number,
  em: number,
  needs: Needs = () => 0,
): PlacedLabel[] {
  const angle = (Math.abs(degrees) * Math.PI) / 180;
  let last: PlacedLabel | undefined;
  return labels.flatMap((label) => {
    const gap = last ? Math.max((1.1 * em) / Math.sin(angle), (needs(last.at) + needs(label.at)) / 2 + em / 4) : 0;
    if (!label.text || (last && label.x - last.x < gap)) return [];
    last = label;
    return [{ ...label, text: shortened(label.text, Math.min(longestName, (label.x + em) / Math.cos(angle)), em) }];
  });
}

const longestName = 190;

/** How far a label that is turned reaches to the left of its place. */
export const reachOf = (text: string, degrees: number, em: number): number =>
  Math.min(longestName, widthOf(text, em)) * Math.cos((degrees * Math.PI) / 180) - em;

/** Cuts a name that is longer than there is room for. */
export function shortened(text: string, room: number, em: number): string {
  if (widthOf(text, em) <= room) return text;
  let length = text.length - 1;
  while (length > 1 && widthOf(`${text.slice(0, length)}…`, em) > room) length--;
  return `${text.slice(0, length).trimEnd()}…`;
}
