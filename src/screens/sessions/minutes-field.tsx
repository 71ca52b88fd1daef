/*
 * Draws a number input between four step buttons. It holds no state: typed text goes out through
 * `change`, a signed number of minutes through `step`, and the caller hands back the new duration.
 */
import { Pill } from '../../ui/kit/choices';

interface MinutesInputs {
  /** Whose minutes these are. */
  of: string;
  duration: number | string | null | undefined;
  change: (typed: string) => void;
  step: (minutes: number) => void;
}

/** The planned minutes of a drill, typed or changed in steps. */
export function MinutesField({ of, duration, change, step }: MinutesInputs) {
  const chip = (minutes: number) => {
    // Only the plus has to be added: 5 gives "+5", -5 brings its own minus.
    const text = `${minutes > 0 ? '+' : ''}${minutes}`;
    return (
      <Pill chosen={false} label={`${text} min, ${of}`} onTouchTap={() => step(minutes)}>
        {text}
      </Pill>
    );
  };
  return (
    <div className="minutes">
      <span className="minutes__label"># mins:</span>
      {chip(-5)}
      {chip(-1)}
      <input
        type="number"
        inputMode="numeric"
        min={0}
        aria-label={`Minutes, ${of}`}
        value={duration ?? ''}
        onChange={({ target }) => change(target.value)}
      />
      <span>min</span>
      {chip(1)}
      {chip(5)}
    </div>
  );
}
