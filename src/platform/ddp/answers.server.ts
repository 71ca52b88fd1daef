import { Failure } from '../failure';
import { toText } from '../values';

/** Milliseconds, and how many of all clients. */
const patience = 600_000;
const most = 1000;
/** Characters of one. What answers more can run again, or else the client hears that nobody knows. */
const longest = 100_000;
/** So many characters make a call's id a secret of whoever chose it. */
const secretLength = 17;

/** A call whose work has begun, or was refused. */
export interface Begun {
  answer: unknown;
}

interface Kept {
  at: number;
  /** Until it has ended. Nothing more is kept of the work than how it ended: it would hold on to its client. */
  running?: Promise<void> | undefined;
  result?: unknown;
  error?: unknown;
}

type Calls = Map<string, Kept>;

/**
 * What calls have answered that must not run twice. A client whose link broke meanwhile asks for it on its next one, and so
 * learns that its call was heard. Each login has its own: nobody else can ask for them, or crowd them out. Who isn't signed in,
 * such as a player who joins a team, asks by the call's id, which nobody else knows.
 */
export class Answers {
  /** By login, whoever has called last at the end. */
  private readonly kept = new Map<string | null, Calls>();
  private size = 0;

  keep(session: string | null, callId: string, begun: Promise<Begun>): void {
    if (session === null && callId.length < secretLength) return;
    const kept: Kept = { at: Date.now() };
    kept.running = begun.then(shortAnswer).then(
      (result) => end(kept, { result }),
      (error) => end(kept, { error }),
    );
    const own: Calls = this.kept.get(session) ?? new Map();
    this.size -= own.size;
    this.size += own.set(callId, kept).size;
    this.kept.delete(session);
    this.kept.set(session, own);
    this.forgetOld(kept.at - patience);
    if (this.size > most) this.forgetOldest(this.fullest());
  }

  has = (session: string | null, callId: string): boolean => this.keptOf(session, callId) !== undefined;

  /** Fails for a call that never began, or too long ago. */
  async of(session: string | null, callId: string): Promise<unknown> {
    const kept = this.keptOf(session, callId);
    if (!kept) throw interrupted();
    await kept.running;
    if ('error' in kept) throw kept.error;
    return kept.result;
  }

  private keptOf(session: string | null, callId: string): Kept | undefined {
    return this.kept.get(session)?.get(callId);
  }

  private forgetOld(before: number): void {
    for (const login of this.kept) {
      for (const { at } of login[1].values()) {
        if (at > before) return;
        this.forgetOldest(login);
      }
    }
  }

  private forgetOldest([session, calls]: [string | null, Calls]): void {
    const [callId = ''] = calls.keys();
    calls.delete(callId);
    this.size--;
    if (calls.size === 0) this.kept.delete(session);
  }

  private fullest(): [string | null, Calls] {
    return [...this.kept].reduce((most, login) => (login[1].size > most[1].size ? login : most));
  }
}

const interrupted = () => new Failure('interrupted', 'The connection broke during the call');

async function shortAnswer({ answer }: Begun): Promise<unknown> {
  const result = await answer;
  if (toText([result]).length > longest) throw interrupted();
  return result;
}

const end = (kept: Kept, how: Pick<Kept, 'result'> | Pick<Kept, 'error'>): void =>
  void Object.assign(kept, how, { running: undefined });
