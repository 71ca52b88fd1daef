import { autorun, reaction, when } from 'mobx';
import { createRoot } from 'react-dom/client';
import { followCoach } from '../frame/coach-session';
import { router } from '../frame/navigation';
import { PageView } from '../frame/page-view';
import { followPhone } from '../frame/phone';
import { DevicePlayer, followPlayer } from '../frame/player-session';
import { beginWith, loadAhead, registerScreens, type ScreenName } from '../frame/screens';
import { packetPrefix } from '../model/readers/packet-keys';
import { deviceKeys } from '../platform/device.client';
import { outbox } from '../platform/outbox.client';
import { account } from '../platform/server.client';
import { Notice } from '../ui/notice';
import { AppTheme } from '../ui/theme';
import '../ui/fonts.css';
import '../ui/high-contrast.css';
// Before the style sheets of screens, which refine what it says.
import '../ui/kit/kit.css';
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
beginWith('PlayerSurveyContainer');
followPhone();
followCoach();
followPlayer();

router.add(entryRoutes);
if (DevicePlayer.id()) router.add(playerRoutes);
// A player's device has no way to the coach's screens, until the player signs out. Without a network the page can't start anew
// then, and has to know them itself.
when(
  () => !DevicePlayer.id(),
  () => {
    for (const table of [sandboxRoutes, mainRoutes, olderCoachRoutes, playerRoutes, sensorRoutes]) router.add(table);
  },
);
router.start();

// Who is signed out on a coach's page, such as by a new password elsewhere, gets the login in its place.
reaction(
  () => account.userId,
  (userId) => userId || queueMicrotask(() => router.replace(router.place.url)),
);

const place = document.getElementById('page');
if (place) {
  createRoot(place).render(
    <AppTheme>
      <PageView />
      <Notice />
    </AppTheme>,
  );
}

// For developers, from the browser's console.
Object.assign(globalThis, {
  testBiometricsApi: async () => (await import('../model/sensors/reading-store.client')).testBiometricsApi(),
});

// What somebody did here before the last restart goes out, whichever screen comes first. Answers to surveys and the end of a
// session need no line here: what sends them comes with the page.
if (outbox.parcels.length > 0) {
  void import('../screens/sessions/run/drill-taps');
  void import('../screens/weights/sending');
  void import('../screens/assessments/sending');
  void import('../screens/reaction/sending');
}

// So do the packets that this phone has read from transmitters.
if (deviceKeys().some((key) => key.startsWith(packetPrefix))) void import('../model/readers/packet-upload.client');

/** The screens of whoever uses this device, the likely ones first. */
function screensToCome(): readonly ScreenName[] {
  if (DevicePlayer.id()) return playerScreens.map(({ screen }) => screen);
  if (!account.userId) return ['Login', 'VerifyNumber', 'PinCheck'];
  const tabs = mainScreens.filter(({ tab }) => tab !== undefined);
  return [...tabs.map(({ screen }) => screen), ...(Object.keys(screens) as ScreenName[])];
}

// A tap then has nothing to wait for, and on a pitch without a network every screen still opens.
autorun(() => void loadAhead(screensToCome()));
