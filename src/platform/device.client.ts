import { makeAutoObservable } from 'mobx';

/**
 * What the device keeps over restarts. Where it is full, or the page may keep nothing, the rest is kept until the page ends:
 * a survey can be answered all the same.
 */
export const deviceStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = openStorage('localStorage');

/** Whether the device keeps anything after the page. */
export function keepsTexts(): boolean {
  try {
    window.localStorage.setItem('', '');
    window.localStorage.removeItem('');
    return true;
  } catch {
    return false;
  }
}

/** Under which names the device keeps something. */
export const deviceKeys = (): string[] => Object.keys(storageOfPage('localStorage') ?? {});

/** What one tab of the browser keeps over a reload. */
const tabStorage = openStorage('sessionStorage');

function openStorage(name: 'localStorage' | 'sessionStorage'): typeof deviceStorage {
  const device = storageOfPage(name);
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

function storageOfPage(name: 'localStorage' | 'sessionStorage'): Storage | undefined {
  try {
    return window[name];
  } catch {
    // There is no page, or its settings forbid it.
    return undefined;
  }
}

/**
 * A text that the device keeps, such as the team that is being looked at, or `null`. Whoever reads it in an observer
 * or a reaction is told when it changes. With `eachTab` a reloaded tab goes on with its own, whatever other tabs have chosen
 * meanwhile; a new one begins with the latest.
 */
export class DeviceValue {
  private text: string | null;
  private readonly storages: readonly (typeof deviceStorage)[];

  constructor(
    private readonly key: string,
    { eachTab = false } = {},
  ) {
    this.storages = eachTab ? [tabStorage, deviceStorage] : [deviceStorage];
    this.text = this.read();
    if (this.text !== null && eachTab) tabStorage.setItem(key, this.text);
    makeAutoObservable<this, 'key' | 'storages'>(this, { key: false, storages: false });
  }

  get value(): string | null {
    return this.text;
  }

  set(text: string): void {
    this.text = text;
    for (const storage of this.storages) storage.setItem(this.key, text);
  }

  remove(): void {
    this.text = null;
    for (const storage of this.storages) storage.removeItem(this.key);
  }

  /** Another tab may have written. */
  follow(): void {
    this.text = this.read();
  }

  private read(): string | null {
    return this.storages.map((storage) => storage.getItem(this.key)).find((text) => text !== null) ?? null;
  }
}
