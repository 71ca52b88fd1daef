import { isIPv4, isIPv6 } from 'node:net';

/** Who has one address of the newer kind has 2^64 of them, which count as one. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:/i, '');
  if (isIPv4(plain) || !isIPv6(plain)) return plain;
  const [head = [], tail] = plain.split('::').map((part) => (part ? part.split(':') : []));
  const groups = [...head, ...(tail ? Array(8 - head.length - tail.length).fill('0') : []), ...(tail ?? [])];
  return groups.slice(0, 4).join(':');
}

/** The 256 networks of the older kind, or the 65,536 of the newer one, that a provider can give to one customer. */
export const neighbourhoodOf = (network: string): string =>
  isIPv4(network) ? network.replace(/\.\d+$/, '') : network.split(':').slice(0, 3).join(':');
