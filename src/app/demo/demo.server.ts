import { createHash } from 'node:crypto';
import { players } from '../../model/people/records.server';
import { Team } from '../../model/roster/team.server';
import { surveys } from '../../model/surveys/records.server';
import { Accounts } from '../../platform/accounts/accounts.server';
import { newId } from '../../platform/ids';
import { addAnswers } from './answers';
import { addAssessments } from './assessments';
import { addMeasures } from './measures';
import { addRoster } from './roster';
import { addOwnTraining, addTransmitters } from './sensors';
import { addSessions } from './sessions';
import { addTeamSessions } from './team-sessions';

export interface DemoCoach {
  coachId: string;
  teamId: string;
  email: string;
  password: string;
  /** With which one of the players signs in. */
  phoneNumber: string;
}

interface Wanted {
  /** Without it the team is as on its first day: players, and nothing of them yet. */
  season?: boolean;
  /** Without them it takes a quarter of the time, and with those of a few players and days little longer. */
  sensors?: boolean | { players: number; days: number };
}

/** Fills an empty database with a coach's team and its season, through the operations that the screens use too. */
export async function addDemo({ season = true, sensors = season }: Wanted = {}): Promise<DemoCoach> {
  const email = 'coach@demo.invalid';
  const password = newId(12);
  const timezone = 'America/New_York';
  const coachId = await Accounts.create({
    username: email,
    email,
    profile: { firstName: 'Dana', lastName: 'Whitlock', timezone },
    digest: createHash('sha256').update(password).digest('hex'),
  });
  const { teamId } = await Team.addTeam({ teamName: 'Harbor City', coachId, passcode: newId(6) });
  const team = { teamId, coachId, timezone };
  const playerIds = await addRoster(team);
  // The surveys go out from the next start on.
  await surveys.updateMany({ teamId }, { $set: { enableAutoSend: true } });
  if (season) {
    await addAnswers(teamId, playerIds);
    await addMeasures(team, playerIds);
    await addSessions(team);
  }
  if (sensors) {
    const some = sensors === true ? undefined : sensors;
    const wearers = await addTransmitters(teamId, playerIds.slice(0, some?.players));
    await addTeamSessions(team, wearers, some?.days);
    await addOwnTraining(wearers, timezone);
    await addAssessments(wearers, timezone);
  }
  const phoneNumber = (await players.findOne({ teams: teamId }))?.cellPhone ?? '';
  return { coachId, teamId, email, password, phoneNumber };
}
