import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import { saveTable } from '../../frame/data-utils';
import { fileNameOf, tableOf, unnamed } from '../../model/assessments/assessment';
import { Assessments, type KnownAssessment } from '../../model/assessments/assessments.client';
import { type MuscleSource, muscleSource } from '../../model/readers/live-muscles.client';
import { Player } from '../../model/roster/player.client';
import { players } from '../../model/roster/records.client';
import { transmitterOf } from '../../model/roster/roster';
import { Team } from '../../model/roster/team.client';
import type { EmgChannelsRecord } from '../../model/sensors/sensors';
import { phoneShell } from '../../platform/phone-shell';
import { server } from '../../platform/server.client';
import type { MuscleShares } from '../../ui/body/body';
import { liveFlags } from '../../ui/charts/live/live-source';
import type { MuscleSample } from '../../ui/charts/live/six-channel-emg-graph';
import { closeNotice, notify } from '../../ui/notice';
import { viewerZone } from '../../ui/zones';
import { type SentAssessment, sendAssessment } from './sending';

type Mode = 'liveView' | 'pauseLiveView' | 'recordingData' | 'stopRecording' | 'replay';
type GraphMode = 'previewGraphs' | 'fullGraphs' | 'replayGraphs';

/** What an assessment begins with that is only looked at. */
export interface Stored {
  samples: readonly MuscleSample[];
  file: KnownAssessment;
}

const strengths = ['quad_left', 'quad_right', 'ham_left', 'ham_right', 'glute_left', 'glute_right'] as const;

/** Milliseconds that a recording lasts at the most, and what a live view can replay. */
const longest = 30 * 60_000;
/** More than a transmitter sends in that time. A table of them still fits into one call. */
const mostSamples = 40_000;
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
  /** The file of what is on show, once there is one. */
  fileObj: KnownAssessment | undefined;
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
  /** What is said when the server has the recording. */
  private saved: Said = { text: 'The recording is saved.' };
  private readonly source: MuscleSource;

  constructor(
    readonly playerId: string,
    readonly stored?: Stored,
  ) {
    this.source = muscleSource({ playerId, hear: this.onLocalStoreUpdate, tell: this.tell });
    if (stored) {
      this.emgDataArray = [...stored.samples];
      this.emgDataReplayArray = [...stored.samples];
      this.fileObj = stored.file;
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
      fileObj: observableRef,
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
    this.saved = { text: 'The recording is saved.' };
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
  stopRecording = (): void => {
    this.tell(undefined);
    this.keepRecording();
    this.stand();
    this.set({ mode: 'stopRecording', showTakeAways: true });
  };

  /** The screen goes, also in the middle of a recording. */
  close(): void {
    clearTimeout(this.starting);
    if (!this.stored) this.keepRecording();
    this.tell(undefined);
    this.set({ pauseDataFeed: true });
    this.source.end();
  }

  private start(mode: Mode, recordingId: number | null): void {
    this.keepRecording();
    this.set({
      mode,
      pauseDataFeed: false,
      showTakeAways: false,
      showBodyOutline: true,
      graphMode: 'previewGraphs',
      hasSamples: false,
      fileObj: undefined,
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

  private endLongRecording = (): void => {
    this.saved = { text: 'The recording ended after 30 minutes. It is saved.', duration: null };
    this.stopRecording();
  };

  private tell = (status: string | undefined): void => {
    if (status) notify(status, { duration: null });
    else if (this.isTelling) closeNotice();
    this.isTelling = status !== undefined;
  };

  /** Only what is being recorded: what has ended is kept already. */
  private keepRecording(): void {
    clearTimeout(this.ending);
    if (this.mode !== 'recordingData' || this.pauseDataFeed || this.emgDataArray.length === 0) return;
    this.keep(this.emgDataArray).catch((error) => console.error(error));
  }

  /** Answers the file as soon as this device has it. */
  async keep(samples: readonly MuscleSample[], customName = unnamed): Promise<KnownAssessment | undefined> {
    const { turn, playerId, saved } = this;
    const teamId = Team.getCurrentTeamId() ?? '';
    try {
      const of = { playerId, transmitterId: await this.transmitterId(), customName };
      const { file, table } = await Assessments.add({ ...of, samples, zone: viewerZone() });
      if (turn === this.turn) this.set({ fileObj: file });
      if (!server().connected) notify('The recording is on this device. The server gets it with the next connection.');
      sendAssessment({ file, teamId, table }).then((copy) => this.link(copy, saved));
      return file;
    } catch (error) {
      console.error(error);
      const again = { label: 'Try again', run: () => void this.keep(samples, customName) };
      notify('The recording could not be saved.', { action: again, duration: null });
      return undefined;
    }
  }

  /** The server has its copy. */
  private async link({ date, customName, serverId }: SentAssessment, { text, ...more }: Said): Promise<void> {
    notify(text, more);
    const current = this.fileObj;
    if (current?.date !== date) return;
    const linked = { ...current, serverId };
    this.set({ fileObj: linked });
    // It got its name while the copy was on its way.
    if (current.customName !== customName) await Assessments.rename(linked, current.customName);
  }

  private async transmitterId(): Promise<string | null | undefined> {
    const { playerId } = this;
    const known = transmitterOf(players().get(playerId));
    // Without a link there would be no answer, and no recording.
    return known || !server().connected ? known : Player.getPlayerTransmitterId({ playerId });
  }

  // What can be done with what is on show.

  /** In the phone's own viewer; a browser saves it as a file. */
  viewFile = async (): Promise<void> => {
    if (!phoneShell.files) {
      const { name, table } = await this.wholeTable();
      return saveTable(name, table);
    }
    const file = this.fileObj ?? (await this.keep(this.emgDataArray));
    if (file) await Assessments.view(file).catch(() => notify('This phone can not show the file.'));
  };

  /** The recording as it is kept, or what is on the screen. */
  async wholeTable(): Promise<{ name: string; table: string }> {
    const { fileObj, playerId } = this;
    const kept = fileObj && (await Assessments.tableOf(fileObj).catch((error) => void console.error(error)));
    if (kept) return { name: fileNameOf(fileObj), table: kept };
    const transmitterId = (await this.transmitterId()) || 'unknown';
    const name = fileNameOf(fileObj ?? { date: Date.now(), playerId, transmitterId, customName: unnamed });
    return { name, table: tableOf(this.emgDataArray, viewerZone()) };
  }
}

interface Said {
  text: string;
  duration?: null;
}
