import { readdir, readFile } from 'node:fs/promises';
import type { Measurement } from '../bench/measurement';

// What `npm run bench` runs: every `measure…` function of bench/, and one table of what they found. With the names of
// files it runs only theirs: `npm run bench -- summary`.

const folder = new URL('../bench/', import.meta.url);
const wanted = process.argv.slice(2);
const found: Measurement[] = [];

for (const file of (await readdir(folder)).sort()) {
  if (wanted.length > 0 && !wanted.includes(file.replace(/\.ts$/, ''))) continue;
  // The others are programs that a measurement starts.
  if (!/^export (async )?function measure/m.test(await readFile(new URL(file, folder), 'utf8'))) continue;
  const measures: Record<string, () => Promise<Measurement[]>> = await import(new URL(file, folder).href);
  for (const [name, measure] of Object.entries(measures)) {
    if (!name.startsWith('measure')) continue;
    console.log(`${name} …`);
    found.push(...(await measure()));
  }
}

const figure = (value: number | undefined) => (value === undefined ? '' : Number(value.toPrecision(3)));
console.table(
  Object.fromEntries(
    found.map(({ what, ours, raw, unit, aim }) => [
      what,
      {
        ours: figure(ours),
        raw: figure(raw),
        unit,
        'ours / raw': figure(raw && ours / raw),
        aim: figure(aim),
        met: ours <= aim ? 'yes' : 'NO',
      },
    ]),
  ),
);
process.exit();
