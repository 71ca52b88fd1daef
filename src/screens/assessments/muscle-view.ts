import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import { strengths } from '../../model/assessments/assessment';
import type { KnownAssessment } from '../../model/assessments/assessments.client';
import { type MuscleSource, muscleSource } from '../../model/readers/live-muscles.client';
import type { EmgChannelsRecord } from '../../model/sensors/sensors';
import type { MuscleShares } from '../../ui/body/body';
import { liveFlags } from '../../ui/charts/live/live-source';
import type { MuscleSample } from '../../ui/charts/live/six-channel-emg-graph';
import { closeNotice, notify } from '../../ui/notice';
import { RecordingFile } from './recording-file';

type Mode = 'liveView' | 'pauseLiveView' | 'recordingData' | 'stopRecording' | 'replay';
type GraphMode = 'previewGraphs' | 'fullGraphs' | 'replayGraphs';

/** What an assessment begins with that is only looked at. */
export interface Stored {
  samples: readonly MuscleSample[];
  file: KnownAssessment;
}

/** Milliseconds that a recording lasts at the most, and what a live view can replay. */
const longest = 30 * 60_000;
/** More than a transmitter sends in that time. A table of them still fits into one call. */
const mostSamples = 30_000;
/** So many are on show while nothing is recorded. */
const mostShown = 200;

/** A player's muscles on the screen: live, while they are recorded, or of a recording. */
export class MuscleView {
  mode: Mode | undefined;
  graphMode: GraphMode | undefined;
  bottomNav: 'mainNav' | 'viewAssessment' | 'replayNav' = 'mainNav';
  showBodyOutline = true;
  showTakeAways = false;
  /** Nothing is taken while this is true. */
  pauseDataFeed = true;
  hasSamples = false;
  /** Changes with each start, with which the graphs begin anew. */
  turn = 0;

  /** What is on show, and what can be replayed. Both grow in place. */
  emgDataArray: MuscleSample[] = [];
  emgDataReplayArray: MuscleSample[] = [];

  private latest: EmgChannelsRecord | undefined;
  /** The strongest that was seen. It stays, so that muscles can be compared over time. */
  private maxNumer = 100;
  private recordingId: number | null = 0;
  private starting: ReturnType<typeof setTimeout> | undefined;
  private ending: ReturnType<typeof setTimeout> | undefined;
  private isTelling = false;
  private readonly source: MuscleSource;
  readonly recording: RecordingFile;

  constructor(
    readonly playerId: string,
    readonly stored?: Stored,
  ) {
    this.source = muscleSource({ playerId, hear: this.onLocalStoreUpdate, tell: this.tell });
    this.recording = new RecordingFile(playerId, () => this.emgDataArray, stored?.file);
    if (stored) {
      this.emgDataArray = [...stored.samples];
      this.emgDataReplayArray = [...stored.samples];
      this.hasSamples = stored.samples.length > 0;
      this.showTakeAways = true;
      this.showBodyOutline = false;
      this.graphMode = 'fullGraphs';
      this.bottomNav = 'viewAssessment';
    }
    makeObservable<this, 'latest'>(this, {
      mode: observable,
      graphMode: observable,
      bottomNav: observable,
      showBodyOutline: observable,
      showTakeAways: observable,
      pauseDataFeed: observable,
      hasSamples: observable,
      turn: observable,
      latest: observableRef,
    });
  }

  set(changes: Partial<Omit<MuscleView, 'shares'>>): void {
    runInAction(() => Object.assign(this, changes));
  }

  /** How hard each muscle works right now, against the strongest that was seen. */
  get shares(): MuscleShares {
    const { latest, maxNumer } = this;
    return latest ? Object.fromEntries(strengths.map((channel) => [channel, latest[channel] / maxNumer])) : {};
  }

  show(muscles: EmgChannelsRecord): void {
    runInAction(() => {
      this.latest = muscles;
      this.hasSamples = true;
    });
  }

  startLiveView = (): void => this.start('liveView', null);

  startRecording = (): void => {
    this.tell('Starting Recording...');
    this.start('recordingData', (this.recordingId ?? 0) + 1);
    this.emgDataReplayArray = [];
    this.ending = setTimeout(this.endLongRecording, longest);
  };

  pauseLiveView = (): void => {
    this.stand();
    this.set({ mode: 'pauseLiveView', showTakeAways: false });
  };

  /** What was recorded is kept without being asked for. */
  stopRecording = (): void => this.endRecording();

  private endRecording(saved?: string): void {
    this.tell(undefined);
    if (this.emgDataArray.length === 0) notify('Nothing was recorded: no reading came from the device.');
    this.keepRecording(saved);
    this.stand();
    this.set({ mode: 'stopRecording', showTakeAways: true });
  }

  /** The screen goes, also in the middle of a recording. */
  close(): void {
    clearTimeout(this.starting);
    if (!this.stored) this.keepRecording();
    this.tell(undefined);
    this.set({ pauseDataFeed: true });
    // That this view stood still holds up no other screen's charts.
    liveFlags.pauseDataFeed = false;
    this.source.end();
  }

  private start(mode: Mode, recordingId: number | null): void {
    this.keepRecording();
    this.recording.forget();
    this.set({
      mode,
      pauseDataFeed: false,
      showTakeAways: false,
      showBodyOutline: true,
      graphMode: 'previewGraphs',
      hasSamples: false,
      turn: this.turn + 1,
    });
    this.recordingId = recordingId;
    this.emgDataArray = [];
    liveFlags.pauseDataFeed = false;
    liveFlags.clearDataFeed = true;
    clearTimeout(this.starting);
    this.starting = setTimeout(() => {
      liveFlags.clearDataFeed = false;
      this.source.start();
    }, 100);
  }

  private stand(): void {
    clearTimeout(this.starting);
    liveFlags.pauseDataFeed = true;
    this.source.pause();
    this.set({ pauseDataFeed: true, showBodyOutline: false, graphMode: 'fullGraphs' });
  }

  private onLocalStoreUpdate = (muscles: EmgChannelsRecord): void => {
    if (this.pauseDataFeed) return;
    if (!this.hasSamples && this.mode === 'recordingData') this.tell(undefined);
    const sample = { ...muscles, ts: Date.now() };
    this.maxNumer = Math.max(this.maxNumer, ...strengths.map((channel) => muscles[channel]));
    this.emgDataArray.push(sample);
    this.emgDataReplayArray.push(sample);
    this.show(muscles);
    if (this.recordingId) {
      if (this.emgDataArray.length >= mostSamples) this.endLongRecording();
      return;
    }
    if (this.emgDataArray.length > mostShown) this.emgDataArray.splice(0, mostShown);
    this.forgetOld(sample.ts - longest);
  };

  /** Not one by one: each time the whole list moves. */
  private forgetOld(from: number): void {
    const list = this.emgDataReplayArray;
    const old = (list[mostShown]?.ts ?? from) < from || list.length > mostSamples;
    if (old) list.splice(0, mostShown);
  }

  private endLongRecording = (): void => this.endRecording('The recording ended after 30 minutes. It is saved.');

  private tell = (status: string | undefined): void => {
    if (status) notify(status, { duration: null });
    else if (this.isTelling) closeNotice();
    this.isTelling = status !== undefined;
  };

  /** Only what is being recorded: what has ended is kept already. */
  private keepRecording(saved?: string): void {
    clearTimeout(this.ending);
    if (this.mode !== 'recordingData' || this.pauseDataFeed || this.emgDataArray.length === 0) return;
    // A replay empties the other list.
    void this.recording.keep({ samples: this.emgDataReplayArray, ...(saved && { saved }) });
  }
}
