/*
 * Turns raw readings of sensor modules into observable values and the figures a page shows.
 * Readings from the server's feed and from a module on this phone both enter through take, which
 * marks the stream active, checks the shape and passes them to keep. That replaces the latest
 * reading of its kind, and follow then extends the histories and running figures. Getters combine
 * the latest readings with those histories, which hold a bounded number of values. One shared
 * instance serves the page and is emptied when the account changes.
 */
import { makeObservable, observable, observableRef, reaction, runInAction } from 'mobx';
import { newId } from '../../platform/ids';
import { account, server, subscribe } from '../../platform/server.client';
import { meanIfAny as mean } from '../../platform/statistics';
import { isPlain } from '../../platform/store/documents';
import { Pace } from './pace';
import type { ModuleReadingRecord } from './sensors';

/**
 * What a sensor module says at the moment: the latest reading of each kind, and what follows from the last ones. Readings
 * come from the server, as gateways pass them on, or from a module that is connected to this phone.
 */

interface Kept {
  /**
   * New for each reading kept, so two readings with equal words can still be told apart.
   */
  _id?: string;
  moduleData?: readonly number[];
  /**
   * The whole reading, kept for positions alone.
   */
  rawPacket?: ModuleReadingRecord;
}

/**
 * Each name is also a field of GatewayStream, which lets keep and forget write through this[name].
 */
type KeptName = 'angleData' | 'positionData' | 'heartRateData' | 'emgData' | 'emgData2' | 'emgDebugData' | 'jumpHeight';

/** What each characteristic tells. */
const kinds: Readonly<Partial<Record<string, KeptName>>> = {
  '00000303000200020000000000000000': 'angleData',
  '00000303000200010000000000000000': 'positionData',
  '2a37': 'heartRateData',
  '00000303000200030000000000000000': 'emgData',
  '00000303000200040000000000000000': 'emgData2',
  '11111111111111111111111111111111': 'emgDebugData',
  '22222222222222222222222222222222': 'jumpHeight',
  '00001401000100000000000000000000': 'jumpHeight',
};

/** Milliseconds for which a message counts as current, and in which one jump can't be followed by another. */
const activeFor = 500;
const jumpLockedFor = 100;
/**
 * Both the bound of the EMG histories and the number of values an average needs, so raising one
 * raises the other.
 */
const mostEmg = 600;
const strongestEmg = 23_000;
const loading = 'loading...';

export class GatewayStream {
  angleData: Kept = {};
  positionData: Kept = {};
  heartRateData: Kept = {};
  emgData: Kept = {};
  emgData2: Kept = {};
  emgDebugData: Kept = {};
  jumpHeight: Kept = {};
  _isActive = false;

  heartRate: number | undefined;
  heartBeatInterval: number | undefined;
  readonly heartRateStorage: number[] = [];
  /**
   * One interval for each heart rate reading, repeats included, unlike the next list.
   */
  readonly heartBeatIntervalStorage: number[] = [];
  /**
   * Intervals that differ from the one just before. A value can come back: 800, 810, 800 makes
   * three entries.
   */
  readonly uniqueHeartBeatIntervalStorage: number[] = [];
  uniqueHeartBeatIntervalStorageCounter = 0;
  nn50counter = 0;
  ssdn = 0;

  readonly emg1Storage: number[] = [];
  readonly emg2Storage: number[] = [];
  readonly emgLeftStorage: number[] = [];
  readonly emgRightStorage: number[] = [];
  emg1Average: number | undefined;
  emg2Average: number | undefined;

  numJumps = 0;
  jumpLock = false;
  maxJumpHeight: number | undefined;

  private pace = new Pace();
  private heading: number | undefined;
  private inactivity: ReturnType<typeof setTimeout> | undefined;
  private subscription: { stop: () => void } | undefined;
  /**
   * Whether the feed's listener is registered. It stays so after stop, and a second one would take
   * each reading twice.
   */
  private hears = false;

  constructor() {
    // The readings are observed by reference: they must be replaced as a whole, since a change
    // inside one would go unnoticed.
    makeObservable(this, {
      angleData: observableRef,
      positionData: observableRef,
      heartRateData: observableRef,
      emgData: observableRef,
      emgData2: observableRef,
      emgDebugData: observableRef,
      jumpHeight: observableRef,
      _isActive: observable,
      uniqueHeartBeatIntervalStorageCounter: observable,
      nn50counter: observable,
      ssdn: observable,
      emg1Average: observable,
      emg2Average: observable,
      numJumps: observable,
    });
  }

  /** Has the server send what these players', or all, modules say, in place of what it sent before. */
  start({ modules, playerIds }: { modules?: 'all'; playerIds?: readonly string[] }): void {
    // The feed wraps the module's reading in a data field of its own. Anything else becomes
    // undefined, which still counts as activity but isn't kept.
    if (!this.hears)
      server().onFeed('memoryGatewayFeed', ({ data }) => this.take(isPlain(data) ? data.data : undefined));
    this.hears = true;
    const former = this.subscription;
    // The new subscription begins before the former one stops, so there is no moment without
    // either.
    this.subscription = subscribe('memoryGatewayFeed', { modules, playerIds });
    former?.stop();
  }

  stop(): void {
    this.subscription?.stop();
    this.subscription = undefined;
  }

  /** Drops what was heard of one player before another one is followed. */
  forget(): void {
    // One action, so observers see everything emptied at once and not a mix of two players. The
    // subscription and the activity timer go on as they are.
    runInAction(() => {
      for (const name of Object.values(kinds)) if (name) this[name] = {};
      for (const list of [
        this.heartRateStorage,
        this.heartBeatIntervalStorage,
        this.uniqueHeartBeatIntervalStorage,
        this.emg1Storage,
        this.emg2Storage,
        this.emgLeftStorage,
        this.emgRightStorage,
      ])
        list.length = 0;
      this.uniqueHeartBeatIntervalStorageCounter = 0;
      this.nn50counter = 0;
      this.ssdn = 0;
      this.numJumps = 0;
      this.heartRate = undefined;
      this.heartBeatInterval = undefined;
      this.emg1Average = undefined;
      this.emg2Average = undefined;
      this.maxJumpHeight = undefined;
      this.heading = undefined;
      this.pace = new Pace();
    });
  }

  /** A reading of a module that is connected to this phone. */
  sendLocalData(reading: ModuleReadingRecord): void {
    // This marks the caller's own object, not a copy.
    reading.isLocal = true;
    this.take(reading);
  }

  disconnectStore(): void {}

  isActive(): boolean {
    return this._isActive;
  }

  // The latest readings.

  getAngleData = () => this.angleData;
  getPositionData = () => this.positionData;
  getHeartRateData = () => this.heartRateData;
  getEmgData = () => this.emgData;
  getEmgData2 = () => this.emgData2;
  getEmgDebugData = () => this.emgDebugData;
  /**
   * Undefined until a first jump, where the other getters give an empty object.
   */
  getPlayerJump = () => (this.jumpHeight.moduleData ? this.jumpHeight : undefined);
  getHeartRate = () => this.heartRateData.moduleData?.[0];
  getHeartRateRaw = () => this.heartRateData.moduleData?.[1];
  getHeartBeatInterval = () => this.heartRateData.moduleData?.[1];
  getEmg = () => this.emgData.moduleData?.[0];
  getEmg2 = () => this.emgData2.moduleData?.[0];
  getEmgDebug = (index: number) => this.emgDebugData.moduleData?.[index];
  /**
   * The six words alternate between left and right: quads at 0 and 1, hamstrings at 2 and 3,
   * glutes at 4 and 5. The histories in follow rely on the same order.
   */
  getLeftQuadRaw = () => this.emgData2.moduleData?.[0];
  getRightQuadRaw = () => this.emgData2.moduleData?.[1];
  getLeftHamstringRaw = () => this.emgData2.moduleData?.[2];
  getRightHamstringRaw = () => this.emgData2.moduleData?.[3];
  getLeftGluteRaw = () => this.emgData2.moduleData?.[4];
  getRightGluteRaw = () => this.emgData2.moduleData?.[5];
  getLeftQuad = () => shownEmg(this.getLeftQuadRaw());
  getRightQuad = () => shownEmg(this.getRightQuadRaw());
  getLeftHamstring = () => shownEmg(this.getLeftHamstringRaw());
  getRightHamstring = () => shownEmg(this.getRightHamstringRaw());
  getLeftGlute = () => shownEmg(this.getLeftGluteRaw());
  getRightGlute = () => shownEmg(this.getRightGluteRaw());
  getPlayerJumpHeight = () => this.jumpHeight.moduleData?.[0];

  // What follows from the last ones. Lists aren't observable: a figure of them follows the reading that changes them.

  getHeartRateTenAverage(): number | undefined {
    // The result isn't used, but reading the observable makes a MobX observer run again with the
    // next heart rate.
    this.getHeartRateData();
    return meanOfLast(this.heartRateStorage, 400);
  }

  /**
   * Compares the latest rate with the one 599 readings earlier. From 160 down to 120 is 1 - 0.75,
   * shown as 25%; a rise also shows without a sign.
   */
  getHeartRateRecovery(): string {
    this.getHeartRateData();
    const [latest, before] = [this.heartRateStorage.at(-1), this.heartRateStorage.at(-600)];
    if (this.heartRateStorage.length <= 600 || !latest || !before) return loading;
    return percent(1 - latest / before, Math.abs);
  }

  /**
   * The change from the interval 59 readings ago to the latest: 800 then 840 gives -5%, shown as
   * 5%.
   */
  getHrv(): string {
    const latest = this.getHeartBeatInterval();
    if (this.heartBeatIntervalStorage.length < 60) return loading;
    return percent(1 - Number(latest) / Number(this.heartBeatIntervalStorage.at(-60)), Math.abs);
  }

  getNN50 = () => this.nn50counter;

  getpNN50(): string {
    // Before the first beat this is 0 / 0, hence NaN and an empty text.
    const share = this.nn50counter / this.uniqueHeartBeatIntervalStorageCounter;
    return Number.isNaN(share) ? '' : percent(share);
  }

  getSSDN = () => this.ssdn.toFixed(2);
  getEmg1Average = () => emgShare(this.emg1Average);
  getEmg2Average = () => emgShare(this.emg2Average);

  getEmgEfficiency(): string {
    // A missing value gives NaN and a zero divisor gives Infinity or NaN, so both end as an empty
    // text. 300 against 400 shows 75%.
    const share = Number(this.getEmg()) / Number(this.getEmg2());
    return Number.isFinite(share) ? percent(share) : '';
  }

  getEmgLeftTenSecondAverage(): number | undefined {
    this.getEmgData();
    return meanOfLast(this.emgLeftStorage, 20);
  }

  getEmgRightTenSecondAverage(): number | undefined {
    this.getEmgData();
    return meanOfLast(this.emgRightStorage, 400);
  }

  /**
   * Falls to zero while the stream is silent, whereas getNumJumps keeps the count.
   */
  getJumps = () => (this._isActive && this.positionData.moduleData ? this.numJumps : 0);
  getNumJumps = () => this.numJumps;

  getMaxJumps(): number | undefined {
    const height = this.getPlayerJumpHeight();
    if (!this.positionData.moduleData) return undefined;
    // The maximum is brought up to date on asking, not when a jump arrives. With 30 kept, a height
    // of 25 changes nothing and 32 replaces it. The field isn't observable, so an observer may
    // call this without changing observed state.
    if (!this.maxJumpHeight || this.maxJumpHeight <= (height ?? 0)) this.maxJumpHeight = height;
    return this.maxJumpHeight;
  }

  /**
   * The fourth word is signed: 65,436 stands for -100. A silent stream has speed 0, though the
   * last position is still kept.
   */
  getSpeed = () => (this._isActive ? this.adjust(this.positionData.moduleData?.[3] ?? 0) : 0);

  /**
   * Gives a plain 0 instead of the object when nothing current is there, so callers must tell the
   * two apart.
   */
  getSpeedWithPacket() {
    if (!this._isActive || !this.positionData.moduleData) return 0;
    return { speed: this.getSpeed(), positionPacket: this.positionData };
  }

  getMagneticFieldVector(): number | undefined {
    this.getAngleData();
    return this.heading;
  }

  /** Metres since the page was opened. */
  getDeltaLength(): number {
    this.getPositionData();
    return Math.round(this.pace.metres);
  }

  /** In metres a second. */
  getVelocity = () => (this._isActive && this.positionData.moduleData ? twoDecimals(this.pace.velocity) : 0);

  /** In metres a second, each second. */
  getAcceleration = () => (this._isActive && this.positionData.moduleData ? twoDecimals(this.pace.acceleration) : 0);

  getHeartRateRecovery30(): void {}
  getHeartRateRecovery60(): void {}
  startStorage(): void {}
  stopStorage(): void {}
  test = () => 'test';

  /** The signed value of a word. */
  adjust = (word: number): number => (word >= 32_768 ? word - 65_536 : word);
  average = mean;

  /**
   * Divides by the number of values, not by one less: for 2 and 4 the middle is 3 and the result
   * 1.
   */
  standardDeviation(values: readonly number[]): number {
    const middle = mean(values);
    return Math.sqrt(mean(values.map((value) => (value - middle) ** 2)));
  }

  private take(reading: unknown): void {
    runInAction(() => {
      // Comes before the check, so a message that can't be read as a reading also keeps the stream
      // active.
      this.wake();
      if (isReading(reading)) this.keep(reading);
    });
  }

  private wake(): void {
    clearTimeout(this.inactivity);
    this._isActive = true;
    // Each message starts the wait afresh: after messages at 0 and 400 ms the stream turns
    // inactive at 900. The timer fires outside the action that set it and therefore needs its own.
    this.inactivity = setTimeout(() => runInAction(() => (this._isActive = false)), activeFor);
  }

  private keep(reading: ModuleReadingRecord): void {
    const name = kinds[reading.char];
    if (!name) return;
    const words = reading.sensorData;
    // Jumps go their own way, because the lock may refuse a reading that would otherwise replace
    // the latest.
    if (name === 'jumpHeight') return this.takeJump(words);
    if (words) {
      this[name] = { _id: newId(), moduleData: words, ...(name === 'positionData' && { rawPacket: reading }) };
      this.follow(name, words, reading);
    }
    if (name === 'emgData2') this.emg2Average = fullMean(this.emg2Storage) ?? this.emg2Average;
  }

  private follow(name: KeptName, words: readonly number[], { moduleTime }: ModuleReadingRecord): void {
    const [first = 0, second = 0, third = 0, fourth = 0] = words;
    // Without this, the zeros that stand in for missing words would enter the histories as
    // measurements.
    if (words.length === 0) return;
    switch (name) {
      case 'angleData':
        // The heading needs the first and third word; a shorter reading clears it rather than
        // leaving an old direction.
        this.heading = words.length < 3 ? undefined : headingOf(this.adjust(first), this.adjust(third));
        return;
      case 'positionData':
        // The module's own time is preferred, as readings may arrive later than they were taken;
        // without one the time of arrival has to do.
        return this.pace.add(this.adjust(fourth), moduleTime instanceof Date ? moduleTime.getTime() : Date.now());
      case 'heartRateData':
        return this.takeHeartRate(first, second);
      case 'emgData':
        push(this.emg1Storage, first, mostEmg);
        this.emg1Average = fullMean(this.emg1Storage) ?? this.emg1Average;
        return;
      case 'emgData2':
        push(this.emg2Storage, first, mostEmg);
        if (words.length < 4) return;
        // Words of 10 or less are left out, so they don't pull down the mean of this side.
        for (const word of [first, third]) if (word > 10) push(this.emgLeftStorage, word, mostEmg);
        for (const word of [second, fourth]) if (word > 10) push(this.emgRightStorage, word, mostEmg);
        return;
    }
  }

  private takeHeartRate(rate: number, interval: number): void {
    this.heartRate = rate;
    push(this.heartRateStorage, rate, 650);
    // Must come before the new interval is stored, or no change would be seen. Intervals 800, 800,
    // 810 make two beats, the first because nothing preceded it.
    if (interval !== this.heartBeatInterval) this.takeBeat(interval);
    this.heartBeatInterval = interval;
    push(this.heartBeatIntervalStorage, interval, 6001);
  }

  private takeBeat(interval: number): void {
    const beats = this.uniqueHeartBeatIntervalStorage;
    // Read before the push, after which the last entry would be the new interval itself.
    const before = beats.at(-1);
    push(beats, interval, 301);
    this.uniqueHeartBeatIntervalStorageCounter = beats.length;
    if (before !== undefined && interval - before > 50) this.nn50counter++;
    // These are the 60 intervals before the present one, which takeHeartRate adds afterwards. With
    // fewer, ssdn stays as it was.
    const last = this.heartBeatIntervalStorage.slice(-60);
    if (last.length === 60) this.ssdn = this.standardDeviation(last);
  }

  private takeJump(words: readonly number[] | undefined): void {
    // While locked, a reading changes neither height nor count: two readings at 0 and 60 ms are
    // one jump.
    if (words && words.length > 0 && !this.jumpLock) {
      this.jumpHeight = { _id: newId(), moduleData: words };
      this.numJumps++;
      this.jumpLock = true;
    }
    setTimeout(() => {
      this.jumpLock = false;
    }, jumpLockedFor);
  }
}

function isReading(value: unknown): value is ModuleReadingRecord {
  // The elements of sensorData aren't looked at, so the type promises more about them than is
  // checked here.
  return isPlain(value) && typeof value.char === 'string' && (!value.sensorData || Array.isArray(value.sensorData));
}

/** Drops the oldest values above the bound. */
function push(list: number[], value: number, most: number): void {
  list.push(value);
  if (list.length > most) list.shift();
}

/** Rounded, once there are more than that. */
const meanOfLast = (values: readonly number[], count: number): number | undefined =>
  values.length > count ? Math.round(mean(values.slice(-count))) : undefined;

/**
 * Undefined below 600 values, on which callers keep the average they had.
 */
const fullMean = (values: readonly number[]): number | undefined =>
  values.length >= mostEmg ? mean(values.slice(-mostEmg)) : undefined;

/**
 * The second function is applied after rounding; with Math.abs it drops the sign.
 */
const percent = (share: number, shown = (value: number) => value) => `${shown(Math.round(100 * share))}%`;
/**
 * An average of 11,500 is half of the strongest and shows as 50%.
 */
const emgShare = (average: number | undefined) => (average === undefined ? loading : percent(average / strongestEmg));
/**
 * Below 20 counts as no activity and gives 0; a word of 500 gives 2.
 */
const shownEmg = (word: number | undefined) => (word === undefined ? undefined : word < 20 ? 0 : word / 250);
const twoDecimals = (value: number) => Math.round(100 * value) / 100;

/** In radians. */
function headingOf(x: number, z: number): number {
  const length = Math.hypot(x, z);
  // Without a direction the division below would give NaN.
  if (length === 0) return 0;
  const angle = Math.acos(z / length);
  // The arc cosine covers just half a turn, so the sign of x picks the half: x = -1, z = 0 gives a
  // quarter turn, x = 1, z = 0 three quarters.
  return x > 0 ? 2 * Math.PI - angle : angle;
}

export const gatewayStream = new GatewayStream();

// Whoever signs in next sees nothing of it.
reaction(
  () => account.userId,
  () => gatewayStream.forget(),
);
