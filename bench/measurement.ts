/** One line of what `npm run bench` shows. */
export interface Measurement {
  what: string;
  ours: number;
  /** The same for the bare writes or reads that the work can't do without. */
  raw?: number;
  unit: string;
  /** `ours` should stay below it. */
  aim: number;
}

/** In ms. */
export async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
