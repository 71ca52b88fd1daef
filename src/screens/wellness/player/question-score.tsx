import type { PlayerGroupScoreRecord } from '../../../model/scores/player-group-scores.server';
import { Ring } from '../../../ui/kit/figures';
import './player-level-two.css';

/** A fall of more than this, in per cent, is worth a warning. */
const greatFall = -15;

function colorOf(percentage: number): string {
  if (percentage >= 85) return 'var(--green)';
  return percentage >= 70 ? 'var(--yellow)' : 'var(--red)';
}

/** A player's week in one question, and how far it is from the usual. */
export function QuestionScore({ questionData }: { questionData: PlayerGroupScoreRecord }) {
  const { _id, reportLabel, questionTotal, questionPercentChange } = questionData;
  const percentage = questionTotal && Math.round((100 * questionTotal) / 5);
  const isFalling = questionPercentChange !== undefined && questionPercentChange < greatFall;
  return (
    <section id={_id} className="question-score">
      <h2>{reportLabel}</h2>
      <div>
        <Ring
          percentage={percentage ?? 0}
          text={percentage === undefined ? 'N/A' : undefined}
          size={80}
          width={7}
          color={colorOf(percentage ?? 0)}
          label={reportLabel}
        />
        {questionPercentChange !== undefined && (
          <p className={isFalling ? 'is-falling' : undefined}>
            <strong>{questionPercentChange} %</strong>
            <small>from 21-day average</small>
          </p>
        )}
      </div>
    </section>
  );
}
