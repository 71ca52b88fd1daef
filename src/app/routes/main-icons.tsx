import AddCircleIcon from '@mui/icons-material/AddCircle';
import MoreHorizIcon from '@mui/icons-material/MoreHoriz';
import MoreVertIcon from '@mui/icons-material/MoreVert';
import { useEffect, useState } from 'react';
import { TwoLines } from '../../frame/bar';
import { goTo, router } from '../../frame/navigation';
import { AddGroupIcon } from '../../frame/no-groups';
import type { Place } from '../../frame/router';
import { Team } from '../../model/roster/team.client';
import type { RouteKey } from '../../model/routes';
import { hasStarted } from '../../model/sessions/sessions';
import { Failure, reasonOf } from '../../platform/failure';
import { server } from '../../platform/server.client';
import { colors } from '../../ui/colors';
import { DeleteIconWithConfirm } from '../../ui/confirm-delete';
import { notify } from '../../ui/notice';
import { OverflowMenu } from '../../ui/overflow-menu';
import { useQuestion } from '../../ui/question';
import type { HeaderIcon } from './main-screens';
import { isStillAt, notDeleted, sortOf } from './main-steps';

/** What stands at the right of some headers. */

export const add = (key: RouteKey): HeaderIcon => ({
  icon: <AddCircleIcon titleAccess="Add" color="primary" />,
  onTouchTap: () => goTo(key),
});

/** Not for everybody. */
export const addGroup: HeaderIcon = { icon: <AddGroupIcon /> };

export const groupsMore: HeaderIcon = { icon: <MoreHorizIcon /> };
export const more: HeaderIcon = { icon: <MoreVertIcon /> };

export const playerListMenu =
  (listType: 'team' | 'group') =>
  (place: Place): HeaderIcon => ({
    screen: 'PlayerListOverflowMenu',
    inputs: { listType, sortType: sortOf(place), ...(listType === 'group' && { dotColor: 'white' }) },
  });

/** Of the platform: `saidTime` would come with its library to every phone's first screen. */
const form = { month: 'short', day: '2-digit', year: 'numeric' } as const;

/** Also on a device that comes out of the pocket the next morning. */
function Today() {
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    const look = () => setNow(new Date());
    document.addEventListener('visibilitychange', look);
    return () => document.removeEventListener('visibilitychange', look);
  }, []);
  return now.toLocaleDateString('en-US', form);
}

export const todaysWeights = () => (
  <span style={{ textTransform: 'uppercase' }}>
    <TwoLines first="Today's Weights" second={<Today />} />
  </span>
);

/** The player whose muscle activity is shown to try the screen. */
const demonstrationPath = '/coach/players/demo/muscle';

export const liveDataMenu: HeaderIcon = {
  icon: (
    <OverflowMenu
      items={{
        'New Session': () => router.load(router.place.url),
        'Muscle Activity': () => router.go(demonstrationPath),
      }}
    />
  ),
};

interface Deletion {
  method: string;
  /** The path's parameter that names it. */
  id: string;
  title: string;
  message: string;
  color?: string;
  /** The page shows it before it begins: if another coach has started it since, this is asked too. */
  ifStarted?: string;
}

const session = {
  method: 'deleteTeamSession',
  id: 'teamSessionId',
  title: 'Session',
  message: 'Are you sure you want to delete this session',
};

const deletions = {
  teamSession: {
    ...session,
    ifStarted:
      'This session has started in the meantime. Another coach may be running it, and its data would be deleted too.',
  },
  recordedSession: { ...session, color: colors.red },
  session: {
    method: 'deleteSession',
    id: 'sessionId',
    title: 'Duration',
    message: 'Are you sure you want to delete the duration of this day?',
  },
  tag: {
    method: 'deleteTag',
    id: 'tagId',
    title: 'Tag',
    message: 'Are you sure you want to delete this tag? Sessions that have it keep it.',
  },
} satisfies Record<string, Deletion>;

/** Asks, deletes what the screen edits, and goes back. What could not be deleted stays on show. */
export const deletes =
  (what: keyof typeof deletions) =>
  // The next screen may have such an icon too: a question about this one isn't asked there.
  (place: Place): HeaderIcon => ({ icon: <DeletionIcon key={place.url} of={deletions[what]} place={place} /> });

function DeletionIcon({ of, place }: { of: Deletion; place: Place }) {
  const { method, id, title, message, color, ifStarted } = of;
  const [ask, question] = useQuestion();
  const remove = async (unlessStarted = ifStarted !== undefined): Promise<void> => {
    try {
      const asked = {
        teamId: Team.getCurrentTeamId(),
        [id]: place.parameters[id],
        ...(unlessStarted && { unlessStarted }),
      };
      await server().call(method, asked);
    } catch (error) {
      if (ifStarted && error instanceof Failure && error.error === hasStarted) {
        const isSure = await ask({
          title: `Delete ${title}?`,
          text: ifStarted,
          choices: ['Delete'],
          undone: 'The session was not deleted.',
        });
        return isSure ? remove(false) : undefined;
      }
      console.error(error);
      return notify(reasonOf(error, notDeleted));
    }
    if (isStillAt(place)) router.back();
  };
  return (
    <>
      <DeleteIconWithConfirm
        title={title}
        message={message}
        deleteIconColor={color ?? 'inherit'}
        onConfirmDelete={() => remove()}
      />
      {question}
    </>
  );
}
