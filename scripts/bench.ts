import { spawnSync } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import type { Measurement } from '../bench/measurement';

// What `npm run bench` runs: every `measure…` function of bench/, with a table of what each file found. With the names of
// files it runs only theirs: `npm run bench -- summary`.

const folder = new URL('../bench/', import.meta.url);

/** The others are programs that a measurement starts. */
const measures = async (name: string) =>
  /^export (async function|function|const) measure/m.test(await readFile(new URL(`${name}.ts`, folder), 'utf8'));

/** The longest takes a tenth of it. What still runs then waits for something that won't come. */
const longest = 20 * 60_000;

const wanted = process.argv.slice(2);
const [only, ...others] = wanted.length > 0 ? wanted : (await readdir(folder)).sort().map((file) => file.slice(0, -3));

if (only && others.length === 0) {
  const rows = await found(only).then(rowsOf, (error) => console.error(error));
  if (rows) console.table(rows);
  process.exit(rows ? 0 : 1);
}
// Each in a process of its own: none measures what another has left in memory, or ends with it.
for (const name of [only, ...others]) {
  if (!name || !(await measures(name))) continue;
  const { status, signal } = spawnSync(process.execPath, [...process.execArgv, import.meta.filename, name], {
    stdio: 'inherit',
    timeout: longest,
  });
  if (status === 0) continue;
  console.error(`${name} failed${signal ? `: it was ended by ${signal}` : ''}`);
  process.exitCode = 1;
}

async function found(name: string): Promise<Measurement[]> {
  const all: Measurement[] = [];
  const functions: Record<string, () => Promise<Measurement[]>> = await import(new URL(`${name}.ts`, folder).href);
  for (const [called, measure] of Object.entries(functions)) {
    if (!called.startsWith('measure')) continue;
    console.log(`${called} …`);
    all.push(...(await measure()));
  }
  return all;
}

function rowsOf(measurements: readonly Measurement[]) {
  const figure = (value: number | undefined) => (value === undefined ? '' : Number(value.toPrecision(3)));
  return Object.fromEntries(
    measurements.map(({ what, ours, raw, unit, aim }) => [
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
  );
}
