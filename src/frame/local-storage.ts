import { deviceStorage } from '../platform/device.client';

/**
 * Values with structure in the device's storage: JSON, URI-encoded so that only single-byte characters are left, reversed,
 * in Base64. What devices keep already is written so.
 */
export const LocalStorageUtils = {
  toBase64: (text: string): string => btoa(text),
  fromBase64: (text: string): string => atob(text),

  getItem: (key: string): string | null => deviceStorage.getItem(key),
  setItem: (key: string, text: string): void => deviceStorage.setItem(key, text),
  removeItem: (key: string): void => deviceStorage.removeItem(key),

  encode: (value: unknown): string =>
    value ? LocalStorageUtils.toBase64(reversed(encodeURIComponent(JSON.stringify(value)))) : '',

  decode: (text: string | null | undefined): unknown =>
    text ? JSON.parse(decodeURIComponent(reversed(LocalStorageUtils.fromBase64(text)))) : '',
};

const reversed = (text: string) => [...text].reverse().join('');
