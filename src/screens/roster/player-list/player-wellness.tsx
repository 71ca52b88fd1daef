/*
 * Turns a player's stored health, survey answers, averages and rank into small pictures: a gauge,
 * a coloured mark with a number, meters and arrows. The pieces hold no state and draw what they
 * are given. The comparison of three days with seven and the table of words, icons and colours are
 * exported, so that another view of the week can use the same ones.
 */
import TrendingDownIcon from '@mui/icons-material/TrendingDown';
import TrendingFlatIcon from '@mui/icons-material/TrendingFlat';
import TrendingUpIcon from '@mui/icons-material/TrendingUp';
import { memo } from 'react';
import type { PlayerDoc } from '../../../model/people/roster';
import { timeAgo } from '../../../platform/time/said-time';
import { colors } from '../../../ui/colors';
import { Gauge, Meter, wholePercent } from '../../../ui/kit/figures';
import { StatusMark } from '../../../ui/kit/status';
import './player-wellness.css';

/** A player's stored wellness as small pictures. */

/** One answer, as a tile shows it. */
export interface PlayerScoreRecord {
  label: string;
  answer: number;
  answerValue: string | number;
  /**
   * A share from 0 to 1, as the limits of its colour show, and not a number up to 100.
   */
  answerPercent: number;
  updatedDate?: Date | undefined;
}

/** From 0 to 100; without a value it has no needle. */
export const PlayerHealthGauge = ({ value }: { value?: number | undefined }) => (
  <Gauge value={value === undefined ? undefined : value / 100} />
);

/** In whole per cent, once the player has answered. */
export const healthOf = ({ playerHealth }: Pick<PlayerDoc, 'playerHealth'>): number | undefined =>
  typeof playerHealth === 'number' ? wholePercent(playerHealth) : undefined;

/** The player's health as lists and tiles show it. */
export const HealthFigure = ({ player }: { player: Pick<PlayerDoc, 'playerHealth' | 'playerColor'> }) => (
  <>
    {player.playerColor && <StatusMark status={player.playerColor} size={14} />}
    {healthOf(player) ?? 'N/A'}
  </>
);

/**
 * 0.5 is yellow already and 0.85 still is: green begins above that.
 */
function scoreColor(answerPercent: number): string {
  if (answerPercent < 0.5) return colors.red;
  return answerPercent > 0.85 ? colors.green : colors.yellow;
}

/**
 * The exact label "Sleep (hrs)" marks the one value that isn't out of 5. With any other wording
 * the tile adds "/ 5".
 */
export const PlayerScoreTile = memo(function PlayerScoreTile({ label, answerValue, answerPercent }: PlayerScoreRecord) {
  return (
    <div className="score">
      <span className="score__label">{label}</span>
      <Meter share={answerPercent} color={scoreColor(answerPercent)} />
      <span className="score__value">
        {answerValue}
        {label !== 'Sleep (hrs)' && <small> / 5</small>}
      </span>
    </div>
  );
});

interface SurveyScoresInputs {
  surveyTitle: string;
  surveyLastTaken?: Date | undefined;
  /**
   * Their labels must differ within a survey, as each is the key of its tile.
   */
  scores: readonly PlayerScoreRecord[];
}

/** The latest answers to one survey. */
export const PlayerSurveyScoresView = memo(function PlayerSurveyScoresView(inputs: SurveyScoresInputs) {
  const { surveyTitle, surveyLastTaken, scores } = inputs;
  const ago = surveyLastTaken && timeAgo(surveyLastTaken);
  return (
    <section>
      <h3>
        {surveyTitle} {ago && <small>({ago})</small>}
      </h3>
      <div className="scores">
        {scores.map((score) => (
          <PlayerScoreTile key={score.label} {...score} />
        ))}
      </div>
    </section>
  );
});

/**
 * The keys are the answers of trendOf, by which the views look up words, icon and colour.
 */
export const trends = {
  same: { text: 'Same as 7-Day Avg', Icon: TrendingFlatIcon, color: 'var(--ink)' },
  up: { text: 'Up from 7-Day Avg', Icon: TrendingUpIcon, color: 'var(--green-deep)' },
  down: { text: 'Down from 7-Day Avg', Icon: TrendingDownIcon, color: 'var(--red-deep)' },
};

/**
 * Equal means exactly equal, so rounding is up to the caller: 0.844 and 0.84 differ here, while
 * the simple row of the roster compares 84 with 84.
 */
export function trendOf(threeDays: number, sevenDays: number): keyof typeof trends {
  if (threeDays === sevenDays) return 'same';
  return threeDays > sevenDays ? 'up' : 'down';
}

interface TrendInputs {
  threeDayAverage?: number;
  sevenDayAverage?: number;
}

/**
 * Without either average both are 1, which reads as the same.
 */
export const PlayerTrendNotice = memo(function PlayerTrendNotice({
  threeDayAverage = 1,
  sevenDayAverage = 1,
}: TrendInputs) {
  const { text, Icon, color } = trends[trendOf(threeDayAverage, sevenDayAverage)];
  return (
    <p className="trend-notice" style={{ color }}>
      <Icon />
      {text}
    </p>
  );
});

interface RankingInputs {
  label: string;
  /**
   * Places count from 1: undefined and 0 both read N/A.
   */
  placement: number | undefined;
  playerCount: number;
}

export const RankingView = ({ label, placement, playerCount }: RankingInputs) => (
  <section className="ranking">
    <h3>{label}</h3>
    <p>
      <strong>{placement ? `#${placement}` : 'N/A'}</strong> <small>/ {playerCount} players</small>
    </p>
  </section>
);
