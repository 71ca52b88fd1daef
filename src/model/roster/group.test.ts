/*
 * Drives the group methods and the group publication through connected clients, one per person,
 * and then reads `groups` directly to see what was really stored. Calls that must be refused are
 * mostly judged by that second look, since their answers carry no error. The tests lean on the
 * same few records, above all the group 'cubs' of the team 'lions', so several of them take back
 * what they added before they end.
 */
import { expect, test } from 'vitest';
import { useClubs, withCoaches } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { groups, players, users } from '../people/records.server';
import { Group, groupMethods, groupPublications } from './group.server';

const served = useEndpoint({ methods: [becoming, groupMethods], publications: [groupPublications] });
useStore();
useClubs();

// In the last column `[]` means that the coach gets an answer without groups, and `undefined` that
// there is no answer at all: 'some' may ask about the lions but sees no group, while 'bob' gets
// nothing.
test.each(
  withCoaches([
    ['ann', 'lions', ['cubs']],
    ['ann', 'kites', []],
    ['all', 'lions', ['cubs']],
    ['all', 'kites', undefined],
    ['some', 'lions', []],
    ['grouped', 'lions', ['cubs']],
    ['none', 'lions', undefined],
    ['bob', 'lions', undefined],
  ]),
)('%s (%s) gets of the team %s the groups %j', async (_, coach, team, ids) => {
  const client = await clientOf(served.url(), coach);
  const { result } = await client.call('getGroupsListData', coach, team);
  const mine = (result as { myGroups: { _id: string }[] } | undefined)?.myGroups;
  expect(mine?.map(({ _id }) => _id)).toEqual(ids);
  await client.subscribe('s', 'getMyGroups', team);
  // A subscription has no counterpart to a missing result: it just sends no documents, so
  // `undefined` counts as an empty list here.
  expect(client.documents().map((message) => 'id' in message && message.id)).toEqual(ids ?? []);
});

test("an assistant's group belongs to the head coach, and lists nobody of another club", async () => {
  const assistant = await clientOf(served.url(), 'all');
  const wings = { groupName: 'Wings', players: ['lea', 'leo'], teamId: 'lions' };
  const { result: groupId } = await assistant.call('addGroup', wings);
  const added = await groups.findOne({ groupName: 'Wings' });
  expect(added).toMatchObject({ _id: groupId, coachId: 'ann', teams: ['lions'], players: ['lea', 'leo'] });

  // Four changes that must come to nothing: a player of another club, another club's team, a coach
  // named by the caller, and a new name sent along with such a player. Looking for both names
  // afterwards shows that no group was added and that the first one wasn't renamed.
  await assistant.call('addGroup', { ...wings, players: ['rex'] });
  await assistant.call('addGroup', { ...wings, teamId: 'dogs' });
  await assistant.call('addGroup', { ...wings, coachId: 'ann' });
  await assistant.call('updateGroup', { groupId, groupName: 'Dogs', players: ['rex'] });
  expect(await groups.find({ groupName: { $in: ['Wings', 'Dogs'] } })).toEqual([added]);

  // An id without a player is kept in the list, unlike Rex's: a player who was removed while the
  // page was open doesn't block the change.
  await assistant.call('updateGroup', { groupId, groupName: 'Tails', players: ['leo', 'removed meanwhile'] });
  expect(await groups.get(String(groupId))).toMatchObject({
    groupName: 'Tails',
    players: ['leo', 'removed meanwhile'],
  });
  // Whoever is on a list already, as Rex is, keeps nobody from changing it.
  for (const groupName of ['Kittens', 'Cubs']) {
    await assistant.call('updateGroup', { groupId: 'cubs', groupName, players: ['lea', 'rex'] });
    expect((await groups.get('cubs'))?.groupName).toBe(groupName);
  }
  await assistant.call('removeGroup', { groupId });
  expect(await groups.get(String(groupId))).toBeUndefined();
});

test('an assistant changes only the groups that it sees, and sees those that it adds', async () => {
  const [some, grouped] = [await clientOf(served.url(), 'some'), await clientOf(served.url(), 'grouped')];
  const before = await groups.find();
  await some.call('updateGroup', { groupId: 'cubs', groupName: 'Cubs', players: [] });
  await some.call('removeGroup', { groupId: 'cubs' });
  await some.call('addGroup', { groupName: 'Unseen', players: ['leo'], teamId: 'lions' });
  // Leo isn't in 'cubs', so this assistant can neither put him there nor start a group with him.
  // Lea is in it, which is why 'Backs' succeeds below.
  await grouped.call('updateGroup', { groupId: 'cubs', groupName: 'Cubs', players: ['lea', 'leo'] });
  await grouped.call('addGroup', { groupName: 'Wide', players: ['leo'], teamId: 'lions' });
  expect(await groups.find()).toEqual(before);

  await grouped.call('addGroup', { groupName: 'Backs', players: ['lea'], teamId: 'lions' });
  const { result } = await grouped.call('getGroupsListData', 'grouped', 'lions');
  expect(result).toMatchObject({ myGroups: [{ _id: 'cubs' }, { groupName: 'Backs', players: ['lea'] }] });
  // Left in place, 'Backs' would be one more group of the lions, and the listing by group below
  // expects 'cubs' alone before the other players.
  await groups.remove({ groupName: 'Backs' });
});

test('nobody without access reads or changes the groups of a club', async () => {
  const before = await groups.find();
  const strangers = [
    await clientOf(served.url(), 'bob'),
    await clientOf(served.url(), 'none'),
    await WireClient.connect(served.url()),
  ];
  for (const client of strangers) {
    const answers = [
      await client.call('getGroupById', 'cubs', 'ann'),
      await client.call('getGroupById', 'cubs'),
      await client.call('getPlayerDocsForGroup', { groupId: 'cubs' }),
      await client.call('getPlayerDocsByGroupForTeam', { teamId: 'lions' }),
      await client.call('getGroupFilteredPlayers', 'cubs', 'ann', 'lions'),
      await client.call('getGroupsListData', 'ann', 'lions'),
      await client.call('updateGroup', { groupId: 'cubs', groupName: 'Stolen', players: [] }),
      await client.call('removeGroup', { groupId: 'cubs' }),
    ];
    // Only the id differs from call to call. What remains must be the bare message, with neither a
    // result nor an error that would tell a stranger that the group exists.
    for (const { id: _, ...answer } of answers) expect(answer).toEqual({ msg: 'result' });
  }
  expect(await groups.find()).toEqual(before);
});

test("a group's players come by colour, without those of other coaches", async () => {
  await players.updateOne({ _id: 'lea' }, { $set: { playerColor: 'red' } });
  await groups.updateOne({ _id: 'cubs' }, { $push: { players: 'leo' } });
  const grouped = await clientOf(served.url(), 'grouped');
  const cubs = await grouped.call('getPlayerDocsForGroup', { groupId: 'cubs' });
  expect(cubs.result).toMatchObject({ groupDoc: { _id: 'cubs' }, playerDocs: [{ _id: 'leo' }, { _id: 'lea' }] });
  const { result } = await grouped.call('getGroupFilteredPlayers', 'cubs', 'grouped', 'lions', { lastName: -1 });
  // Arrays must match in length too, so a further player would fail this. Leo has no colour: he is
  // among all players but in none of the three lists.
  expect(result).toMatchObject({
    allPlayerDocs: [{ _id: 'lea' }, { _id: 'leo' }],
    redPlayerDocs: [{ _id: 'lea' }],
    yellowPlayerDocs: [],
    greenPlayerDocs: [],
  });
  // The next test needs Leo in no group again, or he wouldn't be among 'Other Players'.
  await groups.updateOne({ _id: 'cubs' }, { $pull: { players: 'leo' } });
});

test("a team's players are listed by group, and those without a group last", async () => {
  expect(await Group.getPlayerDocsByGroupForTeam({ teamId: 'kites' })).toEqual([]);
  const [cubs, others, ...more] = await Group.getPlayerDocsByGroupForTeam({ teamId: 'lions' });
  expect(cubs).toMatchObject({ _id: 'cubs', players: [{ _id: 'lea', lastName: 'Abbot' }] });
  // `toMatchObject` lets additional fields pass, so a field that must be absent needs a check of
  // its own.
  expect(cubs?.players[0]).not.toHaveProperty('transmitterId');
  expect(others).toMatchObject({ groupName: 'Other Players', teams: ['lions'], players: [{ _id: 'leo' }] });
  expect(more).toEqual([]);
  // The group of the others is made up for the answer with a new id, as `inGroups` does it, and is
  // never stored.
  expect(await groups.get(String(others?._id))).toBeUndefined();
});

test('whoever loses access to a team loses its groups at once', async () => {
  const client = await clientOf(served.url(), 'all');
  await client.subscribe('s', 'getMyGroups', 'lions');
  await users.updateOne({ _id: 'all' }, { $set: { access: [] } });
  // The client neither asks again nor unsubscribes: the open subscription itself has to report the
  // group as removed once the access is gone.
  await client.next((message) => message.msg === 'removed' && message.id === 'cubs');
});
