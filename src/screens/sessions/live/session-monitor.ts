import { makeObservable, observable, reaction, runInAction } from 'mobx';
import { EventUtils } from '../../../frame/events';
import { startAnew } from '../../../frame/navigation';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { followPackets, type LivePacket } from '../../../model/sensors/packet-feed.client';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { server } from '../../../platform/server.client';
import { LiveTeam } from './live-team';
import { averagesOfTeam, recordedTeam, recordedTransmitters, wearerOf } from './recorded';
import { SessionClock } from './session-clock';

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

interface MinutePoint {
  /** Milliseconds since 1970. */
  x: number;
  y: number;
}

const stampEvery = 15_000;
/** Until then the server has what was under way when it was asked. */
const settled = 2000;

const stopEvent = 'session-stopped-by-header-button';
const stopWatch = `ltsfs:${stopEvent}`;

/**
 * A running session while a coach watches it. It begins with what the server has, adds each packet that the feed brings,
 * and has the server stamp what it stores meanwhile.
 */
export class SessionMonitor {
  readonly team = new LiveTeam(150);
  readonly clock = new SessionClock();
  /** How often there was a new history for the graph of minutes; it is on show from the first one on. Observable. */
  histories = 0;
  private history: readonly MinutePoint[] = [];
  private teamSessionDoc: TeamSessionDoc | undefined;
  /** Packets have passed that nobody here has heard. */
  private hasMissed = false;
  private stopFeed: (() => void) | undefined;
  /** Changes whenever the feed stops: what was to start it before doesn't any more. */
  private turn = 0;

  constructor(private readonly of: OfSession) {
    makeObservable(this, { histories: observable });
  }

  /** From now on the session is followed, until the returned function is called. */
  open(): () => void {
    EventUtils.addWatch({
      eventId: stopEvent,
      watchId: stopWatch,
      onFinished: startAnew,
    });
    void this.getSessionDataFromDB();
    const stamping = setInterval(this.tagBiometrics, stampEvery);
    this.tagBiometrics();
    const endLink = reaction(
      () => server().connected,
      (isConnected) => isConnected && this.linkIsBack(),
    );
    return () => {
      EventUtils.removeWatch({ watchId: stopWatch });
      EventUtils.removeEvent({ eventId: stopEvent });
      clearInterval(stamping);
      endLink();
      this.stopLiveFeed();
    };
  }

  /** Takes what the server has, and goes on with the feed. */
  getSessionDataFromDB = async (): Promise<void> => {
    const { turn } = this;
    await this.preload();
    setTimeout(() => turn === this.turn && this.setupLiveFeed(), settled);
  };

  stopLiveFeed = (): void => {
    this.turn++;
    this.stopFeed?.();
    this.stopFeed = undefined;
    this.clock.stop();
  };

  /** The load of each minute so far, once. */
  getDBPlayerLoad = (): readonly MinutePoint[] => {
    const { history } = this;
    this.history = [];
    return history;
  };

  private setupLiveFeed(): void {
    this.stopFeed ??= followPackets({ transmitterId: 'all', teamId: this.of.teamId }, this.registerTAPStore);
    this.clock.start();
    void this.catchUp();
  }

  private registerTAPStore = (packet: LivePacket): void => {
    const { startedAt } = this.teamSessionDoc ?? {};
    const isEarlier = startedAt && packet.dateStamp && packet.dateStamp < startedAt;
    if (!isEarlier) this.team.add(packet);
  };

  /** What has just been stored belongs to the session. One that is over has its stamps. */
  private tagBiometrics = (): void => {
    if (this.teamSessionDoc?.completedAt) return;
    TeamSession.tagPlayerBiometrics({ ...this.of, createReport: false, retag: false })
      .then(() => this.followWholeTeam())
      .catch((error) => console.error(error));
  };

  /** The feed brings only players whom the coach sees, but the team's figures are of all. */
  private async followWholeTeam(): Promise<void> {
    if (this.stopFeed && this.team.isPartlyHidden) await Promise.all([this.loadTeam(false), this.loadMinutes(true)]);
  }

  private async linkIsBack(): Promise<void> {
    // Before the first figures there was nothing to miss.
    if (this.histories === 0) return;
    this.hasMissed = true;
    // Phones at the field deliver what they held back.
    await new Promise((resolve) => setTimeout(resolve, settled));
    await this.catchUp();
  }

  /** While the feed stands still there is no hurry: it begins with this. */
  private async catchUp(): Promise<void> {
    if (!this.stopFeed || !this.hasMissed) return;
    this.hasMissed = false;
    await PlayerBiometrics.tagTeamSession({ ...this.of, retag: false }).catch((error) => console.error(error));
    if (!(await this.preload(true))) this.hasMissed = true;
  }

  /** Returns whether everything came. */
  private async preload(hasMissed = false): Promise<boolean> {
    const parts = [this.loadMinutes(hasMissed), this.loadTeam(hasMissed), this.loadTransmitters(hasMissed)];
    const answers = await Promise.allSettled(parts);
    for (const answer of answers) if (answer.status === 'rejected') console.error(answer.reason);
    return answers.every(({ status }) => status === 'fulfilled');
  }

  /** Without an answer the graph begins empty. After a break it begins anew, with the minutes that it lacks. */
  private async loadMinutes(hasMissed: boolean): Promise<void> {
    try {
      const answer = await PlayerBiometrics.getStatsForTimePeriodByIntervals({ ...this.of, minuteInterval: 1 });
      this.history = answer?.playerLoadIntervalGraphArray ?? [];
      if (hasMissed) this.showHistory();
    } finally {
      if (this.histories === 0) this.showHistory();
    }
  }

  private showHistory(): void {
    runInAction(() => {
      this.histories++;
    });
  }

  private async loadTeam(hasMissed: boolean): Promise<void> {
    const { turn } = this;
    const answer = await recordedTeam(this.of);
    if (!answer) return;
    const { teamSessionDoc, rows } = answer;
    const { startedAt, completedAt, actualTotalDurationSecs } = teamSessionDoc;
    this.teamSessionDoc = teamSessionDoc;
    const [row] = rows;
    if (startedAt && !completedAt) {
      this.clock.set((Date.now() - startedAt.getTime()) / 1000);
      if (turn === this.turn) this.clock.start();
    } else if (row) {
      this.clock.set(actualTotalDurationSecs ?? 0);
    }
    if (row)
      this.team.preloadTeam(
        averagesOfTeam(row),
        Math.max(row.totalDistance, hasMissed ? this.team.totalDistance : 0),
        row.playerIds.includes(''),
      );
  }

  private async loadTransmitters(hasMissed: boolean): Promise<void> {
    const answer = await recordedTransmitters(this.of);
    if (answer) this.team.preload(answer.rows.map(wearerOf), hasMissed);
  }
}
