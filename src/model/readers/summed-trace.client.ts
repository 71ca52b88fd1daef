import { logserver } from '../messages/support.client';

/** Milliseconds. */
const every = 10_000;

/**
 * Lines for the server's log about what happens many times a second: one each ten seconds, with what was said last and how
 * often.
 */
export class SummedTrace {
  private times = 0;
  private latest: object = {};
  private next: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly status: string) {}

  add(report: object): void {
    this.times++;
    this.latest = report;
    this.next ??= setTimeout(() => {
      logserver({ status: this.status, ...this.latest, times: this.times });
      this.times = 0;
      this.next = undefined;
    }, every);
  }
}
