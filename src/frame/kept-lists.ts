import { compareStructural, observable, reaction } from 'mobx';
import { useEffect } from 'react';
import { groups, players } from '../model/people/records.client';
import { Team } from '../model/roster/team.client';
import type { TeamNews, TeamNewsRecord } from '../model/wellness/team-news';
import { documents } from '../platform/server.client';
import { isKnown, type Known, type Loaded, useLoaded } from '../ui/kit/loaded';

interface KeptList {
  answer: unknown;
  at: number;
  /** How often the roster had changed by then. */
  roster: number;
  /** Whether the page has heard of all changes since then. */
  isFollowed: boolean;
}

/** By what each is about. */
let lists = new Map<string, KeptList>();
const rosterChanges = observable.box(0);
let isRosterHere = () => false;

/** What the list about this has kept, however old. */
export const keptList = (subject: string | undefined): unknown =>
  subject === undefined ? undefined : lists.get(subject)?.answer;

/** What belongs to one team or coach is nobody else's, and so are the answers that are still on their way. */
export function forgetKeptLists(): void {
  lists = new Map();
}

interface KeptOptions<T> {
  fresh?: number;
  start?: T | undefined;
  about?: TeamNews;
}

/**
 * `useLoaded` for a screen to which people come back: it shows at once what it showed last. That is asked for again when it
 * is older than `fresh` milliseconds, and whenever a player or a group has changed, or what the list is `about`, wherever that
 * was done. Where nothing is kept yet it begins with `start`.
 */
export function useKeptList<T>(
  subject: string | undefined,
  ask: () => Promise<T | undefined>,
  { fresh = 0, start, about }: KeptOptions<T> = {},
): Loaded<T> {
  const list = useLoaded(
    subject,
    async () => {
      const own = lists;
      const kept = own.get(subject ?? '');
      const roster = rosterChanges.get();
      const isFresh = kept?.isFollowed && kept.roster === roster && Date.now() - kept.at < fresh;
      if (isFresh) return kept.answer as T;
      const isFollowed = isRosterHere();
      const answer = await ask().catch((error) => {
        // Who was deleted would stand there as before.
        if (kept?.roster !== roster) own.delete(subject ?? '');
        throw error;
      });
      if (subject !== undefined && answer !== undefined)
        own.set(subject, { answer, at: Date.now(), roster, isFollowed });
      return answer;
    },
    (keptList(subject) as T | undefined) ?? start,
  );
  const { reload } = list;
  useEffect(() => reaction(() => rosterChanges.get(), reload), [reload]);
  useEffect(() => (about ? followNews(about, reload) : undefined), [about, reload]);
  return list;
}

/** The same for what belongs to a team or a group, as soon as all the ids are known. The name tells it from their other lists. */
export const useKeptListOf = <Of extends Readonly<Record<string, string | null | undefined>>, T>(
  name: string,
  of: Of,
  ask: (of: Known<Of>) => Promise<T | undefined>,
  options?: KeptOptions<T>,
): Loaded<T> =>
  useKeptList(
    isKnown(of) ? [name, ...Object.values(of)].join(' ') : undefined,
    async () => (isKnown(of) ? ask(of) : undefined),
    options,
  );

/** Hears when others have changed something of the current team. The first news tell only how things stand. */
export const followNews = (about: TeamNews, changed: () => void): (() => void) =>
  reaction(
    () => {
      const news = documents<TeamNewsRecord>('teamNews').get(Team.getCurrentTeamId());
      return news && `${news.begun} ${news[about]}`;
    },
    (now, before) => now && before && changed(),
  );

/** What lists show of the roster itself. Scores change all morning, and a list asks for them when it is opened. */
const roster = () => [
  players()
    .find()
    .map(({ _id, firstName, lastName, playerNumber, teams }) => [_id, firstName, lastName, playerNumber, teams]),
  groups()
    .find()
    .map(({ _id, groupName, players, teams }) => [_id, groupName, players, teams]),
];

/** Notes each change of the roster for as long as all of it is on the page; what is still arriving is no change. */
export function followRoster(isHere: () => boolean): () => void {
  isRosterHere = isHere;
  return reaction(
    () => (isHere() ? roster() : undefined),
    (now, before) => {
      if (now && before) rosterChanges.set(rosterChanges.get() + 1);
    },
    { equals: compareStructural },
  );
}
