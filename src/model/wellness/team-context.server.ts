import { callerId } from '../../platform/ddp/caller.server';
import type { Day } from '../../platform/time/zones';
import { headCoachOf } from '../people/access';
import { userIfAny } from '../people/access.server';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { type SeenPlayers, seenPlayers } from '../people/seen.server';
import { playersAfter } from '../scores/player-record.server';
import { surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';

/** Whose team it is, for figures that an assistant sees as its head coach does. */
export interface TeamOfCoach {
  teamId: string;
  coachId?: string | undefined;
}

export interface TeamOnDay extends TeamOfCoach {
  /** The players are told as they stood at its end, on the team's calendar; without it, as they are now. */
  day?: Day | undefined;
}

/** The records that most of a team's figures start from, read once for all of them. */
export interface TeamContext {
  teamId: string;
  /** The head coach. */
  coachId: string | undefined;
  /** Everybody on the team, whoever their coach, in stored order. */
  teamPlayers: PlayerDoc[];
  /** Those of them whom the asking coach sees one by one. */
  seen: SeenPlayers;
  /** The coach's own players of the team. */
  players: PlayerDoc[];
  /** The coach's surveys of the team, oldest first. */
  surveys: SurveyDoc[];
  /** Those that go out by themselves. */
  sentSurveys: SurveyDoc[];
}

export async function contextOf({ teamId, coachId, day }: TeamOnDay): Promise<TeamContext> {
  const head = await headCoach(coachId, teamId);
  const [teamPlayers, seen, own] = await Promise.all([
    playersOn({ teamId, day }),
    seenPlayers({ teamId, coachId }),
    head ? surveys.find({ coach: head, teamId }, { sort: { created: 1 } }) : [],
  ]);
  return {
    teamId,
    coachId: head,
    teamPlayers,
    seen,
    players: teamPlayers.filter(({ coach }) => coach === head),
    surveys: own,
    sentSurveys: own.filter(({ enableAutoSend }) => enableAutoSend),
  };
}

/** Everybody on the team. */
export async function playersOn({ teamId, day }: TeamOnDay): Promise<PlayerDoc[]> {
  const roster = await players.find({ teams: teamId });
  return day ? playersAfter(day, roster) : roster;
}

/** The coach that a call names, else the one who calls. */
export const askingCoach = (coachId: string | undefined): string | undefined => coachId ?? callerId() ?? undefined;

/** The coach, or an assistant's head coach. */
export async function headCoach(named: string | undefined, teamId: string): Promise<string | undefined> {
  const coachId = askingCoach(named);
  const user = await userIfAny(coachId);
  return user ? headCoachOf(user, teamId) : coachId;
}

export const idsOf = (docs: readonly { _id: string }[]): string[] => docs.map(({ _id }) => _id);
