/**
 * The SHA-256 of a text in lower-case hex. Browsers bring one of their own only on encrypted pages, and a club may first
 * try the system on a plain address in its own network.
 */
export function sha256(text: string): string {
  const blocks = padded(new TextEncoder().encode(text));
  const state = firstPrimes(8).map((prime) => fraction(Math.sqrt(prime)));
  const words = new Uint32Array(64);
  for (let start = 0; start < blocks.byteLength; start += 64) {
    for (let i = 0; i < 64; i++) words[i] = i < 16 ? blocks.getUint32(start + i * 4) : nextWord(words, i);
    let [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = state;
    for (const [i, word] of words.entries()) {
      const mixed = h + (turn(e, 6) ^ turn(e, 11) ^ turn(e, 25)) + ((e & f) ^ (~e & g)) + (constants[i] ?? 0) + word;
      const majority = (turn(a, 2) ^ turn(a, 13) ^ turn(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
      [a, b, c, d, e, f, g, h] = [(mixed + majority) | 0, a, b, c, (d + mixed) | 0, e, f, g];
    }
    for (const [i, value] of [a, b, c, d, e, f, g, h].entries()) state[i] = ((state[i] ?? 0) + value) | 0;
  }
  return state.map((value) => (value >>> 0).toString(16).padStart(8, '0')).join('');
}

/** The text, a one bit, zeros, and the text's length in bits, in whole blocks of 64 bytes. */
function padded(bytes: Uint8Array): DataView {
  const blocks = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64);
  blocks.set(bytes);
  blocks[bytes.length] = 0x80;
  const view = new DataView(blocks.buffer);
  view.setBigUint64(blocks.length - 8, BigInt(bytes.length) * 8n);
  return view;
}

function nextWord(words: Uint32Array, i: number): number {
  const [old = 0, early = 0, middle = 0, late = 0] = [words[i - 16], words[i - 15], words[i - 7], words[i - 2]];
  return (
    old +
    (turn(early, 7) ^ turn(early, 18) ^ (early >>> 3)) +
    middle +
    (turn(late, 17) ^ turn(late, 19) ^ (late >>> 10))
  );
}

const turn = (word: number, by: number) => (word >>> by) | (word << (32 - by));

const fraction = (value: number) => ((value % 1) * 2 ** 32) | 0;

function firstPrimes(count: number): number[] {
  const primes: number[] = [];
  for (let next = 2; primes.length < count; next++) if (primes.every((prime) => next % prime !== 0)) primes.push(next);
  return primes;
}

const constants = firstPrimes(64).map((prime) => fraction(Math.cbrt(prime)));
