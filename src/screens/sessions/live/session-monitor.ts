import { makeObservable, observable, reaction, runInAction } from 'mobx';
import { EventUtils } from '../../../frame/events';
import { startAnew } from '../../../frame/navigation';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { followPackets, type LivePacket } from '../../../model/sensors/packet-feed.client';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { after } from '../../../platform/after';
import { server } from '../../../platform/server.client';
import { LiveTeam } from './live-team';
import { averagesOfTeam, type Recorded, recordedTeam, recordedTransmitters, wearerOf } from './recorded';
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

/** Milliseconds. */
const stampEvery = 15_000;
/**
 * Between two questions for the server's figures. Phones store within seconds what they had shown before the feed began; later
 * there is little to find. Only the server knows what a team has done whose players the coach doesn't all see.
 */
const pauses = { first: 4000, longest: 60_000, longestOfHidden: 15_000 };

const stopEvent = 'session-stopped-by-header-button';
const stopWatch = `ltsfs:${stopEvent}`;

/** The header's button ends the session, also one that is gone, and then the screen closes. */
export function closeWhenStopped(): () => void {
  EventUtils.addWatch({ eventId: stopEvent, watchId: stopWatch, onFinished: startAnew });
  return () => {
    EventUtils.removeWatch({ watchId: stopWatch });
    EventUtils.removeEvent({ eventId: stopEvent });
  };
}

/**
 * A running session while a coach watches it. Figures follow each packet that the feed brings. Now and then they go on from
 * what the server has, which knows also the packets that nobody here has heard.
 */
export class SessionMonitor {
  readonly team = new LiveTeam(150);
  readonly clock = new SessionClock();
  /** How often there was a new history for the graph of minutes; it is on show from the first one on. Observable. */
  histories = 0;
  private history: readonly MinutePoint[] = [];
  private teamSessionDoc: TeamSessionDoc | undefined;
  private stopFeed: (() => void) | undefined;
  /** Packets that wait until the server has said when the session began. */
  private early: LivePacket[] | undefined = [];
  /** Changes whenever the feed stops or begins anew: what was asked for before doesn't count any more. */
  private turn = 0;

  constructor(private readonly of: OfSession) {
    makeObservable(this, { histories: observable });
  }

  /** From now on the session is followed, until the returned function is called. */
  open(): () => void {
    this.team.tell();
    this.getSessionDataFromDB();
    const stamping = setInterval(this.tagBiometrics, stampEvery);
    this.tagBiometrics();
    const endLink = reaction(
      () => server().connected,
      (isConnected) => isConnected && this.stopFeed && void this.keepUp(),
    );
    return () => {
      clearInterval(stamping);
      endLink();
      this.stopLiveFeed();
    };
  }

  /** Goes on from what the server has, with the feed. */
  getSessionDataFromDB = (): void => {
    this.setClock();
    this.stopFeed ??= followPackets({ transmitterId: 'all', teamId: this.of.teamId }, this.registerTAPStore);
    if (server().connected) void this.keepUp();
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

  private registerTAPStore = (packet: LivePacket): void => {
    if (this.early) return void this.early.push(packet);
    const { startedAt } = this.teamSessionDoc ?? {};
    const isEarlier = startedAt && packet.dateStamp && packet.dateStamp < startedAt;
    if (!isEarlier) this.team.add(packet);
  };

  /** What has just been stored belongs to the session. One that is over has its stamps. */
  private tagBiometrics = (): void => {
    if (this.teamSessionDoc?.completedAt) return;
    TeamSession.tagPlayerBiometrics({ ...this.of, createReport: false, retag: false }).catch((error) =>
      console.error(error),
    );
  };

  /** Asks for the server's figures again and again, until the feed stops or begins anew. */
  private async keepUp(): Promise<void> {
    const turn = ++this.turn;
    await this.look(true);
    if (turn === this.turn) this.clock.start();
    for (let pause = pauses.first; ; pause *= 2) {
      const { isPartlyHidden } = this.team;
      await after(Math.min(pause, isPartlyHidden ? pauses.longestOfHidden : pauses.longest));
      if (turn !== this.turn || this.teamSessionDoc?.completedAt) return;
      await this.look(isPartlyHidden !== false);
    }
  }

  /** What each player has done, and with `ofTeam` also the team as a whole and its minutes. */
  private async look(ofTeam: boolean): Promise<void> {
    const { turn, of } = this;
    this.team.ask();
    const take = async <T>(asked: Promise<T | undefined>, use: (answer: T | undefined) => void) => {
      const answer = await asked.catch((error) => void console.error(error));
      if (turn === this.turn) use(answer ?? undefined);
    };
    await Promise.all([
      ofTeam && take(PlayerBiometrics.getStatsForTimePeriodByIntervals({ ...of, minuteInterval: 1 }), this.showMinutes),
      ofTeam && take(recordedTeam(of), this.showTeam),
      take(recordedTransmitters(of), this.showTransmitters),
    ]);
  }

  /** Without an answer the graph begins empty, or stays as it is. */
  private showMinutes = (answer: { playerLoadIntervalGraphArray?: readonly MinutePoint[] } | undefined): void => {
    if (!answer && this.histories > 0) return;
    this.history = answer?.playerLoadIntervalGraphArray ?? [];
    runInAction(() => {
      this.histories++;
    });
  };

  private showTeam = (answer: Recorded | undefined): void => {
    if (!answer) return;
    const { teamSessionDoc, rows } = answer;
    const [row] = rows;
    if (!this.setClock(teamSessionDoc) && row) this.clock.set(teamSessionDoc.actualTotalDurationSecs ?? 0);
    if (row) this.team.preloadTeam(averagesOfTeam(row), row.totalDistance, row.playerIds.includes(''));
  };

  /** Returns whether the session is running. */
  private setClock({ startedAt, completedAt }: Partial<TeamSessionDoc> = this.teamSessionDoc ?? {}): boolean {
    if (!startedAt || completedAt) return false;
    this.clock.set((Date.now() - startedAt.getTime()) / 1000);
    this.clock.start();
    return true;
  }

  private showTransmitters = (answer: Recorded | undefined): void => {
    if (answer) {
      this.teamSessionDoc = answer.teamSessionDoc;
      this.team.preload(answer.rows.map(wearerOf));
    }
    const { early = [] } = this;
    this.early = undefined;
    for (const packet of early) this.registerTAPStore(packet);
  };
}
