/**
 * Speeds from steps a minute, by each runner's own curve: a + b·x + c·x², in centimetres per second. Beyond its top the
 * curve stays level.
 */
export const MOTION_MIN_CADENCE = 70;
export const MOTION_MAX_CADENCE = 270;
export const MOTION_MAX_SPEED = 1242;

export const cadenceInBounds = (cadence: number): boolean =>
  cadence >= MOTION_MIN_CADENCE && cadence <= MOTION_MAX_CADENCE;

export function getSpeedBound(speed: number): number {
  if (speed < 0) return 0;
  return speed > MOTION_MAX_SPEED ? MOTION_MAX_SPEED : Math.round(speed + 0.001);
}

/** The whole cadence at the top of the curve, 0 for a straight line. */
export const getParabolaPeak = (_a: number, b: number, c: number): number =>
  c === 0 ? 0 : Math.floor(-b / (2 * c) + 0.001);

export function cadenceToSpeedInternal(cadence: number, a: number, b: number, c: number, peak: number): number {
  if (!cadenceInBounds(cadence)) return 0;
  const x = peak !== 0 && cadence > peak ? peak : cadence;
  return getSpeedBound(a + b * x + c * x * x);
}

export const cadenceToSpeed = (cadence: number, a: number, b: number, c: number): number =>
  cadenceToSpeedInternal(cadence, a, b, c, getParabolaPeak(a, b, c));

/** The same in metres per second, by the curve as a player's record holds it. */
export const speedBySteps = (cadence: number, { one, two, three }: Record<'one' | 'two' | 'three', number>): number =>
  cadenceToSpeed(cadence, one, two, three) / 100;

export function cadenceArrayToSpeedArray(cadences: readonly number[], a: number, b: number, c: number): number[] {
  const peak = getParabolaPeak(a, b, c);
  return cadences.map((cadence) => cadenceToSpeedInternal(cadence, a, b, c, peak));
}
