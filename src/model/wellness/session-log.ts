import type { Doc } from '../../platform/store/documents';

export type SessionType = 'practice' | 'weights' | 'game';

/** One training session as the coach logs it: how long the team trained on a day. */
export interface SessionDoc extends Doc {
  teamId: string;
  sessionType: SessionType;
  /** Midnight of the day, in the zone of the device that logged it. */
  sessionDate: Date;
  /** The same day as "MM/DD/YYYY": the key of a day's load. */
  localSessionDate: string;
  /** Whole minutes. */
  sessionDuration: number;
  recordedBy?: string;
  created: Date;
  /** The load of the whole day, on every session of that day; `null` when the day has none. */
  sessionTeamLoad?: number | null;
}

/** What a coach can change of a session. */
export type SessionFields = Pick<SessionDoc, 'sessionType' | 'sessionDate' | 'localSessionDate' | 'sessionDuration'>;
