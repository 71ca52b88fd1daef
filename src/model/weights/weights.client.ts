import { documents, remote } from '../../platform/server.client';
import { type DatesOfPlayer, newestFirst, ofLastDays, ofRange, type PlayerWeightDoc, today } from './weights';
import type { weightMethods } from './weights.server';

const server = remote<typeof weightMethods>();
const playerWeights = () => documents<PlayerWeightDoc>('playerweights');

type Sent<Name extends keyof typeof server> = Parameters<(typeof server)[Name]>[0];

/** What players weigh, read from what the server has sent. A day is the device's own. */
export const PlayerWeights = {
  addPlayerWeight: server.addPlayerWeight,
  editPlayerWeight: server.editPlayerWeight,
  removePlayerWeight: server.removePlayerWeight,
  getWeeklyWeightAverage: server.getWeeklyWeightAverage,

  /** Of today, unless it is sent later than it was taken. */
  updatePlayerDailyWeight: (of: Sent<'updatePlayerDailyWeight'>) =>
    server.updatePlayerDailyWeight({ ...today(), ...of }),
  getPlayerWeightsSinceToday: (of: Sent<'getPlayerWeightsSinceToday'>) =>
    server.getPlayerWeightsSinceToday({ ...of, end: of.end ?? today().end }),
  getDailyWeightsSinceToday: (of: Sent<'getDailyWeightsSinceToday'>) =>
    server.getDailyWeightsSinceToday({ ...of, end: of.end ?? today().end }),

  getPlayerWeights: ({ playerId }: { playerId: string }): PlayerWeightDoc[] =>
    playerWeights().find(ofLastDays(playerId, 30), newestFirst),
  findByDateRange: (range: DatesOfPlayer): PlayerWeightDoc[] => playerWeights().find(ofRange(range), newestFirst),
};

/** For whoever tries things in the browser's console. */
Object.assign(globalThis, { pw: PlayerWeights });
