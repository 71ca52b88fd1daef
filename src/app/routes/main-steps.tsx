import { when } from 'mobx';
import type { ReactNode } from 'react';
import { TwoLines } from '../../frame/bar';
import { switchTeam } from '../../frame/coach-session';
import { masterController } from '../../frame/master-controller';
import { router } from '../../frame/navigation';
import { page } from '../../frame/page';
import { useHeaderTitle } from '../../frame/page-title';
import type { Place } from '../../frame/router';
import { OtherCoaches } from '../../model/coaches/other-coaches.client';
import { hasEntry, isAssistant } from '../../model/people/access';
import { groups, players } from '../../model/people/records.client';
import { coachNameOf, fullNameOf, type GroupDoc, type PlayerDoc } from '../../model/people/roster';
import { Group } from '../../model/roster/group.client';
import { Player } from '../../model/roster/player.client';
import { Team } from '../../model/roster/team.client';
import { noOrganisation, pathOf, ROUTES } from '../../model/routes';
import { demoPlayer } from '../../model/sensors/sensors';
import { deviceStorage } from '../../platform/device.client';
import { reasonOf } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { NoGroup, NoPlayer } from '../../screens/roster/missing';
import { PlayerDeletion } from '../../screens/roster/player-deletion';
import { DeleteIconWithConfirm } from '../../ui/confirm-delete';
import { notify } from '../../ui/notice';

/** What some of the coach's screens need besides their row: inputs from the path, and what only the server can tell. */

const { header } = masterController.plugins;

/** A late answer belongs to a screen that the coach has left meanwhile. */
export const isStillAt = (place: Place) => router.place === place;

/** A part of the path, by its name. */
export const fromPath =
  <Name extends string>(name: Name) =>
  ({ parameters }: Place) =>
    ({ [name]: parameters[name] ?? '' }) as Record<Name, string>;

export const devicesOf = ({ parameters: { orgId, teamId = '' } }: Place) => ({
  ...(orgId && orgId !== noOrganisation && { orgId }),
  teamId,
});

/** The order of a list of players. */
export const sortOf = ({ query }: Place): string => query.get('sort') || 'alphaNumeric';
export const sorted = (place: Place) => ({ sortType: sortOf(place) });

export const startingNow = () => ({
  alreadyStarted: true,
  showTagSessionOptions: false,
  showSaveForLaterOptions: false,
  disableSaveAndRunLater: true,
  startTime: new Date(),
});

export const editedCoach = ({ parameters }: Place) => ({ coachId: parameters.coachId, mode: 'edit' as const });

export const restoreTheme = (): void => void header.restorePreviousTheme();

/** After a reload the coach's record and teams take a moment to arrive. */
const coachIsHere = (place: Place) => when(() => masterController.user !== undefined || !isStillAt(place));

/**
 * An address can name a player or a group of another team than the coach looked at last, such as one from the browser's
 * history. Its screen is that team's, which so becomes the current one.
 */
async function turnToTeamOf({ teams }: { teams: readonly string[] }, place: Place): Promise<void> {
  await coachIsHere(place);
  const current = Team.getCurrentTeamId();
  if (!isStillAt(place) || (current && teams.includes(current))) return;
  const other = Team.getTeamsForCoach({ coachId: account.userId }).find(({ _id }) => teams.includes(_id));
  if (other) switchTeam(other._id);
}

/** What the server has: `null` for nothing that the coach sees, `undefined` when it couldn't be asked. */
const found = <T,>(asked: Promise<T | null | undefined>): Promise<T | null | undefined> =>
  asked.then(
    (answer) => answer ?? null,
    (error) => void console.error(error),
  );

/** Every screen of a player or a group that the coach doesn't see says the same, whatever it would have shown. */
function showMissing(place: Place, title: ReactNode, message: ReactNode): void {
  if (!isStillAt(place)) return;
  const { layout, settings } = page;
  if (layout !== 'MasterView') return page.show(layout, message, settings);
  header.removeRightIcon();
  masterController.set({ content: <Missing title={title}>{message}</Missing> });
}

function Missing({ title, children }: { title: ReactNode; children: ReactNode }) {
  useHeaderTitle(title);
  return children;
}

/** What the page has already needs no network. */
async function findGroup(place: Place): Promise<GroupDoc | undefined> {
  const { groupId = '' } = place.parameters;
  const group = groups().get(groupId) ?? (await found(Group.getGroupById(groupId, account.userId)));
  if (group === null) showMissing(place, header.title || 'Group', <NoGroup />);
  return group ?? undefined;
}

/** Makes the path's group the current one, and puts its name over the screen's. */
export const nameGroup = (subtitle: string) => async (place: Place) => {
  const { groupId = '' } = place.parameters;
  masterController.set({ groupId });
  deviceStorage.setItem('groupId', groupId);
  const group = await findGroup(place);
  if (!group || !isStillAt(place)) return;
  header.title = <TwoLines first={group.groupName} second={subtitle} />;
  await turnToTeamOf(group, place);
  // With another team the chosen group is forgotten too.
  if (isStillAt(place)) masterController.set({ groupId });
};

/** The server tells whoever has a player's id, as phones do, of players of other clubs too. */
function isOwn({ _id, coach, teams }: PlayerDoc): boolean {
  const { user } = masterController;
  return coach === user?._id || (user !== undefined && hasEntry(user, teams)) || players().get(_id) !== undefined;
}

/** The path's player, if it names one, on whose team the coach then is; `undefined` when the coach has left meanwhile. */
async function meetPlayer(place: Place): Promise<PlayerDoc | undefined> {
  const { playerId } = place.parameters;
  if (!playerId || playerId === demoPlayer) return undefined;
  const player = players().get(playerId) ?? (await found(Player.getPlayerById({ playerId })));
  if (player === undefined) return undefined;
  await coachIsHere(place);
  if (!isStillAt(place)) return undefined;
  if (!player || !isOwn(player)) return void showMissing(place, 'Player', <NoPlayer />);
  await turnToTeamOf(player, place);
  return isStillAt(place) ? player : undefined;
}

export const turnToPlayer = async (place: Place): Promise<void> => void (await meetPlayer(place));

export async function namePlayer(place: Place): Promise<void> {
  const player = await meetPlayer(place);
  if (player) header.title = fullNameOf(player);
}

export async function offerPlayerDeletion(place: Place): Promise<void> {
  const { playerId = '' } = place.parameters;
  const player = await meetPlayer(place);
  if (!player) return;
  offerDeletion('Player', <PlayerDeletion player={player} />, () => deletePlayer(playerId, place));
}

/** Leaves for the list that the coach came from when the player is gone. */
async function deletePlayer(playerId: string, place: Place): Promise<void> {
  const gone = await Player.removePlayer(playerId).catch((error) => console.error(error));
  // Another coach may have been quicker.
  if (gone === undefined) return notify('The player could not be deleted. Please try again.');
  const { groupId } = masterController;
  if (!isStillAt(place)) return;
  const fromGroup = header.themeName === 'dark' && groupId !== null;
  // Behind the form lies the page of the same player.
  router.returnTo(fromGroup ? pathOf(ROUTES.GROUP_PLAYER_LIST, { groupId }) : ROUTES.TEAM_PLAYER_LIST, 2);
}

export async function offerGroupDeletion(place: Place): Promise<void> {
  const { groupId = '' } = place.parameters;
  const group = await findGroup(place);
  if (group) await turnToTeamOf(group, place);
  if (!group || !isStillAt(place)) return;
  offerDeletion(
    'Group',
    `Are you sure you want to delete the group “${group.groupName}”? This action only deletes the group itself, not the players.`,
    thenShow(place, ROUTES.COACH_SETTINGS_GROUPS, () => Group.removeGroup({ groupId })),
  );
}

export async function offerCoachDeletion(place: Place): Promise<void> {
  const { coachId: otherCoachId = '' } = place.parameters;
  const find = () => OtherCoaches.getOtherCoachById({ otherCoachId })[0];
  // After a reload the assistants take a moment to arrive, and so does the coach's own record.
  await when(() => (find() && masterController.user) !== undefined || !isStillAt(place));
  const coach = find();
  // Only head coaches remove others.
  if (!coach || !isStillAt(place) || isAssistant(masterController.user)) return;
  offerDeletion(
    'Coach',
    <>
      Are you sure you want to delete <strong>“{coachNameOf(coach)}”</strong>?
    </>,
    thenShow(place, ROUTES.COACH_SETTINGS_ADDITIONAL_COACHES, () => OtherCoaches.removeCoach({ otherCoachId })),
  );
}

const offerDeletion = (title: string, message: React.ReactNode, remove: () => void) =>
  header.changeRightIcon({
    icon: <DeleteIconWithConfirm title={title} message={message} deleteIconColor="inherit" onConfirmDelete={remove} />,
  });

export const notDeleted = 'That could not be deleted. Please try again.';

/** Leaves for the list when the server has deleted it. What could not be deleted stays on show. */
const thenShow = (place: Place, list: string, remove: () => Promise<unknown>) => async () => {
  try {
    if ((await remove()) === undefined) return notify(notDeleted);
  } catch (error) {
    console.error(error);
    return notify(reasonOf(error, notDeleted));
  }
  if (isStillAt(place)) router.returnTo(list, 1);
};
