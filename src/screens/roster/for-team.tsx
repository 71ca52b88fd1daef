import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { masterController } from '../../frame/master-controller';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { NoTeam } from './no-team';

/**
 * A screen about the current team. It begins when the team and its clock are known: after a login or a reload they take a moment
 * to arrive, and the days with which a screen begins would be the device's.
 */
export const forTeam = (Screen: ComponentType<{ teamId: string }>) =>
  observer(function ForTeam() {
    const { user, teamId } = masterController;
    if (!user) return <LoadingIndicator />;
    return teamId ? <Screen key={teamId} teamId={teamId} /> : <NoTeam />;
  });
