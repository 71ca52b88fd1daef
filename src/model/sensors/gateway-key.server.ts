import { createHash, timingSafeEqual } from 'node:crypto';
import { settings } from '../../platform/settings.server';

const digest = (text: string) => createHash('sha256').update(text).digest();

/** Whether the caller has the key that the operator gave to the gateways. Without one in the settings nobody has. */
export function hasGatewayKey({ key }: { key?: string | undefined }): boolean {
  if (!key) return false;
  const { gatewayKey } = settings();
  return gatewayKey !== undefined && timingSafeEqual(digest(key), digest(gatewayKey));
}
