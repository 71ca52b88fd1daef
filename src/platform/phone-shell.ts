import type { Bluetooth } from './bluetooth/bluetooth';

/** Which push service a token belongs to: Android's or Apple's. */
export type PushService = 'GCM' | 'APN';

/** What a notification tells the player's phone to open. */
export interface PushPayloadRecord {
  action: 'loadSurvey' | 'newAnnouncement' | 'loadReactionTime';
  surveyId?: string;
  surveyInstanceId?: string;
  reactionTimeId?: string;
}

export interface PushMessage {
  payload: PushPayloadRecord;
  /** It arrived while the player was looking at the app. */
  foreground: boolean;
}

/** The files that the app keeps for itself, all in one folder. Each call fails where the phone can't do it. */
export interface PhoneFiles {
  names: () => Promise<readonly string[]>;
  read: (name: string) => Promise<string>;
  /** A file of this name is replaced. */
  write: (name: string, text: string) => Promise<void>;
  rename: (name: string, newName: string) => Promise<void>;
  remove: (name: string) => Promise<void>;
  /** Shows it in whatever the phone has for files of this type, such as "application/csv". */
  view: (name: string, type: string) => Promise<void>;
}

/** What the device offers when the client runs inside the phone app. Its native wrapper hands one in before the start. */
export interface PhoneShell {
  readonly isPhoneApp: boolean;
  /** Where its server is, such as "https://monitor.example.org": the page itself comes with the app. */
  readonly serverUrl?: string;
  /** Registers for notifications. Each handler is called for as long as the app runs. */
  registerPush: (handlers: {
    token: (token: string, service: PushService) => void;
    message: (message: PushMessage) => void;
    /** The app was started by tapping a notification. */
    startedFrom: (message: PushMessage) => void;
    failed: (error: unknown, service: PushService) => void;
  }) => void;
  setBadge: (count: number) => void;
  /** The app is ready, or has come back to the front. */
  onReady: (handler: () => void) => void;
  onResume: (handler: () => void) => void;
  /** A link with the app's own scheme has opened it. */
  onDeepLink: (handler: (link: string) => void) => void;
  /** The notice that the system shows while the app goes on in the background. */
  setBackgroundNotice: (notice: { title: string; text: string }) => void;
  readonly files?: PhoneFiles;
  /** Only where the phone has it and may use it. */
  bluetooth?: Bluetooth;
}

/** A browser has none of it. */
const browser: PhoneShell = {
  isPhoneApp: false,
  registerPush: () => {},
  setBadge: () => {},
  onReady: () => {},
  onResume: () => {},
  onDeepLink: () => {},
  setBackgroundNotice: () => {},
};

declare global {
  /** Set by the native wrapper. */
  var nativeShell: PhoneShell | undefined;
}

export const phoneShell: PhoneShell = globalThis.nativeShell ?? browser;

/** Where this page's server is, as addresses begin that people share. */
export const serverOrigin = (): string =>
  phoneShell.serverUrl ?? `${window.location.protocol}//${window.location.host}`;
