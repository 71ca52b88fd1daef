/** One reading of one quantity: `x` is the time in milliseconds. */
export interface LiveSampleRecord {
  x: number;
  y: number;
}

/** Where a quantity is read. What isn't a number counts as 0. */
type Source = () => unknown;

/** The last samples of a quantity, oldest first. */
export class DataSampler {
  private samples: LiveSampleRecord[] = [];
  private last: LiveSampleRecord | 0 = 0;

  constructor(
    private readonly source: Source | undefined,
    private readonly maxSamples: number,
  ) {}

  sample(): void {
    const value = this.source?.();
    this.last = { y: typeof value === 'number' && !Number.isNaN(value) ? value : 0, x: Date.now() };
    this.samples.push(this.last);
    if (this.samples.length > this.maxSamples) this.samples.shift();
  }

  get lastSample(): LiveSampleRecord | 0 {
    return this.last;
  }

  set lastSample(_value) {
    throw new Error('You should not be setting the lastSample property.');
  }

  get data(): LiveSampleRecord[] {
    return [...this.samples];
  }

  set data(_value) {
    throw new Error('You should not be setting the data property directly. Call sampler.sample() instead.');
  }

  destroy(): void {
    this.samples = [];
    this.last = 0;
  }
}

export const createSampler = ({ source, maxSamples }: { source?: Source; maxSamples: number }): DataSampler =>
  new DataSampler(source, maxSamples);
