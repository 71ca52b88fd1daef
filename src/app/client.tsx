import { createRoot } from 'react-dom/client';
import { followCoach } from '../frame/coach-session';
import { router } from '../frame/navigation';
import { PageView } from '../frame/page-view';
import { followPhone } from '../frame/phone';
import { DevicePlayer } from '../frame/player-session';
import { loadAhead, registerScreens } from '../frame/screens';
import { outbox } from '../platform/outbox.client';
import { account } from '../platform/server.client';
import { Notice } from '../ui/notice';
import { AppTheme } from '../ui/theme';
import '../ui/fonts.css';
import '../ui/radial-progress.css';
import { entryRoutes } from './routes/entry';
import { mainRoutes } from './routes/main';
import { mainScreens } from './routes/main-screens';
import { olderCoachRoutes } from './routes/older-coach';
import { playerRoutes, playerScreens } from './routes/player';
import { sandboxRoutes } from './routes/sandbox';
import { sensorRoutes } from './routes/sensor';
import { screens } from './screens';

registerScreens(screens);
followPhone();
followCoach();

// A player's device has no way to the coach's screens, until the player signs out and the page starts anew.
router.add(entryRoutes);
if (DevicePlayer.id()) router.add(playerRoutes);
else for (const table of [sandboxRoutes, mainRoutes, olderCoachRoutes, playerRoutes, sensorRoutes]) router.add(table);
router.start();

const place = document.getElementById('page');
if (place) {
  createRoot(place).render(
    <AppTheme>
      <PageView />
      <Notice />
    </AppTheme>,
  );
}

// What somebody did here before the last restart goes out, whichever screen comes first.
if (outbox.parcels.length > 0) void import('../screens/surveys/taking/sending');

// A tap on a tab, or the next step of a sign-in, then has nothing to wait for.
const tabs = DevicePlayer.id() ? playerScreens : account.userId ? mainScreens : undefined;
loadAhead(
  tabs?.filter(({ tab }) => tab !== undefined).map(({ screen }) => screen) ?? ['Login', 'VerifyNumber', 'PinCheck'],
);
