import { accessSync, constants, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { z } from 'zod';
import { newId } from './ids';
import { isMailAddress } from './mail-address';
import { appleKey, googleCredentials } from './outgoing/push-credentials.server';

/**
 * Everything that an operator can set, read once from the environment when the program starts.
 * A wrong value stops the start with one line that names it. Each setting has a line in the README.
 */
type Settings = Readonly<ReturnType<typeof readSettings>>;

const flag = z
  .enum(['true', 'false', '1', '0', ''], 'must be true or false')
  .optional()
  .transform((value) => value === 'true' || value === '1');
const text = z
  .string()
  .optional()
  .transform((value) => value?.trim() || undefined);
const textOr = (otherwise: string) => text.transform((value = otherwise) => value);
const address = (protocols: string[]) =>
  text.superRefine((value, context) => {
    if (value === undefined || (protocols.includes(protocolOf(value)) && isReadable(value))) return;
    const beginnings = protocols.map((protocol) => `${protocol}//`);
    context.addIssue(
      beginnings.some((beginning) => value.startsWith(beginning))
        ? "can't be read. Signs in a password are written so: %23 for #, %2F for /, %3F for ?, %25 for %"
        : `must be an address that starts with ${beginnings.join(' or ')}`,
    );
  });

const mailbox = text.refine((value) => value === undefined || isMailAddress(value), 'must be one email address');
/** It may have a name, as in "Our club <monitor@example.org>". */
const sender = text.refine(
  (value) => value === undefined || isMailAddress(/^[^<>]*<([^<>]*)>$/.exec(value)?.[1] ?? value),
  'must be an email address, or a name with the address in <>',
);

const variables = z.object({
  PORT: textOr('3000')
    .transform(Number)
    .refine((port) => Number.isInteger(port) && port > 0 && port < 65536, 'must be a port number'),
  HOST: textOr('127.0.0.1'),
  ROOT_URL: address(['http:', 'https:']),
  DATA_DIR: textOr('data'),
  EXPORT_DIR: text,
  DATABASE_URL: address(['postgres:', 'postgresql:']),
  MAIL_URL: address(['smtp:', 'smtps:']),
  TEXT_URL: address(['http:', 'https:']),
  MAIL_FROM: sender,
  TEXT_FROM: text,
  TEST_NUMBER: text
    .refine((value) => value === undefined || /^\d{10}:[1-9]\d{5}$/.test(value), {
      error: 'must be ten digits, a colon and a code of six digits',
    })
    .transform((value) => {
      const [phoneNumber, code] = value?.split(':') ?? [];
      return phoneNumber && code ? { phoneNumber, code: Number(code) } : undefined;
    }),
  SUPPORT_EMAIL: mailbox,
  GOOGLE_PUSH_CREDENTIALS: googleCredentials,
  GOOGLE_PUSH_URL: address(['http:', 'https:']),
  APPLE_PUSH_KEY: appleKey,
  APPLE_PUSH_KEY_ID: text,
  APPLE_PUSH_TEAM_ID: text,
  APPLE_PUSH_TOPIC: text,
  APPLE_PUSH_URL: address(['http:', 'https:']),
  TRUST_PROXY: flag,
  SEND_EXTERNAL_EMAIL: flag,
  DEV_EMAIL: mailbox,
  PDF_SIGNATURE: text,
  SERVER_AUTH: text,
  SHOW_DEMO: flag,
  GATEWAY_KEY: text,
  GATEWAY_BLOCK_EXTRA_ORG_ID: text,
  // The page has these from its build.
  APP_STORE_URL: address(['http:', 'https:']),
  PLAY_STORE_URL: address(['http:', 'https:']),
  BIOMETRICS_API_URL: address(['http:', 'https:']),
  CHROMIUM_PATH: text.refine((value) => value === undefined || isProgram(value), 'must be the path of a browser'),
});

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

export class WrongSetting extends Error {}

export function readSettings(environment: NodeJS.ProcessEnv) {
  const read = variables.safeParse(environment);
  if (!read.success) {
    const [issue] = read.error.issues;
    throw new WrongSetting(`The setting ${issue?.path.join('.')} ${issue?.message}`);
  }
  const set = read.data;
  const dataDir = resolve(set.DATA_DIR);
  return {
    port: set.PORT,
    host: set.HOST,
    rootUrl: (set.ROOT_URL ?? `http://localhost:${set.PORT}`).replace(/\/+$/, ''),
    dataDir,
    exportDir: set.EXPORT_DIR ? resolve(set.EXPORT_DIR) : join(dataDir, 'exports'),
    databaseUrl: set.DATABASE_URL,
    mailUrl: set.MAIL_URL,
    textUrl: set.TEXT_URL,
    mailFrom: set.MAIL_FROM,
    textFrom: set.TEXT_FROM,
    testNumber: set.TEST_NUMBER,
    supportEmail: set.SUPPORT_EMAIL,
    googlePush: set.GOOGLE_PUSH_CREDENTIALS && {
      ...set.GOOGLE_PUSH_CREDENTIALS,
      url: set.GOOGLE_PUSH_URL ?? 'https://fcm.googleapis.com',
    },
    applePush: set.APPLE_PUSH_KEY && {
      key: set.APPLE_PUSH_KEY,
      keyId: needed(set, 'APPLE_PUSH_KEY_ID'),
      teamId: needed(set, 'APPLE_PUSH_TEAM_ID'),
      topic: needed(set, 'APPLE_PUSH_TOPIC'),
      url: set.APPLE_PUSH_URL ?? 'https://api.push.apple.com',
    },
    trustProxy: set.TRUST_PROXY,
    sendExternalEmail: set.SEND_EXTERNAL_EMAIL,
    /** Whether surveys and tests go out at their times. A PostgreSQL database may be a copy of production's. */
    deliversByItself: set.SEND_EXTERNAL_EMAIL || !set.DATABASE_URL,
    devEmail: set.DEV_EMAIL,
    // Only this server's own browser has to know it, unless the operator names one.
    pdfSignature: set.PDF_SIGNATURE ?? newId(43),
    serverAuth: set.SERVER_AUTH,
    showDemo: set.SHOW_DEMO,
    gatewayKey: set.GATEWAY_KEY,
    gatewayBlockExtraOrgId: set.GATEWAY_BLOCK_EXTRA_ORG_ID,
    /** Without its path. */
    biometricsApi: set.BIOMETRICS_API_URL && new URL(set.BIOMETRICS_API_URL).origin,
  };
}

/** What a server lacks, and would be noticed only by those whom nothing reaches. */
export function oversights({ sendExternalEmail, deliversByItself, ...set }: Settings): string[] {
  const { mailUrl, textUrl, rootUrl, dataDir } = set;
  if (!deliversByItself) {
    return [
      "SEND_EXTERNAL_EMAIL isn't true: surveys don't go out by themselves until somebody saves their times here, and reaction-time tests never do",
    ];
  }
  if (!sendExternalEmail) return [];
  const unsent = (name: string, kind: string) => `${name} isn't set: ${kind} become files in ${dataDir}/outbox`;
  return [
    ...(mailUrl ? [] : [unsent('MAIL_URL', 'mails')]),
    ...(textUrl ? [] : [unsent('TEXT_URL', 'text messages')]),
    ...(new URL(rootUrl).hostname === 'localhost'
      ? [`ROOT_URL isn't set: links in mails and text messages lead to ${rootUrl}, which opens only on this machine`]
      : []),
  ];
}

let current: Settings | undefined;

/** The settings of this process. `useSettings` sets them first, at the start or in a test. */
export function settings(): Settings {
  if (!current) throw new Error('Settings are read before the start has set them');
  return current;
}

export function useSettings(set: Settings): Settings {
  current = set;
  return set;
}

function needed<Name extends string>(set: { [name in Name]?: string | undefined }, name: Name): string {
  const value = set[name];
  if (!value) throw new WrongSetting(`The setting ${name} is missing: APPLE_PUSH_KEY needs it`);
  return value;
}

function protocolOf(value: string): string {
  try {
    return new URL(value).protocol;
  } catch {
    return '';
  }
}

/** A single percent sign in a password is found out only when somebody needs the password. */
function isReadable(value: string): boolean {
  try {
    return decodeURIComponent(value) !== '';
  } catch {
    return false;
  }
}
