/**
 * A failure that the caller may see. Its code, reason and details cross the wire as they stand;
 * any other error reaches a client as "Internal server error" and keeps its text in the server's log.
 */
export class Failure extends Error {
  override readonly name = 'Failure';

  constructor(
    readonly error: string | number,
    readonly reason?: string,
    readonly details?: string,
    /** What is behind it, for the log alone. */
    override readonly cause?: Error,
  ) {
    super(reason ? `${reason} [${error}]` : `[${error}]`);
  }
}

/** Reasons that say something of the program or the network, and nothing to whoever uses the page. */
const technical: ReadonlySet<string> = new Set([
  'Invalid arguments',
  'Internal server error',
  'The connection broke during the call',
]);

/** What the server says of its refusal, or the other text where it has said nothing. */
export const reasonOf = (error: unknown, otherwise: string): string =>
  error instanceof Failure && error.reason && !technical.has(error.reason) ? error.reason : otherwise;
