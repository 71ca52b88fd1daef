import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { WebSocket } from 'ws';
import type { StoragePacket } from '../src/model/packets/packet';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import { toText } from '../src/platform/values';
import makeEmptyDatabase from '../test/empty-database';
import type { Measurement } from './measurement';

const teamCount = 40;
const playerCount = 500;
const seconds = 10;

/**
 * Five hundred players train, each with a packet a second, and the coaches of forty teams watch theirs: what the server
 * works for it, beside a bare `ws` that passes on the same bytes.
 */
export async function measureLivePackets(): Promise<Measurement[]> {
  await makeEmptyDatabase();
  const feed = await Club.start('feed');
  const bare = await Club.start('bare');
  try {
    let [ours, raw] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
    // They take turns, so that whatever else the machine does meets both.
    for (let time = 0; time < 3; time++) {
      ours = Math.min(ours, await feed.train());
      raw = Math.min(raw, await bare.train());
    }
    const before = await feed.tell('memory');
    feed.pauseOne();
    const paused = Math.min(await feed.train(), await feed.train());
    const memory = ((await feed.tell('memory')) - before) / 1024 / 1024;
    return [
      { what: `a second of ${playerCount} players to ${teamCount} coaches`, ours, raw, unit: 'ms', aim: 3 * raw },
      { what: 'the same while one coach doesn’t read', ours: paused, raw: ours, unit: 'ms', aim: 1.3 * ours },
      { what: 'memory for a coach who doesn’t read', ours: memory, unit: 'MB', aim: 5 },
    ];
  } finally {
    await Promise.all([feed.stop(), bare.stop()]);
  }
}

/** A server of `live-server.ts` with a coach who watches and a phone that sends for each team. */
class Club {
  private readonly coaches: WebSocket[] = [];
  private readonly phones: WebSocket[] = [];
  private readonly wearers = Array.from(
    { length: playerCount },
    (_, index) => new SimulatedWearer(`team${index % teamCount} ${index}`, index),
  );
  private paused: WebSocket | undefined;
  /** What is ahead of the server's clock would be nobody's. */
  private readonly begun = Date.now() - 60 * 60_000;
  private second = 0;

  private constructor(private readonly process: ChildProcess) {}

  static async start(kind: 'feed' | 'bare'): Promise<Club> {
    const path = fileURLToPath(new URL('live-server.ts', import.meta.url));
    const process = fork(path, [kind, String(teamCount), String(playerCount)]);
    const [port] = await once(process, 'message');
    const club = new Club(process);
    for (let team = 0; team < teamCount; team++) {
      const [coach, phone] = [await signIn(port, team), await signIn(port, team)];
      const asked = { transmitterId: 'all', teamId: `team${team}` };
      await ask(coach, { msg: 'sub', id: 'live', name: 'memoryTAPFeed', params: [asked] }, /"(ready|sub)"/);
      club.coaches.push(coach);
      club.phones.push(phone);
    }
    // What is looked up once is known from here on.
    await club.pass();
    return club;
  }

  /** Milliseconds that the server works for one second of training. */
  async train(): Promise<number> {
    const before = await this.tell('time');
    for (let second = 0; second < seconds; second++) await this.pass();
    return ((await this.tell('time')) - before) / seconds;
  }

  pauseOne(): void {
    this.paused = this.coaches[0];
    this.paused?.pause();
  }

  async tell(command: 'time' | 'memory'): Promise<number> {
    this.process.send(command);
    const [answer] = await once(this.process, 'message');
    return answer;
  }

  async stop(): Promise<void> {
    for (const socket of [...this.coaches, ...this.phones]) socket.terminate();
    const ended = once(this.process, 'exit');
    this.process.send('stop');
    await ended;
  }

  /** Sends a packet of each player. Fulfilled when all coaches who read have those of their team. */
  private async pass(): Promise<void> {
    const from = new Date(this.begun + 1000 * this.second++);
    const to = new Date(from.getTime() + 1000);
    const packets = this.wearers.flatMap((wearer) => wearer.packets({ from, to, effort: 0.8 }));
    const arrived = this.coaches.map((coach, team) => {
      const expected = packets.filter((_, index) => index % teamCount === team).length;
      return coach === this.paused ? undefined : packetsAt(coach, expected);
    });
    for (const [index, packet] of packets.entries()) this.phones[index % teamCount]?.send(streamed(packet));
    await Promise.race([Promise.all(arrived), tooLate()]);
  }
}

/** Fails when a server doesn't pass on what it gets. */
const tooLate = async () => {
  await pause(30_000, undefined, { ref: false });
  throw new Error('The packets of a second were not passed on within half a minute');
};

const streamed = (storagePacket: StoragePacket) =>
  toText({ msg: 'method', id: '1', method: 'tapPacketStream', params: [{ data: { storagePacket } }] });

function packetsAt(coach: WebSocket, expected: number): Promise<void> {
  let missing = expected;
  return new Promise((resolve) => {
    const count = (data: unknown) => {
      if (!String(data).includes('storagePacket') || --missing > 0) return;
      coach.off('message', count);
      resolve();
    };
    coach.on('message', count);
  });
}

async function signIn(port: number, team: number): Promise<WebSocket> {
  // Uncompressed on both servers: to pack the packets costs more than all the rest, and would hide what the feed costs.
  const socket = new WebSocket(`ws://127.0.0.1:${port}/websocket`, { perMessageDeflate: false });
  await once(socket, 'open');
  await ask(socket, { msg: 'connect', version: '1', support: ['1'] }, /./);
  await ask(
    socket,
    { msg: 'method', id: '0', method: 'become', params: [`coach of team${team}`] },
    /"(updated|method)"/,
  );
  return socket;
}

/** The bare server sends back the request. */
async function ask(socket: WebSocket, message: object, isAnswer: RegExp): Promise<void> {
  const answered = new Promise<void>((resolve) => {
    const hear = (data: unknown) => {
      if (!isAnswer.test(String(data))) return;
      socket.off('message', hear);
      resolve();
    };
    socket.on('message', hear);
  });
  socket.send(toText(message));
  await answered;
}
