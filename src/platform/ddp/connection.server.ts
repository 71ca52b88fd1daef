import { Failure } from '../failure';
import { newId } from '../ids';
import { log } from '../log.server';
import { fromText, toText } from '../values';
import { type Caller, runAs } from './caller.server';
import type { Callable, PublicationAnswer } from './contract.server';
import type { ClientMessage, ServerMessage, WireError } from './messages';
import { Subscription } from './subscription.server';
import { View } from './view.server';

/** What the server offers: the rows by name, and the publications that every client has without asking. */
export interface Offer {
  methods: ReadonlyMap<string, Callable<unknown>>;
  publications: ReadonlyMap<string, Callable<PublicationAnswer>>;
  always: readonly Callable<PublicationAnswer>[];
}

interface Link {
  address: string;
  send: (text: string) => void;
  /** Ends the link in good order. */
  close: () => void;
  /** Ends the link of a client that misbehaves; the reason is for the log. */
  drop: (reason: string) => void;
}

/** More than any client of ours has waiting at a time. */
const mostWaiting = 1000;
const mostSubscriptions = 1000;

/** One client: its user, its subscriptions, and its calls, which run one after another in the order they came. */
export class Connection implements Caller {
  readonly connectionId = newId();
  readonly address: string;
  private user: { userId: string; session: string } | null = null;
  private connected = false;
  private readonly view: View;
  private readonly subscriptions = new Map<string, Subscription>();
  private readonly always: Subscription[];
  private readonly turns: (() => Promise<void>)[] = [];
  private readonly running = new Set<Promise<void>>();
  private takingTurns = false;
  private finishing = false;

  constructor(
    private readonly offer: Offer,
    private readonly link: Link,
  ) {
    this.address = link.address;
    this.view = new View(link.send);
    this.always = offer.always.map((publication) => this.subscription(publication, [], () => {}));
  }

  get userId(): string | null {
    return this.user?.userId ?? null;
  }

  get session(): string | null {
    return this.user?.session ?? null;
  }

  signIn(user: { userId: string; session: string } | null): void {
    const before = this.userId;
    this.user = user;
    if (before === this.userId) return;
    for (const subscription of [...this.always, ...this.subscriptions.values()]) void subscription.run().catch(() => {});
  }

  receive(text: string): void {
    let message: ClientMessage;
    try {
      message = fromText(text) as ClientMessage;
      if (typeof message !== 'object' || message === null || typeof message.msg !== 'string') throw new Error();
    } catch {
      return this.malformed('Bad request', text.slice(0, 200));
    }
    if (!this.connected && message.msg !== 'connect') return this.malformed('Must connect first', message);
    switch (message.msg) {
      case 'connect':
        return this.connect(message);
      case 'ping':
        return this.send({ msg: 'pong', ...(message.id !== undefined && { id: message.id }) });
      case 'pong':
        return;
      case 'sub':
        return isNamed(message, message.name) ? this.subscribe(message) : this.malformed('Bad request', message);
      case 'unsub':
        return this.unsubscribe(message.id);
      case 'method':
        return isNamed(message, message.method) ? this.call(message) : this.malformed('Bad request', message);
      default:
        return this.malformed('Bad request', message);
    }
  }

  /** Takes no more calls; fulfilled when the running ones have been answered. */
  async finish(): Promise<void> {
    this.turns.length = 0;
    this.finishing = true;
    await Promise.all(this.running);
  }

  /** The link is gone: nothing more is sent, and what was subscribed is let go. */
  closed(): void {
    this.turns.length = 0;
    this.view.close();
    for (const subscription of [...this.always, ...this.subscriptions.values()]) subscription.stop();
    this.subscriptions.clear();
  }

  private connect({ version }: ClientMessage & { msg: 'connect' }): void {
    if (version !== '1') {
      this.send({ msg: 'failed', version: '1' });
      return this.link.close();
    }
    if (this.connected) return this.malformed('Already connected');
    this.connected = true;
    this.send({ msg: 'connected', session: this.connectionId });
    for (const subscription of this.always) void subscription.run().catch(() => {});
  }

  private subscribe({ id, name, params = [] }: ClientMessage & { msg: 'sub' }): void {
    if (this.subscriptions.has(id)) return;
    if (this.subscriptions.size >= mostSubscriptions) return this.link.drop('holds too many subscriptions');
    const failed = (error: unknown) => {
      this.subscriptions.get(id)?.stop();
      this.subscriptions.delete(id);
      this.send({ msg: 'nosub', id, error: asWireError(error, `publication ${name}`) });
    };
    try {
      const publication = this.offer.publications.get(name);
      if (!publication) throw new Failure(404, `Subscription '${name}' not found`);
      const subscription = this.subscription(publication, publication.check(params), failed);
      this.subscriptions.set(id, subscription);
      // It starts in its turn, so that it sees what the calls before it have done, above all a login.
      void this.inTurn(async () => {
        subscription.run().then(() => {
          if (this.subscriptions.get(id) === subscription) this.send({ msg: 'ready', subs: [id] });
        }, failed);
      });
    } catch (error) {
      failed(error);
    }
  }

  private unsubscribe(id: string): void {
    this.subscriptions.get(id)?.stop();
    this.subscriptions.delete(id);
    this.send({ msg: 'nosub', id });
  }

  private subscription(publication: Callable<PublicationAnswer>, args: unknown[], failed: (error: unknown) => void) {
    return new Subscription(publication, args, this.view, this.link.send, (work) => runAs(this, work), failed);
  }

  private call({ id, method: name, params = [], again }: ClientMessage & { msg: 'method' }): void {
    if (this.finishing) return;
    if (this.turns.length >= mostWaiting) return this.link.drop('sends more calls than it waits for');
    const method = this.offer.methods.get(name);
    void this.inTurn(async () => {
      const ended = this.run(id, name, method, params, again).finally(() => this.running.delete(ended));
      this.running.add(ended);
      if (!method?.unblock) await ended;
    });
  }

  private async inTurn(start: () => Promise<void>): Promise<void> {
    this.turns.push(start);
    if (this.takingTurns) return;
    this.takingTurns = true;
    for (let next = this.turns.shift(); next; next = this.turns.shift()) await next();
    this.takingTurns = false;
  }

  /** Never fails: whatever goes wrong is the call's answer. */
  private async run(id: string, name: string, method: Callable<unknown> | undefined, params: unknown[], again = false) {
    try {
      if (!method) throw new Failure(404, `Method '${name}' not found`);
      if (again && !method.again) throw new Failure('interrupted', 'The connection broke during the call');
      const args = method.check(params);
      const result = await runAs(this, async () => ((await method.may(...args)) ? method.run(...args) : undefined));
      this.send({ msg: 'result', id, ...(result !== undefined && { result }) });
    } catch (error) {
      this.send({ msg: 'result', id, error: asWireError(error, `method ${name}`) });
    }
    // The client has seen what the call changed before it hears that the call is over.
    await Promise.all([...this.always, ...this.subscriptions.values()].map((subscription) => subscription.settled()));
    this.send({ msg: 'updated', methods: [id] });
  }

  private malformed(reason: string, offendingMessage?: unknown): void {
    this.send({ msg: 'error', reason, ...(offendingMessage !== undefined && { offendingMessage }) });
  }

  private send(message: ServerMessage): void {
    this.link.send(toText(message));
  }
}

const isNamed = ({ id, params = [] }: { id: unknown; params?: unknown }, name: unknown) =>
  typeof id === 'string' && typeof name === 'string' && Array.isArray(params);

/** A coded failure as it stands; of any other error the caller learns nothing, and its text is for the log. */
function asWireError(error: unknown, where: string): WireError {
  if (error instanceof Failure) {
    const { error: code, reason, details, message } = error;
    return { error: code, message, ...(reason !== undefined && { reason }), ...(details !== undefined && { details }) };
  }
  log.error(`The ${where} failed`, error);
  return { error: 500, reason: 'Internal server error', message: 'Internal server error [500]' };
}
