import { createRoot } from 'react-dom/client';
import { followCoach } from '../frame/coach-session';
import { router } from '../frame/navigation';
import { PageView } from '../frame/page-view';
import { followPhone } from '../frame/phone';
import { DevicePlayer } from '../frame/player-session';
import { registerScreens } from '../frame/screens';
import { AppTheme } from '../ui/theme';
import '../ui/fonts.css';
import { entryRoutes } from './routes/entry';
import { mainRoutes } from './routes/main';
import { olderCoachRoutes } from './routes/older-coach';
import { playerRoutes } from './routes/player';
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
    </AppTheme>,
  );
}
