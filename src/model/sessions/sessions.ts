import type { Doc } from '../../platform/store/documents';
import { daysAgo } from '../../platform/time/spans';
import type {
  NormalPercents,
  SessionNormRecord,
  SessionSummaryByPlayerRecord,
  SessionSummaryByTagByPlayerRecord,
  SessionSummaryByTagRecord,
  SessionSummaryRecord,
} from '../results/summaries';

/** What a session or a drill of the catalogue is for; the values are what records hold. */
export const TeamSessionType = {
  PRACTICE: 'practice',
  GAME: 'game',
  CONDITIONING: 'conditioning',
  LIFT: 'lift',
  SCRIMMAGE: 'scrimmage',
} as const;

/** How they are called. */
export const sessionTypeNames = {
  practice: 'Practice',
  game: 'Game',
  conditioning: 'Conditioning',
  lift: 'Lift',
  scrimmage: 'Scrimmage',
} as const;

/** A drill inside a session: planned, then running from `startedAt` on, then done with `completedAt`. */
export interface SessionTagRecord {
  _id: string;
  name: string;
  /** Planned minutes. */
  duration?: number | null;
  /** Its place in the session, from 0. */
  sequence?: number;
  defaultLoadPerMinute?: number | null;
  startedAt?: Date;
  completedAt?: Date;
  /** Whole seconds. */
  actualDurationSecs?: number;
  estimatedTotalLoad?: number;
  /** The drill of the catalogue that it was made from. */
  teamSessionTagId?: string;
  notes?: string;
  /** By which the form of a past session finds the drill again. */
  tagId?: string;
  /** Figures, kept once the session is over. `null` without packets. */
  sessionData?: SessionSummaryByTagRecord | null;
  playerData?: SessionSummaryByTagByPlayerRecord[];
}

/** One training of a team: planned without `startedAt`, running until it has `completedAt`. */
export interface TeamSessionDoc extends Doc {
  teamId: string;
  type?: string | null;
  notes?: string | null;
  /** When it is planned to begin. Of one that began earlier or on another day, that is when it did. */
  date: Date;
  tags?: SessionTagRecord[];
  plannedDuration?: number | null;
  plannedLoad?: number | null;
  createdBy?: string;
  createdAt?: Date;
  /** No state: it is true from every save until somebody stops the session as a whole. */
  isActive?: boolean;
  /** Their packets never count for the session. */
  excludedTransmitters?: string[];
  startedAt?: Date | null;
  completedAt?: Date | null;
  /** Where the server ended it, as nobody had. As long as it ends there, taps that come late still count. */
  guessedEnd?: Date;
  /** A little more than the session. Kept and moved with it; what counts are the times of session and drills. */
  taggingStartedAt?: Date;
  taggingCompletedAt?: Date;
  actualTotalDurationSecs?: number | null;
  estimatedTotalLoad?: number;
  /** The team's, in answers only. */
  timezone?: string | null;
  /** Figures, kept once the session is over. `null` without packets. */
  sessionData?: SessionSummaryRecord | null;
  normalData?: SessionNormRecord | null;
  playerData?: SessionSummaryByPlayerRecord[];
  dataCachedOn?: Date;
  /** In answers only. */
  normalPercents?: NormalPercents;
}

/** Where the session stands in a calendar: when it began, or is planned to. */
export const startOf = ({ startedAt, date }: Pick<TeamSessionDoc, 'startedAt' | 'date'>): Date => startedAt ?? date;

/** So many days before it a planned session comes to the coaches' home screen. */
export const daysOnHome = 7;

/** What another session is told by. */
export type OtherSession = Pick<TeamSessionDoc, '_id' | 'type' | 'notes' | 'startedAt' | 'completedAt'>;

/** The code of the failure when a session isn't stored as another one has its hours. The details are that one, as text. */
export const otherSessionThere = 'other-session';

/** The code of the failure when something isn't deleted that has begun since the coach has seen it. */
export const hasStarted = 'has-started';

/** Whether it runs now. One that nobody has stopped for a day was forgotten. */
export const isOn = ({ startedAt, completedAt }: Pick<TeamSessionDoc, 'startedAt' | 'completedAt'>): boolean =>
  Boolean(startedAt && !completedAt && startedAt > daysAgo(1));

/** Milliseconds. Forms hold whole minutes: one session can end in the minute in which the next one begins. */
const minute = 60_000;

/** Whether a session that is over took place in these hours. */
export const wasIn = ({ startedAt, completedAt }: OtherSession, { from, to }: { from: Date; to: Date }): boolean =>
  Number(startedAt) + minute < to.getTime() && Number(completedAt) - minute > from.getTime();

/** A drill of a team's catalogue, from which sessions are planned. */
export interface TeamSessionTagDoc extends Doc {
  teamId: string;
  name: string;
  /** Its place in the catalogue. */
  sequence?: number | null;
  defaultLoadPerMinute?: number | null;
  /** Minutes. */
  defaultDuration?: number | null;
  isActive?: boolean | null;
  /** `null` for sessions of any kind. */
  sessionType: string | null;
}

/** A day with sessions: the team's load, and the averages of 7 and 21 days that lead up to it. */
export interface AcuteChronicLoadPointRecord {
  /** Such as "03/05". */
  label: string;
  value: number;
  /** The point stands for a day. */
  teamSessionId: null;
  /** When the day began. */
  date: Date;
  /** Means of the days with load; 0 without any. */
  acuteAvgLoad: number;
  chronicAvgLoad: number;
  ratio: number;
  /** Of days with a game. */
  color?: string | undefined;
}
