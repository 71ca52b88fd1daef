import { logserver } from '../model/messages/support.client';
import { Player } from '../model/roster/player.client';
import { pathOf } from '../model/routes';
import { pageHistory } from '../platform/page-history.client';
import { type PushMessage, type PushService, phoneShell } from '../platform/phone-shell';
import { router } from './navigation';
import { DevicePlayer } from './player-session';
import { pathWithin } from './router';

/** The device's registration for notifications, as the phone's push service gave it. Kept only while the app runs. */
export const pushRegistration: { token?: string; service?: PushService } = {};

const appLink = 'wearbrovik://';
/** The app's own start comes first. */
const afterStart = 1000;

/** What the log hears of a new token. */
const registered: Readonly<Record<PushService, readonly unknown[]>> = {
  GCM: [{ status: 'recieved gcm token' }, { status: 'stored gcm token locally' }],
  APN: ['setting service to APN'],
};

/** Binds the phone's own abilities to the page: notifications, the badge, and links that open the app. */
export function followPhone(): void {
  if (!phoneShell.isPhoneApp) return;
  phoneShell.onReady(() => {
    logserver({ status: 'device is ready' });
    phoneShell.setBackgroundNotice({
      title: 'Brovik is connected to smart clothing',
      text: 'Collecting biometric data',
    });
    clearBadge();
  });
  phoneShell.onResume(clearBadge);
  phoneShell.registerPush({
    token: (token, service) => {
      const playerId = DevicePlayer.id();
      logserver({ status: 'recieved token' });
      for (const report of registered[service]) logserver(report);
      Object.assign(pushRegistration, { token, service });
      if (!playerId) return;
      logserver({ status: `player was already set, update new ${service.toLowerCase()} token`, playerId });
      logserver({ status: 'saveToken called' });
      logserver({ status: 'trying to send token to server', _pid: playerId, _s: service });
      void savePushToken(playerId);
    },
    message: (message) => {
      const { payload: notification, foreground } = message;
      logserver({ status: 'push notifcations received', notification });
      if (notification.action === 'newAnnouncement' && !foreground) {
        logserver({ status: 'announcement recieved via push', notification });
      }
      open(message);
      clearBadge();
    },
    startedFrom: (message) => {
      const status = 'push notification received, app not open, starting up';
      logserver({ status, notification: message.payload });
      // One step back from the survey is the list.
      if (message.payload.action === 'loadSurvey' && !message.foreground) router.go('/player/surveys');
      open(message);
    },
    failed: (error, service) => {
      if (service === 'APN') logserver({ status: 'error with push notification', err: String(error) });
    },
  });
  clearBadge();
  followFirstLink();
}

/** Lets the server reach the player on this device. */
export async function savePushToken(playerId: string | null): Promise<void> {
  const { token, service } = pushRegistration;
  if (!playerId || !token || !service) return;
  await Player.saveToken(playerId, token, service).catch((error) =>
    logserver({ error: 'error saving token', e: String(error) }),
  );
}

/** Opens what a notification is about. One that arrived while the player was looking at the app opens nothing. */
function open({ payload, foreground }: PushMessage): void {
  const target = foreground ? undefined : targetOf(payload);
  if (target) setTimeout(() => pageHistory.leave(() => router.go(target.path)), target.delay);
}

function targetOf(payload: PushMessage['payload']): { path: string; delay: number } | undefined {
  const { surveyId, surveyInstanceId } = payload;
  switch (payload.action) {
    case 'loadSurvey':
      return surveyId && surveyInstanceId
        ? {
            path: pathOf('/player/take-survey/:surveyId/:surveyInstanceId', { surveyId, surveyInstanceId }),
            delay: 400,
          }
        : undefined;
    case 'newAnnouncement':
      return { path: '/player/announcements/', delay: 400 };
    case 'loadReactionTime':
      return { path: '/player/reaction-times', delay: 0 };
  }
}

function clearBadge(): void {
  try {
    phoneShell.setBadge(0);
  } catch {
    logserver({ status: 'error trying to clear badge' });
  }
}

/** Only the link that opened the app is followed, and only to a path of the app itself. */
function followFirstLink(): void {
  let followed = false;
  phoneShell.onDeepLink((link) => {
    if (followed) return;
    followed = true;
    logserver({ status: 'deeplink intent' });
    const path = pathWithin(link.replace(appLink, '').replace(/^(?!\/)/, '/'));
    logserver({ status: 'deeplink replace going to' });
    setTimeout(() => {
      logserver({ status: 'lets go to' });
      if (path) router.go(path);
    }, afterStart);
  });
}
