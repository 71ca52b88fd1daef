/*
 * Offers what a coach can do about the player whose screen is open: pages of live data, weights,
 * editing and deletion. The entries are a fixed list, filtered as the menu is drawn, and get the
 * player's id when tapped. Deletion stands apart because it asks first; after a yes it waits for
 * the server and then either goes back or says that it failed.
 */
import DeleteIcon from '@mui/icons-material/Delete';
import EditIcon from '@mui/icons-material/Edit';
import MoreHorizIcon from '@mui/icons-material/MoreHoriz';
import ListItemIcon from '@mui/material/ListItemIcon';
import MenuItem from '@mui/material/MenuItem';
import { type ReactNode, useState } from 'react';
import { masterController } from '../../../frame/master-controller';
import { goTo, Navigation, router, unlessLeft } from '../../../frame/navigation';
import { Player } from '../../../model/roster/player.client';
import { phoneShell } from '../../../platform/phone-shell';
import { account } from '../../../platform/server.client';
import { ConfirmDeleteDialog } from '../../../ui/confirm-delete';
import { useLoaded } from '../../../ui/kit/loaded';
import { notify } from '../../../ui/notice';
import { MenuButton } from '../../../ui/overflow-menu';
import { PlayerDeletion } from '../../roster/player-deletion';

interface Entry {
  text: string;
  icon?: ReactNode;
  /**
   * Asked at each drawing of the menu; an entry without it is shown to everybody.
   */
  isShown?: () => boolean;
  go: (playerId: string) => void;
}

/**
 * Takes the page now and the player at the tap. The id is encoded, so a slash in it can't break
 * the path: livePage('heart')('a/b') goes to /coach/players/a%2Fb/heart.
 */
const livePage = (page: string) => (playerId: string) =>
  router.go(`/coach/players/${encodeURIComponent(playerId)}/${page}`);

/** Sensors send to the phone itself. */
const hasSensors = () => phoneShell.isPhoneApp;
/**
 * Needs both the phone app and the one account set for it.
 */
const mayWatchHeart = () => hasSensors() && account.userId === import.meta.env.LIVE_HEART_RATE_ACCOUNT_ID;

/**
 * In the order of the menu. The text is also the React key, so no two entries may share one.
 */
const entries: readonly Entry[] = [
  { text: 'View Live EMG', isShown: hasSensors, go: livePage('livemuscle') },
  { text: 'View Muscle Distribution', isShown: hasSensors, go: livePage('livemuscledistribution') },
  { text: 'View Live HR', isShown: mayWatchHeart, go: livePage('heart') },
  { text: 'View Player Weights', go: (playerId) => goTo('LIST_PLAYER_WEIGHTS', { playerId }) },
  { text: 'Edit Player Details', icon: <EditIcon />, go: (playerId) => goTo('EDIT_PLAYER', { playerId }) },
];

/** The player is gone when the server says so. */
async function remove(playerId: string): Promise<void> {
  // Made before the wait, while the player's screen is still the open one; made afterwards, it
  // would start from wherever the coach has gone meanwhile.
  const back = unlessLeft(Navigation.goBack);
  // A failure is logged and becomes undefined, since console.error returns nothing. Undefined is
  // therefore the one sign of failure: any other answer, 0 and null included, counts as gone.
  const gone = await Player.removePlayer(playerId).catch((error) => console.error(error));
  // Another coach may have been quicker.
  if (gone === undefined) return notify('The player could not be deleted. Please try again.');
  back();
}

/** What can be done about the player whose screen is open. */
export function PlayerLevelOneOverflowMenu() {
  // The address comes first, then the player last chosen; an empty text if there is neither.
  const playerId = router.place.parameters.playerId ?? masterController.playerId ?? '';
  // Undefined until the answer is there. It serves the text of the dialog only: the deletion goes
  // by the id and doesn't wait for it.
  const { answer: player } = useLoaded(playerId, () => Player.getPlayerById({ playerId }));
  const [isAsking, setAsking] = useState(false);
  return (
    <>
      <MenuButton icon={<MoreHorizIcon />}>
        {entries
          .filter(({ isShown }) => !isShown || isShown())
          .map(({ text, icon, go }) => (
            <MenuItem key={text} onClick={() => go(playerId)}>
              <ListItemIcon>{icon}</ListItemIcon>
              {text}
            </MenuItem>
          ))}
        <MenuItem sx={{ color: 'var(--red-deep)' }} onClick={() => setAsking(true)}>
          <ListItemIcon sx={{ color: 'inherit' }}>
            <DeleteIcon />
          </ListItemIcon>
          Delete Player
        </MenuItem>
      </MenuButton>
      <ConfirmDeleteDialog
        dialogTitle="Player"
        showConfirmDelete={isAsking}
        updateConfirmDialog={setAsking}
        dialogBodyText={<PlayerDeletion player={player} />}
        onConfirmDelete={() => remove(playerId)}
      />
    </>
  );
}
