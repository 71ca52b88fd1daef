/*
 * Turns figures handed in as props into the cards of the home screen and of a group. The cards
 * keep no state and fetch nothing; they choose their text from the numbers and hand the tap
 * handler on to `Card`. Two of them withhold it when there is nothing to look into: the health
 * scores while a share is missing, and the survey card unless some surveys are still open.
 */
import ChevronRightIcon from '@mui/icons-material/ChevronRight';
import InfoIcon from '@mui/icons-material/InfoOutlined';
import PeopleIcon from '@mui/icons-material/People';
import type { ReactNode } from 'react';
import type { SurveyCompletionRecord, TeamBreakdownRecord } from '../../../model/wellness/breakdowns';
import { getPercentageColor } from '../../../ui/colors';
import { Card } from '../../../ui/kit/card';
import { Meter, Ring } from '../../../ui/kit/figures';
import { type Status, StatusMark } from '../../../ui/kit/status';
import './team-summary.css';

/** What the players' answers say, card by card. Groups have the same ones. */

interface Tappable {
  /**
   * Undefined may also be passed outright, so a card can hand on its own input without checking
   * whether it was given.
   */
  onTouchTap?: (() => void) | undefined;
}

export const NoPlayersCard = ({ onTouchTap }: Tappable) => (
  <Card title="Welcome!" note="Click here to start adding players" onTouchTap={onTouchTap} />
);

export const NoPlayerDataCard = ({ onTouchTap }: Tappable) => (
  <Card
    title="Data is being collected from players."
    note="Information will populate over the next few days."
    onTouchTap={onTouchTap}
  />
);

export const GroupsCard = ({ totalCount, onTouchTap }: Tappable & { totalCount: number }) => (
  <Card
    className="home__groups"
    title={
      <>
        View Summary By Group{' '}
        <small>
          ({totalCount} groups)
          <ChevronRightIcon />
        </small>
      </>
    }
    side={<PeopleIcon className="card__go" />}
    onTouchTap={onTouchTap}
  />
);

export const RecentComments = ({ onTouchTap }: Tappable) => (
  <Card title="Players left comments this week." note="Click to read comments" onTouchTap={onTouchTap} />
);

/** A share of the highest possible score as a ring, red below 40 and green above 60. */
export const HealthScoreRadial = ({ id, percentage, label }: { id: string; percentage: number; label: string }) => (
  <div id={id}>
    <Ring percentage={percentage} color={getPercentageColor(percentage)} label={label} />
    <span>{label}</span>
  </div>
);

/**
 * Kept apart because the card bears the same title with and without data.
 */
const healthScores = (
  <>
    7-Day Mental vs Physical
    <br />
    Health Scores
  </>
);

/**
 * Both inputs are shares of 1, and the rings take percentages: 0.5 is drawn as 50.
 */
export function MentalVsPhysicalCard({ body, mind, onTouchTap }: Tappable & { body?: number; mind?: number }) {
  // `Number(undefined)` is NaN and stays NaN when multiplied, so a single missing share is enough
  // for the note below. A share of 0 is a real score and gets its ring.
  const [mindPercent, bodyPercent] = [100 * Number(mind), 100 * Number(body)];
  if (Number.isNaN(mindPercent) || Number.isNaN(bodyPercent)) {
    // No handler is passed on here, so a tap on the card without data leads nowhere.
    return <Card title={healthScores} note="Data will be available after 7-days" />;
  }
  return (
    <Card className="home__health" title={healthScores} onTouchTap={onTouchTap}>
      <div className="home__rings">
        <HealthScoreRadial id="totalMindRadial" percentage={mindPercent} label="MIND" />
        <HealthScoreRadial id="totalBodyRadial" percentage={bodyPercent} label="BODY" />
      </div>
    </Card>
  );
}

/**
 * Only these three fields are asked for, so a caller needs no complete record.
 */
type Completion = Pick<
  SurveyCompletionRecord,
  'completePlayerCount' | 'totalPlayersWithRecentSurveys' | 'percentComplete'
>;

const Hint = ({ children }: { children: ReactNode }) => (
  <p className="home__hint">
    <InfoIcon />
    {children}
  </p>
);

export function SurveyCompletionCard(inputs: Tappable & Completion & { title?: ReactNode }) {
  // The default steps in when the title is left out or undefined, but not when it is null.
  const { title = 'Players with Completed Surveys' } = inputs;
  const { completePlayerCount: done, totalPlayersWithRecentSurveys: total, percentComplete, onTouchTap } = inputs;
  // Separates three cases that exclude each other. With 1 of 2 done the card is open, shows the
  // count and can be tapped; with 2 of 2 it shows a full meter and a hint; with a total of 0 it
  // says that nothing was sent, although done equals total there too, which is why the total is
  // tested as well. An open card with 0 done leaves out the meter. `percentComplete` goes to the
  // meter as a share, where 1 is full.
  const isOpen = total > 0 && done !== total;
  return (
    <Card title={title} onTouchTap={isOpen ? onTouchTap : undefined}>
      {isOpen && (
        <>
          <div className="home__done">
            {done > 0 && <Meter share={percentComplete} />}
            <span className="figure">
              {done}
              <small> / {total}</small>
            </span>
          </div>
          <p className="card__note">View full list of players with incomplete surveys</p>
        </>
      )}
      {total > 0 && done === total && (
        <>
          <div className="home__done">
            <Meter share={1} />
          </div>
          <Hint>All surveys have been taken.</Hint>
        </>
      )}
      {total === 0 && <Hint>Surveys have not been sent to players.</Hint>}
    </Card>
  );
}

/**
 * The order here is the order on the card. The second entry names the field from which the count
 * is read, and `keyof` has the compiler refuse a name that the record lacks.
 */
const statuses: readonly [Status, keyof TeamBreakdownRecord][] = [
  ['red', 'redCount'],
  ['yellow', 'yellowCount'],
  ['green', 'greenCount'],
];

/** How many players are low, fair and good. */
export const BreakdownCard = (inputs: Tappable & TeamBreakdownRecord & { teamName: string }) => (
  <Card
    className="home__breakdown"
    title="All Players"
    note={
      <>
        {inputs.teamName}
        <br />({inputs.allCount} total players)
      </>
    }
    onTouchTap={inputs.onTouchTap}
  >
    <div className="home__counts">
      {statuses.map(([status, count]) => (
        <span key={status}>
          <StatusMark status={status} size={16} />
          {inputs[count]}
        </span>
      ))}
    </div>
  </Card>
);

export const OrgViewBiometricsCard = ({ text, onTouchTap }: Tappable & { text: string }) => (
  <Card title={text} onTouchTap={onTouchTap} />
);
