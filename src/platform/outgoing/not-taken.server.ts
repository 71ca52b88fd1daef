/** A service didn't take a message. The log reads which one, and whose it was. */
export class NotTaken extends Error {
  constructor(service: string, whose = 'somebody', reason = '') {
    super(`${service} doesn't take a message for ${whose}: ${reason}`);
  }
}

/** The service was reached and said no. */
export class Refused extends NotTaken {
  constructor(
    service: string,
    whose: string | undefined,
    readonly status: number,
    reason = '',
  ) {
    super(service, whose, `${status} ${reason}`.trim());
  }
}
