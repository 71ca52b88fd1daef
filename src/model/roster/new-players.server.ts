import { numberedRecords, parseCsv } from '../../platform/csv';
import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { groupBy } from '../../platform/group-by';
import { nationalDigits, refuseLongNumber } from '../../platform/phone-number';
import type { NewDoc } from '../../platform/store/collection.server';
import { transaction } from '../../platform/store/database.server';
import { toText } from '../../platform/values';
import { callingUser, openPlayers, ownerFor } from '../people/access.server';
import { groups, players, teams } from '../people/records.server';
import { fullNameOf, type PlayerDoc, type UserId } from '../people/roster';
import { seenPlayers } from '../people/seen.server';
import { keepPlayersInSight } from './own-additions.server';
import { takeProof } from './player-verification.server';

/** How players come onto a team: one by one, from a file, or by themselves. */

interface NewPlayer {
  firstName?: string | undefined;
  lastName?: string | undefined;
  cellPhone?: string;
  playerNumber?: string | null;
  surveysEnabled?: boolean;
  announcementsEnabled?: boolean;
  /** Whoever adds the player; the signed-in user unless named. */
  coachId?: string;
  teamId?: string;
  /** The groups that the player joins. Those that are gone don't matter. */
  groupIds?: readonly string[];
  /** Refuses somebody who seems to be on the team already: another coach may have been quicker. */
  unlessKnown?: boolean;
}

export const addPlayer = ({
  coachId = callerId() ?? undefined,
  teamId,
  groupIds = [],
  unlessKnown,
  ...player
}: NewPlayer) =>
  transaction(async (): Promise<string> => {
    refuseLongNumber(player.cellPhone);
    if (unlessKnown && teamId) await refuseKnown(player, teamId);
    const [playerId = ''] = await addPlayers([player], { coachId, teamId, groupIds });
    return playerId;
  });

type Person = Pick<PlayerDoc, 'firstName' | 'lastName' | 'cellPhone'>;

const spoken = ({ firstName, lastName }: Person): string =>
  fullNameOf({ firstName, lastName }).trim().replace(/\s+/g, ' ').toLowerCase();

/** The team's players. Nobody else adds one until the transaction ends. */
async function playersBefore(teamId: string): Promise<PlayerDoc[]> {
  await teams.getLocked(teamId);
  return players.find({ teams: teamId }, { fields: { firstName: 1, lastName: 1, cellPhone: 1 } });
}

/** The name or the number is enough: another coach may have left out either. */
async function refuseKnown(player: Person, teamId: string): Promise<void> {
  const [name, number] = [spoken(player), nationalDigits(player.cellPhone ?? '')];
  const known = (await playersBefore(teamId)).find(
    (other) => (name && spoken(other) === name) || (number && nationalDigits(other.cellPhone ?? '') === number),
  );
  if (!known) return;
  const isSeen = (await seenPlayers({ teamId })).has(known._id);
  const [who, has] = [fullNameOf(isSeen ? known : player), spoken(known) === name ? '' : ' with this phone number'];
  throw new Failure('known-player', `“${who}” is on this team already${has}.`, isSeen ? known._id : undefined);
}

/**
 * Adds the rows of a file with the columns "FirstName", "LastName" and "PhoneNumber", in any order. Whoever is on the team
 * already, with this name and number, is left out; who had no number gets that of the file. Tells how many did, and how many of
 * those who were added have none.
 */
export async function addPlayerByCSV({ contents, teamId }: { contents: string; teamId: string }) {
  const listed = playersIn(contents);
  return transaction(async () => {
    const isSame = (player: Person) => toText([spoken(player), nationalDigits(player.cellPhone ?? '')]);
    const onTeam = await playersBefore(teamId);
    const before = new Set(onTeam.map(isSame));
    // A row that stands in the file twice is one player.
    const different = new Map(listed.map((player) => [isSame(player), player]));
    const unknown = [...different].filter(([same]) => !before.has(same)).map(([, player]) => player);
    const [called, listedAs] = [groupBy(onTeam, spoken), groupBy(different.values(), spoken)];
    /** Who lacks only the number. Where several have the name nothing is guessed. */
    const lacking = (player: Person): PlayerDoc | undefined => {
      const name = spoken(player);
      const [known, another] = called.get(name) ?? [];
      if (!name || !known || another || listedAs.get(name)?.length !== 1) return undefined;
      return nationalDigits(known.cellPhone ?? '') ? undefined : known;
    };
    // With a number somebody signs in: only who may change the player gives it.
    const open = await openPlayers(await callingUser());
    const added: typeof unknown = [];
    for (const player of unknown) {
      const { _id } = lacking(player) ?? {};
      const { cellPhone } = player;
      const isNumbered = _id && (await players.updateOne({ _id, $and: [open] }, { $set: { cellPhone } }));
      if (!isNumbered) added.push(player);
    }
    await addPlayers(added, { coachId: callerId(), teamId });
    return {
      imported: added.length,
      known: different.size - unknown.length,
      withoutNumber: added.filter(({ cellPhone }) => !cellPhone).length,
      numbered: unknown.length - added.length,
    };
  });
}

const letters = (name: string): string => name.replace(/[^a-z]/gi, '').toLowerCase();

/** As headers are written by hand: no number is left out for that. What stands first in a list counts, if it isn't empty. */
const columns = {
  LastName: ['lastname', 'surname', 'familyname'],
  FirstName: ['firstname', 'forename', 'givenname'],
  PhoneNumber: [
    ...['phonenumber', 'cellphone', 'mobilephone', 'mobilenumber', 'cellnumber', 'mobile', 'cell'],
    ...['phone', 'phoneno', 'telephone', 'tel'],
  ],
};

function cellOf(record: Partial<Record<string, string>>, column: keyof typeof columns): string | undefined {
  const cells = columns[column].flatMap((written) =>
    Object.entries(record).flatMap(([name, cell = '']) => (letters(name) === written ? cell : [])),
  );
  return cells.find((cell) => cell.trim()) ?? cells[0];
}

function playersIn(contents: string) {
  const table = parseCsv(contents);
  const rows = numberedRecords(table).map(({ row, record }) => ({
    row,
    record: {
      FirstName: cellOf(record, 'FirstName'),
      LastName: cellOf(record, 'LastName'),
      PhoneNumber: cellOf(record, 'PhoneNumber'),
    },
  }));
  // Rows may end before their last columns.
  const [header = []] = table;
  const missing = (['LastName', 'FirstName'] as const).filter(
    (column) => !header.some((name) => columns[column].includes(letters(name))),
  );
  if (rows.length > 0 && missing.length > 0) {
    throw new Failure('unreadable-table', `The file has no column "${missing.join('" or "')}"`);
  }
  const named = rows.filter(({ record }) => record.FirstName || record.LastName || record.PhoneNumber);
  const isLong = ({ record }: (typeof rows)[number]) => Object.values(record).some((cell = '') => cell.length > 1000);
  if (named.some(isLong)) throw new Failure('large-table', 'The file holds a text that is no name');
  return named.map(({ row, record: { FirstName, LastName, PhoneNumber = '' } }) => {
    const player = {
      firstName: FirstName?.trim(),
      lastName: LastName?.trim(),
      cellPhone: nationalDigits(PhoneNumber),
      playerNumber: null,
    };
    if (isNumber(PhoneNumber)) return player;
    const name = fullNameOf({ ...player, cellPhone: '' });
    const whose = name && ` of ${name}`;
    throw new Failure(
      'wrong-number',
      `No players were imported: row ${row} has the phone number “${PhoneNumber.trim()}”${whose}, which should have 10 digits.`,
    );
  });
}

/** Whether the cell can be somebody's number, or is empty. Spreadsheets shorten long ones, as in "5.55010E+09". */
const isNumber = (cell: string): boolean => !/\de/i.test(cell) && [0, 10].includes(nationalDigits(cell).length);

/** Whoever isn't signed in joins a team as its player, with a phone number that was proved for it. */
export const joinTeam = ({
  clientToken,
  ...player
}: NewPlayer & { teamId: string; clientToken?: string | undefined }) =>
  transaction(async () => {
    const { teamId, cellPhone: phoneNumber } = player;
    const team = await teams.get(teamId);
    if (!team || !(await takeProof({ phoneNumber, clientToken, team }))) return undefined;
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

type OwnFields = Omit<NewPlayer, 'coachId' | 'teamId' | 'groupIds' | 'unlessKnown'>;

const newPlayer = (player: OwnFields, coach: string, teamId?: string): NewDoc<PlayerDoc> => ({
  ...player,
  coach,
  teams: teamId ? [teamId] : [],
  created: new Date(),
});

/** Of a head coach, on all teams: several times those of a large club. Screens and notices go through them all. */
const mostPlayers = 3000;

interface Destination {
  coachId: UserId;
  teamId: string | undefined;
  groupIds?: readonly string[];
}

const addPlayers = (added: readonly OwnFields[], { coachId, teamId, groupIds = [] }: Destination): Promise<string[]> =>
  transaction(async () => {
    const coach = await coachFor(coachId, teamId);
    if ((await players.count({ coach })) + added.length > mostPlayers) {
      throw new Failure('too-many-players', `A coach can have ${mostPlayers} players at most`);
    }
    const playerIds = await players.insertMany(added.map((player) => newPlayer(player, coach, teamId)));
    const joined = await groups.updateMany(
      { _id: { $in: groupIds } },
      { $addToSet: { players: { $each: playerIds } } },
    );
    await keepPlayersInSight({ coachId, teamId }, playerIds, joined > 0);
    return playerIds;
  });

async function coachFor(userId: UserId, teamId: string | undefined): Promise<string> {
  const owner = await ownerFor(userId, teamId);
  if (!owner) throw new Failure('unknown-coach', 'A player belongs to a coach');
  return owner;
}
