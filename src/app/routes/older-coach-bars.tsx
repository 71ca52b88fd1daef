/*
 * Builds the titles and overflow menus that the route table of the older coach screens puts into
 * its bars. Some are finished elements, made once when the module loads; others are functions that
 * wait for the place and take the player's id from its path. What can change later is therefore
 * looked up while rendering, inside observers, or at the moment of a tap.
 */
import AddCircleIcon from '@mui/icons-material/AddCircle';
import EditIcon from '@mui/icons-material/Edit';
import IconButton from '@mui/material/IconButton';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { TwoLines } from '../../frame/bar';
import { Navigation, router } from '../../frame/navigation';
import { groupsAreOpen } from '../../frame/no-groups';
import { PlayerName } from '../../frame/player-name';
import type { Place } from '../../frame/router';
import { OtherCoaches } from '../../model/coaches/other-coaches.client';
import { account } from '../../platform/server.client';
import { OverflowMenu } from '../../ui/overflow-menu';

/** Titles and menus of the coach's older screens. */

interface TitleInputs {
  children: ReactNode;
  /** None where the visitor may not follow it. */
  link?: { to: string; label: string; icon: ReactNode } | false;
}

/** A long title is cut short before its link is. */
const Title = ({ children, link }: TitleInputs) => (
  <span style={{ display: 'flex', justifyContent: 'center', alignItems: 'center' }}>
    <span style={{ overflow: 'hidden', textOverflow: 'ellipsis' }}>{children}</span>
    {link && (
      <IconButton size="small" aria-label={link.label} onClick={() => router.go(link.to)} sx={{ ml: 1 }}>
        {link.icon}
      </IconButton>
    )}
  </span>
);

const addIcon = <AddCircleIcon color="primary" sx={{ fontSize: 20 }} />;

export const withAddLink = (title: string, to: string) => (
  <Title link={{ to, label: 'Add', icon: addIcon }}>{title}</Title>
);

/**
 * The table holds this as an element, so `groupsAreOpen` is asked at rendering and, through
 * `observer`, again when observable state it reads changes. Calling `withAddLink` directly in the
 * table would fix the answer at load.
 */
export const GroupsTitle = observer(function GroupsTitle() {
  return groupsAreOpen() ? withAddLink('My Groups', '/coach/settings/groups/add') : 'My Groups';
});

interface PlayerTitleInputs {
  playerId: string;
  /** Assistants don't edit players from their first screen. */
  editableBy: 'head coach' | 'everybody';
}

const PlayerTitle = observer(function PlayerTitle({ playerId, editableBy }: PlayerTitleInputs) {
  // With `'everybody'` the account is not looked at. Otherwise an other coach gets `false`, which
  // `Title` takes as no link.
  const editable = editableBy === 'everybody' || !OtherCoaches.isOtherCoach(account.userId);
  return (
    <Title
      link={
        editable && {
          to: `/coach/players/${playerId}/edit`,
          label: 'Edit player',
          icon: <EditIcon fontSize="small" />,
        }
      }
    >
      <PlayerName playerId={playerId} />
    </Title>
  );
});

/**
 * Takes the rule first and the place later: `playerTitle('head coach')` at `/coach/players/p7`
 * links to `/coach/players/p7/edit`.
 */
export const playerTitle =
  (editableBy: PlayerTitleInputs['editableBy']) =>
  ({ parameters: { playerId = '' } }: Place) => <PlayerTitle playerId={playerId} editableBy={editableBy} />;

/** Live screens look alike for all players. */
export const liveTitle =
  (title: string) =>
  ({ parameters: { playerId = '' } }: Place) => <TwoLines first={title} second={<PlayerName playerId={playerId} />} />;

/**
 * Has to be `var`: TypeScript would not find a `let` or `const` on `globalThis`.
 */
declare global {
  /** Set by the heart-rate screen while it is shown: connects the player's own transmitter, or an external device. */
  var watchForHRConnectRequest: ((request: { type: 'internal' | 'external' }) => void) | undefined;
}

/**
 * Looks the function up at the tap, since the menu is built long before a screen sets it. While it
 * is unset, a tap does nothing.
 */
const connect = (type: 'internal' | 'external') => () => globalThis.watchForHRConnectRequest?.({ type });

export const heartMenu = (
  <OverflowMenu
    items={{
      'Direct Connect to Brovik Puck': connect('internal'),
      'Connect External HR Device': connect('external'),
    }}
  />
);

export const muscleMenu = (
  <OverflowMenu
    items={{
      'New Session': () => router.load(router.place.url),
      'View Motion': () => Navigation.goToPlayerLiveData('demo'),
    }}
  />
);
