import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import type { TeamSessionTagDataRecord } from '../../../model/results/session-totals.server';
import { type SentDrill, wholeMinutes } from '../../../model/sessions/drill-edits';
import { isRunning } from '../../../model/sessions/drills';
import { otherSessionThere, type SessionTagRecord, type TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { Failure } from '../../../platform/failure';
import { isLinkBroken } from '../../../ui/broken-link';
import { afterTap, followTaps, sendTap, waitingTaps } from './drill-taps';
import { waitingAfter } from './tag-list';

export interface RunInputs {
  teamId: string;
  teamSessionId: string;
  /** The host has packets stamped itself. */
  preventAutoTagging?: boolean;
  /** Told when the session was ended here. */
  onEndTeamSession: () => void;
  /** Told when somebody else has ended it. */
  onEndedElsewhere: () => void;
}

/** Milliseconds from one look at the session to the next. */
const pace = 10_000;

/** Milliseconds for which a drill waits for news of the others. */
const patience = 3000;

const soon = (news: Promise<unknown>) => Promise.race([news, new Promise((end) => setTimeout(end, patience))]);

/** Absent where no minutes are planned. */
function plannedEnd({ startedAt, duration }: SessionTagRecord): Date | undefined {
  const minutes = wholeMinutes(duration);
  return startedAt && minutes ? new Date(startedAt.getTime() + minutes * 60_000) : undefined;
}

/**
 * A session while a screen shows it: its drills, which other devices change too, and its figures. What this device has
 * tapped is on show before the server knows it.
 */
export class SessionRun {
  /** As the server has it; nothing before the first answer. */
  stored: TeamSessionDoc | undefined;
  failed = false;
  /** Another coach has deleted it. Observable. */
  isGone = false;
  /** Absent before the first answer. */
  figures: TeamSessionTagDataRecord | undefined;
  /** While the list is edited nothing is asked, so that a slow phone answers the typing. */
  isPaused = false;
  isAutoStart = false;
  private timer: ReturnType<typeof setInterval> | undefined;
  private isAsking = false;
  /** Somebody has asked since the last question went out. */
  private isWanted = false;
  private hasFinalFigures = false;

  constructor(private readonly inputs: RunInputs) {
    makeObservable(this, {
      stored: observableRef,
      failed: observable,
      isGone: observable,
      figures: observableRef,
      isPaused: observable,
      isAutoStart: observable,
    });
  }

  /** The drills with what was tapped here. */
  get tags(): readonly SessionTagRecord[] {
    return waitingTaps(this.inputs.teamSessionId).reduce(afterTap, this.stored?.tags ?? []);
  }

  /** The first drill starts the session too, also before the server has told so. */
  get startedAt(): Date | undefined {
    return this.stored?.startedAt ?? this.tags.find(({ startedAt }) => startedAt)?.startedAt ?? undefined;
  }

  get completedAt(): Date | undefined {
    const end = waitingTaps(this.inputs.teamSessionId).find(({ does }) => does === 'end');
    return this.stored?.completedAt ?? end?.at;
  }

  get isRunning(): boolean {
    return Boolean(this.startedAt) && !this.completedAt;
  }

  /** Shows what another screen had of the same session, until the server answers. */
  goOnFrom({ stored, figures }: SessionRun): void {
    runInAction(() => Object.assign(this, { stored, figures }));
  }

  /** From now on the session is followed, until the answered function is called. */
  open(): () => void {
    followTaps(this.inputs.teamSessionId, (tags) => this.keepTags(tags));
    this.timer = setInterval(() => this.isAsking || void this.look(), pace);
    void this.look();
    return () => {
      clearInterval(this.timer);
      this.timer = undefined;
    };
  }

  /** Asks for drills and figures, one time after the other: a slow answer isn't overtaken. */
  look = async (): Promise<void> => {
    this.isWanted = true;
    if (this.isAsking) return;
    this.isAsking = true;
    while (this.isWanted && !this.isPaused) {
      this.isWanted = false;
      await this.ask();
    }
    this.isAsking = false;
  };

  private async ask(): Promise<void> {
    try {
      await this.refreshTags();
      if (this.startedAt && !this.hasFinalFigures) await this.updateTeamSessionData();
      runInAction(() => {
        this.failed = false;
      });
    } catch (error) {
      console.error(error);
      runInAction(() => {
        this.failed = true;
      });
    }
  }

  setPaused = (isPaused: boolean): void => {
    runInAction(() => {
      this.isPaused = isPaused;
    });
    if (!isPaused) void this.look();
  };

  setAutoStart = (isOn: boolean): void =>
    runInAction(() => {
      this.isAutoStart = isOn;
    });

  onStartTag = (tag: SessionTagRecord, at?: Date): void => {
    // Whoever has missed the news would wait for a drill that lasts no time.
    if (this.completedAt) return this.inputs.onEndedElsewhere();
    const isFirst = !this.startedAt;
    this.tap('start', tag, at);
    if (isFirst) void this.look();
  };

  /**
   * The first drill starts the session too. With `alone` that fails while another one runs, of which this page may not have heard
   * yet. Without a network nobody can tell, and the drill begins all the same; on a slow one it fails once the drill runs.
   */
  onStartFirstTag = async (tag: SessionTagRecord, alone: boolean): Promise<void> => {
    const { teamId, teamSessionId } = this.inputs;
    const startDate = new Date();
    // A phone that has just woken up will be heard in a moment.
    const start =
      !isLinkBroken() &&
      TeamSession.startTeamSessioinById({ teamId, teamSessionId, startDate, alone }).catch((error) => {
        if (error instanceof Failure && error.error === otherSessionThere && !this.completedAt) throw error;
        console.error(error);
      });
    if (start) await soon(start);
    this.onStartTag(tag, startDate);
    await start;
  };

  onStopTag = (tag: SessionTagRecord): void => this.tap('stop', tag);

  /** The planned time of a running drill is over, or was long ago when the phone has slept. */
  onCountdownComplete = async ({ _id }: SessionTagRecord): Promise<void> => {
    if (!this.isAutoStart || this.completedAt) return;
    try {
      await this.hearOthers(_id);
    } catch (error) {
      return console.error(error);
    }
    const tag = this.tags.find((one) => one._id === _id);
    if (tag && isRunning(tag) && this.timer && this.isAutoStart && !this.completedAt) this.goOnAfter(tag);
  };

  /**
   * Another coach may have gone on already, and nobody can take back the end of a session. Without a network the drills go on
   * all the same, but not on a phone that has slept: what it knows is old.
   */
  private async hearOthers(tagId: string): Promise<void> {
    const news = this.refreshTags();
    const tag = this.tags.find(({ _id }) => _id === tagId);
    const hasSlept = Date.now() - Number(tag && plannedEnd(tag)) > pace;
    if (hasSlept) return news;
    await soon(news.catch((error) => console.error(error)));
  }

  /** Each drill follows at the planned end of the one before, also those whose time has passed while the phone slept. */
  private goOnAfter(tag: SessionTagRecord): void {
    const end = plannedEnd(tag);
    if (!end || end > new Date()) return;
    const next = waitingAfter(this.tags, tag._id);
    if (next) {
      this.tap('start', next, end);
      this.goOnAfter({ ...next, startedAt: end });
      return;
    }
    this.tap('end', tag, end);
    this.inputs.onEndTeamSession();
  }

  /**
   * What was changed in a list that was `shown` so. Answers `false` where the server has refused it: a session that
   * is gone is found so at the next look.
   */
  async saveTags(tags: readonly SentDrill[], shown: readonly SessionTagRecord[]): Promise<boolean> {
    const { teamId, teamSessionId } = this.inputs;
    const saved = await TeamSession.updateTeamSessionTags({
      teamId,
      teamSessionId,
      tags: [...tags],
      shownTags: [...shown],
    });
    if (saved) this.keepTags(saved);
    return saved !== undefined;
  }

  async deleteTag({ _id, name }: SessionTagRecord, unlessStarted: boolean): Promise<void> {
    const { teamId, teamSessionId } = this.inputs;
    await TeamSession.deleteTeamSessionTag({ teamId, teamSessionId, tag: { _id, name }, unlessStarted });
    this.keepTags((this.stored?.tags ?? []).filter((tag) => tag._id !== _id));
  }

  private tap(does: 'start' | 'stop' | 'end', { _id, sequence }: SessionTagRecord, at = new Date()): void {
    const { teamId, teamSessionId } = this.inputs;
    sendTap({ teamId, teamSessionId, does, tag: { _id, sequence }, at });
  }

  private keepTags(tags: SessionTagRecord[]): void {
    runInAction(() => {
      if (this.stored) this.stored = { ...this.stored, tags };
    });
  }

  private async refreshTags(): Promise<void> {
    const { teamId, teamSessionId } = this.inputs;
    const tapped = waitingTaps(teamSessionId).length;
    const answer = await TeamSession.getTeamSessionWithTags({ teamId, teamSessionId });
    if (!answer) throw new Error('The session is not answered');
    const { teamSession, tags } = answer;
    if (!teamSession) {
      runInAction(() => {
        this.isGone = true;
        this.stored = undefined;
      });
      return;
    }
    // What was asked before a tap doesn't know of it, and whoever waits for news must have them.
    if (this.stored && tapped !== waitingTaps(teamSessionId).length) return this.refreshTags();
    const wasRunning = this.stored && this.isRunning;
    runInAction(() => {
      this.stored = { ...teamSession, tags };
    });
    if (wasRunning && teamSession.completedAt) this.inputs.onEndedElsewhere();
  }

  private async updateTeamSessionData(): Promise<void> {
    const { teamId, teamSessionId, preventAutoTagging } = this.inputs;
    const isFinal = Boolean(this.stored?.completedAt);
    if (!preventAutoTagging) await TeamSession.tagPlayerBiometrics({ teamId, teamSessionId, createReport: false });
    const figures = await PlayerBiometrics.getTeamSessionTagData({ teamId, teamSessionId });
    runInAction(() => {
      if (figures) this.figures = figures;
    });
    this.hasFinalFigures = isFinal;
  }
}
