import { Player } from '../model/roster/player.client';
import { router } from './navigation';
import { type PushMessage, type PushService, phoneShell } from './phone-shell';
import { DevicePlayer } from './player-session';
import { reportStatus } from './report-status';
import { pathWithin } from './router';

/** The device's registration for notifications, as the phone's push service gave it. Kept only while the app runs. */
export const pushRegistration: { token?: string; service?: PushService } = {};

const appLink = 'wearbrovik://';
/** What the app opens by itself comes after its own start has shown its first screen. */
const afterStart = 1000;
const afterMessage = 400;

/** Binds the phone's own abilities to the page: notifications, the badge, and links that open the app. */
export function followPhone(): void {
  if (!phoneShell.isPhoneApp) return;
  phoneShell.onReady(() => {
    reportStatus({ status: 'device is ready' });
    phoneShell.setBackgroundNotice({
      title: 'Brovik is connected to smart clothing',
      text: 'Collecting biometric data',
    });
    clearBadge();
  });
  phoneShell.onResume(clearBadge);
  phoneShell.registerPush({
    token: (token, service) => {
      reportStatus({ status: 'recieved token' });
      Object.assign(pushRegistration, { token, service });
      void savePushToken(DevicePlayer.id());
    },
    message: (message) => {
      open(message);
      clearBadge();
    },
    startedFrom: (message) => {
      if (message.payload.action === 'loadSurvey' && !message.foreground) router.go('/player/surveys');
      open(message);
    },
    failed: (error, service) => {
      if (service === 'APN') reportStatus({ status: 'error with push notification', err: String(error) });
    },
  });
  clearBadge();
  followFirstLink();
}

/** Lets the server reach the player on this device. */
export async function savePushToken(playerId: string | null): Promise<void> {
  const { token, service } = pushRegistration;
  if (!playerId || !token || !service) return;
  await Player.saveToken(playerId, token, service).catch((error) => console.error('error saving token', error));
}

function open({ payload, foreground }: PushMessage): void {
  if (foreground) return;
  const path = pathOf(payload);
  if (path) setTimeout(() => router.go(path), afterMessage);
}

function pathOf({ action, surveyId, surveyInstanceId }: PushMessage['payload']): string | undefined {
  switch (action) {
    case 'loadSurvey':
      return surveyId && surveyInstanceId
        ? `/player/take-survey/${encodeURIComponent(surveyId)}/${encodeURIComponent(surveyInstanceId)}`
        : undefined;
    case 'newAnnouncement':
      return '/player/announcements/';
    case 'loadReactionTime':
      return '/player/reaction-times';
  }
}

function clearBadge(): void {
  try {
    phoneShell.setBadge(0);
  } catch {
    reportStatus({ status: 'error trying to clear badge' });
  }
}

/** Only the link that opened the app is followed, and only to a path of the app itself. */
function followFirstLink(): void {
  let followed = false;
  phoneShell.onDeepLink((link) => {
    if (followed) return;
    followed = true;
    reportStatus({ status: 'deeplink intent' });
    const path = pathWithin(link.replace(appLink, '').replace(/^(?!\/)/, '/'));
    reportStatus({ status: 'deeplink replace going to' });
    setTimeout(() => {
      reportStatus({ status: 'lets go to' });
      if (path) router.go(path);
    }, afterStart);
  });
}
