/*
 * Draws a compact row for one player: initials, number and last name, a line about surveys, and
 * the week's score with its trend. The row keeps whether the latest survey is open and hands that
 * state with its toggle to the survey line, so the height of the row and the words of the line
 * change together. The score goes its own way: stored averages become whole per cents, then a
 * status and a trend, whose icon and words come from the shared table of trends.
 */
import WarningIcon from '@mui/icons-material/Warning';
import Avatar from '@mui/material/Avatar';
import ButtonBase from '@mui/material/ButtonBase';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { router } from '../../../frame/navigation';
import { useSubscriptions } from '../../../frame/subscriptions';
import type { PlayerDoc, ScoreAverageRecord, ScoreDetail } from '../../../model/people/roster';
import { rounded } from '../../../platform/statistics';
import { LatestSurveyResults } from '../../wellness/player/latest-survey-results';
import { trendOf, trends } from './player-wellness';
import './player-list-item-simple.css';

interface ItemInputs {
  player: Partial<PlayerDoc>;
  onTouchTap?: (playerId: string) => void;
  disabled?: boolean;
  hideLatestLink?: boolean;
  /** Whether `onShowInfo` hears that the latest survey has opened. */
  showInfo?: boolean;
  onShowInfo?: () => void;
}

/** A player in one row: how the week was, and why no surveys come, what to look after, or the latest answers. */
export function PlayerListItemSimple({ player, onTouchTap, disabled = false, ...more }: ItemInputs) {
  const { _id = '', firstName = '', lastName = '', playerNumber } = player;
  const [showLatestSurveyInfo, setShown] = useState(false);
  // It takes both names, as in Una Berg, UB. With one of them empty this is an empty string.
  const initials = firstName && lastName && `${firstName[0]}${lastName[0]}`.toUpperCase();
  return (
    <section className="simple-player" style={{ minHeight: showLatestSurveyInfo ? 285 : 70 }}>
      {/* It lies under the rest: what can be tapped there is no tap on the row. */}
      <ButtonBase
        className="simple-player__row"
        aria-label={`${firstName} ${lastName}`.trim() || `#${playerNumber}`}
        disabled={disabled || !onTouchTap}
        onClick={() => onTouchTap?.(_id)}
      />
      <Avatar sx={{ backgroundColor: 'var(--soft)' }}>{initials}</Avatar>
      <div className="simple-player__text">
        <strong>{`#${playerNumber ?? ''} - ${lastName}`}</strong>
        <Warnings
          player={player}
          isOpen={showLatestSurveyInfo}
          toggle={() => setShown(!showLatestSurveyInfo)}
          {...more}
        />
      </div>
      <WeekScore scoreDetail={player.scoreDetail} />
    </section>
  );
}

/**
 * A missing average stays null or undefined, so that a caller can tell it from a score of 0.
 */
const percentOf = (average: ScoreAverageRecord | null | undefined) => average && rounded(100 * average.scorePercent);

/** The week in per cent, how good that is, and whether the last three days are better. */
export function weekOf(scoreDetail?: Partial<ScoreDetail>) {
  const week = percentOf(scoreDetail?.sevenDayAverage);
  // 0 is a score too and reads 0%; a plain truth test would drop it.
  if (typeof week !== 'number') return undefined;
  // Without an average of three days the week is compared with itself, which gives the trend
  // "same".
  const days = percentOf(scoreDetail?.threeDayAverage) ?? week;
  // The limits apply to the rounded number, so the colour fits the text beside it: 0.846 reads 85%
  // and is green, 0.844 reads 84% and is yellow.
  return { text: `${week}%`, status: week < 50 ? 'red' : week < 85 ? 'yellow' : 'green', trend: trendOf(days, week) };
}

function WeekScore({ scoreDetail }: Pick<PlayerDoc, 'scoreDetail'>) {
  const week = weekOf(scoreDetail);
  if (!week) return null;
  const { Icon, text } = trends[week.trend];
  return (
    <span className="simple-player__week">
      <span className={`simple-player__score simple-player__score--${week.status}`}>{week.text}</span>
      <Icon titleAccess={text} />
    </span>
  );
}

interface WarningsInputs extends Pick<ItemInputs, 'player' | 'hideLatestLink' | 'showInfo' | 'onShowInfo'> {
  isOpen: boolean;
  toggle: () => void;
}

/** Only what matters most is said. */
function Warnings({ player, hideLatestLink, showInfo, onShowInfo, isOpen, toggle }: WarningsInputs) {
  // A record without surveysEnabled counts as enabled.
  const { _id = '', surveysEnabled = true, cellPhone, coachWarning } = player;
  const edit = () => router.go(`/coach/players/${encodeURIComponent(_id)}/edit`);
  // The order of the checks is the ranking: surveys that are switched off hide a missing phone
  // number, and either hides the coach's warning and the latest answers.
  if (!surveysEnabled) {
    return (
      <TextButton onTouchTap={edit}>
        Not receiving surveys. <br />
        <u>Click here to enable surveys for user</u>.
      </TextButton>
    );
  }
  if (!cellPhone) {
    return (
      <TextButton onTouchTap={edit}>
        Not receiving surveys. <u>Add a phone number</u> to send surveys.
      </TextButton>
    );
  }
  // A warning is shown even where the link to the latest survey is hidden.
  if (!coachWarning && hideLatestLink) return null;
  const open = () => {
    // isOpen still has its value from before the tap, so this tells of opening and not of closing.
    // Under a warning nothing is told, though the survey opens there too.
    if (!coachWarning && !isOpen && showInfo) onShowInfo?.();
    toggle();
  };
  return (
    <>
      <TextButton onTouchTap={open} isOpen={isOpen}>
        {coachWarning ? (
          <PlayerWarningLabel warningMessage={coachWarning} />
        ) : (
          `${isOpen ? 'Hide' : 'See'} latest survey`
        )}
      </TextButton>
      {isOpen && <LatestSurvey playerId={_id} />}
    </>
  );
}

interface TextButtonInputs {
  onTouchTap: () => void;
  isOpen?: boolean;
  children: ReactNode;
}

const TextButton = ({ onTouchTap, isOpen, children }: TextButtonInputs) => (
  <button type="button" aria-expanded={isOpen} onClick={onTouchTap}>
    {children}
  </button>
);

/** The answers come with the player's newest surveys, which nothing else here needs. */
const LatestSurvey = observer(function LatestSurvey({ playerId }: { playerId: string }) {
  // The subscription belongs to a component that exists while the survey is open, so a closed row
  // doesn't ask for surveys.
  useSubscriptions(['getSurveys', playerId]);
  return <LatestSurveyResults playerId={playerId} />;
});

export const PlayerWarningLabel = ({ warningMessage }: { warningMessage?: ReactNode }) =>
  warningMessage ? (
    <span className="player-warning-label">
      <WarningIcon />
      {warningMessage}
    </span>
  ) : null;
