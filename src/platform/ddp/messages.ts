/** The messages of the wire, as both ends write them. Values are EJSON. */
export const longestFrame = 5 * 1024 * 1024;

export type Fields = Readonly<Record<string, unknown>>;

/**
 * The client's link builds its `Failure` from `error`, `reason` and `details`; `message` doesn't
 * get into it.
 */
export interface WireError {
  error: string | number;
  reason?: string;
  message?: string;
  details?: string;
}

/**
 * The client picks the `id` of a `sub` or `method`, and the server's answers are matched by it.
 */
export type ClientMessage =
  | { msg: 'connect'; version: string; support: string[]; session?: string }
  | { msg: 'ping'; id?: string }
  | { msg: 'pong'; id?: string }
  | { msg: 'sub'; id: string; name: string; params?: unknown[] }
  | { msg: 'unsub'; id: string }
  /** `again` says that the call may have run already, before the link broke. */
  | { msg: 'method'; id: string; method: string; params?: unknown[]; randomSeed?: string; again?: true };

/**
 * Where the client has feed handlers for the collection, `added` goes to them and the other two
 * are dropped; otherwise all three go to the document cache.
 */
export type DocumentMessage =
  | { msg: 'added'; collection: string; id: string; fields?: Fields }
  | { msg: 'changed'; collection: string; id: string; fields?: Fields; cleared?: string[] }
  | { msg: 'removed'; collection: string; id: string };

/**
 * A call needs both `result` and `updated`, in either order, before the client ends it; if the
 * link breaks between them, a finished renewal stands in for `updated`.
 */
export type ServerMessage =
  | DocumentMessage
  | { msg: 'connected'; session: string }
  | { msg: 'failed'; version: string }
  | { msg: 'ping'; id?: string }
  | { msg: 'pong'; id?: string }
  | { msg: 'ready'; subs: string[] }
  | { msg: 'nosub'; id: string; error?: WireError }
  | { msg: 'result'; id: string; result?: unknown; error?: WireError }
  | { msg: 'updated'; methods: string[] }
  | { msg: 'error'; reason: string; offendingMessage?: unknown };
