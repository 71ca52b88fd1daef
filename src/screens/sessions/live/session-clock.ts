/*
 * Keeps the seconds gathered so far and the moment since which it runs, and works out the total at
 * each reading instead of ticking. Observers hear of a replaced state, not of passing time.
 */
import { makeObservable, observableRef, runInAction } from 'mobx';

/** A stopwatch by the device's time: it is right also after the phone has slept. */
export class SessionClock {
  private state: { seconds: number; since: number | undefined } = { seconds: 0, since: undefined };

  constructor() {
    makeObservable<this, 'state'>(this, { state: observableRef });
  }

  get totalTime(): number {
    const { seconds, since } = this.state;
    return seconds + (since === undefined ? 0 : (Date.now() - since) / 1000);
  }

  get isRunning(): boolean {
    return this.state.since !== undefined;
  }

  set(seconds: number): void {
    // Counts on from the new value if it was running, otherwise stays stopped at it.
    this.change({ seconds, since: this.isRunning ? Date.now() : undefined });
  }

  start(): void {
    if (!this.isRunning) this.change({ ...this.state, since: Date.now() });
  }

  stop(): void {
    this.change({ seconds: this.totalTime, since: undefined });
  }

  private change(state: SessionClock['state']): void {
    runInAction(() => {
      this.state = state;
    });
  }
}
