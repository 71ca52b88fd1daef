import type { AppPlugin } from '@capacitor/app';
import type { FilesystemPlugin } from '@capacitor/filesystem';
import type { PushNotificationSchema, PushNotificationsPlugin } from '@capacitor/push-notifications';
import type { BleClient } from '@capacitor-community/bluetooth-le';
import type { FileOpenerPlugin } from '@capacitor-community/file-opener';
import type { BadgePlugin } from '@capawesome/capacitor-badge';
import type { ForegroundServicePlugin } from '@capawesome-team/capacitor-android-foreground-service';
import type { PhoneShell, PushMessage } from '../src/platform/phone-shell';
import { PhoneBluetooth } from './bluetooth';
import { filesOf } from './files';
import { channel } from './notices';

export interface Plugins {
  /** "android" or "ios". */
  platform: string;
  app: AppPlugin;
  badge: BadgePlugin;
  bluetooth: typeof BleClient;
  files: FilesystemPlugin;
  opener: FileOpenerPlugin;
  push: PushNotificationsPlugin;
  /** Keeps the app going in the background, with a notice. Only Android needs it. */
  service: ForegroundServicePlugin;
}

/** Milliseconds in which the app hears of the notification that has started it. */
const starting = 3000;
/** The phone may start the app with other addresses, too. */
const scheme = 'wearbrovik:';
/** Of the notice, and of its picture among those of the Android app. */
const noticeId = 1;
const noticeIcon = 'ic_stat_notice';

const report = (error: unknown) => console.error(error);

/** What the phone app offers to the client, made of the plug-ins of its native side. */
export function shellOf(plugins: Plugins, serverUrl: string): PhoneShell {
  const { platform, app, push } = plugins;
  const startedAt = Date.now();
  const bluetooth = new PhoneBluetooth(plugins.bluetooth, platform);
  let notice: { title: string; text: string } | undefined;
  let isShown = false;
  bluetooth.onLinks = (count) => {
    const { service } = plugins;
    if (platform !== 'android' || !notice || isShown === count > 0) return;
    isShown = count > 0;
    const { title, text: body } = notice;
    const change = isShown
      ? service.startForegroundService({ id: noticeId, title, body, smallIcon: noticeIcon, silent: true })
      : service.stopForegroundService();
    change.catch(report);
  };

  // By itself the phone's back button passes over what lies on a screen, and does nothing on the first one.
  const goBack = ({ canGoBack }: { canGoBack: boolean }) => {
    if (globalThis.navigation?.canGoBack ?? canGoBack) window.history.back();
    else app.minimizeApp().catch(report);
  };
  if (platform === 'android') app.addListener('backButton', goBack).catch(report);

  return {
    isPhoneApp: true,
    serverUrl,
    bluetooth,
    files: filesOf(plugins.files, plugins.opener),
    registerPush: ({ token, message, startedFrom, failed }) => {
      const service = platform === 'ios' ? 'APN' : 'GCM';
      const register = async () => {
        await push.addListener('registration', ({ value }) => token(value, service));
        await push.addListener('registrationError', ({ error }) => failed(error, service));
        await push.addListener('pushNotificationReceived', (received) => message(messageOf(received, true)));
        await push.addListener('pushNotificationActionPerformed', ({ notification }) => {
          const open = Date.now() - startedAt < starting ? startedFrom : message;
          open(messageOf(notification, false));
        });
        const { receive } = await push.requestPermissions();
        if (receive === 'granted') await push.register();
      };
      register().catch((error) => failed(error, service));
      if (platform !== 'android') return;
      push.createChannel(channel).catch(report);
      // An iPhone does so by itself when the badge goes.
      const clear = () => void push.removeAllDeliveredNotifications().catch(report);
      clear();
      app.addListener('resume', clear).catch(report);
    },
    setBadge: (count) => void plugins.badge.set({ count }).catch(report),
    // The native side is there before the page.
    onReady: (handler) => queueMicrotask(handler),
    onResume: (handler) => void app.addListener('resume', handler).catch(report),
    onDeepLink: (handler) => {
      const open = ({ url }: { url: string }) => url.startsWith(scheme) && handler(url);
      app.addListener('appUrlOpen', open).catch(report);
      app.getLaunchUrl().then((launch) => launch && open(launch), report);
    },
    setBackgroundNotice: (wanted) => {
      notice = wanted;
    },
  };
}

const messageOf = ({ data }: PushNotificationSchema, foreground: boolean): PushMessage => ({
  payload: data,
  foreground,
});
