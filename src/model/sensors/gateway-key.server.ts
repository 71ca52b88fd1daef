import { caller } from '../../platform/ddp/caller.server';
import { isSecret } from '../../platform/same-secret.server';
import { settings } from '../../platform/settings.server';

/** Whether the caller has the key that the operator gave to the gateways. */
export function hasGatewayKey({ key }: { key?: string | undefined }): boolean {
  const isGateway = isSecret(key, settings().gatewayKey);
  const from = caller();
  // It has calls of its own then, whatever else its network sends.
  if (isGateway && from) from.isGateway = true;
  return isGateway;
}
