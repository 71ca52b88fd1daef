import { observer } from 'mobx-react-lite';
import type { FunctionComponent } from 'react';
import { LoadingIndicator } from '../ui/loading-indicator';
import { masterController } from './master-controller';
import { NoTeam } from './no-team';

type OfTeam<Inputs = object> = FunctionComponent<Inputs & { teamId: string }>;

const whenKnown = <Inputs extends object>(Form: OfTeam<Inputs>) =>
  observer(function WithTeam(inputs: Inputs) {
    const { user, teamId } = masterController;
    if (teamId) return <Form {...inputs} teamId={teamId} />;
    return user ? <NoTeam /> : <LoadingIndicator />;
  });

/**
 * A form or list of the current team, which leads nowhere without the team's id. Only a new device, or one right after a login,
 * has to wait for it. It follows what it reads, as an observer does.
 */
export const withTeam = <Inputs extends object>(form: OfTeam<Inputs>) => whenKnown(observer(form));

/**
 * A screen about the current team. It begins when the team and its clock are known: after a login or a reload they take a moment
 * to arrive, and the days with which a screen begins would be the device's.
 */
export const forTeam = (Screen: OfTeam) => {
  const OfTeam = withTeam(Screen);
  return observer(function ForTeam() {
    const { user, teamId } = masterController;
    return user ? <OfTeam key={teamId} /> : <LoadingIndicator />;
  });
};
