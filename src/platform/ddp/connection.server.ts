import { Failure } from '../failure';
import { newId } from '../ids';
import { log } from '../log.server';
import { fromText, toText } from '../values';
import { type Caller, runAs } from './caller.server';
import type { Callable, PublicationAnswer } from './contract.server';
import type { ClientMessage, ServerMessage, WireError } from './messages';
import { type Subscriber, Subscription } from './subscription.server';
import { View } from './view.server';

/** What the server offers: the rows by name, and the publications that every client has without asking. */
export interface Offer {
  methods: ReadonlyMap<string, Callable<unknown>>;
  publications: ReadonlyMap<string, Callable<PublicationAnswer>>;
  always: readonly Callable<PublicationAnswer>[];
}

/** The open socket, as a connection uses it. */
interface Socket {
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
  private readonly subscriber: Subscriber;
  private readonly subscriptions = new Map<string, Subscription>();
  private readonly always: Subscription[];
  /** The subscriptions whose documents the client counts on. */
  private readonly ready: Set<Subscription>;
  private readonly turns: (() => Promise<void> | undefined)[] = [];
  private readonly running = new Set<Promise<void>>();
  private takingTurns = false;
  private finishing = false;

  constructor(
    private readonly offer: Offer,
    private readonly socket: Socket,
  ) {
    const { address, send } = socket;
    this.address = address;
    this.subscriber = { view: new View(send), send, as: (work) => runAs(this, work) };
    // One that fails has let go of its documents, and is asked again when another user signs in.
    const failed = (error: unknown) => log.error('A publication that everyone has failed', error);
    this.always = offer.always.map((publication) => new Subscription(publication, [], this.subscriber, failed));
    this.ready = new Set(this.always);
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
    for (const subscription of [...this.always, ...this.subscriptions.values()]) subscription.userChanged();
  }

  /** Takes a frame. What is wrong with it is answered, and the link stays. */
  receive(text: string): void {
    try {
      this.take(messageIn(text));
    } catch {
      this.malformed('Bad request');
    }
  }

  /** Takes no more calls; fulfilled when the running ones have been answered. */
  async finish(): Promise<void> {
    this.finishing = true;
    this.turns.length = 0;
    await Promise.all(this.running);
  }

  /** The link is gone: what was subscribed is let go. */
  closed(): void {
    this.finishing = true;
    this.turns.length = 0;
    this.subscriber.view.close();
    for (const subscription of [...this.always, ...this.subscriptions.values()]) subscription.stop();
    this.subscriptions.clear();
  }

  private take(message: ClientMessage): void {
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
        return isNamed(message) ? this.unsubscribe(message.id) : this.malformed('Bad request', message);
      case 'method':
        return isNamed(message, message.method) ? this.call(message) : this.malformed('Bad request', message);
      default:
        return this.malformed('Bad request', message);
    }
  }

  private connect(message: ClientMessage & { msg: 'connect' }): void {
    if (this.connected) return this.malformed('Already connected', message);
    if (message.version !== '1') {
      this.send({ msg: 'failed', version: '1' });
      return this.socket.close();
    }
    this.connected = true;
    this.send({ msg: 'connected', session: this.connectionId });
    for (const subscription of this.always) void subscription.run();
  }

  private subscribe({ id, name, params = [] }: ClientMessage & { msg: 'sub' }): void {
    if (this.subscriptions.has(id)) return;
    if (this.subscriptions.size >= mostSubscriptions) return this.socket.drop('holds too many subscriptions');
    const refuse = (error: unknown) =>
      this.send({ msg: 'nosub', id, error: asWireError(error, `publication ${name}`) });
    try {
      const publication = this.offer.publications.get(name);
      if (!publication) throw new Failure(404, `Subscription '${name}' not found`);
      const subscription = new Subscription(publication, publication.check(params), this.subscriber, (error) => {
        if (this.forget(id, subscription)) refuse(error);
      });
      this.subscriptions.set(id, subscription);
      // It begins in its turn, so that it sees what the calls before it have done, above all a login.
      this.inTurn(() => void this.begin(id, subscription));
    } catch (error) {
      refuse(error);
    }
  }

  private async begin(id: string, subscription: Subscription): Promise<void> {
    await subscription.run();
    if (this.subscriptions.get(id) !== subscription) return;
    this.ready.add(subscription);
    this.send({ msg: 'ready', subs: [id] });
  }

  private unsubscribe(id: string): void {
    const subscription = this.subscriptions.get(id);
    if (subscription) this.forget(id, subscription);
    this.send({ msg: 'nosub', id });
  }

  /** Ends the subscription and tells whether it was still held. */
  private forget(id: string, subscription: Subscription): boolean {
    if (this.subscriptions.get(id) !== subscription) return false;
    this.subscriptions.delete(id);
    this.ready.delete(subscription);
    subscription.stop();
    return true;
  }

  private call(message: ClientMessage & { msg: 'method' }): void {
    if (this.finishing) return;
    if (this.turns.length >= mostWaiting) return this.socket.drop('sends more calls than it waits for');
    const method = this.offer.methods.get(message.method);
    this.inTurn(() => {
      const answered = this.answer(message, method);
      const ended = answered.then(() => this.updated(message.id));
      this.running.add(ended);
      void ended.then(() => this.running.delete(ended));
      return method?.unblock ? undefined : answered;
    });
  }

  /** Starts the work when all before it have had their turn. Those who come next wait for the promise that it answers. */
  private inTurn(start: () => Promise<void> | undefined): void {
    this.turns.push(start);
    if (!this.takingTurns) void this.takeTurns();
  }

  private async takeTurns(): Promise<void> {
    this.takingTurns = true;
    for (let next = this.turns.shift(); next; next = this.turns.shift()) await next();
    this.takingTurns = false;
  }

  /** Never fails: whatever goes wrong is the call's answer. */
  private async answer(
    { id, method: name, params = [], again }: ClientMessage & { msg: 'method' },
    method: Callable<unknown> | undefined,
  ): Promise<void> {
    try {
      if (!method) throw new Failure(404, `Method '${name}' not found`);
      if (again && !method.again) throw new Failure('interrupted', 'The connection broke during the call');
      const args = method.check(params);
      const result = await runAs(this, async () => ((await method.may(...args)) ? method.run(...args) : undefined));
      this.send({ msg: 'result', id, ...(result !== undefined && { result }) });
    } catch (error) {
      this.send({ msg: 'result', id, error: asWireError(error, `method ${name}`) });
    }
  }

  /** Tells that the call is over when the client has seen everything that it changed. */
  private async updated(id: string): Promise<void> {
    for (const subscription of this.ready) await subscription.settled();
    this.send({ msg: 'updated', methods: [id] });
  }

  private malformed(reason: string, offendingMessage?: unknown): void {
    this.send({ msg: 'error', reason, ...(offendingMessage !== undefined && { offendingMessage }) });
  }

  private send(message: ServerMessage): void {
    this.socket.send(toText(message));
  }
}

/** The message in a frame, without keys by which a value could change what all objects inherit. */
function messageIn(text: string): ClientMessage {
  const isSuspect = /__proto__|\\u005f/i.test(text);
  const harmless = isSuspect ? JSON.stringify(JSON.parse(text, withoutPrototype)) : text;
  const message = fromText(harmless);
  if (typeof message !== 'object' || message === null) throw new Failure(400, 'Bad request');
  return message as ClientMessage;
}

const withoutPrototype = (key: string, value: unknown) => (key === '__proto__' ? undefined : value);

const isNamed = ({ id, params = [] }: { id: unknown; params?: unknown }, name: unknown = '') =>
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
