import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import { Failure } from '../failure';
import { newId } from '../ids';
import type { Doc } from '../store/documents';
import { fromText, toText } from '../values';
import { Documents } from './documents.client';
import type { ClientMessage, DocumentMessage, Fields, ServerMessage, WireError } from './messages';

/** A subscription as the page holds it. Both fields are observable; a broken link doesn't change them. */
export interface Subscription {
  readonly ready: boolean;
  /** Why the server refused it. */
  readonly failure: Failure | undefined;
  stop: () => void;
}

export interface LinkOptions {
  url: string;
  /** Opens the socket; tests hand in one of their own. */
  open?: (url: string) => WebSocket;
  /** The arguments of the login that comes before everything else on each new link, if somebody is signed in. */
  login?: () => unknown[] | undefined;
  /** Hears how that login ended. */
  loggedIn?: (answer: Answer) => void;
}

export type Answer = { result: unknown; failure?: undefined } | { failure: Failure };

interface Call {
  message: ClientMessage & { msg: 'method' };
  end: (answer: Answer) => void;
  sent: boolean;
  answer?: Answer;
  updated: boolean;
}

const pauses = { first: 500, longest: 30_000 };
/** After so long a silence the link is tried, and given up when that brings no answer. */
const silence = { most: 20_000, patience: 10_000 };

/**
 * The one link of a page to its server. It mends itself with growing pauses, signs in again and renews what was
 * subscribed; documents that are still there afterwards never leave the page.
 */
export class Link {
  connected = false;
  /** Whether there has ever been a link: tells a break from a slow start. */
  everConnected = false;

  private socket: WebSocket | undefined;
  private pause = pauses.first;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly calls = new Map<string, Call>();
  private readonly subscriptions = new Map<string, OpenSubscription>();
  private readonly collections = new Map<string, Documents<Doc>>();
  private readonly feeds = new Map<string, Set<(fields: Fields) => void>>();
  private arrived: DocumentMessage[] = [];
  private flushing: ReturnType<typeof setTimeout> | undefined;
  /** While a mended link is renewed: whose answers are awaited, and which documents have not come again yet. */
  private renewal: { awaited: Set<string>; missing: Map<string, Set<string>> } | undefined;

  constructor(private readonly options: LinkOptions) {
    makeObservable(this, { connected: observable, everConnected: observable });
    this.connect();
  }

  /** Calls a method of the server. Fulfilled when the changes that it made have arrived too. */
  call(method: string, ...params: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = newId();
      const end = (answer: Answer) => (answer.failure ? reject(answer.failure) : resolve(answer.result));
      this.calls.set(id, { message: { msg: 'method', id, method, params }, end, sent: false, updated: false });
      if (this.connected) this.sendCall(id);
    });
  }

  /** Subscribes to a publication. Whoever asks for the same shares it; it ends with the last `stop`. */
  subscribe(name: string, ...params: unknown[]): Subscription {
    const same = toText([name, params]);
    let open = [...this.subscriptions.values()].find((other) => other.same === same && !other.failure);
    if (!open) {
      open = new OpenSubscription(newId(), name, params, same);
      this.subscriptions.set(open.id, open);
      if (this.connected) this.sendSubscription(open);
    }
    return this.share(open);
  }

  documents<T extends Doc>(collection: string): Documents<T> {
    const known = this.collections.get(collection) ?? new Documents<Doc>();
    this.collections.set(collection, known);
    return known as unknown as Documents<T>;
  }

  /** Hears each item of a feed, as it passes. */
  onFeed(name: string, handler: (fields: Fields) => void): () => void {
    const handlers = this.feeds.get(name) ?? new Set();
    this.feeds.set(name, handlers.add(handler));
    return () => handlers.delete(handler);
  }

  /** Tries at once instead of waiting out the pause, such as when the device says that it is online again. */
  retryNow(): void {
    if (!this.socket) this.connect();
  }

  close(): void {
    clearTimeout(this.timer);
    const { socket } = this;
    this.socket = undefined;
    socket?.close();
  }

  private connect(): void {
    clearTimeout(this.timer);
    const { url, open = (address) => new WebSocket(address) } = this.options;
    const socket = open(url);
    this.socket = socket;
    socket.onopen = () => {
      this.expectAnswer();
      this.send({ msg: 'connect', version: '1', support: ['1'] });
    };
    socket.onmessage = ({ data }) => {
      if (this.socket === socket) this.receive(fromText(String(data)) as ServerMessage);
    };
    socket.onclose = () => {
      if (this.socket === socket) this.broken();
    };
  }

  private broken(): void {
    this.socket = undefined;
    clearTimeout(this.timer);
    runInAction(() => {
      this.connected = false;
    });
    // Many clients that lose their server at once don't all come back in the same moment.
    this.timer = setTimeout(() => this.connect(), this.pause * (0.5 + Math.random()));
    this.pause = Math.min(this.pause * 2, pauses.longest);
  }

  private start(): void {
    const login = this.options.login?.();
    // One name for all of them: a login that a break cut off is not repeated beside the new one.
    const loginId = 'login';
    this.renewal = {
      awaited: new Set([...this.subscriptions.keys(), ...(login ? [loginId] : [])]),
      missing: new Map([...this.collections].map(([name, documents]) => [name, new Set(documents.ids())])),
    };
    if (login) {
      const message = { msg: 'method', id: loginId, method: 'login', params: login } as const;
      const end = (answer: Answer) => {
        this.options.loggedIn?.(answer);
        this.renewed(loginId);
      };
      this.calls.set(loginId, { message, end, sent: false, updated: false });
      this.sendCall(loginId);
    }
    for (const subscription of this.subscriptions.values()) this.sendSubscription(subscription);
    for (const id of this.calls.keys()) if (id !== loginId) this.sendCall(id);
    runInAction(() => {
      this.connected = true;
      this.everConnected = true;
    });
    this.pause = pauses.first;
    this.renewed();
  }

  private receive(message: ServerMessage): void {
    this.expectSilence();
    switch (message.msg) {
      case 'added':
      case 'changed':
      case 'removed':
        return this.document(message);
      case 'connected':
        return this.start();
      case 'ping':
        return this.send({ msg: 'pong', ...(message.id !== undefined && { id: message.id }) });
      case 'ready':
        this.flush();
        for (const id of message.subs) this.subscribed(id);
        return;
      case 'nosub':
        this.flush();
        return this.subscribed(message.id, message.error);
      case 'result':
        return this.progress(message.id, {
          answer: message.error ? { failure: asFailure(message.error) } : { result: message.result },
        });
      case 'updated':
        this.flush();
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

  private progress(id: string, news: Pick<Call, 'answer'> | Pick<Call, 'updated'>): void {
    const call = this.calls.get(id);
    if (!call) return;
    Object.assign(call, news);
    if (!call.answer || !call.updated) return;
    this.calls.delete(id);
    call.end(call.answer);
  }

  private subscribed(id: string, error?: WireError): void {
    const subscription = this.subscriptions.get(id);
    runInAction(() => {
      if (!subscription) return;
      subscription.ready = !error;
      subscription.failure = error && asFailure(error);
    });
    if (error) this.subscriptions.delete(id);
    this.renewed(id);
  }

  private document(message: DocumentMessage): void {
    const handlers = this.feeds.get(message.collection);
    if (handlers && message.msg === 'added') {
      for (const handler of handlers) handler(message.fields ?? {});
      return;
    }
    // Many documents come at once: the page redraws once for all of them.
    this.arrived.push(message);
    this.flushing ??= setTimeout(() => this.flush(), 10);
  }

  private flush(): void {
    clearTimeout(this.flushing);
    this.flushing = undefined;
    const messages = this.arrived;
    this.arrived = [];
    runInAction(() => {
      for (const message of messages) {
        this.renewal?.missing.get(message.collection)?.delete(message.id);
        this.documents(message.collection).apply(message);
      }
    });
  }

  /** Somebody whose answer the renewal awaits has it. With the last one, what has not come again is gone. */
  private renewed(id?: string): void {
    if (!this.renewal) return;
    if (id) this.renewal.awaited.delete(id);
    if (this.renewal.awaited.size > 0) return;
    this.flush();
    const { missing } = this.renewal;
    this.renewal = undefined;
    runInAction(() => {
      for (const [collection, ids] of missing) {
        for (const gone of ids) this.documents(collection).apply({ msg: 'removed', collection, id: gone });
      }
    });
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
        if (--open.users > 0 || !this.subscriptions.delete(open.id)) return;
        if (this.connected) this.send({ msg: 'unsub', id: open.id });
        this.renewed(open.id);
      },
    };
  }

  private sendCall(id: string): void {
    const call = this.calls.get(id);
    if (!call) return;
    this.send({ ...call.message, ...(call.sent && { again: true }) });
    call.sent = true;
  }

  private sendSubscription({ id, name, params }: OpenSubscription): void {
    this.send({ msg: 'sub', id, name, params });
  }

  private send(message: ClientMessage): void {
    this.socket?.send(toText(message));
  }

  private expectSilence(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.send({ msg: 'ping' });
      this.expectAnswer();
    }, silence.most);
  }

  private expectAnswer(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      // A dead link may take minutes to close by itself.
      this.socket?.close();
      this.broken();
    }, silence.patience);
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

const asFailure = ({ error, reason, details }: WireError) => new Failure(error, reason, details);
