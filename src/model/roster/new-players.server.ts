import { recordsOfCsv } from '../../platform/csv';
import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { isTooLong, nationalDigits, refuseLongNumber } from '../../platform/phone-number';
import type { NewDoc } from '../../platform/store/collection.server';
import { transaction } from '../../platform/store/database.server';
import { toText } from '../../platform/values';
import { ownerFor } from '../people/access.server';
import { players, teams } from '../people/records.server';
import { fullNameOf, type PlayerDoc, type UserId } from '../people/roster';
import { keepPlayersInSight } from './own-additions.server';
import { takeProof } from './player-verification.server';

/** How players come onto a team: one by one, from a file, or by themselves. */

interface NewPlayer {
  firstName?: string;
  lastName?: string;
  cellPhone?: string;
  playerNumber?: string | null;
  surveysEnabled?: boolean;
  announcementsEnabled?: boolean;
  /** Whoever adds the player; the signed-in user unless named. */
  coachId?: string;
  teamId?: string;
}

export async function addPlayer({ coachId, teamId, ...player }: NewPlayer): Promise<string> {
  refuseLongNumber(player.cellPhone);
  const [playerId = ''] = await addPlayers([player], { coachId: coachId ?? callerId(), teamId });
  return playerId;
}

/**
 * Adds the rows of a file with the columns "FirstName", "LastName" and "PhoneNumber", in any order, and returns how many
 * players that were.
 */
export async function addPlayerByCSV({ contents, teamId }: { contents: string; teamId: string }): Promise<number> {
  const rows = recordsOfCsv(contents);
  const named = rows.filter(({ FirstName, LastName, PhoneNumber }) => FirstName || LastName || PhoneNumber);
  if (rows.length > 0 && named.length === 0) {
    throw new Failure('unreadable-table', 'The file has no column "LastName", "FirstName" or "PhoneNumber"');
  }
  const isLong = (row: Record<string, string | undefined>) =>
    Object.values(row).some((cell = '') => cell.length > 1000);
  if (named.some(isLong)) throw new Failure('large-table', 'The file holds a text that is no name');
  const listed = named.map(({ FirstName: firstName, LastName: lastName, PhoneNumber: cellPhone }) => ({
    firstName,
    lastName,
    cellPhone: nationalDigits(cellPhone ?? ''),
    playerNumber: null,
  }));
  const wrong = listed.filter(({ cellPhone }) => isTooLong(cellPhone)).map(fullNameOf);
  if (wrong.length > 0) {
    throw new Failure(
      'long-number',
      `No players were imported: the phone number of ${wrong[0]} has more than 10 digits`,
    );
  }
  // A row that stands in the file twice is one player.
  const different = new Map(listed.map((player) => [toText(player), player]));
  return (await addPlayers([...different.values()], { coachId: callerId(), teamId })).length;
}

/** Whoever isn't signed in joins a team as its player, with a phone number that was proved for it. */
export const joinTeam = ({
  clientToken,
  ...player
}: NewPlayer & { teamId: string; clientToken?: string | undefined }) =>
  transaction(async () => {
    const { teamId, cellPhone: phoneNumber } = player;
    const team = await teams.get(teamId);
    if (!team || !(await takeProof({ phoneNumber, clientToken, teamId }))) return undefined;
    return addPlayer({ ...player, coachId: team.coachId });
  });

/** Three players to try things with. */
export const loadFixture = (coachId: string): Promise<string[]> =>
  players.insertMany(
    [
      { firstName: 'Sam', lastName: 'Sample', playerNumber: '17' },
      { firstName: 'Tom', lastName: 'Trial', playerNumber: '22' },
      { firstName: 'Max', lastName: 'Model', playerNumber: '45' },
    ].map((player) => newPlayer(player, coachId)),
  );

const newPlayer = (
  player: Omit<NewPlayer, 'coachId' | 'teamId'>,
  coach: string,
  teamId?: string,
): NewDoc<PlayerDoc> => ({
  ...player,
  coach,
  teams: teamId ? [teamId] : [],
  created: new Date(),
});

/** Of a head coach, on all teams: several times those of a large club. Screens and notices go through them all. */
const mostPlayers = 3000;

const addPlayers = (
  added: readonly Omit<NewPlayer, 'coachId' | 'teamId'>[],
  { coachId, teamId }: { coachId: UserId; teamId: string | undefined },
): Promise<string[]> =>
  transaction(async () => {
    const coach = await coachFor(coachId, teamId);
    if ((await players.count({ coach })) + added.length > mostPlayers) {
      throw new Failure('too-many-players', `A coach has ${mostPlayers} players at most`);
    }
    const playerIds = await players.insertMany(added.map((player) => newPlayer(player, coach, teamId)));
    await keepPlayersInSight({ coachId, teamId }, playerIds);
    return playerIds;
  });

async function coachFor(userId: UserId, teamId: string | undefined): Promise<string> {
  const owner = await ownerFor(userId, teamId);
  if (!owner) throw new Failure('unknown-coach', 'A player belongs to a coach');
  return owner;
}
