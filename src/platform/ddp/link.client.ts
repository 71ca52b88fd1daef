import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import { Failure } from '../failure';
import { newId } from '../ids';
import type { Doc } from '../store/documents';
import { fromText, toText } from '../values';
import { DocumentCache } from './cache.client';
import type { Documents } from './documents.client';
import { Line, type LineOptions } from './line.client';
import { type ClientMessage, type Fields, longestFrame, type ServerMessage, type WireError } from './messages';

/** A subscription as the page holds it. Both fields are observable; a broken link doesn't change them. */
export interface Subscription {
  readonly ready: boolean;
  /** Why the server refused it. */
  readonly failure: Failure | undefined;
  stop: () => void;
}

export interface LinkOptions extends LineOptions {
  /** The arguments of the login that comes before everything else on each new link, if somebody is signed in. */
  login?: () => unknown[] | undefined;
  /** Hears how that login ended. */
  loggedIn?: (answer: Answer) => void;
}

export type Answer = { result: unknown; failure?: undefined } | { failure: Failure };

/** A call that the caller still waits for. */
interface Call {
  text: string;
  end: (answer: Answer) => void;
  sent: boolean;
  answer?: Answer;
  /** Whether the changes that it made are here. */
  updated: boolean;
}

/** What has to happen on a new link before the page is up to date again. */
interface Renewal {
  /** The ids of the login and the subscriptions that are not answered yet. */
  awaited: Set<string>;
  /** Calls whose answers the last link still brought, but not their changes. */
  answered: string[];
}

/** One name for the first login of every link: one that a break cut off is not repeated beside the new one. */
const loginId = 'login';

/** Milliseconds that a subscription outlives its last user: the next screen often wants the same. */
const afterglow = 200;

/** Calls that the server gets before it has answered the first: it drops a page that brings a thousand at once. */
const mostAtOnce = 500;

/**
 * The one link of a page to its server. When it breaks it comes back by itself, signs in again, renews what was
 * subscribed and asks after the calls that were under way; documents that are still there never leave the page.
 */
export class Link {
  /** Observable. */
  connected = false;
  /** Whether there has ever been a link: tells a break from a slow start. Observable. */
  everConnected = false;

  /** Whether the server hears this page, though it may not have said so yet. */
  private isOpen = false;
  private readonly line: Line;
  private readonly cache = new DocumentCache((method, ...params) => this.call(method, ...params));
  private readonly calls = new Map<string, Call>();
  /** Those that this link has sent, and those that follow when some of them have ended. */
  private readonly underWay = new Set<string>();
  private queued: string[] = [];
  private readonly subscriptions = new Map<string, OpenSubscription>();
  private readonly feeds = new Map<string, Set<(fields: Fields) => void>>();
  private renewal: Renewal | undefined;

  constructor(private readonly options: LinkOptions) {
    makeObservable(this, { connected: observable, everConnected: observable });
    this.line = new Line(options, toText({ msg: 'ping' } satisfies ClientMessage), {
      opened: () => this.begin(),
      heard: (text) => this.receive(fromText(text) as ServerMessage),
      broken: () => this.broken(),
    });
  }

  /**
   * Calls a method of the server. Fulfilled when the changes that it made have arrived too. A call that a broken link
   * cut off runs again only where that does no harm; else the server tells how it ended, if it had begun: it fails with
   * the code "interrupted" if not.
   */
  async call(method: string, ...params: unknown[]): Promise<unknown> {
    const id = newId();
    const text = toText({ msg: 'method', id, method, params } satisfies ClientMessage);
    if (isTooLong(text)) throw new Failure(413, 'Too much data for one call');
    return new Promise((resolve, reject) => {
      this.open(id, text, (answer) => (answer.failure ? reject(answer.failure) : resolve(answer.result)));
      if (this.connected) this.sendCall(id);
    });
  }

  /** Subscribes to a publication. Whoever asks for the same shares it; it ends with the last `stop`. */
  subscribe(name: string, ...params: unknown[]): Subscription {
    const same = toText([name, params]);
    let open = [...this.subscriptions.values()].find((other) => other.same === same);
    if (!open) {
      open = new OpenSubscription(newId(), name, params, same);
      this.subscriptions.set(open.id, open);
      if (this.isOpen) this.sendSubscription(open);
    }
    return this.share(open);
  }

  documents<T extends Doc>(collection: string): Documents<T> {
    return this.cache.documents(collection) as unknown as Documents<T>;
  }

  /** Hears each item of a feed, as it passes. */
  onFeed<T = Fields>(name: string, handler: (item: T) => void): () => void {
    const handlers = this.feeds.get(name) ?? new Set();
    const hear = (fields: Fields) => handler(fields as T);
    this.feeds.set(name, handlers.add(hear));
    return () => handlers.delete(hear);
  }

  /** Tries at once instead of waiting, such as when the device says that it is online again, or no longer. */
  retryNow(patience?: number): void {
    this.line.retryNow(patience);
  }

  close(): void {
    this.line.close();
    this.broken();
  }

  private broken(): void {
    this.renewal = undefined;
    this.isOpen = false;
    runInAction(() => {
      this.connected = false;
    });
  }

  /**
   * A new link knows nothing of this page. The login goes first, so that all that follows is the user's. What may come twice
   * doesn't wait for the server's greeting: in a weak network that takes seconds.
   */
  private begin(): void {
    this.isOpen = true;
    this.send({ msg: 'connect', version: '1', support: ['1'] });
    this.calls.delete(loginId);
    this.underWay.clear();
    this.queued = [];
    const login = this.options.login?.();
    this.cache.beginRenewal();
    this.renewal = {
      awaited: new Set([...(login ? [loginId] : []), ...this.subscriptions.keys()]),
      answered: [...this.calls].flatMap(([id, { answer }]) => (answer ? id : [])),
    };
    if (login) {
      const text = toText({ msg: 'method', id: loginId, method: 'login', params: login } satisfies ClientMessage);
      this.open(loginId, text, (answer) => {
        this.options.loggedIn?.(answer);
        this.renewed(loginId);
      });
      this.sendCall(loginId);
    }
    for (const subscription of this.subscriptions.values()) this.sendSubscription(subscription);
    this.renewed();
  }

  private greeted(): void {
    for (const [id, { answer }] of this.calls) if (!answer && id !== loginId) this.sendCall(id);
    runInAction(() => {
      this.connected = true;
      this.everConnected = true;
    });
  }

  /** With the last answer that a renewal awaits, the page is up to date. */
  private renewed(id = ''): void {
    const { renewal } = this;
    renewal?.awaited.delete(id);
    if (!renewal || renewal.awaited.size > 0) return;
    this.renewal = undefined;
    this.cache.endRenewal();
    for (const call of renewal.answered) this.progress(call, { updated: true });
  }

  private receive(message: ServerMessage): void {
    switch (message.msg) {
      case 'added':
      case 'changed':
      case 'removed': {
        const handlers = this.feeds.get(message.collection);
        if (!handlers) return this.cache.take(message);
        if (message.msg === 'added') for (const handler of handlers) handler(message.fields ?? {});
        return;
      }
      case 'connected':
        return this.greeted();
      case 'ping':
        return this.send({ msg: 'pong', ...(message.id !== undefined && { id: message.id }) });
      case 'ready':
        this.cache.flush();
        for (const id of message.subs) this.subscribed(id);
        return;
      case 'nosub':
        this.cache.flush();
        return this.subscribed(message.id, message.error);
      case 'result': {
        const { id, result, error } = message;
        return this.progress(id, { answer: error ? { failure: asFailure(error) } : { result } });
      }
      case 'updated':
        this.cache.flush();
        for (const id of message.methods) this.progress(id, { updated: true });
        return;
      case 'failed':
      case 'error':
        console.error('The server refused a message', message);
        return;
      case 'pong':
        return;
    }
  }

  private open(id: string, text: string, end: Call['end']): void {
    this.calls.set(id, { text, end, sent: false, updated: false });
  }

  private progress(id: string, news: Pick<Call, 'answer'> | Pick<Call, 'updated'>): void {
    const call = this.calls.get(id);
    if (!call) return;
    Object.assign(call, news);
    if (!call.answer || !call.updated) return;
    this.calls.delete(id);
    const next = this.underWay.delete(id) && this.queued.shift();
    if (next) this.sendCall(next);
    call.end(call.answer);
  }

  private subscribed(id: string, error?: WireError): void {
    const subscription = this.subscriptions.get(id);
    if (error) this.subscriptions.delete(id);
    runInAction(() => {
      if (!subscription) return;
      subscription.ready = !error;
      subscription.failure = error && asFailure(error);
    });
    this.renewed(id);
  }

  private share(open: OpenSubscription): Subscription {
    open.users++;
    let stopped = false;
    return {
      get ready() {
        return open.ready;
      },
      get failure() {
        return open.failure;
      },
      stop: () => {
        if (stopped) return;
        stopped = true;
        open.users--;
        setTimeout(() => this.endUnused(open), afterglow);
      },
    };
  }

  private endUnused({ id, users }: OpenSubscription): void {
    if (users > 0 || !this.subscriptions.delete(id)) return;
    if (this.isOpen) this.send({ msg: 'unsub', id });
    this.renewed(id);
  }

  private sendCall(id: string): void {
    const call = this.calls.get(id);
    if (!call) return;
    if (this.underWay.size >= mostAtOnce) return void this.queued.push(id);
    this.underWay.add(id);
    const isSent = this.line.send(call.sent ? toText({ ...(fromText(call.text) as object), again: true }) : call.text);
    call.sent ||= isSent;
  }

  private sendSubscription({ id, name, params }: OpenSubscription): void {
    this.send({ msg: 'sub', id, name, params });
  }

  private send(message: ClientMessage): void {
    this.line.send(toText(message));
  }
}

class OpenSubscription {
  ready = false;
  failure: Failure | undefined;
  users = 0;

  constructor(
    readonly id: string,
    readonly name: string,
    readonly params: unknown[],
    /** Equal for two that ask for the same. */
    readonly same: string,
  ) {
    makeObservable(this, { ready: observable, failure: observableRef });
  }
}

/** The server would drop the whole link. */
const isTooLong = (text: string) =>
  text.length * 3 > longestFrame && new TextEncoder().encode(text).length > longestFrame;

const asFailure = ({ error, reason, details }: WireError) => new Failure(error, reason, details);
