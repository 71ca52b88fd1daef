const letters = '23456789ABCDEFGHJKLMNPQRSTWXYZabcdefghijkmnopqrstuvwxyz';

/** Random bytes for the next ids: to ask for them takes longer than to make an id of them. Each is used once. */
const random = new Uint8Array(2048);
let used = random.length;

/** A new document id: 17 letters and digits from a cryptographic source, on the server as in the browser. */
export function newId(length = 17): string {
  let id = '';
  while (id.length < length) {
    if (used === random.length) {
      crypto.getRandomValues(random);
      used = 0;
    }
    const byte = random[used] ?? 0;
    random[used++] = 0;
    // Bytes past the last full run of letters would favour the first ones.
    if (byte < 220) id += letters[byte % letters.length];
  }
  return id;
}
