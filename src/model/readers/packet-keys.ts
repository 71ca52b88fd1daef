/** Under which names a phone keeps the packets that the server doesn't have yet, and how many there are of a transmitter. */
export const packetPrefix = 'clientId_';
export const countSuffix = '_packets';

export const packetKey = (clientId: string): string => `${packetPrefix}${clientId}`;
export const countKey = (transmitterId: string): string => `${transmitterId}${countSuffix}`;
