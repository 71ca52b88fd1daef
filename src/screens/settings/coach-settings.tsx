/*
 * Lays out the settings menu of one team as a list of entries, each with a handler that moves to a
 * named route when tapped. Nothing is loaded or saved here: the team comes from withTeam, and the
 * user and organisation are read from masterController. The user is read while the menu is drawn,
 * the organisation only when its entry is tapped. A new entry needs a text, an icon and a handler;
 * the order of the array is the order given to the list.
 */
import AnnouncementIcon from '@mui/icons-material/Announcement';
import AssessmentIcon from '@mui/icons-material/Assessment';
import AssignmentIcon from '@mui/icons-material/Assignment';
import BackupIcon from '@mui/icons-material/Backup';
import DescriptionIcon from '@mui/icons-material/Description';
import DevicesIcon from '@mui/icons-material/Devices';
import DirectionsRunIcon from '@mui/icons-material/DirectionsRun';
import GroupIcon from '@mui/icons-material/Group';
import SupervisorAccountIcon from '@mui/icons-material/SupervisorAccount';
import TransferIcon from '@mui/icons-material/TransferWithinAStation';
import ClockIcon from '@mui/icons-material/WatchLater';
import { useState } from 'react';
import { withTeam } from '../../frame/for-team';
import { masterController } from '../../frame/master-controller';
import { goTo } from '../../frame/navigation';
import { noOrganisation } from '../../model/routes';
import { EntryList } from '../../ui/kit/rows';

/** Everything that a coach sets up for the team. */
export const CoachSettings = withTeam(function CoachSettings({ teamId }) {
  // Only changes the wording of the kiosk entry: the note about the password is added when this is
  // truthy. Without a user it is undefined and the note stays away. The entry's handler goes to
  // the same route either way.
  const isLocked = masterController.user?.isKioskModeProtected;
  const [kioskTeam] = useState(teamId);
  return (
    <EntryList
      entries={[
        { text: 'Surveys', icon: <DescriptionIcon />, onTouchTap: () => goTo('COACH_SETTINGS_SURVEYS') },
        { text: 'Announcements', icon: <AnnouncementIcon />, onTouchTap: () => goTo('ANNOUNCEMENTS') },
        { text: 'Groups', icon: <GroupIcon />, onTouchTap: () => goTo('COACH_SETTINGS_GROUPS') },
        {
          text: 'Additional Coaches',
          icon: <SupervisorAccountIcon />,
          onTouchTap: () => goTo('COACH_SETTINGS_ADDITIONAL_COACHES'),
        },
        {
          text: 'Devices',
          icon: <TransferIcon />,
          onTouchTap: () => {
            // Read at the tap and not while drawing, so the route gets the organisation that the
            // controller holds at that moment. Null or undefined gives way to noOrganisation,
            // since the route is passed an orgId in either case.
            const { orgId } = masterController;
            goTo('COACH_SETTINGS_CALYXA_DEVICE_LISTING', { orgId: orgId ?? noOrganisation, teamId });
          },
        },
        { text: 'Team Sessions', icon: <DirectionsRunIcon />, onTouchTap: () => goTo('TEAM_SESSION_LIST') },
        { text: 'Team Session Tags', icon: <AssignmentIcon />, onTouchTap: () => goTo('TAG_LIST') },
        {
          text: 'Reaction Times',
          icon: <ClockIcon />,
          onTouchTap: () => goTo('COACH_SETTINGS_EDIT_REACTION_TIMES'),
        },
        { text: 'Reports', icon: <AssessmentIcon />, onTouchTap: () => goTo('COACH_SETTINGS_REPORTS') },
        {
          text: 'Import Multiple Players',
          icon: <BackupIcon />,
          onTouchTap: () => goTo('COACH_SETTINGS_IMPORT_MULTIPLE_PLAYERS'),
        },
        {
          text: 'Import Sessions',
          icon: <BackupIcon />,
          onTouchTap: () => goTo('COACH_SETTINGS_IMPORT_SESSIONS_AND_TAGS'),
        },
        {
          text: 'Surveys (Kiosk Mode)',
          more: `Take surveys from central tablet or other device${isLocked ? ' (Password Required)' : ''}`,
          icon: <DevicesIcon />,
          onTouchTap: () => goTo('COACH_SETTINGS_KIOSK_MODE', { teamId: kioskTeam }),
        },
      ]}
    />
  );
});
