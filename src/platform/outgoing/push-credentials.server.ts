import { createPrivateKey, type KeyObject } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { z } from 'zod';

/** What the push services want to see, read from the files that they hand out. */
export interface GoogleCredentials {
  project: string;
  account: string;
  key: KeyObject;
  /** Where the key is exchanged for a pass. */
  tokenUrl: string;
}

const privateKey = (kind: string) => (text: string, context: z.RefinementCtx) => {
  try {
    const key = createPrivateKey(text);
    if (key.asymmetricKeyType === kind) return key;
  } catch {
    // The reason could repeat a part of the key.
  }
  context.addIssue('must name a file with a private key of the push service');
  return z.NEVER;
};

const serviceAccount = z.object({
  project_id: z.string().min(1),
  client_email: z.string().min(1),
  private_key: z.string().transform(privateKey('rsa')),
  token_uri: z.url().default('https://oauth2.googleapis.com/token'),
});

/** The file's text; no path is no text. */
const file = z
  .string()
  .optional()
  .transform((path, context) => {
    if (!path?.trim()) return undefined;
    try {
      return readFileSync(path.trim(), 'utf8');
    } catch {
      context.addIssue('must name a file that can be read');
      return z.NEVER;
    }
  });

/** The path of the key file of a Google service account. */
export const googleCredentials = file.transform((text, context): GoogleCredentials | undefined => {
  if (text === undefined) return undefined;
  const read = serviceAccount.safeParse(parsed(text));
  if (!read.success) {
    context.addIssue("must name the key file of a service account, as Google's console gives it");
    return z.NEVER;
  }
  const { project_id: project, client_email: account, private_key: key, token_uri: tokenUrl } = read.data;
  return { project, account, key, tokenUrl };
});

/** The path of a token key of Apple's push service. */
export const appleKey = file.transform((text, context) => text && privateKey('ec')(text, context));

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
