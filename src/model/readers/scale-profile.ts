/** What a bathroom scale offers over Bluetooth. */
export const scaleProfile = {
  /** Part of its name. */
  name: 'YUNMAI',
  weight: { service: 'FFE0', characteristic: 'FFE4' },
  poundsPerKilo: 2.20462,
} as const;

/** In kilograms. A short notification says none. */
export function weightIn(bytes: Uint8Array): number | undefined {
  const [high = 0, low = 0] = bytes.subarray(13);
  return bytes.length > 14 ? (256 * high + low) / 100 : undefined;
}
