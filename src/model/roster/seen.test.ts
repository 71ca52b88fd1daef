/*
 * Runs `seenPlayers` as different callers and checks both forms of its answer, the list `ids` and
 * the question `has`.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { type Caller, runAs } from '../../platform/ddp/caller.server';
import { seenPlayers } from './seen.server';

useStore();
useClubs();

const as = (userId: string | null): Caller => ({
  userId,
  session: null,
  connectionId: 'any',
  address: '',
  signIn: () => {},
});

test.each([
  ['the head coach', as('ann'), null],
  ['an assistant with all players', as('all'), null],
  ['an assistant with some', as('some'), ['leo', 'kit']],
  ['an assistant with a group', as('grouped'), ['lea']],
  ['an assistant without access', as('none'), []],
  ["another club's coach", as('bob'), []],
  ['somebody not signed in', as(null), []],
  ['the server itself', undefined, null],
])('of a team, %s sees %j', async (_, who, ids) => {
  const seen = await runAs(who, () => seenPlayers({ teamId: 'lions' }));
  expect(seen.ids).toEqual(ids);
  // Null means no limit, unlike `[]`, which shows nobody: with null, `?.` gives undefined and `??`
  // turns that into true, so lea must be seen.
  expect(seen.has('lea')).toBe(ids?.includes('lea') ?? true);
});
