/*
 * Shows one player row in four states: good scores, a coach's warning, surveys turned off, and a
 * player of whom only the number is known.
 */
import type { PlayerDoc } from '../../model/people/roster';
import { PlayerListItemSimple } from '../../screens/roster/player-list/player-list-item-simple';
import type { Examples } from './gallery';

/**
 * Scores are fractions of 1, and the average is the same score out of 5: 0.9 becomes 4.5.
 */
const average = (scorePercent: number) => ({
  scorePercent,
  scoreAverage: 5 * scorePercent,
  bodyAverage: 0,
  mindAverage: 0,
  bodyPercent: 0,
  mindPercent: 0,
});

/**
 * One-day and 21-day averages are null, so the rows also show how they cope with absent periods.
 */
const player = (week: number, days: number): Partial<PlayerDoc> => ({
  _id: 'p',
  firstName: 'Isaiah',
  lastName: 'Grant',
  playerNumber: '15',
  cellPhone: '2025550100',
  scoreDetail: {
    oneDayAverage: null,
    threeDayAverage: average(days),
    sevenDayAverage: average(week),
    twentyOneDayAverage: null,
  },
});
const tap = () => {};

export const examples: Examples = {
  'A good week': <PlayerListItemSimple player={player(0.9, 0.95)} onTouchTap={tap} />,
  'A warning': <PlayerListItemSimple player={{ ...player(0.6, 0.4), coachWarning: 'TODAY: Soreness' }} />,
  'No surveys': <PlayerListItemSimple player={{ ...player(0.3, 0.3), surveysEnabled: false }} onTouchTap={tap} />,
  'Only a number': <PlayerListItemSimple player={{ playerNumber: '1' }} />,
};
