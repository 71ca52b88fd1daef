/*
 * Turns the live speeds of one player's module into packets and running totals. A reaction
 * collects speeds as position data changes, and a timer sums what has gathered, updates the
 * observable figures and hands the packet to the queue. Other timers look for the module while the
 * stream is idle and send again what the server hasn't taken. All of it runs from `start` until
 * the function that `start` returns is called.
 */
import { makeObservable, observable, reaction, runInAction } from 'mobx';
import type { playerBiometricsMethods } from '../../../model/biometrics/player-biometrics.server';
import { logserver } from '../../../model/messages/support.client';
import { PlayerModule } from '../../../model/readers/player-module.client';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import { deviceKeys } from '../../../platform/device.client';
import { remote } from '../../../platform/server.client';
import { packetOfSpeeds } from './speed-packets';
import { SpeedQueue } from './speed-queue';

const server = remote<typeof playerBiometricsMethods>();

/** Milliseconds: between two packets, two tries to reach the module, and two looks at what still waits. */
const packetEvery = 2000;
const reachEvery = 2000;
const lookEvery = 4000;

/** The one reader of a garment's upper module, from when it is first needed. */
const topModule = (): PlayerModule => {
  // Made at the first call and then shared by all instances, so a new page doesn't make another
  // reader.
  top ??= new PlayerModule({ moduleType: 'top', name: 'Brovik Top' });
  return top;
};
let top: PlayerModule | undefined;

/** Sums on this phone what the module of one player says, for as long as somebody looks, and tells how the day goes. */
export class SpeedProcessing {
  numProcessed = 0;
  totalDistance = 0;
  averageSpeed = 0;
  latestAverage: number | undefined;
  maxSpeed: number | undefined;

  /**
   * Heard since the last packet; `process` takes them and leaves an empty list.
   */
  private speeds: number[] = [];
  /** Since the start. */
  private highest = 0;
  /**
   * Not observable, as it serves only to work out `averageSpeed`.
   */
  private sumOfAverages = 0;

  constructor(
    private readonly playerId: string,
    private readonly queue = new SpeedQueue(),
  ) {
    makeObservable(this, {
      numProcessed: observable,
      totalDistance: observable,
      averageSpeed: observable,
      latestAverage: observable,
      maxSpeed: observable,
    });
  }

  /** Until the returned function is called. */
  start(): () => void {
    logserver({ status: 'current storage length', qlength: deviceKeys().length });
    let reaching: ReturnType<typeof setInterval> | undefined;
    // Position data is the signal only: `hear` reads the speed itself, and what it reads isn't
    // tracked.
    const stopHearing = reaction(() => gatewayStream.getPositionData(), this.hear);
    const stopWatching = reaction(
      () => gatewayStream.isActive(),
      (isActive) => {
        // The old timer goes first, so there is at most one. The reaction also runs at once, so a
        // stream that is idle from the start is looked for too.
        clearInterval(reaching);
        if (isActive) return;
        reaching = setInterval(() => topModule().findAndConnect().catch(logged), reachEvery);
      },
      { fireImmediately: true },
    );
    const processing = setInterval(() => this.process(), packetEvery);
    const looking = setInterval(() => {
      logserver({ status: 'starting to process queue', qLength: deviceKeys().length });
      this.queue.sendAll();
    }, lookEvery);
    this.askForToday().catch(logged);
    return () => {
      stopHearing();
      stopWatching();
      for (const timer of [reaching, processing, looking]) clearInterval(timer);
    };
  }

  private readonly hear = (): void => {
    const speed = gatewayStream.getSpeed();
    // Speeds of 0 are left out, so standing still lowers no average and adds no time to a packet.
    if (speed > 0) this.speeds.push(speed);
  };

  private async askForToday(): Promise<void> {
    const today = await server.getStatsForCurrentDay({ playerId: this.playerId });
    if (!today) return;
    runInAction(() => {
      // The answer may come after the first packet.
      this.totalDistance += today.totalDistance;
      // Distances add up in either order, but once a packet is processed the other two figures
      // come from this phone and stay.
      if (this.numProcessed > 0) return;
      this.maxSpeed = today.maxSpeed ?? undefined;
      this.averageSpeed = today.averageSpeed ?? 0;
    });
  }

  private process(): void {
    const { speeds } = this;
    this.speeds = [];
    // With nothing heard there is no packet, and the figures stay as they are.
    if (speeds.length === 0) return;
    const packet = packetOfSpeeds(speeds, this.highest);
    const { avgSpeed, maxSpeed } = packet.speed;
    runInAction(() => {
      this.numProcessed++;
      if (maxSpeed > this.highest) this.maxSpeed = maxSpeed;
      this.highest = maxSpeed;
      this.latestAverage = avgSpeed;
      this.sumOfAverages += avgSpeed;
      // Each packet weighs the same, however many speeds it has: averages of 4 and 7 give 11 / 2 =
      // 5.5.
      this.averageSpeed = this.sumOfAverages / this.numProcessed;
      this.totalDistance += packet.distance.totalDistance;
    });
    // The queue stores the packet and tries to send it at once; the timer in `start` does the
    // later tries.
    this.queue.add(this.playerId, packet);
  }
}

const logged = (error: unknown) => console.error(error);
