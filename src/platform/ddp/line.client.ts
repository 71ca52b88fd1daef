export interface LineOptions {
  url: string;
  /** Opens the socket; tests hand in one of their own. */
  open?: (url: string) => WebSocket;
}

/** What happens on a line, for whoever speaks over it. */
interface Listener {
  opened: () => void;
  heard: (text: string) => void;
  broken: () => void;
}

const pauses = { first: 500, longest: 30_000 };
/** After so long a silence the other end is asked whether it is there, and given up when no answer comes. */
const silence = { most: 20_000, patience: 10_000 };
/** A socket may take so long to open, twice as long after each that didn't: it needs several ways there and back. */
const opening = { first: 10_000, longest: 40_000 };
/** When people look at the page, an answer may take so long. */
const glance = 4000;
/** For so long an answer may have been on its way since before the network went. */
const lateAnswers = 3000;

/** A socket that is opened again whenever it breaks, with growing pauses, until `close`. */
export class Line {
  private socket: WebSocket | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private pause = pauses.first;
  private closed = false;
  private openingPatience = opening.first;
  /** Milliseconds that the last socket took to open: in a weak network an answer takes its time too. */
  private pace = 0;
  /** Until when each answer is followed by another question, and how long that waits. */
  private doubt = { until: 0, patience: 0 };

  constructor(
    private readonly options: LineOptions,
    /** A message that the other end always answers. */
    private readonly question: string,
    private readonly listener: Listener,
  ) {
    this.open();
  }

  /** Tells whether the text may get there: a socket that is closing takes it without a word, and drops it. */
  send(text: string): boolean {
    const { socket } = this;
    if (!socket || socket.readyState !== socket.OPEN) return false;
    socket.send(text);
    return true;
  }

  /**
   * Opens or tests the socket now, such as when the device says that it is online again, or no longer. People look at the
   * page then: one that doesn't answer within `patience` is given up.
   */
  retryNow(patience = Math.max(glance, 2 * this.pace)): void {
    if (this.closed) return;
    this.pause = pauses.first;
    this.doubt = { until: Date.now() + lateAnswers, patience };
    if (!this.socket) this.open();
    else if (this.socket.readyState === this.socket.OPEN) this.ask(patience);
    // What began without a network may hang for long.
    else this.after(patience, () => this.broke());
  }

  close(): void {
    this.closed = true;
    clearTimeout(this.timer);
    this.dropSocket();
  }

  private open(): void {
    const { url, open = (address) => new WebSocket(address) } = this.options;
    const socket = open(url);
    this.socket = socket;
    const began = Date.now();
    this.after(this.openingPatience, () => {
      this.openingPatience = Math.min(2 * this.openingPatience, opening.longest);
      this.broke();
    });
    socket.onopen = () => {
      if (this.socket !== socket) return;
      this.pace = Date.now() - began;
      this.openingPatience = Math.max(opening.first, 2 * this.pace);
      this.expectAnswer();
      this.listener.opened();
    };
    socket.onmessage = ({ data }) => {
      if (this.socket !== socket) return;
      this.pause = pauses.first;
      const { until, patience } = this.doubt;
      if (Date.now() < until) this.after(patience, () => this.ask(patience));
      else this.after(silence.most, () => this.ask());
      this.listener.heard(String(data));
    };
    socket.onclose = () => {
      if (this.socket === socket) this.broke();
    };
    // The end that follows an error says all. Outside a browser, an error that nobody hears ends the program.
    socket.onerror = () => {};
  }

  private ask(patience = silence.patience): void {
    this.send(this.question);
    this.expectAnswer(patience);
  }

  private expectAnswer(patience = silence.patience): void {
    this.after(patience, () => this.broke());
  }

  private broke(): void {
    // A dead socket may take minutes to close by itself.
    this.dropSocket();
    // Many clients that lose their server at once don't all come back in the same moment.
    this.after(this.pause * (0.5 + Math.random()), () => this.open());
    this.pause = Math.min(this.pause * 2, pauses.longest);
    this.listener.broken();
  }

  private dropSocket(): void {
    const { socket } = this;
    this.socket = undefined;
    socket?.close();
  }

  /** There is only ever one next thing to do. */
  private after(time: number, next: () => void): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(next, time);
  }
}
