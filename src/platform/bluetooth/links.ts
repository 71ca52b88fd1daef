import { BluetoothError, type BluetoothFault, type LinkReports } from './bluetooth';

/** What a phone can do by itself: one link, once. */
interface Radio {
  /** Fulfilled when there is a link. `lost` is called when it ends, whoever ended it. */
  open: (deviceId: string, lost: () => void) => Promise<void>;
  end: (deviceId: string) => Promise<void>;
}

interface Link {
  state: 'opening' | 'open' | 'none';
  /** Somebody wants it. */
  isWanted: boolean;
  wasOpen: boolean;
  again: boolean;
  reports: LinkReports;
  nextTry?: ReturnType<typeof setTimeout> | undefined;
}

/** Milliseconds between a loss and the next try. */
const pause = 1000;

/** Which links there are and who wants them, over losses and failures, the same on all phones. */
export class Links {
  private readonly links = new Map<string, Link>();

  constructor(private readonly radio: Radio) {}

  connect(deviceId: string, reports: LinkReports, { again = false } = {}): void {
    const link = this.links.get(deviceId) ?? { state: 'none', wasOpen: false, isWanted: true, again, reports };
    this.links.set(deviceId, Object.assign(link, { isWanted: true, again, reports }));
    clearTimeout(link.nextTry);
    if (link.state === 'none') void this.open(deviceId, link);
    else if (link.state === 'open') queueMicrotask(() => link.reports === reports && reports.connected());
  }

  isOpen = (deviceId: string): boolean => this.links.get(deviceId)?.state === 'open';

  async isConnected(deviceId: string): Promise<boolean> {
    if (!this.links.get(deviceId)?.wasOpen) throw new BluetoothError('neverConnected');
    return this.isOpen(deviceId);
  }

  async disconnect(deviceId: string): Promise<void> {
    const link = this.links.get(deviceId);
    const hadLink = link !== undefined && link.state !== 'none';
    if (link) {
      link.isWanted = false;
      clearTimeout(link.nextTry);
    }
    if (!hadLink) throw new BluetoothError('isDisconnected');
    await this.radio.end(deviceId);
  }

  async close(deviceId: string): Promise<void> {
    await this.disconnect(deviceId).catch((error) => {
      if (!isFault(error, 'isDisconnected')) throw error;
    });
    const link = this.links.get(deviceId);
    if (link && !link.isWanted) this.links.delete(deviceId);
  }

  private async open(deviceId: string, link: Link): Promise<void> {
    link.state = 'opening';
    try {
      await this.radio.open(deviceId, () => this.lose(deviceId, link));
    } catch (error) {
      return this.lose(deviceId, link, faultOf(error));
    }
    // It may be gone again already.
    if (link.state !== 'opening') return;
    link.state = 'open';
    if (!link.isWanted) return this.radio.end(deviceId).catch(() => {});
    link.wasOpen = true;
    link.reports.connected();
  }

  private lose(deviceId: string, link: Link, error?: BluetoothError): void {
    if (link.state === 'none') return;
    link.state = 'none';
    if (!link.isWanted) return;
    link.isWanted = link.again;
    // Whoever hears of it may ask for the next link, or end it, right away.
    if (link.again) link.nextTry = setTimeout(() => void this.open(deviceId, link), pause);
    link.reports.lost?.(error);
  }
}

export const isFault = (error: unknown, name: BluetoothFault): boolean => error instanceof Error && error.name === name;

/** Of whatever was thrown. */
export const faultOf = (error: unknown): BluetoothError =>
  error instanceof BluetoothError
    ? error
    : new BluetoothError('failed', error instanceof Error ? error.message : `${error}`);
