import { Team } from '../../model/roster/team.client';

/** Whether a team's coach has seen where the settings are. Until then the team summary points at them. */

async function answered<T>(call: Promise<T>): Promise<T> {
  try {
    return await call;
  } catch (error) {
    console.error(error);
    throw new Error('Error');
  }
}

export const completeOnboarding = ({ teamId }: { teamId: string }) =>
  answered(Team.completeOnboardingForTeam({ teamId }));

export const checkOnboardingComplete = ({ teamId }: { teamId: string }) =>
  answered(Team.checkOnboardingForTeam({ teamId }));
