import { makeObservable, observable, runInAction } from 'mobx';
import type { Answer } from '../ddp/link.client';
import type { Remote } from '../ddp/remote.client';
import { Failure } from '../failure';
import type { accountMethods } from './accounts.server';
import type { SignedIn } from './logins.server';
import { sha256 } from './sha256';

interface SignUp {
  email?: string;
  username?: string;
  password: string;
  profile?: { firstName?: string; lastName?: string; timezone?: string };
}

/** What the device keeps of a login, also when the page is closed. */
interface Kept {
  userId: string;
  token: string;
}

const keptUnder = 'signedIn';
/** The hash of the last token, which stays after a sign-out: by it the server knows the device again. */
const deviceUnder = 'device';

const retryAfter = 5000;

/**
 * Who is signed in on this device, the same in all its tabs. A kept login counts from the first moment of a page load;
 * it ends when the server refuses it.
 */
export class DeviceAccount {
  /** Observable. */
  userId: string | null = null;
  /** Whether the last login ended because there is no such account any more. */
  isRemoved = false;
  private kept: Kept | undefined;
  /** The token that the current link was last signed in with. */
  private tried: string | undefined;
  /** How often a link was signed in. */
  private logins = 0;

  constructor(
    private readonly server: Remote<typeof accountMethods>,
    private readonly storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>,
  ) {
    makeObservable(this, { userId: observable });
    this.read();
  }

  /** Signs in with an address or a user name. Rejected when one of the two is wrong. */
  async signIn(name: string, password: string): Promise<void> {
    const user = name.includes('@') ? { email: name } : { username: name };
    const device = this.storage.getItem(deviceUnder) ?? undefined;
    await this.enter(this.server.login({ user, password: digested(password), device }));
  }

  /** Makes an account and signs in to it. */
  async createUser({ password, ...account }: SignUp): Promise<void> {
    await this.enter(this.server.createUser({ ...account, password: digested(password) }));
  }

  /** Signed out here at once, also without a link; fulfilled when the server has ended the login. */
  async signOut(): Promise<void> {
    if (!this.kept) return;
    const { token } = this.kept;
    this.forget();
    // Both go out together, before any later call. The first is for a link that broke and is no longer signed in.
    await Promise.allSettled([this.server.login({ resume: token }), this.server.logout()]);
  }

  /** Ends every other login of the account. */
  async changePassword(old: string, next: string): Promise<void> {
    await this.server.changePassword(digested(old), digested(next));
  }

  /** Has a link for a new password mailed to the address, if it is an account's. */
  async forgotPassword(email: string): Promise<void> {
    await this.server.forgotPassword({ email });
  }

  /** Whether the token of a mailed link still works. */
  async isLinkOpen(token: string): Promise<boolean> {
    return (await this.server.isLinkOpen(token)) === true;
  }

  /** Sets the password with the token of a mailed link, and signs in. */
  async resetPassword(token: string, password: string): Promise<void> {
    await this.enter(this.server.resetPassword(token, digested(password)));
  }

  /** The arguments of the login that opens each new link. */
  login(): [{ resume: string }] | undefined {
    this.logins++;
    this.tried = this.kept?.token;
    return this.tried ? [{ resume: this.tried }] : undefined;
  }

  /** Takes note of how that login ended. */
  loggedIn({ failure }: Answer): void {
    if (!failure || this.tried !== this.kept?.token) return;
    if (failure.error === 403) this.forget(failure.details === 'removed');
    else setTimeout(() => this.resume(), retryAfter);
  }

  /** Signs the open link in again, after the server has ended its login or another tab has changed it. */
  resume(): void {
    const [login] = this.login() ?? [];
    if (!login) return;
    this.server.login(login).then(
      (result) => this.loggedIn({ result }),
      (failure) => this.loggedIn({ failure: failure instanceof Failure ? failure : new Failure(500) }),
    );
  }

  /** Another tab has signed in or out. */
  follow(): void {
    const before = this.kept?.token;
    this.read();
    if (this.kept?.token === before) return;
    if (this.kept) this.resume();
    else void this.server.logout().catch(() => {});
  }

  private async enter(signingIn: Promise<SignedIn | undefined>): Promise<void> {
    const { logins } = this;
    const signedIn = await signingIn;
    if (!signedIn) return;
    this.keep(signedIn);
    // A link that has taken the place of a broken one meanwhile is still that of whoever was signed in before.
    if (this.logins !== logins) this.resume();
  }

  private keep({ id: userId, token }: SignedIn): void {
    this.storage.setItem(keptUnder, JSON.stringify({ userId, token } satisfies Kept));
    this.storage.setItem(deviceUnder, sha256(token));
    this.read();
  }

  private forget(isRemoved = false): void {
    this.isRemoved = isRemoved;
    this.storage.removeItem(keptUnder);
    this.read();
  }

  private read(): void {
    this.kept = parsed(this.storage.getItem(keptUnder));
    runInAction(() => {
      this.userId = this.kept?.userId ?? null;
    });
  }
}

function parsed(text: string | null): Kept | undefined {
  try {
    const { userId, token } = JSON.parse(text ?? '{}');
    return typeof userId === 'string' && typeof token === 'string' ? { userId, token } : undefined;
  } catch {
    return undefined;
  }
}

const digested = (password: string) => ({ digest: sha256(password), algorithm: 'sha-256' as const });
