/*
 * Makes up body weights and reaction tests for each player, then three announcements from the
 * coach to the whole team. The documents of all players are collected in two arrays and written
 * with one insert per collection. A single Dice serves all players in turn, so adding or removing
 * a draw shifts what later players get.
 */
import { announcements } from '../../model/messages/records.server';
import type { ReactionTimeDoc } from '../../model/reaction/reaction';
import { reactionTimes } from '../../model/reaction/records.server';
import { playerWeights } from '../../model/weights/records.server';
import { notWeighed, type PlayerWeightDoc } from '../../model/weights/weights';
import { Dice } from '../../platform/dice';
import { newId } from '../../platform/ids';
import type { NewDoc } from '../../platform/store/collection.server';
import { daysAgo, hoursAgo } from '../../platform/time/spans';
import type { DemoTeam } from './roster';

/** What players measure besides their surveys, and what their coach tells them. */
export async function addMeasures({ teamId, coachId }: DemoTeam, playerIds: readonly string[]): Promise<void> {
  const dice = new Dice(11);
  const weights: NewDoc<PlayerWeightDoc>[] = [];
  const tests: NewDoc<ReactionTimeDoc>[] = [];
  for (const playerId of playerIds) {
    // A player's own level, drawn once; the weights below vary around it, so they read as one
    // person's series.
    const usual = 185 + 25 * dice.spread();
    // Fourteen weights, from 28 days ago to 2 days ago.
    for (let days = 28; days >= 1; days -= 2) {
      // Rounds to one decimal: 187.46 becomes 1874.6, then 1875, then 187.5.
      const dailyWeight = Math.round(10 * (usual + 2 * dice.spread())) / 10;
      weights.push({ ...notWeighed, uuid: newId(), playerId, dailyWeight, date: daysAgo(days) });
    }
    const quickness = 290 + 40 * dice.spread();
    // Six tests, at 15, 12, 9, 6, 3 and 0 days ago.
    for (let days = 15; days >= 0; days -= 3) {
      // The last one is still to be done.
      const completed = days > 0 && dice.next() < 0.9;
      // The open test began an hour ago, which leaves two of its three hours to complete it.
      const created = days > 0 ? daysAgo(days) : hoursAgo(1);
      tests.push({
        playerId,
        coachId,
        created,
        completeByDate: new Date(created.getTime() + 3 * 60 * 60 * 1000),
        completed,
        recordedDate: completed ? new Date(created.getTime() + 20 * 60 * 1000) : null,
        averageMs: completed ? Math.round(quickness + 20 * dice.spread()) : 0,
      });
    }
  }
  await playerWeights.insertMany(weights);
  await reactionTimes.insertMany(tests);

  // The share of players who confirmed is `read`. With 15 players, 0.4 skips the first ceil(0.6 ×
  // 15) = 9 and leaves the last 6, while 1 skips nobody.
  const told = [
    { message: 'Bus to the away game leaves at 8:15. Bring both kits.', hours: 100, read: 1 },
    { message: 'Video session today in the team room.', hours: 28, read: 0.8 },
    { message: 'Practice starts at 4 pm tomorrow, on the upper field.', hours: 2, read: 0.4 },
  ];
  await announcements.insertMany(
    told.map(({ message, hours, read }) => {
      const at = hoursAgo(hours);
      return {
        message,
        schedule: 'send_now',
        audience: 'all_players',
        status: 'sent',
        coach: coachId,
        teamId,
        playerArray: [...playerIds],
        playersConfirmed: playerIds.slice(Math.ceil((1 - read) * playerIds.length)),
        sendDate: at,
        created: at,
        updated: at,
      } as const;
    }),
  );
}
