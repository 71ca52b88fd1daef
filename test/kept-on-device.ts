import { beforeEach, vi } from 'vitest';
import { LocalStorageUtils } from '../src/frame/local-storage';

/** What a device keeps, for tests that have none. Each of them begins with nothing. */
export function keptOnDevice(): Map<string, string> {
  const kept = new Map<string, string>();
  beforeEach(() => {
    kept.clear();
    vi.spyOn(LocalStorageUtils, 'getItem').mockImplementation((key) => kept.get(key) ?? null);
    vi.spyOn(LocalStorageUtils, 'setItem').mockImplementation((key, text) => void kept.set(key, text));
  });
  return kept;
}
