/*
 * Draws a menu from a fixed table of entries, each of which takes the coach to its path through
 * the router; an entry marked as demo appears only where the environment setting turns it on.
 */
import AnnouncementIcon from '@mui/icons-material/Announcement';
import HelpIcon from '@mui/icons-material/Help';
import PeopleIcon from '@mui/icons-material/People';
import SettingsIcon from '@mui/icons-material/Settings';
import { router } from '../../frame/navigation';
import { EntryList } from '../../ui/kit/rows';

const entries = [
  { text: 'Announcements', icon: <AnnouncementIcon />, path: '/coach/announcements' },
  { text: 'Players', icon: <PeopleIcon />, path: '/coach/players' },
  { text: 'Settings', icon: <SettingsIcon />, path: '/coach/settings' },
  { text: 'Contact Us', icon: <HelpIcon />, path: '/feedback' },
  { text: 'Demo', icon: <SettingsIcon />, path: '/coach/players/demo/overview', demo: true },
];

/**
 * Settings arrive as text, so "false" and "0" would count as true if tested directly. An unset one
 * is off.
 */
const isOn = (setting: string | undefined) => setting === 'true' || setting === '1';

/** The menu of the older coach pages. */
export const CoachHome = () => (
  <EntryList
    entries={entries
      .filter(({ demo }) => !demo || isOn(import.meta.env.SHOW_DEMO))
      .map(({ path, ...entry }) => ({ ...entry, onTouchTap: () => router.go(path) }))}
  />
);
