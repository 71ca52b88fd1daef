import { beforeAll } from 'vitest';
import { groups, orgs, players, teams, users } from '../src/model/people/records.server';
import type { PlayerDoc, TeamAccessRecord, UserDoc } from '../src/model/people/roster';

const created = new Date();
const metrics = { distance: 'miles', speed: 'mph' };

const coaches: Record<string, string> = {
  ann: 'the head coach',
  all: 'an assistant with all players',
  some: 'an assistant with chosen players',
  grouped: 'an assistant with a group',
  none: 'an assistant without access',
  bob: "another club's coach",
  nobody: 'an unknown user',
};

/** Says in front of each row, for the name of the test, who its coach is. */
export const withCoaches = <Row extends [coach: string, ...unknown[]]>(rows: Row[]) =>
  rows.map((row): [string, ...Row] => [coaches[row[0]] ?? row[0], ...row]);

/**
 * Stores two clubs. Ann has two teams, and assistants who see all, some, a group or none of the Lions' players. Bob has a
 * team of his own, whose player Ann's people have tried to put on their lists.
 */
export const useClubs = () => beforeAll(storeClubs);

export async function storeClubs(): Promise<void> {
  const entry = (access: Partial<TeamAccessRecord>) => ({ teamId: 'lions', adminCoachId: 'ann', ...access });
  const assistant = (_id: string, access: Partial<TeamAccessRecord>): UserDoc & { created: Date } => ({
    _id,
    created,
    role: 'other_coach',
    adminCoachId: 'ann',
    access: [entry(access)],
  });
  await users.insertMany([
    { _id: 'ann', created, profile: { orgId: 'zoo' } },
    { _id: 'bob', created },
    assistant('all', { playerAccess: 'all_players' }),
    assistant('some', { playerAccess: 'some_players', playerArray: ['leo', 'kit', 'rex'] }),
    assistant('grouped', { playerAccess: 'player_groups', groupArray: ['cubs'] }),
    assistant('none', {}),
  ]);
  await orgs.insert({ _id: 'zoo', name: 'Zoo' });
  await teams.insertMany([
    { _id: 'lions', teamName: 'Lions', coachId: 'ann', playerIds: null, metrics, created },
    { _id: 'kites', teamName: 'Kites', coachId: 'ann', playerIds: null, metrics, created },
    { _id: 'dogs', teamName: 'Dogs', coachId: 'bob', playerIds: null, metrics, created },
  ]);
  const player = (_id: string, lastName: string, coach: string, team: string): PlayerDoc => ({
    _id,
    lastName,
    coach,
    teams: [team],
    created,
    transmitterId: `tap-${_id}`,
  });
  await players.insertMany([
    player('leo', 'Young', 'ann', 'lions'),
    player('lea', 'Abbot', 'ann', 'lions'),
    player('kit', 'Miller', 'ann', 'kites'),
    player('rex', 'Barker', 'bob', 'dogs'),
  ]);
  await groups.insert({ _id: 'cubs', groupName: 'Cubs', players: ['lea', 'rex'], coachId: 'ann', teams: ['lions'] });
  await groups.insert({ _id: 'pack', groupName: 'Pack', players: ['rex'], coachId: 'bob', teams: ['dogs'] });
}
