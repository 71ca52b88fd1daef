/*
 * Draws the survey form from its inputs alone. What is chosen, typed or opened belongs to whoever
 * renders it: each tap goes out through a callback and comes back as new inputs.
 * `PlayerSurveyView` puts the parts together, or shows the thank-you view once the survey is
 * complete, and `QuestionCard` can also be used without the rest.
 */
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import Button from '@mui/material/Button';
import { memo, useId } from 'react';
import type { SurveyCard } from './saved-survey';
import './player-survey-view.css';

/** One survey as a player sees it: a few taps and one more. */

export const activities: readonly string[] = ['Practice', 'Weights', 'Game'];

interface AnswerEvent {
  /**
   * The whole card travels with the answer, so a handler needn't look the question up again.
   */
  question: SurveyCard;
  answer: SurveyCard['answers'][number];
}

interface ActivitiesInputs {
  show: boolean;
  options: readonly string[];
  /**
   * Keyed by the place in `options`, written as a string. A key that is absent or holds an empty
   * string means not chosen.
   */
  selection: Readonly<Record<string, string>>;
  /** Without it nothing can be chosen, as in a preview. */
  onSelect?: (event: { choice: string; index: string }) => void;
}

export const TodaysActivtiesMultipleChoiceView = ({ show, options, selection, onSelect }: ActivitiesInputs) =>
  show && (
    <fieldset className="player-survey-view__activities">
      <legend>Select today's activities:</legend>
      <div>
        {options.map((choice, at) => {
          // With the activities above, "Weights" has index "1", so it is ticked when
          // `selection['1']` is not empty.
          const index = String(at);
          return (
            <label key={choice}>
              <input
                type="checkbox"
                checked={Boolean(selection[index])}
                readOnly={!onSelect}
                onChange={() => onSelect?.({ choice, index })}
              />
              <span>{choice}</span>
            </label>
          );
        })}
      </div>
    </fieldset>
  );

interface CommentsInputs {
  show: boolean;
  expanded: boolean;
  comments: string;
  /**
   * Called by both buttons, to open the box and to close it, so the owner has to switch `expanded`
   * rather than just set it.
   */
  onExpand: () => void;
  onChange: (text: string) => void;
}

/** The keyboard comes with the box, and the box into sight. */
function begin(field: HTMLTextAreaElement | null): void {
  // React also calls a ref with null when it lets go of the element, which happens here on closing
  // and after the first typed letter. Both steps then do nothing.
  field?.focus();
  field?.parentElement?.scrollIntoView({ block: 'nearest' });
}

export function LeaveYourCommentsView({ show, expanded, comments, onExpand, onChange }: CommentsInputs) {
  if (!show) return null;
  if (!expanded) {
    return (
      <Button variant="outlined" color="inherit" onClick={onExpand}>
        Leave Comments
      </Button>
    );
  }
  return (
    <div className="player-survey-view__comments">
      <textarea
        // One that comes back with its text, after a reload, waits for a tap.
        ref={comments ? null : begin}
        name="comments"
        aria-label="Comments"
        rows={6}
        value={comments}
        onChange={({ target }) => onChange(target.value)}
      />
      <Button variant="contained" color="error" onClick={onExpand}>
        Nevermind
      </Button>
    </div>
  );
}

interface QuestionInputs {
  question: SurveyCard;
  /**
   * Without it the radio buttons are read-only and a tap changes nothing.
   */
  onAnswer?: ((event: AnswerEvent) => void) | undefined;
}

/** Real radio buttons, which the browser marks by itself. Only the one that changed is drawn again. */
export const QuestionCard = memo(function QuestionCard({ question, onAnswer }: QuestionInputs) {
  const { label, type, answers, selectedAnswerValue } = question;
  // Unique for each card, so the browser keeps the groups apart: a choice in one question doesn't
  // clear another. The heading carries the same id, which gives the group its accessible name.
  const name = useId();
  return (
    <section className="player-survey-view__question">
      <h2 id={name}>{label}</h2>
      <div
        className={`player-survey-view__answers player-survey-view__answers--${type}`}
        role="radiogroup"
        aria-labelledby={name}
      >
        {answers.map((answer) => (
          <label key={answer.value}>
            <input
              type="radio"
              name={name}
              checked={answer.value === selectedAnswerValue}
              readOnly={!onAnswer}
              onChange={() => onAnswer?.({ question, answer })}
            />
            <span>{answer.label}</span>
          </label>
        ))}
      </div>
    </section>
  );
});

/**
 * Keeps nothing and goes nowhere by itself; the button just calls back.
 */
export const SurveyCompleteView = ({ onDoneButtonTouchTap }: { onDoneButtonTouchTap: () => void }) => (
  <div className="survey-complete-view">
    <CheckCircleIcon />
    <h1>All set, Thank you!</h1>
    <Button variant="contained" fullWidth onClick={onDoneButtonTouchTap}>
      DONE
    </Button>
  </div>
);

interface ViewInputs {
  player?: string | undefined;
  surveyType: 'rpe' | 'wellness';
  questions: readonly SurveyCard[];
  enableSubmitButton: boolean;
  complete: boolean;
  /**
   * The view adds `show` and `onSelect` itself, so they are left out here.
   */
  todaysActivities: Pick<ActivitiesInputs, 'options' | 'selection'>;
  onTodaysActivityChoiceSelect: NonNullable<ActivitiesInputs['onSelect']>;
  comments: { value: string; expanded: boolean };
  onCommentsExpand: () => void;
  onCommentsChange: (text: string) => void;
  onAnswer: (event: AnswerEvent) => void;
  onSubmitSurvey: () => void;
  onDoneButtonTouchTap: () => void;
}

/**
 * The type decides the extras: "rpe" asks for the day's activities, and any other type offers the
 * comment box instead.
 */
export function PlayerSurveyView(inputs: ViewInputs) {
  const { surveyType, questions, comments, todaysActivities } = inputs;
  if (inputs.complete) return <SurveyCompleteView onDoneButtonTouchTap={inputs.onDoneButtonTouchTap} />;
  // Undefined and 0 both count as unanswered. With 2 of 6 answered the bar is 200 / 6, about 33%
  // wide; with no questions the divisor is 1, which gives 0% instead of NaN.
  const answered = questions.filter(({ selectedAnswerValue }) => selectedAnswerValue).length;
  return (
    <div className="player-survey-view">
      <div className="player-survey-view__done" role="img" aria-label={`${answered} of ${questions.length} answered`}>
        <i style={{ width: `${(100 * answered) / Math.max(1, questions.length)}%` }} />
      </div>
      {inputs.player && <p className="player-survey-view__player">{inputs.player}</p>}
      <TodaysActivtiesMultipleChoiceView
        show={surveyType === 'rpe'}
        {...todaysActivities}
        onSelect={inputs.onTodaysActivityChoiceSelect}
      />
      {questions.map((question) => (
        <QuestionCard key={question._id} question={question} onAnswer={inputs.onAnswer} />
      ))}
      <div className="player-survey-view__end">
        <LeaveYourCommentsView
          show={surveyType !== 'rpe'}
          expanded={comments.expanded}
          comments={comments.value}
          onExpand={inputs.onCommentsExpand}
          onChange={inputs.onCommentsChange}
        />
        <Button variant="contained" size="large" disabled={!inputs.enableSubmitButton} onClick={inputs.onSubmitSurvey}>
          SUBMIT SURVEY
        </Button>
      </div>
    </div>
  );
}
