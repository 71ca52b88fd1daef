import { answerOf } from '../../../frame/answers';
import { fullNameOf, type PlayerDoc } from '../../../model/people/roster';
import type { FilteredPlayers } from '../../../model/roster/filtered-players';
import { getFilteredPlayers } from '../../../model/roster/filtered-players.client';
import { Group } from '../../../model/roster/group.client';
import type { FilterRecord } from '../../../ui/player-filters';

/** What the lists of players show: split by colour, each player with its place, and what a search finds. */

export interface RankedPlayerRecord extends PlayerDoc {
  /** Within the list that holds the player; 1 has the highest average of three days. */
  playerRanking: { placement?: number; totalPlayers: number };
}

export interface FilteredPlayersRecord {
  allPlayerDocs: RankedPlayerRecord[];
  redPlayerDocs: RankedPlayerRecord[];
  yellowPlayerDocs: RankedPlayerRecord[];
  greenPlayerDocs: RankedPlayerRecord[];
  redCount: number;
  yellowCount: number;
  greenCount: number;
  allCount: number;
}

export type PlayerSort = { lastName: 1 | -1 } | { playerHealth: 1 | -1 };

/** How the address names the order of a list. */
export const sortOrders: Readonly<Partial<Record<string, PlayerSort>>> = {
  alphaNumeric: { lastName: 1 },
  playerHealth: { playerHealth: -1 },
};

export const PlayerListFilter = { RED_PLAYERS: 0, YELLOW_PLAYERS: 1, GREEN_PLAYERS: 2, ALL_PLAYERS: 3 } as const;

export function filtersOf({ redCount, yellowCount, greenCount, allCount }: FilteredPlayersRecord): FilterRecord[] {
  return [
    { color: 'red', count: redCount },
    { color: 'yellow', count: yellowCount },
    { color: 'green', count: greenCount },
    { color: 'ALL', count: allCount },
  ];
}

/** The list behind a filter, by the filter's place in the bar. */
export const listOf = (players: FilteredPlayersRecord, filter: number): RankedPlayerRecord[] =>
  [players.redPlayerDocs, players.yellowPlayerDocs, players.greenPlayerDocs, players.allPlayerDocs][filter] ?? [];

const scoreOf = ({ scoreDetail }: PlayerDoc) => scoreDetail?.threeDayAverage?.scoreAverage;

/** Gives each player its place by the average of three days. Of two equal ones the later in the list comes first. */
export function ranked(players: readonly PlayerDoc[] = []): RankedPlayerRecord[] {
  const scored = players
    .filter((player) => scoreOf(player) !== undefined)
    .sort((a, b) => Number(scoreOf(a)) - Number(scoreOf(b)));
  const totalPlayers = scored.length;
  const places = new Map(scored.map(({ _id }, index) => [_id, totalPlayers - index]));
  return players.map((player) => {
    const placement = places.get(player._id);
    return { ...player, playerRanking: { totalPlayers, ...(placement && { placement }) } };
  });
}

function withRanking(answer: Partial<FilteredPlayers>): FilteredPlayersRecord {
  const lists = {
    allPlayerDocs: ranked(answer.allPlayerDocs),
    redPlayerDocs: ranked(answer.redPlayerDocs),
    yellowPlayerDocs: ranked(answer.yellowPlayerDocs),
    greenPlayerDocs: ranked(answer.greenPlayerDocs),
  };
  return {
    ...lists,
    redCount: lists.redPlayerDocs.length,
    yellowCount: lists.yellowPlayerDocs.length,
    greenCount: lists.greenPlayerDocs.length,
    allCount: lists.allPlayerDocs.length,
  };
}

interface AskedPlayers {
  userId: string;
  teamId: string;
  $sort?: PlayerSort | undefined;
}

/** The players of a team as the coach may see them. */
export async function GetPlayerListData({
  userId,
  teamId,
  $sort = { lastName: 1 },
}: AskedPlayers): Promise<FilteredPlayersRecord> {
  return withRanking(await answerOf(getFilteredPlayers(userId, teamId, $sort)));
}

/** The same of a group; it fails too when the group isn't the coach's. */
export async function GetGroupPlayerListData({
  groupId,
  userId,
  teamId,
  $sort = { lastName: 1 },
}: AskedPlayers & { groupId: string }): Promise<FilteredPlayersRecord> {
  return withRanking(await answerOf(Group.getGroupFilteredPlayers(groupId, userId, teamId, $sort)));
}

interface SearchInputs<P> {
  playerDocs?: readonly P[];
  searchText?: string;
  minimumSearchLength?: number;
}

/** Finds players by any part of "First Last #15", in any case of letters. Shorter texts find nothing yet. */
export function PlayerSearch<P extends PlayerDoc>({
  playerDocs = [],
  searchText = '',
  minimumSearchLength = 2,
}: SearchInputs<P>) {
  if (searchText.length < minimumSearchLength) return { searchText, searchResults: [], searched: false };
  const wanted = searchText.toLowerCase();
  const searchResults = playerDocs.filter((player) =>
    `${fullNameOf(player)} #${player.playerNumber ?? ''}`.toLowerCase().includes(wanted),
  );
  return { searchText, searchResults, searched: true };
}
