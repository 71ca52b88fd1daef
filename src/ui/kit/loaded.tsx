import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { LoadingIndicator } from '../loading-indicator';
import { notify } from '../notice';
import { Failed } from './states';

/** What a screen asked for. */
export interface Loaded<T> {
  /** The newest answer. It stays while a newer one is on its way, and when that fails. */
  answer: T | undefined;
  failed: boolean;
  loading: boolean;
  /** Asks again. What is on show stays until the new answer is here. */
  reload: () => void;
}

interface Held<T> {
  subject: string;
  answer?: T | undefined;
  failed: boolean;
  loading: boolean;
}

/** Milliseconds after which figures count as old when the page comes back into sight. */
const outdated = 300_000;

/**
 * Asks the server for what a screen shows, again too when somebody takes the phone out of the pocket the next morning.
 * `subject` names what is asked for, such as the team's id: with another subject nothing of the old one stays, and its late
 * answers are dropped. Without a subject nothing is asked yet. A refused call returns `undefined`, which is a failure.
 */
export function useLoaded<T>(subject: string | undefined, ask: () => Promise<T | undefined>, start?: T): Loaded<T> {
  const [held, setHeld] = useState<Held<T>>({ subject: '', failed: false, loading: false });
  /** The turns of the newest question and of the newest answer. */
  const turns = useRef({ asked: 0, answered: 0 }).current;
  const askedAt = useRef(0);
  const question = useRef(ask);
  question.current = ask;

  const load = useCallback(async () => {
    const turn = ++turns.asked;
    if (subject === undefined) return;
    askedAt.current = Date.now();
    const change = (news: Partial<Held<T>>) =>
      setHeld((before) => ({
        ...(before.subject === subject ? before : { subject, failed: false, loading: true }),
        ...news,
      }));
    change({ loading: true });
    let answer: T | undefined;
    try {
      answer = await question.current();
    } catch (error) {
      console.error(error);
    }
    // Where the network is slower than the news, each answer shows until the next one is here.
    if (answer !== undefined && turn > turns.answered) {
      turns.answered = turn;
      change({ answer });
    }
    if (turn === turns.asked) change({ failed: answer === undefined, loading: false });
  }, [subject, turns]);

  useEffect(() => {
    load();
    const look = () => {
      if (document.visibilityState === 'visible' && Date.now() - askedAt.current > outdated) load();
    };
    document.addEventListener('visibilitychange', look);
    return () => {
      document.removeEventListener('visibilitychange', look);
      turns.answered = ++turns.asked;
    };
  }, [load, turns]);

  const reload = useCallback(() => void load(), [load]);
  // Between a change of subject and the first answer, `held` still belongs to the old one.
  const own = subject !== undefined && held.subject === subject ? held : undefined;
  return {
    answer: own?.answer === undefined ? start : own.answer,
    failed: own?.failed ?? false,
    loading: own?.loading ?? true,
    reload,
  };
}

export type Known<Of> = { [Name in keyof Of]: NonNullable<Of[Name]> };

export const isKnown = <Of extends object>(of: Of): of is Of & Known<Of> => Object.values(of).every(Boolean);

/** The same for what belongs to a team, a group or somebody: it is asked for as soon as all the ids are known. */
export const useLoadedOf = <Of extends Readonly<Record<string, string | null | undefined>>, T>(
  of: Of,
  ask: (of: Known<Of>) => Promise<T | undefined>,
  start?: T,
): Loaded<T> =>
  useLoaded(
    isKnown(of) ? Object.values(of).join(' ') : undefined,
    async () => (isKnown(of) ? ask(of) : undefined),
    start,
  );

/**
 * Work on what is on show, such as writing a file of it. While newer figures load it waits for them. Those that couldn't be
 * loaded are asked for once more, and if they still can't be it isn't done.
 */
export function useWhenLoaded({ loading, failed, reload }: Omit<Loaded<unknown>, 'answer'>, work: () => void) {
  const [isAsked, setAsked] = useState(false);
  useEffect(() => {
    if (!isAsked || loading) return;
    setAsked(false);
    if (failed) notify('The figures could not be loaded. Please try again.');
    else work();
  }, [isAsked, loading, failed, work]);
  return () => {
    if (failed && !loading) reload();
    setAsked(true);
  };
}

interface LoadedViewInputs<T> {
  of: Loaded<T>;
  /** Such as "The sessions could not be loaded." */
  failure: ReactNode;
  children: (answer: T) => ReactNode;
}

/** Shows an answer, or the state in which the screen waits for it. Old figures stay on show while new ones come. */
export function LoadedView<T>({ of: { answer, failed, loading, reload }, failure, children }: LoadedViewInputs<T>) {
  if (answer !== undefined) return children(answer);
  return failed && !loading ? <Failed retry={reload}>{failure}</Failed> : <LoadingIndicator />;
}
