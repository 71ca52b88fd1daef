const letters = '23456789ABCDEFGHJKLMNPQRSTWXYZabcdefghijkmnopqrstuvwxyz';

/** A new document id: 17 letters and digits from a cryptographic source, on the server as in the browser. */
export function newId(length = 17): string {
  let id = '';
  while (id.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length * 2))) {
      // Bytes past the last full run of letters would favour the first ones.
      if (byte < 220 && id.length < length) id += letters[byte % letters.length];
    }
  }
  return id;
}
