import { makeAutoObservable } from 'mobx';

/** What the device keeps over restarts. A page that may keep nothing, or a test without a page, forgets with its end. */
export const deviceStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = openStorage();

function openStorage(): typeof deviceStorage {
  try {
    if (window.localStorage) return window.localStorage;
  } catch {
    // Falls through: there is no page, or its settings forbid it.
  }
  const kept = new Map<string, string>();
  return {
    getItem: (key) => kept.get(key) ?? null,
    setItem: (key, value) => void kept.set(key, value),
    removeItem: (key) => void kept.delete(key),
  };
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
