/** Milliseconds of movement that a transmitter sums up in one packet. */
const aggregationFrequency = 1000;

/** What a phone tells a transmitter after each new link: above all what time it is. The rest is for the transmitter to choose. */
export function settingsPacket(now: Date): Uint8Array {
  const bytes = new Uint8Array(38);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, Math.floor(now.getTime() / 1000), true);
  view.setUint16(4, now.getTime() % 1000, true);
  view.setUint16(36, aggregationFrequency, true);
  return bytes;
}
