import { App } from '@capacitor/app';
import { Capacitor } from '@capacitor/core';
import { Filesystem } from '@capacitor/filesystem';
import { PushNotifications } from '@capacitor/push-notifications';
import { BleClient } from '@capacitor-community/bluetooth-le';
import { FileOpener } from '@capacitor-community/file-opener';
import { Badge } from '@capawesome/capacitor-badge';
import { ForegroundService } from '@capawesome-team/capacitor-android-foreground-service';
import { shellOf } from './shell';

// Where the phone app begins: it hands in what the phone can do, and then starts the same client as a browser.

globalThis.nativeShell = shellOf(
  {
    platform: Capacitor.getPlatform(),
    app: App,
    badge: Badge,
    bluetooth: BleClient,
    files: Filesystem,
    opener: FileOpener,
    push: PushNotifications,
    service: ForegroundService,
  },
  import.meta.env.SERVER_URL ?? '',
);
await import('../src/app/client');
