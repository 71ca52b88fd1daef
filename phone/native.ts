/*
 * Adds to the generated Android and iOS projects the XML and Swift that the app needs, by
 * inserting plain text instead of parsing the files. declareNative takes the platform's
 * declarations in order, reads the file afresh for each, and writes the text beside the last place
 * where its anchor stands. After that it creates the pictures that don't exist yet. The inserted
 * text is itself the mark that a declaration is done, so a later run skips what it finds word for
 * word.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { channel } from './notices';

/** What the native projects have to say of the app, beside what their tools write by themselves. */

/** A text that belongs in a file, before or after a place in it. */
interface Declaration {
  /**
   * Relative to the folder that declareNative gets, with the platform's own folder as its first
   * part.
   */
  file: string;
  /** The last place where this stands. */
  place: string;
  side: 'before' | 'after';
  /**
   * Inserted exactly as it stands, so it brings its own indentation and line breaks: a text that
   * goes after its place begins with a line break, one that goes before it ends with one.
   */
  text: string;
}

/**
 * What is in `more` lands inside the tag, right behind the name, so it has to begin with a space.
 */
const permission = (name: string, more = '') =>
  `    <uses-permission android:name="android.permission.${name}"${more} />`;
const service = 'io.capawesome.capacitorjs.plugins.foregroundservice';

const manifest = 'android/app/src/main/AndroidManifest.xml';
const info = 'ios/App/App/Info.plist';

/**
 * Declarations with the same place and the side "before" end up in the order of this list, as each
 * goes directly in front of the closing tag, behind the one inserted earlier.
 */
const declarations: Readonly<Record<string, readonly Declaration[]>> = {
  android: [
    {
      file: manifest,
      place: '</intent-filter>',
      side: 'after',
      text: `
            <!-- Links that open the app -->
            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="wearbrovik" />
            </intent-filter>`,
    },
    {
      file: manifest,
      place: '    </application>',
      side: 'before',
      text: `        <!-- Goes on with the sensors while the phone is in a pocket -->
        <receiver android:name="${service}.NotificationActionBroadcastReceiver" />
        <service android:name="${service}.AndroidForegroundService" android:foregroundServiceType="connectedDevice" />
`,
    },
    {
      file: manifest,
      place: '    </application>',
      side: 'before',
      text: `        <meta-data android:name="com.google.firebase.messaging.default_notification_channel_id" android:value="${channel.id}" />
`,
    },
    {
      file: manifest,
      place: '</manifest>',
      side: 'before',
      text: `${[
        permission('ACCESS_COARSE_LOCATION', ' android:maxSdkVersion="30"'),
        permission('ACCESS_FINE_LOCATION', ' android:maxSdkVersion="30"'),
        permission('BLUETOOTH_SCAN', ' android:usesPermissionFlags="neverForLocation"'),
        permission('FOREGROUND_SERVICE'),
        permission('FOREGROUND_SERVICE_CONNECTED_DEVICE'),
        permission('POST_NOTIFICATIONS'),
        permission('WAKE_LOCK'),
      ].join('\n')}\n`,
    },
  ],
  ios: [
    {
      file: info,
      place: '</dict>',
      side: 'before',
      text: `	<key>NSBluetoothAlwaysUsageDescription</key>
	<string>Reads the devices that players wear, heart-rate straps and bathroom scales.</string>
	<key>UIBackgroundModes</key>
	<array>
		<string>bluetooth-central</string>
		<string>remote-notification</string>
	</array>
	<key>CFBundleURLTypes</key>
	<array>
		<dict>
			<key>CFBundleURLSchemes</key>
			<array>
				<string>wearbrovik</string>
			</array>
		</dict>
	</array>
`,
    },
    {
      file: 'ios/App/App/AppDelegate.swift',
      place: '}',
      side: 'before',
      text: `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`,
    },
  ],
};

/** The notice's picture: white, as Android wants it. */
const pictures: Readonly<Record<string, string>> = {
  'android/app/src/main/res/drawable/ic_stat_notice.xml': `<vector xmlns:android="http://schemas.android.com/apk/res/android"
    android:width="24dp" android:height="24dp" android:viewportWidth="24" android:viewportHeight="24">
    <path android:fillColor="#FFFFFFFF" android:pathData="M3,13h4l2,-6l4,12l3,-9l1,3h4v-2h-3l-2,-6l-3,9l-4,-12l-4,9h-2z" />
</vector>
`,
};

/** Writes into the native project in this folder what it lacks. A second time it changes nothing. */
export function declareNative(folder: string, platform: string): void {
  // A platform without declarations gives an empty list, not an error.
  for (const { file, place, side, text } of declarations[platform] ?? []) {
    const path = join(folder, file);
    const held = readFileSync(path, 'utf8');
    if (held.includes(text)) continue;
    // In nested text the last closing tag or brace belongs to the outermost element: an inner
    // </dict> of the property list closes earlier than the one that is wanted.
    const found = held.lastIndexOf(place);
    // Nothing of this declaration is written then. Those before it stay in their files, and the
    // next run passes over them.
    if (found < 0) throw new Error(`${file} has changed: "${place}" is missing`);
    // With "</intent-filter>", which has 16 characters, found at 500, "after" inserts at 516 and
    // "before" would insert at 500.
    const at = side === 'before' ? found : found + place.length;
    writeFileSync(path, held.slice(0, at) + text + held.slice(at));
  }
  for (const [file, text] of Object.entries(pictures)) {
    const path = join(folder, file);
    // The first folder of a picture's path tells its platform. A picture that exists is kept, even
    // if its text differs from the one here.
    if (!file.startsWith(platform) || existsSync(path)) continue;
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }
}
