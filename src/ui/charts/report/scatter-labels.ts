import { widthOf } from '../core/labels';

/** A mark of a plot, or the middle of a text, in px. */
interface Spot {
  x: number;
  y: number;
  text: string;
}

interface PlacedText extends Spot {
  /** Its mark, when that is too far away to be known for its own without a line. */
  from?: Spot;
}

interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

interface Bounds extends Box {
  em: number;
}

const markSize = 6;
/** Between a mark and its label, in px: where all places beside it are taken, the label moves away. */
const gaps = [8, 16, 26, 38, 52, 68];
const directions = 16;

const boxOf = ({ x, y }: Pick<Spot, 'x' | 'y'>, width: number, height: number): Box => ({
  left: x - width / 2,
  right: x + width / 2,
  top: y - height / 2,
  bottom: y + height / 2,
});

const touches = (one: Box, other: Box) =>
  one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom;

/**
 * Where the texts of marks stand so that none lies on another one or on a mark, away from where most of them are. Who is in
 * the thick of it chooses first.
 */
export function labelsOf(spots: readonly Spot[], bounds: Bounds): PlacedText[] {
  const middle = (side: 'x' | 'y') => spots.reduce((sum, spot) => sum + spot[side], 0) / (spots.length || 1);
  const [middleX, middleY] = [middle('x'), middle('y')];
  const taken = spots.map((spot) => boxOf(spot, 2 * markSize, 2 * markSize));
  const fromMiddle = (spot: Spot) => Math.hypot(spot.x - middleX, spot.y - middleY);
  return spots
    .filter(({ text }) => text)
    .toSorted((one, other) => fromMiddle(one) - fromMiddle(other))
    .flatMap((spot) => {
      const [width, height] = [widthOf(spot.text, bounds.em) + 2, bounds.em];
      const out = spot.x < middleX ? Math.PI : 0;
      for (const gap of gaps) {
        for (let turn = 0; turn < directions; turn++) {
          // Beside the mark first, then more and more above and below.
          const angle = out + (turn % 2 ? 1 : -1) * Math.ceil(turn / 2) * ((2 * Math.PI) / directions);
          const place = {
            x: spot.x + Math.cos(angle) * (gap + width / 2),
            y: spot.y + Math.sin(angle) * (gap + height / 2),
          };
          const box = boxOf(place, width, height);
          const isOut =
            box.left < bounds.left || box.right > bounds.right || box.top < bounds.top || box.bottom > bounds.bottom;
          if (isOut || taken.some((other) => touches(box, other))) continue;
          taken.push(box);
          return [{ ...place, text: spot.text, ...(gap !== gaps[0] && { from: spot }) }];
        }
      }
      return [];
    });
}
