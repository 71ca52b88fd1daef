import { useEffect } from 'react';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';

export const followAllModules = (): void => gatewayStream.start({ modules: 'all' });

/** Has the server send what all modules say that the user may hear. It goes on when the page is left. */
export const useAllModules = (): void => useEffect(followAllModules, []);
