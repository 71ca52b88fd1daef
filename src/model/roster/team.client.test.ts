/*
 * Runs the modules of a page against an endpoint served from the same process, to show that what a
 * page finds among the documents it was sent agrees with the server. `openPage` loads a new set of
 * page modules each time, and the Map `kept`, which stands in for localStorage, is what one page
 * leaves to the next. A test signs in with `become`, subscribes, and waits until the subscriptions
 * are ready; reading sooner could find collections that are still being filled.
 */
import { autorun, when } from 'mobx';
import { beforeAll, expect, test, vi } from 'vitest';
import { useClubs, withCoaches } from '../../../test/clubs';
import { stubPage } from '../../../test/page';
import { becoming } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { orgMethods } from '../coaches/org.server';
import { otherCoachesMethods, otherCoachesPublications } from '../coaches/other-coaches.server';
import { userPublications } from '../coaches/user.server';
import { users } from '../people/records.server';
import { groupMethods, groupPublications } from './group.server';
import { Player, playerMethods, playerPublications } from './player.server';
import { teamMethods, teamPublications } from './team.server';

// Vitest lifts this call above the imports, so the server modules load a `sendMail` that does
// nothing.
vi.mock('../../platform/outgoing/mail.server', () => ({ sendMail: async () => {} }));

const served = useEndpoint({
  methods: [becoming, teamMethods, orgMethods, otherCoachesMethods, playerMethods, groupMethods],
  publications: [teamPublications, userPublications, otherCoachesPublications, playerPublications, groupPublications],
});
useStore();
useClubs();

const kept = new Map<string, string>();

/** A page that was opened on a device with the given memory. */
async function openPage() {
  // Without the reset, the imports below would hand back the modules of the previous page, with
  // their state. They all follow a single reset, so that they share one connection and one set of
  // documents.
  vi.resetModules();
  const page = await import('../../platform/server.client');
  return {
    ...page,
    ...(await import('./team.client')),
    ...(await import('../coaches/org.client')),
    ...(await import('../coaches/other-coaches.client')),
    ...(await import('./player.client')),
    ...(await import('./group.client')),
    ...(await import('../people/records.client')),
  };
}

beforeAll(() => {
  const localStorage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  };
  stubPage(served.url(), { localStorage });
  // Vitest runs a function that `beforeAll` returns once the tests of the file are over.
  return () => vi.unstubAllGlobals();
});

test('a page adds a team, finds it among what it has been sent, and works on it after a restart', async () => {
  const { server, subscribe, Team, Org, OtherCoaches } = await openPage();
  await server().call('become', 'ann');
  const subscriptions = [
    subscribe('userData'),
    subscribe('getTeamsForCoach'),
    subscribe('getOtherCoachesForTeam', 'lions'),
  ];
  await when(() => subscriptions.every(({ ready }) => ready));
  const seen: string[][] = [];
  // Records the list at the start and at each change. Exactly two entries mean that the new team
  // arrived in one step, and since `stop` comes right after the `await`, that it was there when
  // `addTeam` resolved.
  const stop = autorun(() => seen.push(Team.getTeamsForCoach({ coachId: 'ann' }).map(({ teamName }) => teamName)));

  const added = await Team.addTeam({ teamName: 'Owls', coachId: 'ann', playerIds: null });
  stop();
  expect(seen).toEqual([
    ['Lions', 'Kites'],
    ['Lions', 'Kites', 'Owls'],
  ]);
  expect(Team.hasAccessToTeam({ teamId: 'dogs', coachId: 'ann' })).toBe(false);
  expect(Team.getOneTeamById({ teamId: added?.teamId ?? '' })?.teamName).toBe('Owls');
  expect(await Org.getOrgNames()).toBeNull();
  expect(OtherCoaches.getOtherCoaches({ adminCoachId: 'ann', teamId: 'lions' })?.length).toBe(4);
  expect(OtherCoaches.getAdminCoach({ otherCoachId: 'some' })).toBe('ann');

  const current: (string | null)[] = [];
  autorun(() => current.push(Team.getCurrentTeamId()));
  Team.setCurrentTeamId('lions');
  expect(current).toEqual([null, 'lions']);
  server().close();

  // Has new modules and only `kept` in common with the first page, so the team id found here must
  // have come from storage.
  const later = await openPage();
  expect(later.Team.getCurrentTeamId()).toBe('lions');
  later.Team.removeCurrentTeamId();
  expect(kept.has('currentTeamId')).toBe(false);
});

test.each(
  withCoaches([
    ['ann', ['lea', 'leo'], ['cubs']],
    ['all', ['lea', 'leo'], ['cubs']],
    ['some', ['kit', 'leo'], []],
    ['grouped', ['lea'], ['cubs']],
    ['none', [], []],
  ]),
)('the page of %s (%s) has the server’s players %j and groups %j', async (_, coach, players, groups) => {
  const page = await openPage();
  await page.server().call('become', coach);
  const names = ['userData', 'getMyPlayers', 'getMyGroups'];
  const subscriptions = names.map((name) => page.subscribe(name, ...(name === 'userData' ? [] : ['lions'])));
  await when(() => subscriptions.every(({ ready }) => ready));
  const ids = (docs: { _id: string }[]) => docs.map(({ _id }) => _id);
  expect(ids(page.Player.getMyPlayers(coach, 'lions'))).toEqual(players);
  // This is the server's own `Player`, imported at the top and asked without a connection: both
  // must pick the same players in the same order.
  expect(ids(await Player.getMyPlayers(coach, 'lions'))).toEqual(players);
  expect(ids(page.Group.getMyGroups(coach, 'lions'))).toEqual(groups);
  expect(page.Group.getGroupById('cubs', coach, 'lions')?._id).toBe(groups[0]);
  expect(page.Player.getPlayer('leo', coach, 'lions')?._id).toBe(players.find((player) => player === 'leo'));
  page.server().close();
});

test("an assistant's page knows the time zone of its head coach, and nothing else about the head coach", async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Asia/Tokyo' } });
  const page = await openPage();
  await page.server().call('become', 'some');
  const subscriptions = [page.subscribe('userData'), page.subscribe('getTeamsForCoach')];
  await when(() => subscriptions.every(({ ready }) => ready));
  expect(page.Team.getTimezoneForTeam('lions')).toBe('Asia/Tokyo');
  // Compared as a whole, so one more field in ann's record would fail the test.
  expect(page.users().get('ann')).toEqual({ _id: 'ann', profile: { timezone: 'Asia/Tokyo' } });
  page.server().close();
});
