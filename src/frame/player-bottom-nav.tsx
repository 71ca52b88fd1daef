/*
 * Draws the row of four tabs below the player's screens and keeps the numbers on three of them
 * current. While a player is known, the observed component holds four subscriptions, reads the
 * open items from the models on each render and passes bare counts down. Surveys and reaction
 * tests that wait in the outbox are taken off first. The inner component knows nothing of players
 * or subscriptions: it turns counts into tabs for the tab bar.
 */
import AnnouncementIcon from '@mui/icons-material/Announcement';
import AssignmentIcon from '@mui/icons-material/Assignment';
import Badge from '@mui/material/Badge';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { Announcement } from '../model/messages/announcement.client';
import { reactionResult } from '../model/reaction/reaction';
import { ReactionTime } from '../model/reaction/reaction-time.client';
import { submission } from '../model/surveys/survey';
import { Survey } from '../model/surveys/survey.client';
import { outbox } from '../platform/outbox.client';
import { subscribe } from '../platform/server.client';
import { PlayerReactionTimeIcon, PlayerWeightsIcon } from '../ui/player-icons';
import type { BarSettings } from './page';
import { DevicePlayer } from './player-session';
import { type Tab, TabBar } from './tab-bar';

/** What waits for the player in each tab. */
export interface PlayerCounts {
  incompleteSurveysCount: number;
  unreadAnnouncementCount: number;
  incompleteReactionTimeTestsCount: number;
}

const badge = {
  '& .MuiBadge-badge': {
    minWidth: 18,
    height: 18,
    padding: '0 4px',
    background: 'var(--red-deep)',
    color: 'white',
    font: 'var(--label-strong)',
    fontSize: '0.75rem',
  },
};

/**
 * Material UI hides a badge whose content is 0, so a tab with nothing to do shows its bare icon.
 * Above 99 it shows "99+".
 */
const counted = (icon: ReactNode, count: number) => (
  <Badge sx={badge} badgeContent={count}>
    {icon}
  </Badge>
);

/**
 * Built anew on each render, since the icons carry the counts. The tab bar compares `index` with
 * the selected one and uses it as the key, so each must stay unique.
 */
const tabsWith = (counts: PlayerCounts): readonly Tab[] => [
  {
    index: 0,
    label: 'Surveys',
    icon: counted(<AssignmentIcon />, counts.incompleteSurveysCount),
    path: () => '/player/surveys',
  },
  {
    index: 1,
    label: 'Announcements',
    icon: counted(<AnnouncementIcon />, counts.unreadAnnouncementCount),
    path: () => '/player/announcements',
  },
  { index: 2, label: 'Weight', icon: <PlayerWeightsIcon color="currentColor" />, path: () => '/player/list-weights' },
  {
    index: 3,
    label: 'Reaction Time',
    icon: counted(<PlayerReactionTimeIcon small color="currentColor" />, counts.incompleteReactionTimeTestsCount),
    path: () => '/player/reaction-times',
  },
];

/** The tabs of the player's app. */
export const BetterBottomNav = ({ selectedIndex = 0, ...counts }: BarSettings & PlayerCounts) => (
  <TabBar tabs={tabsWith(counts)} selectedIndex={selectedIndex} />
);

/** Counts what the player has not done yet, as soon as it changes. */
export const PlayerBottomNav = observer(function PlayerBottomNav({ selectedIndex }: BarSettings) {
  // Null without a player and also once a coach has removed the player: the counts then fall to 0
  // and the effect below stops what it held.
  const playerId = DevicePlayer.id();
  useEffect(() => {
    if (!playerId) return undefined;
    const held = [
      subscribe('getAnnouncementsForPlayer', playerId),
      subscribe('getSurveys', playerId),
      subscribe('getPlayerReactionTimes', { playerId }),
      // Nothing to count: the tab then opens at once, without a network too.
      subscribe('getPlayerWeights', { playerId }),
    ];
    return () => {
      for (const subscription of held) subscription.stop();
    };
  }, [playerId]);
  return (
    <BetterBottomNav
      selectedIndex={selectedIndex}
      unreadAnnouncementCount={playerId ? Announcement.getPlayerUnreadAnnouncements(playerId).length : 0}
      incompleteSurveysCount={playerId ? notDoneYet(Survey.getIncompleteSurveysForUser(playerId)) : 0}
      incompleteReactionTimeTestsCount={
        playerId ? notDoneYet(ReactionTime.getIncompleteReactionTimesForUser({ playerId })) : 0
      }
    />
  );
});

/** What was done without a network is done for the player, whether or not the server has it. */
function notDoneYet(open: readonly { _id: string }[]): number {
  // Ids of both kinds share one set, because the same function serves surveys and reaction tests.
  // An id that waits twice counts once.
  const done = new Set([
    ...outbox.waiting<{ surveyInstanceId: string }>(submission).map(({ content }) => content.surveyInstanceId),
    ...outbox.waiting<{ id: string }>(reactionResult).map(({ content }) => content.id),
  ]);
  // With a, b and c open and b waiting in the outbox, 2 remain. Waiting ids that aren't open
  // change nothing, so the count can't fall below 0.
  return open.filter(({ _id }) => !done.has(_id)).length;
}
