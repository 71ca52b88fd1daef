/*
 * Replays a recording by refilling the view's emgDataArray, which the graphs draw, from
 * emgDataReplayArray, which stays untouched as the source. replayContent empties the shown list
 * and switches the screen over; after that a timer adds one sample per tick, or a jump refills the
 * list up to the chosen index. replayPosition ties these together, as ticks, jumps and restarts
 * all go by it. exitReplay puts the full list back and resets the position for the next replay.
 */
import { makeObservable, observable, runInAction } from 'mobx';
import { liveFlags } from '../../ui/charts/live/live-source';
import type { MuscleView } from './muscle-view';

type UpdateAllGraphs = (clear?: boolean, end?: number) => void;

/** Plays what was recorded once more, at its own pace, and from anywhere in it. */
export class MuscleReplay {
  /** Which sample comes next. */
  replayPosition = 0;
  maxReplayPosition = 0;
  replayInProgress = false;
  /** The graphs put their way to draw here. */
  readonly childActions: { updateAllGraphs?: UpdateAllGraphs } = {};

  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly view: MuscleView) {
    makeObservable(this, { replayPosition: observable, maxReplayPosition: observable, replayInProgress: observable });
  }

  replayContent = (): void => {
    const { view } = this;
    this.show([]);
    view.set({ showBodyOutline: true, graphMode: 'replayGraphs', mode: 'replay', bottomNav: 'replayNav' });
    this.set({ maxReplayPosition: view.emgDataReplayArray.length });
  };

  startReplay = (): void => {
    const samples = this.view.emgDataReplayArray;
    // Starting while already playing would otherwise leave two timers, and samples would come too
    // fast.
    clearInterval(this.timer);
    liveFlags.pauseDataFeed = false;
    if (this.replayPosition >= samples.length) {
      this.show([]);
      this.childActions.updateAllGraphs?.(true, 0);
      this.set({ replayPosition: 0 });
    }
    this.set({ replayInProgress: true });
    // Samples come at an even pace, not with their own gaps: times of 0, 90 and 210 give 210 / 2 =
    // 105 ms for each.
    this.timer = setInterval(this.playNext, averageDelta(samples.map(({ ts }) => ts)));
  };

  pauseReplay = (): void => {
    clearInterval(this.timer);
    this.set({ replayInProgress: false });
  };

  replayGoBack5 = (): void => {
    this.pauseReplay();
    this.setReplayLocation(this.replayPosition - 10);
  };

  setReplayLocation = (index: number): void => {
    const samples = this.view.emgDataReplayArray;
    const sample = samples[index];
    if (!sample) return;
    // The sample at index is left out, as it is the next to play. With index 20, samples 0 to 19
    // are drawn, the body shows sample 20, and the next tick adds it.
    this.show(samples.slice(0, index));
    this.view.show(sample);
    // Going back needs a cleared drawing, going forward only adds to it. The comparison needs the
    // old position, so that is set last.
    if (index < this.replayPosition) this.childActions.updateAllGraphs?.(true, index);
    else this.childActions.updateAllGraphs?.();
    this.set({ replayPosition: index });
  };

  /** However far it came: figures and files are made of all samples. */
  exitReplay = (): void => {
    const { view } = this;
    this.pauseReplay();
    this.show(view.emgDataReplayArray);
    this.set({ replayPosition: 0 });
    const bottomNav = view.stored ? 'viewAssessment' : 'mainNav';
    view.set({ showBodyOutline: false, bottomNav, graphMode: 'fullGraphs' });
  };

  private playNext = (): void => {
    const { view, replayPosition } = this;
    const sample = view.emgDataReplayArray[replayPosition];
    // With 3 samples the fourth tick ends up here. The position stays at 3, by which startReplay
    // knows to begin again from 0.
    if (!sample) {
      liveFlags.pauseDataFeed = true;
      return this.pauseReplay();
    }
    view.emgDataArray.push(sample);
    view.show(sample);
    this.set({ replayPosition: replayPosition + 1 });
    this.childActions.updateAllGraphs?.();
  };

  /** The graphs follow this one list. */
  private show(samples: MuscleView['emgDataArray']): void {
    // Emptied before the copying, so the samples passed in must be another array than this one.
    const shown = this.view.emgDataArray;
    shown.length = 0;
    for (const sample of samples) shown.push(sample);
    this.view.set({ hasSamples: shown.length > 0 });
  }

  private set(changes: Partial<Pick<MuscleReplay, 'replayPosition' | 'maxReplayPosition' | 'replayInProgress'>>): void {
    runInAction(() => Object.assign(this, changes));
  }
}

/** The mean time between two of them. */
export const averageDelta = (times: readonly number[]): number =>
  ((times.at(-1) ?? 0) - (times[0] ?? 0)) / (times.length - 1);
