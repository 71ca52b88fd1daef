import { type PlayerDoc, withNumberEnd } from '../people/roster';

/** What no report tells of a player: how to reach the player, and long details that no report shows. */
const left = ['cellPhone', 'push', 'latestSurveyResponses', 'latestSurveyScores', 'stats', 'wellnessUntil'] as const;

/** A player as reports keep one. */
export type ReportedPlayer = Omit<PlayerDoc, (typeof left)[number]>;

export function reportedPlayer(player: PlayerDoc): ReportedPlayer {
  const reported: Partial<PlayerDoc> & ReportedPlayer = { ...withNumberEnd(player) };
  for (const name of left) delete reported[name];
  return reported;
}
