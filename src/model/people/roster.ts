import { groupBy } from '../../platform/group-by';
import { format, nationalDigits } from '../../platform/phone-number';
import type { Doc } from '../../platform/store/documents';
import type { Day } from '../../platform/time/zones';

/** The records of who belongs to whom. Teams, players and groups belong to one head coach; assistants own nothing. */

export interface TeamDoc extends Doc {
  teamName: string;
  /** The head coach. */
  coachId: string;
  /** As given at creation. The roster is the players whose `teams` hold the team. */
  playerIds: string[] | null;
  /** With it players join from their phones. */
  passcode?: string;
  metrics: { distance: string; speed: string };
  created: Date;
  orgId?: string | null;
  onboardingCompleted?: boolean;
  teamOrder?: number;
  thresholds?: { activeTimePlayerLoad?: number; teamMaxJumpHeight?: number };
  sessionReportDelayMins?: number | null;
  stats?: unknown;
}

export type PlayerAccess = 'all_players' | 'some_players' | 'player_groups';

/** What an assistant coach may see of one team. */
export interface TeamAccessRecord {
  teamId: string;
  playerAccess?: PlayerAccess;
  playerArray?: string[];
  groupArray?: string[];
  adminCoachId: string;
}

/** Of whoever is signed in, if anybody is. */
export type UserId = string | null | undefined;

/** A signed-in user. Without a `role` it is a head coach. */
export interface UserDoc extends Doc {
  username?: string;
  emails?: { address: string; verified: boolean }[];
  profile?: {
    firstName?: string;
    lastName?: string;
    phone?: string;
    email?: string;
    timezone?: string;
    orgId?: string;
  };
  created: Date;
  role?: 'other_coach' | 'brovik-admin';
  /** An assistant's head coach. */
  adminCoachId?: string;
  access?: TeamAccessRecord[];
  isKioskModeProtected?: boolean;
}

export interface OrgDoc extends Doc {
  name: string;
  shortName?: string;
  enforceReportLinksOnly?: boolean;
  /** Who added it, and so may join it. */
  createdBy?: string;
}

export interface GroupDoc extends Doc {
  groupName: string;
  players: string[];
  coachId: string;
  teams: string[];
}

export type HealthColor = 'green' | 'yellow' | 'red';

/** Means over one period. The percentages are fractions of the highest possible score. */
export interface ScoreAverageRecord {
  bodyAverage: number;
  mindAverage: number;
  scoreAverage: number;
  scorePercent: number;
  bodyPercent: number;
  mindPercent: number;
}

export interface ScoreDetail {
  oneDayAverage: ScoreAverageRecord | null;
  threeDayAverage: ScoreAverageRecord | null;
  sevenDayAverage: ScoreAverageRecord | null;
  twentyOneDayAverage: ScoreAverageRecord | null;
}

/** How a player's days compare with the player's own usual days. Seven entries, oldest first, today last. */
export interface PlayerStats {
  sevenDayZScore: number;
  dailyZScores: { dayZScore: { totalZScore: number } }[];
  /** The last one's day on the team's calendar, once there is something to tell. */
  lastDay?: Day;
}

/** A survey's averages by question label, body, mind and `total`, each over one period. */
export type AveragesByLabel = Record<string, number>;

export interface LatestScoresRecord {
  totals: Record<'singleDay' | 'threeDay' | 'sevenDay' | 'twentyOneDay', AveragesByLabel>;
  percentChange: Record<
    'singleDayChange' | 'threeDayChange' | 'sevenDayChange' | 'twentyOneDayChange',
    AveragesByLabel
  >;
}

export interface LatestResponsesRecord {
  responses: { label: string; answer: number; answerValue: string | number; answerPercent: number }[];
  updated: Date;
  priority?: unknown;
  surveyTitle: string;
  lastCompleteSurveyInstance?: Date;
}

/** The transmitter that the player wears; "n/a" stands for none. */
export const transmitterOf = (player: { transmitterId?: string | null | undefined } | undefined): string | null =>
  player?.transmitterId && player.transmitterId !== 'n/a' ? player.transmitterId : null;

interface Named {
  firstName?: string | null;
  lastName?: string | null;
  /** Stands in the place of a name that nobody has entered. */
  cellPhone?: string | null;
}

/** However it was written when it was stored. */
const numberOf = ({ cellPhone }: Named): string => format(nationalDigits(cellPhone ?? ''));

/** As somebody is called, whatever is known of the name. */
export const fullNameOf = (person: Named): string =>
  [person.firstName, person.lastName].filter(Boolean).join(' ') || numberOf(person);

/** As a list has it that goes by last names. */
export const listedNameOf = (person: Named): string =>
  [person.lastName, person.firstName].filter(Boolean).join(', ') || numberOf(person);

/** For paper and the kiosk, where others read along: who has no name goes by the end of the phone number. */
export const withNumberEnd = <P extends Named>(player: P): P =>
  player.firstName || player.lastName || !player.cellPhone
    ? player
    : { ...player, lastName: `…${player.cellPhone.slice(-4)}` };

/** Who was invited without a name goes by the address. */
export const coachNameOf = ({ profile = {}, username, emails }: UserDoc): string =>
  fullNameOf(profile) || username || (emails?.[0]?.address ?? '');

/** Both names, that one first. */
const bothNames = { lastName: listedNameOf, firstName: fullNameOf };

/**
 * As those who know them call the players of a list: by the last name, with the first one where several have the same, or the
 * other way round. Who has no such name goes by the other.
 */
export function shortNames(list: Iterable<Named>, by: keyof typeof bothNames = 'lastName'): (player: Named) => string {
  const bearers = groupBy(list, (player) => player[by]);
  return (player) => {
    const name = player[by];
    return name && (bearers.get(name)?.length ?? 0) < 2 ? name : bothNames[by](player);
  };
}

export interface PlayerDoc extends Doc {
  firstName?: string;
  lastName?: string;
  cellPhone?: string;
  playerNumber?: string | null;
  coach: string;
  teams: string[];
  surveysEnabled?: boolean;
  announcementsEnabled?: boolean;
  created: Date;
  /** There while the player's phone takes notices, by this service. */
  push?: { service: 'GCM' | 'APN' };
  transmitterId?: string | null;
  /** Nothing here sets it. A record that comes with it is of a player who has worn a sensor. */
  hasBiometricData?: boolean | null;
  externalDevices?: { hr?: string };
  biometrics?: { coefficients?: { one: number; two: number; three: number } };
  /** The wellness state, kept here so that no screen has to work it out. */
  scoreDetail?: ScoreDetail;
  playerHealth?: number | null;
  playerColor?: HealthColor | null;
  coachWarning?: string;
  latestSurveyResponses?: Record<string, LatestResponsesRecord>;
  latestSurveyScores?: Record<string, LatestScoresRecord>;
  stats?: PlayerStats;
  /** When the team's day ends for which this state holds; `null` once no answer counts any more. */
  wellnessUntil?: Date | null;
}
