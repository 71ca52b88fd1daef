import type { Doc } from '../../platform/store/documents';

/** A drill inside a session: planned, then running, then done. */
export interface SessionTagRecord {
  _id: string;
  name: string;
  /** Planned minutes. */
  duration?: number | null;
  /** Its place in the session, from 0. */
  sequence: number;
  defaultLoadPerMinute?: number | null;
  startedAt?: Date;
  completedAt?: Date;
  /** Whole seconds. */
  actualDurationSecs?: number;
  estimatedTotalLoad?: number;
  /** The drill of the catalogue that it was made from. */
  teamSessionTagId?: string;
  notes?: string;
}

/** One training of a team: planned without `startedAt`, running until it has `completedAt`. */
export interface TeamSessionDoc extends Doc {
  teamId: string;
  type?: string | null;
  notes?: string | null;
  /** When it is planned to begin. */
  date: Date;
  tags?: SessionTagRecord[];
  plannedDuration?: number | null;
  plannedLoad?: number | null;
  createdBy?: string;
  createdAt?: Date;
  isActive?: boolean;
  excludedTransmitters?: string[];
  startedAt?: Date | null;
  completedAt?: Date | null;
  taggingStartedAt?: Date;
  taggingCompletedAt?: Date;
  actualTotalDurationSecs?: number;
  estimatedTotalLoad?: number;
  timezone?: string;
}

/** A day with sessions: the team's load, and the averages of 7 and 21 days that lead up to it. */
export interface AcuteChronicLoadPointRecord {
  /** Such as "03/05". */
  label: string;
  value: number;
  acuteAvgLoad: number | null;
  chronicAvgLoad: number | null;
  /** Of days with a game. */
  color?: string | undefined;
}
