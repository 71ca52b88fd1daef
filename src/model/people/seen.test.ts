/*
 * Asks `seenPlayers` about one team as different callers and checks that its id list and its `has`
 * agree.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { runFor } from '../../../test/people';
import { useStore } from '../../../test/store';
import { seenPlayers } from './seen.server';

useStore();
useClubs();

test.each([
  ['the head coach', 'ann', null],
  ['an assistant with all players', 'all', null],
  ['an assistant with chosen players', 'some', ['leo', 'kit']],
  ['an assistant with a group', 'grouped', ['lea']],
  ['an assistant without access', 'none', []],
  ["another club's coach", 'bob', []],
  ['somebody not signed in', null, []],
  ['the server itself', undefined, null],
])('%s (%s) sees of a team the players %j, where null means all', async (_, who, ids: string[] | null) => {
  const sees = () => seenPlayers({ teamId: 'lions' });
  // `null` still runs as a caller, one without an id, and sees nobody; `undefined` runs with no
  // caller at all.
  const seen = await (who === undefined ? sees() : runFor(who, sees));
  expect(seen.ids).toEqual(ids);
  // Only null `ids` reach `?? true`; a list without `lea` gives `false`, which `??` keeps.
  expect(seen.has('lea')).toBe(ids?.includes('lea') ?? true);
});
