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
  ) {
    super(reason ? `${reason} [${error}]` : `[${error}]`);
  }
}
