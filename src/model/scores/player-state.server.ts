import { groupBy } from '../../platform/group-by';
import { watchedNow } from '../../platform/jobs/clock.server';
import { mapInPieces } from '../../platform/pieces.server';
import { addDays, type Day, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import type { LatestScoresRecord, PlayerDoc } from '../people/roster';
import { surveys } from '../surveys/records.server';
import { latestPeriods, latestScoresOf } from '../surveys/scoring';
import { surveyZoneOfPlayer } from '../surveys/survey-zones.server';
import { questionsOf } from '../surveys/surveys-of.server';
import { daysBefore, historyDays, scoreDetailOf, statsOf } from './player-state';
import { lastLowAnswers } from './player-warning.server';
import { scaleOf } from './scale';
import { answerSums, scoresOfPlayers } from './scored-surveys.server';

/** How players are, worked out from what they have completed in the last weeks by the rules of `player-state.ts`. */

/** What a player's answers add up to on one day. */
export interface Wellness extends Required<Pick<PlayerDoc, 'scoreDetail' | 'stats' | 'wellnessUntil'>> {
  /** By survey. */
  latestScores: Record<string, LatestScoresRecord>;
  /** Of the low answers since yesterday the last one, as a warning. */
  low: string | undefined;
  /** When the team's day began for which this holds. */
  since: Date;
}

/** Now, or as it stands when that day of the player's team is over. */
export type When = 'now' | { after: Day };

/** By the players' ids. */
export async function wellnessOf(of: readonly PlayerDoc[], when: When = 'now'): Promise<Map<string, Wellness>> {
  const states = new Map<string, Wellness>();
  // The same surveys count for all who have the same coach and the same teams.
  for (const alike of groupBy(of, ({ coach, teams = [] }) => toText([coach, teams])).values()) {
    for (const [playerId, state] of await wellnessOfAlike(alike, when)) states.set(playerId, state);
  }
  return states;
}

async function wellnessOfAlike(alike: readonly PlayerDoc[], when: When): Promise<[string, Wellness][]> {
  const { coach, teams = [] } = alike[0] as PlayerDoc;
  const [zone, own] = await Promise.all([
    surveyZoneOfPlayer({ teams }),
    surveys.find({ coach, teamId: { $in: teams } }, { sort: { created: 1 } }),
  ]);
  const asked = await questionsOf(own);
  const last = when === 'now' ? dayOf(watchedNow(), zone) : when.after;
  const at = { today: when === 'now' ? last : addDays(last, 1), zone };
  const scale = scaleOf(
    own.filter(({ teamId }) => teamId === teams[0]),
    asked,
  );
  const asking = own.map(({ _id, questions: ids }) => ({
    _id,
    questions: asked.filter((one) => ids.includes(one._id)),
  }));
  const playerIds = alike.map(({ _id }) => _id);
  const to = endOfDay(last, zone);
  const [scores, sums, low] = await Promise.all([
    scoresOfPlayers({ playerIds, scale, from: daysBefore(at, historyDays).start, to }),
    answerSums({
      playerIds,
      starts: latestPeriods.map((days) => daysBefore(at, days).start),
      end: daysBefore(at, 0).end,
    }),
    lastLowAnswers({ playerIds, from: daysBefore(at, 1).start, to }),
  ]);
  const [scoresOf, sumsOf] = [groupBy(scores, ({ playerId }) => playerId), groupBy(sums, ({ playerId }) => playerId)];
  const [tomorrow, oldest] = [startOfDay(addDays(at.today, 1), zone), daysBefore(at, 21).start];
  return mapInPieces(playerIds, (playerId): [string, Wellness] => {
    const [scored, answers] = [scoresOf.get(playerId) ?? [], sumsOf.get(playerId) ?? []];
    const isOver = !low.has(playerId) && !scored.some(({ created }) => created >= oldest);
    const latestScores = asking.map(({ _id, questions }): [string, LatestScoresRecord] => [
      _id,
      latestScoresOf(
        scored.filter(({ surveyId }) => surveyId === _id),
        answers.filter(({ surveyId }) => surveyId === _id),
        questions,
        at,
      ),
    ]);
    const state = {
      scoreDetail: scoreDetailOf(scored, scale.maximum, at),
      stats: statsOf(scored, at),
      wellnessUntil: isOver ? null : tomorrow,
      latestScores: Object.fromEntries(latestScores),
      low: low.get(playerId),
      since: daysBefore(at, 0).end,
    };
    return [playerId, state];
  });
}
