import { makeAutoObservable } from 'mobx';

/**
 * A text that this device keeps over restarts, such as the team that is being looked at, or `null`. Whoever reads it
 * in an observer or a reaction is told when it changes.
 */
export class DeviceValue {
  private text: string | null;

  constructor(private readonly key: string) {
    this.text = storage()?.getItem(key) ?? null;
    makeAutoObservable<this, 'key'>(this, { key: false });
  }

  get value(): string | null {
    return this.text;
  }

  set(text: string): void {
    this.text = text;
    storage()?.setItem(this.key, text);
  }

  remove(): void {
    this.text = null;
    storage()?.removeItem(this.key);
  }
}

/** A browser can refuse its storage. Then the values last as long as the page. */
function storage(): Storage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    return undefined;
  }
}
