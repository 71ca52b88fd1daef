import { createHash } from 'node:crypto';
import { Team } from '../../model/roster/team.server';
import { Accounts } from '../../platform/accounts/accounts.server';
import { newId } from '../../platform/ids';
import { addAnswers } from './answers';
import { addRoster } from './roster';

export interface DemoCoach {
  coachId: string;
  teamId: string;
  email: string;
  password: string;
}

/** Fills an empty database with a coach's team and its season, through the operations that the screens use too. */
export async function addDemo(): Promise<DemoCoach> {
  const email = 'coach@demo.invalid';
  const password = newId(12);
  const coachId = await Accounts.create({
    username: email,
    email,
    profile: { firstName: 'Dana', lastName: 'Whitlock', timezone: 'America/New_York' },
    digest: createHash('sha256').update(password).digest('hex'),
  });
  const { teamId } = await Team.addTeam({ teamName: 'Harbor City', coachId, passcode: newId(6) });
  const playerIds = await addRoster({ teamId, coachId });
  await addAnswers(teamId, playerIds);
  return { coachId, teamId, email, password };
}
