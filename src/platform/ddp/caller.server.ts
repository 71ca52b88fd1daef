import { Ambient } from '../ambient.server';

/** Who is calling, ambient in every method and publication. The server's own code and jobs run without one. */
export interface Caller {
  readonly userId: string | null;
  /** The login by which the connection is the user's. */
  readonly session: string | null;
  /** One open link. */
  readonly connectionId: string;
  /** The network address that the call comes from. */
  readonly address: string;
  /** What the browser says that it is. */
  readonly userAgent?: string;
  /** It has shown the gateways' key. */
  isGateway?: boolean;
  /** Makes the connection somebody's, or nobody's. `session` names the login, so that it can be ended from elsewhere. */
  signIn(user: { userId: string; session: string } | null): void;
}

const ambient = new Ambient<Caller | undefined>();

export const caller = (): Caller | undefined => ambient.value;

/** The signed-in user's id, or `null`. */
export const callerId = (): string | null => caller()?.userId ?? null;

/** Runs work on behalf of the caller, or of nobody. */
export const runAs = <T>(who: Caller | undefined, work: () => T): T => ambient.run(who, work);
