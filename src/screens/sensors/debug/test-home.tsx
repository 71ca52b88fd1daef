/*
 * Lists the pages for sensor tests, each entry leading to its path by the router.
 */
import BluetoothSearchingIcon from '@mui/icons-material/BluetoothSearching';
import HistoryIcon from '@mui/icons-material/History';
import NotificationsActiveIcon from '@mui/icons-material/NotificationsActive';
import { router } from '../../../frame/navigation';
import { EntryList } from '../../../ui/kit/rows';

/**
 * `path` stays here: `TestHome` takes it out of each entry and passes a tap handler in its place,
 * along with the text and icon.
 */
const entries = [
  { text: 'New Recording', icon: <BluetoothSearchingIcon />, path: '/availabledevices' },
  { text: 'Previous Recording', icon: <HistoryIcon />, path: '/previousrecordings' },
  { text: 'Test Notify', icon: <NotificationsActiveIcon />, path: '/testnotify' },
];

/** Pages for those who bring up sensor modules. */
export const TestHome = () => (
  <EntryList entries={entries.map(({ path, ...entry }) => ({ ...entry, onTouchTap: () => router.go(path) }))} />
);
