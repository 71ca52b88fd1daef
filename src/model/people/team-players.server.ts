import { players } from './records.server';

/** The players on a team's roster, whoever asks: what names them to somebody asks `seenPlayers` too. */
export const idsOfPlayersIn = async (teamId: string): Promise<string[]> =>
  (await players.find({ teams: teamId }, { fields: { _id: 1 } })).map(({ _id }) => _id);
