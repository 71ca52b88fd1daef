/**
 * One line a message, to the process's own output, where whatever runs the server collects it. A stranger who has the
 * server complain again and again doesn't fill the disk with it: what is too much is only counted. Errors have room of their
 * own, so that nobody's news hide them.
 */
export const log = {
  info: (text: string): void => news.write(process.stdout, shown(text, 1000)),
  error: (text: string, error?: unknown): void =>
    errors.write(
      process.stderr,
      error === undefined ? shown(text, 1000) : `${shown(text, 1000)}: ${shown(describe(error), 5000)}`,
    ),
  /** The last words of a process, which are always written. */
  end: (text: string): void => void process.stderr.write(line(text)),
};

/** Most of what a line quotes comes from outside: it is cut. Mail addresses and phone numbers are for nobody who reads it. */
function shown(text: string, longest: number): string {
  const cut = text.length > longest ? `${text.slice(0, longest)}… (${text.length} characters)` : text;
  return cut.replace(mailAddress, '…@…').replace(phoneNumber, '…');
}

const mailAddress = /[^\s"'<>(),:;=@]{1,64}@[\w-]+(\.[\w-]+)+/g;
/** As people write it, as it is stored, and with its country. What has more digits is a time. */
const phoneNumber = /(?<![\w.])(\+\d{8,15}|\(?\d{3}\)?[ .-]?\d{3}[ .-]?\d{4})(?!\w)/g;

/** Characters that are written at once, and then each second. */
const pace = { atOnce: 1_000_000, perSecond: 2000 };

class Room {
  /** When all that was written will have been paid for with time, which passes whatever the clock is set to. */
  private paidAt = 0;
  private leftOut = 0;

  write(to: NodeJS.WriteStream, text: string): void {
    const now = performance.now();
    if (this.paidAt - now > (1000 * pace.atOnce) / pace.perSecond) {
      this.leftOut++;
      return;
    }
    const { leftOut } = this;
    const written = (leftOut > 0 ? line(`${leftOut} messages were left out, as there were too many`) : '') + line(text);
    this.leftOut = 0;
    this.paidAt = Math.max(this.paidAt, now) + (1000 * written.length) / pace.perSecond;
    to.write(written);
  }
}

const news = new Room();
const errors = new Room();

const line = (text: string) => `${new Date().toISOString()} ${text}\n`;

function describe(error: unknown): string {
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}
