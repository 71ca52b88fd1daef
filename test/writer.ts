import { collection } from '../src/platform/store/collection.server';
import { query } from '../src/platform/store/database.server';
import type { Doc } from '../src/platform/store/documents';
import { closeStore, openStore } from '../src/platform/store/store.server';

/**
 * A process of its own that serves a database, for tests of what happens when one ends without a word. It tells each
 * number once it is stored.
 */
interface Written extends Doc {
  number: number;
}

const written = collection<Written>('written', { index: ['number'] });
const [dataDir = '', url, dumpFile] = process.argv.slice(2);

try {
  await openStore({ dataDir, url: url || undefined, dumpFile });
} catch (error) {
  console.log(`refused ${error instanceof Error ? error.message : error}`);
  process.exit();
}
const kept = await written.find({}, { sort: { number: 1 } });
console.log(`kept ${JSON.stringify(kept.map(({ number }) => number))}`);
// Has the database begin its next file of log.
process.on('SIGHUP', () => query('select pg_switch_wal()').catch(() => {}));
process.on('SIGTERM', () => closeStore().then(() => process.exit()));

for (let number = kept.length; ; number++) {
  await written.insert({ number });
  if (number % 3 === 0) await written.updateOne({ number }, { $set: { number } });
  console.log(`stored ${number}`);
}
