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

/** How much room a text takes, in px. Measured bold, so that it fits either way. */
export function widthOf(text: string, em: number): number {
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

/** The labels of a row that have room: whoever would touch the one before gives way. None reaches over the edges. */
export function fitting(labels: readonly PlacedLabel[], [from, to]: readonly [number, number], em: number) {
  let end = Number.NEGATIVE_INFINITY;
  return labels.flatMap((label) => {
    const half = widthOf(label.text, em) / 2;
    const x = Math.min(Math.max(label.x, from + half), to - half);
    if (!label.text || x - half < end + em / 4) return [];
    end = x + half;
    return [{ ...label, x }];
  });
}

/** The same for labels that are turned: they need little room beside each other, and reach to the left below their place. */
export function turned(labels: readonly PlacedLabel[], degrees: number, em: number): PlacedLabel[] {
  const angle = (Math.abs(degrees) * Math.PI) / 180;
  let last = Number.NEGATIVE_INFINITY;
  return labels.flatMap((label) => {
    if (!label.text || label.x - last < (1.1 * em) / Math.sin(angle)) return [];
    last = label.x;
    return [{ ...label, text: shortened(label.text, Math.min(longestName, (label.x + em) / Math.cos(angle)), em) }];
  });
}

const longestName = 190;

/** Cuts a name that is longer than there is room for. */
export function shortened(text: string, room: number, em: number): string {
  if (widthOf(text, em) <= room) return text;
  let length = text.length - 1;
  while (length > 1 && widthOf(`${text.slice(0, length)}…`, em) > room) length--;
  return `${text.slice(0, length).trimEnd()}…`;
}
