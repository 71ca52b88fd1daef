import { newId } from '../platform/ids';

export const IdUtils = {
  randomId: (): string => newId(),

  /** The same id for the same position, in every run. */
  predictableId(position: number): string {
    const first = 2_653_020_000 - 1023 * (position + 1);
    const digits = first.toString(16) + (0x83fef8008400 - position).toString(16);
    return digits.match(/.{1,4}/g)?.join('-') ?? '';
  },
};
