import { makeObservable, observableRef, runInAction } from 'mobx';
import { LocalStorageUtils } from '../../../frame/local-storage';
import { sendResult } from '../sending';
import { ReactionStopwatch } from './stopwatch';

/** The whole state of a game. It is kept on the device, so that a finished one shows until the player leaves it. */
export interface ReactionGameStateRecord {
  view: 'home' | 'play' | 'done';
  /** The target is white. While it is blue the stopwatch runs. */
  waiting: boolean;
  averageReactionTimeMs: number;
  reactionTimes: readonly number[];
  /** The accepted taps. */
  targets: number;
  requiredTargets: number;
  /** The last tap was too early or too late. */
  invalidTime: boolean;
}

const atFirst: ReactionGameStateRecord = {
  view: 'home',
  waiting: true,
  averageReactionTimeMs: 0,
  reactionTimes: [],
  targets: 0,
  requiredTargets: 5,
  invalidTime: false,
};

/** Milliseconds. Nobody is faster, and whoever is slower wasn't looking. */
const fastest = 150;
const slowest = 1500;

/** Five taps on a circle as it turns blue. */
export class ReactionGame {
  state: ReactionGameStateRecord;
  private readonly stopwatch = new ReactionStopwatch();
  /** Calls off what is to happen next. */
  private cancel = () => {};

  constructor(private readonly nextGame: { _id: string } | undefined) {
    const kept = getStateFromLocal();
    // A game that was interrupted begins again.
    const again = { view: 'home', reactionTimes: [], targets: 0, waiting: true } as const;
    this.state = kept?.view === 'play' ? { ...kept, ...again } : (kept ?? atFirst);
    makeObservable(this, { state: observableRef });
  }

  startGame = (): void => {
    this.change({ view: 'play' });
    this.saveStateToLocal();
    this.next();
  };

  /** With the time of the tap itself: the page may be busy when it comes. */
  onTargetTouchTap = (at?: number): void => {
    const { waiting, reactionTimes, targets, requiredTargets } = this.state;
    if (waiting) return;
    this.cancel();
    const time = this.stopwatch.stop(at);
    if (time < fastest || time > slowest) return this.change({ waiting: true, invalidTime: true });
    const times = [...reactionTimes, time];
    const averageReactionTimeMs = Math.trunc(times.reduce((sum, one) => sum + one, 0) / times.length);
    this.change({ reactionTimes: times, averageReactionTimeMs });
    if (targets + 1 >= requiredTargets) {
      this.submitAverageReactionTimeToBackend(averageReactionTimeMs);
      return this.endGame();
    }
    this.change({ targets: targets + 1, waiting: true });
    this.saveStateToLocal();
    this.next();
  };

  /** The same target once more. */
  onDismissPopup = (): void => {
    this.change({ invalidTime: false });
    this.next();
  };

  /** Nothing of the game is kept. */
  forget = (): void => LocalStorageUtils.removeItem(saveStateKey);

  /** The screen is gone. */
  stop = (): void => this.cancel();

  private next(): void {
    this.cancel();
    const timer = setTimeout(this.enableInput, this.stopwatch.nextDelay);
    this.cancel = () => clearTimeout(timer);
  }

  /** The target turns blue in one frame, and is on the display with the next one: then the stopwatch starts. */
  private enableInput = (): void => {
    const draw = (drawn: (frameAt: number) => void) => {
      const frame = requestAnimationFrame(drawn);
      this.cancel = () => cancelAnimationFrame(frame);
    };
    draw(() => {
      this.change({ waiting: false });
      draw((shownAt) => {
        this.stopwatch.start(shownAt);
        const timer = setTimeout(this.tooSlow, slowest + 1);
        this.cancel = () => clearTimeout(timer);
        this.saveStateToLocal();
      });
    });
  };

  private tooSlow = (): void => {
    this.stopwatch.stop();
    this.change({ waiting: true, invalidTime: true });
  };

  private submitAverageReactionTimeToBackend(averageMs: number): void {
    if (this.nextGame) sendResult({ id: this.nextGame._id, averageMs });
  }

  private endGame(): void {
    this.change({ view: 'done' });
    this.saveStateToLocal();
  }

  private change(news: Partial<ReactionGameStateRecord>): void {
    runInAction(() => {
      this.state = { ...this.state, ...news };
    });
  }

  private saveStateToLocal(): void {
    LocalStorageUtils.setItem(saveStateKey, LocalStorageUtils.toBase64(JSON.stringify(this.state)));
  }
}

/** One for the whole device. */
const saveStateKey = LocalStorageUtils.toBase64('reaction-time-state');

function getStateFromLocal(): ReactionGameStateRecord | undefined {
  const kept = LocalStorageUtils.getItem(saveStateKey);
  if (!kept) return undefined;
  try {
    return JSON.parse(LocalStorageUtils.fromBase64(kept));
  } catch (error) {
    console.error(error);
    return undefined;
  }
}
