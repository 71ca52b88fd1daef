/*
 * Loads question breakdowns and draws one tile per question, with a headline figure and a small
 * bar for each score. The two loaders unwrap a breakdown through answerOf and reduce it to its
 * questions and date range. The two containers take their ids from masterController, load with
 * them and hand the result to one shared view. For a group the team's breakdown is loaded as well,
 * and the view pairs the two lists by index so that a tile can show both figures.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { answerOf } from '../../../frame/answers';
import { withTeam } from '../../../frame/for-team';
import { masterController } from '../../../frame/master-controller';
import { goTo } from '../../../frame/navigation';
import type { QuestionBreakdownRecord, QuestionScoreRecord } from '../../../model/wellness/breakdowns';
import { GroupScores } from '../../../model/wellness/group-scores.client';
import { TeamScores } from '../../../model/wellness/team-scores.client';
import { getPercentageColorKey } from '../../../ui/colors';
import { wholePercent } from '../../../ui/kit/figures';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import { SectionBar } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';
import { VerticalBarGraph } from './vertical-bar-graph';
import './average-scores.css';

/** How a team or a group answered each question in the last seven days. */

interface AverageScoresRecord {
  questions: readonly QuestionScoreRecord[];
  dateRange: string;
}

const scoresOf = ({ questionArray, dateRangeLabel }: QuestionBreakdownRecord): AverageScoresRecord => ({
  questions: questionArray,
  dateRange: dateRangeLabel,
});

export const GetAverageScoresData = async ({ userId, teamId }: { userId: string; teamId: string }) =>
  scoresOf(await answerOf(TeamScores.getTeamBreakDownByQuestion({ coachId: userId, teamId })));

interface OfGroup {
  userId: string;
  groupId: string;
  teamId: string;
}

export const GetGroupAverageScoresData = async ({ userId, groupId, teamId }: OfGroup) =>
  scoresOf(await answerOf(GroupScores.getGroupBreakDownByQuestion({ coachId: userId, teamId, groupId })));

/** Hours of sleep are a text, and every other share is a whole percentage. The worst answer is more than 0. */
export function figureOf({ percentage }: Pick<QuestionScoreRecord, 'percentage'>): string {
  // A percentage of 0, a missing one and an empty text all give N/A. A text passes through
  // unchanged, and a number goes through wholePercent and gains a % sign.
  if (!percentage) return 'N/A';
  return typeof percentage === 'string' ? percentage : `${wholePercent(percentage)}%`;
}

interface TileInputs {
  data: QuestionScoreRecord;
  /** The team's, beside a group's. */
  teamData?: QuestionScoreRecord | undefined;
  isGroup?: boolean;
}

/**
 * Takes the place of a team question when teamQuestions has nothing at that index. Its percentage
 * of 0 makes figureOf say N/A, where reading undefined would throw.
 */
const noAnswers: QuestionScoreRecord = { label: '', percentage: 0, scores: [], dateRange: { days: [] } };

export function QuestionTile({ data, teamData = noAnswers, isGroup }: TileInputs) {
  const { label, scores, dateRange } = data;
  // A score that is missing or not a number becomes 0 and still gets a bar. Dropping it would
  // shift the later bars against the day letters, which VerticalBarGraph matches by index: with
  // scores 80, null, 60 the third bar keeps the third letter.
  const bars = scores.map((score) => {
    const percentage = wholePercent(Number(score) || 0);
    return { percentage, color: getPercentageColorKey(percentage) };
  });
  return (
    <article className="card question-tile">
      <div>
        <h2>{label}</h2>
        <strong>{figureOf(data)}</strong>
        {isGroup && <p>Team Score: {figureOf(teamData)}</p>}
      </div>
      <VerticalBarGraph values={bars} letters={dateRange.days} />
    </article>
  );
}

interface ViewInputs extends AverageScoresRecord {
  /**
   * Left undefined on the team's own page. Its mere presence, even as an empty list, makes the
   * tiles show the team's score.
   */
  teamQuestions?: readonly QuestionScoreRecord[];
}

/** Both lists hold the same questions in the same order. */
const AverageScoresView = ({ questions, dateRange, teamQuestions }: ViewInputs) => (
  <div className="average-scores">
    <SectionBar>{dateRange}</SectionBar>
    {questions.length === 0 && (
      <Empty action={<Button onClick={() => goTo('COACH_SETTINGS_SURVEYS')}>Team Surveys</Button>}>
        No survey is sent automatically.
      </Empty>
    )}
    <div className="average-scores__tiles">
      {questions.map((question, index) => (
        <QuestionTile
          key={question.label}
          data={question}
          isGroup={teamQuestions !== undefined}
          teamData={teamQuestions?.[index]}
        />
      ))}
    </div>
  </div>
);

const failure = 'The scores could not be loaded.';

export const TeamAverageScoresContainer = withTeam(function TeamAverageScoresContainer() {
  const { userId, teamId } = masterController;
  const scores = useLoadedOf({ userId, teamId }, GetAverageScoresData);
  return (
    <LoadedView of={scores} failure={failure}>
      {(found) => <AverageScoresView {...found} />}
    </LoadedView>
  );
});

export const GroupAverageScoresContainer = observer(function GroupAverageScoresContainer() {
  const { userId, teamId, groupId } = masterController;
  const scores = useLoadedOf({ userId, teamId, groupId }, async (of) => {
    // Both requests start together, and if either fails the whole load fails. Of the team's answer
    // only the questions are kept; the date range on the page is the group's.
    const [group, team] = await Promise.all([GetGroupAverageScoresData(of), GetAverageScoresData(of)]);
    return { ...group, teamQuestions: team.questions };
  });
  return (
    <LoadedView of={scores} failure={failure}>
      {(found) => <AverageScoresView {...found} />}
    </LoadedView>
  );
});
