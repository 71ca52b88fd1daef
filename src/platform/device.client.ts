import { makeAutoObservable } from 'mobx';

/**
 * What the device keeps over restarts. Where it is full, or the page may keep nothing, the rest is kept until the page ends:
 * a survey can be answered all the same.
 */
export const deviceStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = openStorage();

function openStorage(): typeof deviceStorage {
  const device = storageOfPage();
  const kept = new Map<string, string>();
  return {
    getItem: (key) => kept.get(key) ?? device?.getItem(key) ?? null,
    setItem: (key, text) => {
      kept.set(key, text);
      try {
        device?.setItem(key, text);
        if (device) kept.delete(key);
      } catch (error) {
        console.error(error);
      }
    },
    removeItem: (key) => {
      kept.delete(key);
      device?.removeItem(key);
    },
  };
}

function storageOfPage(): Storage | undefined {
  try {
    return window.localStorage;
  } catch {
    // There is no page, or its settings forbid it.
    return undefined;
  }
}

/**
 * A text that the device keeps, such as the team that is being looked at, or `null`. Whoever reads it in an observer
 * or a reaction is told when it changes.
 */
export class DeviceValue {
  private text: string | null;

  constructor(private readonly key: string) {
    this.text = deviceStorage.getItem(key);
    makeAutoObservable<this, 'key'>(this, { key: false });
  }

  get value(): string | null {
    return this.text;
  }

  set(text: string): void {
    this.text = text;
    deviceStorage.setItem(this.key, text);
  }

  remove(): void {
    this.text = null;
    deviceStorage.removeItem(this.key);
  }
}

/** The name of the time zone that the device is set to. */
export const deviceZone = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone;
