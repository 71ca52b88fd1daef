import AnnouncementIcon from '@mui/icons-material/Announcement';
import AssignmentIcon from '@mui/icons-material/Assignment';
import ScaleIcon from '@mui/icons-material/MonitorWeight';
import TimerIcon from '@mui/icons-material/Timer';
import Badge from '@mui/material/Badge';
import BottomNavigation from '@mui/material/BottomNavigation';
import BottomNavigationAction from '@mui/material/BottomNavigationAction';
import Paper from '@mui/material/Paper';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { Announcement } from '../model/messages/announcement.client';
import { ReactionTime } from '../model/reaction/reaction-time.client';
import { Survey } from '../model/surveys/survey.client';
import { subscribe } from '../platform/server.client';
import { colors } from '../ui/colors';
import { router } from './navigation';
import type { BarSettings } from './page';
import { DevicePlayer } from './player-session';

/** What waits for the player in each tab. */
export interface PlayerCounts {
  incompleteSurveysCount: number;
  unreadAnnouncementCount: number;
  incompleteReactionTimeTestsCount: number;
}

const tabs: readonly { label: string; icon: React.ReactElement; path: string; source?: keyof PlayerCounts }[] = [
  { label: 'Surveys', icon: <AssignmentIcon />, path: '/player/surveys', source: 'incompleteSurveysCount' },
  {
    label: 'Announcements',
    icon: <AnnouncementIcon />,
    path: '/player/announcements',
    source: 'unreadAnnouncementCount',
  },
  { label: 'Weight', icon: <ScaleIcon />, path: '/player/list-weights' },
  {
    label: 'Reaction Time',
    icon: <TimerIcon />,
    path: '/player/reaction-times',
    source: 'incompleteReactionTimeTestsCount',
  },
];

const badge = {
  '& .MuiBadge-badge': {
    minWidth: 14,
    height: 14,
    padding: '0 3px',
    background: colors.red,
    font: '10px NunitoSans-Bold, sans-serif',
  },
};

/** The tabs of the player's app. The tapped one is highlighted before its screen is there. */
export function BetterBottomNav({ selectedIndex = 0, ...counts }: BarSettings & PlayerCounts) {
  const [highlighted, setHighlighted] = useState(selectedIndex);
  useEffect(() => setHighlighted(selectedIndex), [selectedIndex]);
  return (
    <Paper elevation={3} component="nav" sx={{ flex: 'none', pb: 'env(safe-area-inset-bottom)' }}>
      <BottomNavigation
        showLabels
        value={highlighted}
        onChange={(_, index) => setHighlighted(index)}
        sx={{ height: 64 }}
      >
        {tabs.map(({ label, icon, path, source }) => (
          <BottomNavigationAction
            key={label}
            label={label}
            icon={
              <Badge sx={badge} badgeContent={source && counts[source]}>
                {icon}
              </Badge>
            }
            sx={{ minWidth: 0, padding: 0, color: '#808083', '& .MuiBottomNavigationAction-label': { fontSize: 12 } }}
            onClick={() => router.go(path)}
          />
        ))}
      </BottomNavigation>
    </Paper>
  );
}

/** Counts what the player has not done yet, as soon as it changes. */
export const PlayerBottomNav = observer(function PlayerBottomNav({ selectedIndex }: BarSettings) {
  const playerId = DevicePlayer.id();
  useEffect(() => {
    if (!playerId) return undefined;
    const held = [
      subscribe('getAnnouncementsForPlayer', playerId),
      subscribe('getSurveys', playerId),
      subscribe('getPlayerReactionTimes', { playerId }),
    ];
    return () => {
      for (const subscription of held) subscription.stop();
    };
  }, [playerId]);
  return (
    <BetterBottomNav
      selectedIndex={selectedIndex}
      unreadAnnouncementCount={playerId ? Announcement.getPlayerUnreadAnnouncements(playerId).length : 0}
      incompleteSurveysCount={playerId ? Survey.getIncompleteSurveysForUser(playerId).length : 0}
      incompleteReactionTimeTestsCount={
        playerId ? ReactionTime.getIncompleteReactionTimesForUser({ playerId }).length : 0
      }
    />
  );
});
