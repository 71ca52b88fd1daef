/*
 * Draws one player of a list as a card, with name, warning and health on top and two tabs below
 * that open further details. The card holds only which tab is open; all figures come from the
 * ranked record it is given. The scores tab lists the latest answers survey by survey, and the
 * trends tab compares the averages of three and seven days and adds a graph and the ranking.
 */
import ChevronRightIcon from '@mui/icons-material/ChevronRight';
import ExpandLessIcon from '@mui/icons-material/ExpandLess';
import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import Button from '@mui/material/Button';
import { memo, useState } from 'react';
import { PlayerTrendZScoreGraph } from '../../../ui/charts/player/trend-charts';
import { Warning } from '../../../ui/kit/status';
import { Tap } from '../../../ui/kit/tap';
import type { RankedPlayerRecord } from './player-list-data';
import {
  HealthFigure,
  healthOf,
  PlayerHealthGauge,
  PlayerSurveyScoresView,
  PlayerTrendNotice,
  RankingView,
} from './player-wellness';
import './player-card.css';

interface CardInputs {
  playerDoc: RankedPlayerRecord;
  /** What the list calls the player. */
  name: string;
  /**
   * Called with the whole record, both from the top of the card and from the button below an open
   * tab.
   */
  onTouchTap: (player: RankedPlayerRecord) => void;
}

/**
 * These words are the buttons' text and keys, and the type of the open state is derived from them.
 */
const tabs = ['scores', 'trends'] as const;

/** One player: who, how well, and on request why. */
export const PlayerCard = memo(function PlayerCard({ playerDoc, name, onTouchTap }: CardInputs) {
  // Undefined means that both tabs are closed, and no more than one is open. Tapping scores,
  // trends and trends again opens the first, switches to the second and closes it.
  const [open, setOpen] = useState<(typeof tabs)[number]>();
  const { playerNumber, coachWarning } = playerDoc;
  const openPlayer = () => onTouchTap(playerDoc);
  return (
    <article className="card player-card">
      <Tap className="player-card__top" onTouchTap={openPlayer}>
        <h2 className="player-card__name">
          {playerNumber ? `#${playerNumber} - ` : ''}
          {name}
        </h2>
        {coachWarning && <Warning>{coachWarning}</Warning>}
        <span className="player-card__health">
          <HealthFigure player={playerDoc} />
        </span>
        <PlayerHealthGauge value={healthOf(playerDoc)} />
      </Tap>
      <div className="player-card__tabs">
        {tabs.map((tab) => (
          <button
            key={tab}
            type="button"
            aria-expanded={tab === open}
            onClick={() => setOpen(tab === open ? undefined : tab)}
          >
            {tab}
            {tab === open ? <ExpandLessIcon /> : <ExpandMoreIcon />}
          </button>
        ))}
      </div>
      {open && (
        <div className="player-card__more">
          {open === 'scores' ? <Scores playerDoc={playerDoc} /> : <Trends playerDoc={playerDoc} />}
          <Button endIcon={<ChevronRightIcon />} sx={{ marginLeft: '-12px' }} onClick={openPlayer}>
            View More Player Details
          </Button>
        </div>
      )}
    </article>
  );
});

function Scores({ playerDoc: { latestSurveyResponses } }: Pick<CardInputs, 'playerDoc'>) {
  if (!latestSurveyResponses) return <p>This player has no score data.</p>;
  // The lowest priority number comes first. A survey without one counts as 0 and so stands before
  // a survey with 1.
  const surveys = Object.entries(latestSurveyResponses).sort(
    ([, a], [, b]) => Number(a.priority ?? 0) - Number(b.priority ?? 0),
  );
  // Answers are cut to whole numbers, not rounded, so 3.9 shows as 3. Each answer gets the date on
  // which its survey was last completed.
  return surveys.map(([surveyId, { surveyTitle, lastCompleteSurveyInstance, responses }]) => (
    <PlayerSurveyScoresView
      key={surveyId}
      surveyTitle={surveyTitle}
      surveyLastTaken={lastCompleteSurveyInstance}
      scores={responses.map((response) => ({
        ...response,
        answer: Math.trunc(response.answer),
        updatedDate: lastCompleteSurveyInstance,
      }))}
    />
  ));
}

function Trends({ playerDoc }: Pick<CardInputs, 'playerDoc'>) {
  const { scoreDetail, stats, playerRanking } = playerDoc;
  if (!scoreDetail || !stats) return <p>No trends available.</p>;
  // Without an average of seven days this is 0. It also stands in for a missing average of three
  // days: with 70 for the week and none for three days, both are 70 and show no change.
  const week = scoreDetail.sevenDayAverage?.scorePercent ?? 0;
  return (
    <>
      <h3>7 Day Trend</h3>
      <PlayerTrendNotice
        // Who hasn't answered for three days isn't worse for it.
        threeDayAverage={scoreDetail.threeDayAverage?.scorePercent ?? week}
        sevenDayAverage={week}
      />
      <PlayerTrendZScoreGraph playerDoc={playerDoc} />
      <RankingView label="Team Ranking" placement={playerRanking.placement} playerCount={playerRanking.totalPlayers} />
    </>
  );
}
