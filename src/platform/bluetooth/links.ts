import { BluetoothError, type BluetoothFault, type LinkReports } from './bluetooth';

interface Link {
  state: 'opening' | 'open' | 'none';
  /** Somebody wants it. */
  isWanted: boolean;
  wasOpen: boolean;
  /** How often it was made. */
  times: number;
  again: boolean;
  reports: LinkReports;
  nextTry?: ReturnType<typeof setTimeout> | undefined;
}

/** Milliseconds between a loss and the next try. */
const pause = 1000;

/** Which links there are and who wants them, over losses and failures, the same on all phones. */
export abstract class Links {
  private readonly links = new Map<string, Link>();

  /** One link, once: fulfilled when it stands. `lost` is called when it ends, whoever ended it. */
  protected abstract openLink(deviceId: string, lost: () => void): Promise<void>;
  protected abstract endLink(deviceId: string): Promise<void>;

  connect(deviceId: string, reports: LinkReports, { again = false } = {}): void {
    const link = this.links.get(deviceId) ?? {
      state: 'none',
      wasOpen: false,
      times: 0,
      isWanted: true,
      again,
      reports,
    };
    this.links.set(deviceId, Object.assign(link, { isWanted: true, again, reports }));
    clearTimeout(link.nextTry);
    if (link.state === 'none') void this.tryLink(deviceId, link);
    else if (link.state === 'open') queueMicrotask(() => link.reports === reports && this.begin(deviceId, link));
  }

  async isConnected(deviceId: string): Promise<boolean> {
    const link = this.links.get(deviceId);
    if (!link?.wasOpen) throw new BluetoothError('neverConnected');
    return link.state === 'open';
  }

  async disconnect(deviceId: string): Promise<void> {
    const link = this.links.get(deviceId);
    const hadLink = link !== undefined && link.state !== 'none';
    if (link) {
      link.isWanted = false;
      clearTimeout(link.nextTry);
    }
    if (!hadLink) throw new BluetoothError('isDisconnected');
    await this.endLink(deviceId);
  }

  async close(deviceId: string): Promise<void> {
    await this.disconnect(deviceId).catch((error) => {
      if (!isFault(error, 'isDisconnected')) throw error;
    });
    const link = this.links.get(deviceId);
    if (link && !link.isWanted) this.links.delete(deviceId);
  }

  private async tryLink(deviceId: string, link: Link): Promise<void> {
    link.state = 'opening';
    try {
      await this.openLink(deviceId, () => this.loseLink(deviceId, link));
    } catch (error) {
      return this.loseLink(deviceId, link, faultOf(error));
    }
    // It may be gone again already.
    if (link.state !== 'opening') return;
    link.state = 'open';
    if (!link.isWanted) return this.endLink(deviceId).catch(() => {});
    link.wasOpen = true;
    link.times++;
    await this.begin(deviceId, link);
  }

  private async begin(deviceId: string, link: Link): Promise<void> {
    const { reports, times } = link;
    try {
      await reports.connected();
    } catch (error) {
      console.error(error);
      const isSame = link.state === 'open' && link.times === times && link.reports === reports;
      if (isSame && link.isWanted && link.again) await this.endLink(deviceId).catch(() => {});
    }
  }

  private loseLink(deviceId: string, link: Link, error?: BluetoothError): void {
    if (link.state === 'none') return;
    link.state = 'none';
    if (!link.isWanted) return;
    link.isWanted = link.again;
    // Whoever hears of it may ask for the next link, or end it, right away.
    if (link.again) link.nextTry = setTimeout(() => void this.tryLink(deviceId, link), pause);
    link.reports.lost?.(error);
  }
}

export const isFault = (error: unknown, name: BluetoothFault): boolean => error instanceof Error && error.name === name;

/** Of whatever was thrown. */
const faultOf = (error: unknown): BluetoothError =>
  error instanceof BluetoothError
    ? error
    : new BluetoothError('failed', error instanceof Error ? error.message : `${error}`);
