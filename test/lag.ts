import { setTimeout as sleep } from 'node:timers/promises';
import { WebSocket } from 'ws';

const { emit, send } = WebSocket.prototype;

/**
 * From now on all messages between pages and this process take up to so many milliseconds, each way. What only works when the
 * server answers at once fails then each time, and not now and then.
 */
export function lag(most: number): void {
  const ways = new WeakMap<WebSocket, { in: Way; out: Way }>();
  const of = (socket: WebSocket) => {
    const known = ways.get(socket) ?? { in: new Way(most), out: new Way(most) };
    ways.set(socket, known);
    return known;
  };
  WebSocket.prototype.emit = function (name: string, ...values: unknown[]) {
    const go = () => emit.call(this, name, ...values);
    if (name !== 'message' && name !== 'close') return go();
    of(this).in.take(go);
    return true;
  };
  WebSocket.prototype.send = function (...values: unknown[]) {
    const isOpen = () => this.readyState === WebSocket.OPEN;
    of(this).out.take(() => isOpen() && send.apply(this, values as Parameters<typeof send>));
  };
}

/** Messages that are on it don't overtake each other. */
class Way {
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly most: number) {}

  take(arrive: () => void): void {
    const own = sleep(Math.random() * this.most);
    this.last = this.last.then(() => own).then(arrive);
  }
}
