import { Failure } from '../failure';
import { newId } from '../ids';
import { log } from '../log.server';
import { asCall, Call } from '../store/calls.server';
import type { Difference } from '../store/live.server';
import { toText } from '../values';
import { Answers, type Begun } from './answers.server';
import { type Caller, runAs } from './caller.server';
import { askerOf, decisions, inPlaceOf, largeAnswers, ownerOf } from './callers.server';
import type { Callable, PublicationAnswer } from './contract.server';
import { messageIn } from './frames.server';
import { mayTakeLong, writtenInPieces } from './long-answers.server';
import type { ClientMessage, ServerMessage, WireError } from './messages';
import { type Subscriber, Subscription } from './subscription.server';
import { Turns } from './turns.server';
import { textOf, View } from './view.server';

/** What the server offers: the rows by name, and the publications that every client has without asking. */
export interface Offer {
  methods: ReadonlyMap<string, Callable<unknown>>;
  publications: ReadonlyMap<string, Callable<PublicationAnswer>>;
  always: readonly Callable<PublicationAnswer>[];
}

/** What a connection needs of the socket under it. */
interface Socket {
  address: string;
  userAgent: string;
  /** Text, or its bytes. `sent` hears that they have left, or never will. */
  send(text: string | Buffer, sent?: () => void): void;
  /** Sends what is of no use later, unless the client is behind with reading. */
  sendPassing(text: string): void;
  /** Ends the link in good order. */
  close(): void;
  /** Ends the link of a client that misbehaves; the reason is for the log. */
  drop(reason: string): void;
}

const answers = new Answers();
/** Beside the others', which strangers can't crowd out. */
const strangersAnswers = new Answers();

/** More than any client of ours has under way at a time. */
const mostCalls = 1000;
/** So many run side by side. From then on each keeps the next one waiting, also one that wouldn't. */
const mostAtOnce = 20;
/** Milliseconds that a large answer waits for one that its client may never read: the network of that one can be gone. */
const longestWait = 10_000;
const mostSubscriptions = 1000;
/** What a subscription takes in memory: bytes for what it is decided by, and so many times its text for the ids that it asks for. */
const costOfSubscription = { each: 8000, times: 8 };

/** One client: its user, its subscriptions, and its calls, which run one after another in the order they came. */
export class Connection implements Caller, Subscriber {
  readonly connectionId = newId();
  readonly view: View;
  isGateway = false;
  private user: { userId: string; session: string } | null = null;
  private connected = false;
  private readonly subscriptions = new Map<string, Subscription>();
  private readonly always: Subscription[];
  private readonly turns = new Turns();
  /** About as many bytes are kept for its subscriptions and for the calls that have not ended. */
  held = 0;
  /** The item of a feed that it was sent last. */
  passed: Difference | undefined;
  /** How many calls have begun and not ended. */
  private running = 0;
  /** Those of them that only read. */
  private readonly readingCalls = new Set<Call>();
  private lastEnded: (() => void) | undefined;
  private finished: Promise<void> | undefined;

  constructor(
    private readonly offer: Offer,
    private readonly socket: Socket,
  ) {
    this.view = new View(socket);
    this.always = offer.always.map((publication) => new Subscription(this, undefined, publication, [], 0));
    for (const subscription of this.always) subscription.isReady = true;
  }

  get address(): string {
    return this.socket.address;
  }

  get userAgent(): string {
    return this.socket.userAgent;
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
    for (const subscription of this.all()) subscription.userChanged();
  }

  /** Runs work as the client. */
  as<T>(work: () => T): T {
    return runAs(this, work);
  }

  inTurn(work: () => Promise<void>): Promise<void> {
    return decisions.run(ownerOf(this), work);
  }

  sendPassing(item: Difference): void {
    this.passed = item;
    this.socket.sendPassing(textOf(item));
  }

  /** A subscription has let go of its documents. One that everyone has is tried again when another user signs in. */
  failed(subscription: Subscription, error: unknown): void {
    const { id, publication } = subscription;
    const wireError = asWireError(error, `publication ${publication.name}`, this);
    if (id !== undefined && this.forget(id, subscription)) this.send({ msg: 'nosub', id, error: wireError });
  }

  /** Takes a frame. What is wrong with it is answered, and the link stays. */
  receive(text: string): void {
    try {
      this.take(messageIn(text), text.length);
    } catch {
      this.malformed('Bad request');
    }
  }

  /** Takes no more calls; fulfilled when the running ones have ended. */
  finish(): Promise<void> {
    this.turns.clear();
    this.finished ??= new Promise((resolve) => {
      this.lastEnded = resolve;
      if (this.running === 0) resolve();
    });
    return this.finished;
  }

  /** The link is gone: what was subscribed is let go. Calls that change something go on without their client. */
  closed(): Promise<void> {
    for (const call of this.readingCalls) call.drop();
    this.view.close();
    for (const subscription of this.always) subscription.stop();
    for (const [id, subscription] of this.subscriptions) this.forget(id, subscription);
    return this.finish();
  }

  private all(): Subscription[] {
    return [...this.always, ...this.subscriptions.values()];
  }

  private take(message: ClientMessage, size: number): void {
    if (!this.connected && message.msg !== 'connect') return this.malformed('Must connect first', message);
    switch (message.msg) {
      case 'connect':
        return this.connect(message);
      case 'ping':
        return this.send({ msg: 'pong', ...(message.id !== undefined && { id: message.id }) });
      case 'pong':
        return;
      case 'sub':
        return isRequest(message, message.name)
          ? this.subscribe(message, size)
          : this.malformed('Bad request', message);
      case 'unsub':
        return isText(message.id) ? this.unsubscribe(message.id) : this.malformed('Bad request', message);
      case 'method':
        return isRequest(message, message.method) ? this.call(message, size) : this.malformed('Bad request', message);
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

  private subscribe({ id, name, params = [] }: ClientMessage & { msg: 'sub' }, size: number): void {
    if (this.subscriptions.has(id)) return;
    if (this.subscriptions.size >= mostSubscriptions) return this.socket.drop('holds too many subscriptions');
    const publication = this.offer.publications.get(name);
    try {
      if (!publication) throw new Failure(404, `Subscription '${name}' not found`);
      const subscription = new Subscription(
        this,
        id,
        publication,
        publication.check(params),
        costOfSubscription.each + costOfSubscription.times * size,
      );
      this.subscriptions.set(id, subscription);
      this.held += subscription.cost;
      // It begins in its turn, so that it sees what the calls before it have done, above all a login.
      this.turns.add(() => void this.begin(id, subscription));
    } catch (error) {
      this.send({ msg: 'nosub', id, error: asWireError(error, 'subscription', this) });
    }
  }

  private async begin(id: string, subscription: Subscription): Promise<void> {
    await inPlaceOf(ownerOf(this), async () => {
      if (this.subscriptions.get(id) === subscription) await subscription.run();
    });
    if (this.subscriptions.get(id) !== subscription) return;
    subscription.isReady = true;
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
    this.held -= subscription.cost;
    subscription.stop();
    return true;
  }

  private call(message: ClientMessage & { msg: 'method' }, size: number): void {
    if (this.finished) return;
    if (this.running + this.turns.length >= mostCalls) return this.socket.drop('sends more calls than it waits for');
    const method = this.offer.methods.get(message.method);
    this.held += size;
    this.turns.add(() => {
      this.turns.hold();
      void runAs(this, () => this.run(message, method, size));
    });
  }

  /** Never fails: whatever goes wrong is the call's answer. */
  private async run(
    { id, method: name, params = [], again }: ClientMessage & { msg: 'method' },
    method: Callable<unknown> | undefined,
    size: number,
  ): Promise<void> {
    this.running++;
    const owner = ownerOf(this);
    const call = new Call({ asker: askerOf(owner), isUrgent: !method?.onlyReads });
    if (method?.onlyReads) this.readingCalls.add(call);
    let holdsUpNext = true;
    let sent: (() => void) | undefined;
    const answered = async () => {
      if (!method) throw new Failure(404, `Method '${name}' not found`);
      const { session } = this;
      const args = method.check(params);
      let answer: unknown;
      const isKept = method.again !== true;
      const kept = session === null ? strangersAnswers : answers;
      if (again && isKept && (!method.again || kept.has(session, id))) answer = kept.of(session, id);
      else {
        const begun = asCall(call, () => begin(method, args));
        if (isKept) kept.keep(session, id, begun);
        answer = (await begun).answer;
      }
      if (method.unblock && this.running < mostAtOnce) {
        holdsUpNext = false;
        this.turns.goOn();
      }
      const result = await answer;
      if (mayTakeLong(result)) {
        return writtenInPieces([`{"msg":"result","id":${JSON.stringify(id)},"result":`, result, '}'], async () => {
          const { begun, leave } = largeAnswers.enterWithin(longestWait, owner);
          sent = leave;
          await begun;
          call.demand();
        });
      }
      return toText({ msg: 'result', id, ...(result !== undefined && { result }) } satisfies ServerMessage);
    };
    try {
      this.socket.send(await inPlaceOf(owner, answered), sent);
    } catch (error) {
      sent?.();
      this.send({ msg: 'result', id, error: asWireError(error, `method ${name}`, this) });
    }
    call.end();
    this.readingCalls.delete(call);
    if (holdsUpNext) this.turns.goOn();
    // The call is over when the client has seen everything that it changed.
    for (const subscription of this.all()) {
      // Most have nothing to wait for, and waiting has its price.
      if (subscription.isReady && !subscription.isSettled) await subscription.settled();
    }
    this.send({ msg: 'updated', methods: [id] });
    this.held -= size;
    if (--this.running === 0) this.lastEnded?.();
  }

  private malformed(reason: string, offendingMessage?: unknown): void {
    this.send({ msg: 'error', reason, ...(offendingMessage !== undefined && { offendingMessage }) });
  }

  private send(message: ServerMessage): void {
    this.socket.send(toText(message));
  }
}

async function begin({ may, run }: Callable<unknown>, args: unknown[]): Promise<Begun> {
  return { answer: (await may(...args)) ? run(...args) : undefined };
}

const isText = (value: unknown) => typeof value === 'string';

const isRequest = ({ id, params = [] }: { id: unknown; params?: unknown }, name: unknown) =>
  isText(id) && isText(name) && name !== '' && Array.isArray(params);

/** A coded failure as it stands; of any other error the caller learns nothing, and its text is for the log. */
function asWireError(error: unknown, where: string, { userId, connectionId }: Caller): WireError {
  const tell = (what: unknown) =>
    log.error(`The ${where} failed for ${userId ? `user ${userId}` : `device ${connectionId}`}`, what);
  if (error instanceof Failure) {
    const { error: code, reason, details, message, cause } = error;
    if (cause) tell(cause);
    return { error: code, message, ...(reason !== undefined && { reason }), ...(details !== undefined && { details }) };
  }
  tell(error);
  return { error: 500, reason: 'Internal server error', message: 'Internal server error [500]' };
}
