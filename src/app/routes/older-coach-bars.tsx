import AddCircleIcon from '@mui/icons-material/AddCircle';
import EditIcon from '@mui/icons-material/Edit';
import IconButton from '@mui/material/IconButton';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { Navigation, router } from '../../frame/navigation';
import { PlayerName } from '../../frame/player-name';
import type { Place } from '../../frame/router';
import { OtherCoaches } from '../../model/roster/other-coaches.client';
import { account } from '../../platform/server.client';
import { colors } from '../../ui/colors';
import { OverflowMenu } from '../../ui/overflow-menu';

/** Titles and menus of the coach's older screens. */

const TitleLink = ({ to, label, children }: { to: string; label: string; children: ReactNode }) => (
  <IconButton size="small" aria-label={label} onClick={() => router.go(to)} sx={{ ml: 1 }}>
    {children}
  </IconButton>
);

export const withAddLink = (title: string, to: string) => (
  <>
    {title}
    <TitleLink to={to} label="Add">
      <AddCircleIcon sx={{ color: colors.blue, fontSize: 20 }} />
    </TitleLink>
  </>
);

interface PlayerTitleInputs {
  playerId: string;
  /** Assistants don't edit players from their first screen. */
  editableBy: 'head coach' | 'everybody';
}

const PlayerTitle = observer(function PlayerTitle({ playerId, editableBy }: PlayerTitleInputs) {
  const editable = editableBy === 'everybody' || !OtherCoaches.isOtherCoach(account.userId);
  return (
    <>
      <PlayerName playerId={playerId} />
      {editable && (
        <TitleLink to={`/coach/players/${playerId}/edit`} label="Edit player">
          <EditIcon fontSize="small" />
        </TitleLink>
      )}
    </>
  );
});

export const playerTitle =
  (editableBy: PlayerTitleInputs['editableBy']) =>
  ({ parameters: { playerId = '' } }: Place) => <PlayerTitle playerId={playerId} editableBy={editableBy} />;

declare global {
  /** Set by the heart-rate screen while it is shown: connects the player's own transmitter, or an external device. */
  var watchForHRConnectRequest: ((request: { type: 'internal' | 'external' }) => void) | undefined;
}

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
