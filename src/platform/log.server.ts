/**
 * One line a message, to the process's own output, where whatever runs the server collects it. A stranger who has the
 * server complain again and again doesn't fill the disk with it: what is too much is only counted.
 */
export const log = {
  info: (text: string): void => write(process.stdout, text),
  error: (text: string, error?: unknown): void =>
    write(process.stderr, error === undefined ? text : `${text}: ${describe(error)}`),
  /** The last words of a process, which are always written. */
  end: (text: string): void => void process.stderr.write(line(text)),
};

/** Characters that are written at once, and then each second. */
const pace = { atOnce: 1_000_000, perSecond: 2000 };
/** When all that was written will have been paid for with time. */
let paidAt = 0;
let leftOut = 0;

function write(to: NodeJS.WriteStream, text: string): void {
  const now = Date.now();
  if (paidAt - now > (1000 * pace.atOnce) / pace.perSecond) {
    leftOut++;
    return;
  }
  const written = (leftOut > 0 ? line(`${leftOut} messages were left out, as there were too many`) : '') + line(text);
  leftOut = 0;
  paidAt = Math.max(paidAt, now) + (1000 * written.length) / pace.perSecond;
  to.write(written);
}

const line = (text: string) => `${new Date().toISOString()} ${text}\n`;

function describe(error: unknown): string {
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}
