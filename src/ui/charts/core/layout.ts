import { scaleBand, scaleLinear } from '@visx/scale';
import { groupBy } from '../../../platform/group-by';
import type { Room } from './chart-frame';
import { fitting, fittingBetween, type Label, type PlacedLabel, reachOf, turned, widestOf, widthOf } from './labels';

export interface ValueAxis {
  /** From the lowest to the highest value that has room. */
  range: readonly [number, number];
  ticks: readonly number[];
  text?: (value: number) => string;
  title?: string | undefined;
}

export interface PositionAxis {
  /** Where bars stand side by side, or from where to where lines run. */
  places: readonly number[] | { from: number; to: number };
  labels: readonly Label[];
  title?: string | undefined;
  /** Degrees by which names turn that are too long to stand side by side. Dates and times stay flat. */
  turn?: number | undefined;
  /** Its labels take no room. */
  isHidden?: boolean;
}

interface FigureRow {
  labels: readonly Label[];
  /** The colour of its series, where a chart has several. */
  color?: string | undefined;
}

export interface LayoutInputs {
  room: Room;
  positions: PositionAxis;
  values: ValueAxis;
  /** A second scale, at the right. */
  rightValues?: ValueAxis | undefined;
  /** Rows of figures below the bars, over their labels. */
  figures?: readonly FigureRow[] | undefined;
  /** Free space over the highest value. */
  headroom?: number;
}

type ValueScale = ReturnType<typeof scaleLinear<number>>;

/** Where things are in a plot, in px. */
export interface Placed {
  x: (at: number) => number;
  y: ValueScale;
  rightY: ValueScale;
  /** How wide a bar is. */
  bar: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

interface Row {
  /** The line on which its letters stand. */
  line: number;
  title: string;
  labels: readonly PlacedLabel[];
  color?: string | undefined;
}

export interface Layout {
  plot: Placed;
  /** The values that are named at the left and at the right. */
  ticks: { left: readonly number[]; right: readonly number[] };
  /** Over the two value axes. */
  titles: { left: string; right: string };
  figures: readonly Row[];
  /** Below the figures. */
  names: Row;
  /** By how many degrees the names are turned. */
  turn: number;
}

/** Longer texts are names. */
const longestDate = 8;
/** How names such as "12/20/26 practice" get narrower, so that they need not turn: in two lines, or as a mere date. */
const [inTwoLines, asDate] = ['$1\n$2', '$1'];
const datedName = /^(\d+\/\d+)(?:\/\d+)? (.+)$/;
/** A longer title stands over its axis, not beside the row of figures. */
const longestRowTitle = 60;
/** Few bars stay bars in a wide window. */
const widestBar = 64;
/** Between what is drawn and the rows below it. */
const rowGap = 6;
/** What a row needs at its left to show the colour of its series. */
const colorRoom = 20;

/**
 * Finds room for all that a chart shows. Where it gets narrow the labels give way, never bars or points. `indent` is how far the
 * plot moves to the right for turned names.
 */
export function layoutOf(inputs: LayoutInputs, indent = 0): Layout {
  const { room, positions, values, rightValues, figures = [], headroom = 4 } = inputs;
  const { width, height, em } = room;
  const row = Math.round(1.5 * em);
  const title = values.title ?? '';
  const isBeside = figures.length === 1 && widthOf(title, em) < longestRowTitle;
  const figureTitle = isBeside ? title : '';
  const nameTitle = positions.isHidden ? '' : (positions.title ?? '');
  const titles = { left: isBeside ? '' : title, right: rightValues?.title ?? '' };

  const usualLeft = Math.max(
    marginOf([...tickTexts(values), figureTitle, nameTitle], em),
    figures.some(({ color }) => color) ? colorRoom : 0,
  );
  const left = usualLeft + indent;
  const right = width - (rightValues ? marginOf(tickTexts(rightValues), em) : 0);
  const { x, bar } = scaleOf(positions.places, left, right);
  const placed = (labels: readonly Label[]) =>
    labels.map((label) => ({ ...label, x: x(label.at) })).filter((label) => Number.isFinite(label.x));
  const edgesBeside = (title: string) => [title ? widthOf(title, em) + em / 2 : 0, width] as const;

  // A figure stands over its own bar's name: where there are too many, both of a bar give way.
  const figureRows = figures.map(({ labels }) => placed(labels));
  const figuresAt = groupBy(figureRows.flat(), ({ at }) => at);
  const needs = (at: number) => widestOf(textsOf(figuresAt.get(at) ?? []), em);
  const all = positions.isHidden ? [] : placed(positions.labels).filter(({ text }) => text);
  const flat = fitting(all, edgesBeside(nameTitle), em, needs);
  const isTight = positions.turn && flat.length < all.length && all.some(({ text }) => text.length > longestDate);
  const wholeIn = (form: string) => {
    const labels = all.map((label) => ({ ...label, text: label.text.replace(datedName, form) }));
    const found = fitting(labels, edgesBeside(nameTitle), em, needs);
    return found.length === all.length ? found : undefined;
  };
  const narrow = isTight ? (wholeIn(inTwoLines) ?? wholeIn(asDate)) : undefined;
  const turn = isTight && !narrow ? -Math.abs(positions.turn ?? 0) : 0;
  const names = narrow ?? (turn ? turned(all, turn, em, needs) : flat);
  const [first] = all;
  const missing = turn && first && !indent ? reachOf(first.text, turn, em) - first.x : 0;
  if (first && missing > 0) {
    // The plot gets narrower by as much, which takes a part of it back.
    const whole = Math.ceil((missing * (right - left)) / (right - first.x));
    return layoutOf(inputs, Math.min(whole, width / 10));
  }
  // A turned label goes down to the left, to where the title stands.
  const isTitleHidden = indent > 0 || (turn !== 0 && names.some(({ x }) => x < widthOf(nameTitle, em) + 3 * em));
  const depth = Math.sin((-turn * Math.PI) / 180) * widestOf(textsOf(names), em);
  const lines = names.some(({ text }) => text.includes('\n')) ? 2 : 1;
  const nameRow = positions.isHidden ? 0 : Math.round(Math.max(lines * row, turn && depth + 1.2 * em));

  const top = headroom + (titles.left || titles.right ? row : 0) + (values.ticks.length > 0 ? em / 3 : 0);
  const bottom = height - nameRow - figures.length * row - (nameRow || figures.length > 0 ? rowGap : 1);
  const scaleTo = ({ range }: ValueAxis) => scaleLinear<number>({ domain: [...range], range: [bottom, top] });
  const [y, rightY] = [scaleTo(values), scaleTo(rightValues ?? values)];
  const firstLine = bottom + rowGap + em;
  return {
    plot: { x, y, rightY, bar, left, right, top, bottom },
    ticks: { left: apart(values.ticks, y, em), right: apart(rightValues?.ticks ?? [], rightY, em) },
    titles,
    figures: figures.map(({ color }, index) => ({
      line: firstLine + index * row,
      title: figureTitle,
      labels: figuresOver(names, all, figureRows[index] ?? [], edgesBeside(figureTitle), em),
      color,
    })),
    names: { line: firstLine + figures.length * row, title: isTitleHidden ? '' : nameTitle, labels: names },
    turn,
  };
}

/** Figures of the bars whose names are shown, and between them those of bars that were to have no name. */
function figuresOver(
  names: readonly PlacedLabel[],
  all: readonly PlacedLabel[],
  row: readonly PlacedLabel[],
  edges: readonly [number, number],
  em: number,
): PlacedLabel[] {
  const figures = new Map(row.map((figure) => [figure.at, figure]));
  const named = new Set(all.map(({ at }) => at));
  const own = names.map((name) => figures.get(name.at) ?? { ...name, text: '' });
  const others = row.filter(({ at }) => !named.has(at));
  return fittingBetween(own, others, edges, em);
}

/** The values whose names don't touch the one before. */
function apart(ticks: readonly number[], y: ValueScale, em: number): number[] {
  let last = Number.POSITIVE_INFINITY;
  return ticks.filter((tick) => {
    const hasRoom = Math.abs(last - y(tick)) >= em;
    if (hasRoom) last = y(tick);
    return hasRoom;
  });
}

const textsOf = (labels: readonly Label[]) => labels.map(({ text }) => text);

const tickTexts = ({ ticks, text = String }: ValueAxis) => ticks.map((tick) => text(tick));

function marginOf(texts: readonly string[], em: number): number {
  const widest = widestOf(texts, em);
  return widest > 0 ? Math.ceil(widest) + 8 : 0;
}

function scaleOf(places: PositionAxis['places'], left: number, right: number): Pick<Placed, 'x' | 'bar'> {
  if ('from' in places) {
    const { from, to } = places;
    // A single point stands in the middle.
    const scale = scaleLinear<number>({ domain: from === to ? [from - 1, to + 1] : [from, to], range: [left, right] });
    return { x: scale, bar: 0 };
  }
  const scale = scaleBand<number>({ domain: [...places], range: [left, right], padding: 0.3 });
  return {
    x: (at) => (scale(at) ?? Number.NaN) + scale.bandwidth() / 2,
    bar: Math.min(widestBar, scale.bandwidth()),
  };
}
