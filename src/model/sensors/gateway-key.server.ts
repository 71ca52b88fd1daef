import { isSecret } from '../../platform/same-secret.server';
import { settings } from '../../platform/settings.server';

/** Whether the caller has the key that the operator gave to the gateways. */
export const hasGatewayKey = ({ key }: { key?: string | undefined }): boolean => isSecret(key, settings().gatewayKey);
