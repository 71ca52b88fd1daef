/**
 * What happens at one place and matters to others, which the place knows nothing of. Listeners work one after another, in
 * the transaction of whoever tells, if there is one; when one fails, the telling does.
 */
export class Happening<Told> {
  private readonly listeners: ((told: Told) => Promise<unknown>)[] = [];

  hear(listener: (told: Told) => Promise<unknown>): void {
    this.listeners.push(listener);
  }

  async tell(told: Told): Promise<void> {
    for (const hear of this.listeners) await hear(told);
  }
}
