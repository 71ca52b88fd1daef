/*
 * Hands the words of the command line to operate and prints its answer, with the store open around
 * that call. A Misused error shows as its message alone, with exit code 1.
 */
import '../src/platform/utc.server';
import { Misused, operate } from '../src/app/operator.server';
import { failStart } from '../src/app/process.server';
import { readSettings, useSettings } from '../src/platform/settings.server';
import { closeStore, openStore } from '../src/platform/store/store.server';

// What `npm run operate` runs: it changes the database that `npm start` opens.
try {
  const { databaseUrl, dataDir } = useSettings(readSettings(process.env));
  await openStore({ url: databaseUrl, dataDir, standsBy: false });
  try {
    console.log(await operate(process.argv.slice(2)));
  } catch (error) {
    if (!(error instanceof Misused)) throw error;
    console.error(error.message);
    process.exitCode = 1;
  } finally {
    // Any other error is thrown on, and the store closes before failStart gets it.
    await closeStore();
  }
} catch (error) {
  failStart(error);
}
