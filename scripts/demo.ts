/*
 * Fills an empty database with the demonstration's records and prints how to sign in. A database
 * that already has a user gets no records, and the run ends with a message and exit code 1. Both
 * ways end by closing the store, while an error on the way goes to failStart.
 */
import '../src/platform/utc.server';
import { addDemo } from '../src/app/demo/demo.server';
import { failStart } from '../src/app/process.server';
import { QuestionTypes } from '../src/model/surveys/question-types.server';
import { users } from '../src/platform/accounts/users.server';
import { readSettings, useSettings } from '../src/platform/settings.server';
import { closeStore, openStore } from '../src/platform/store/store.server';

// What `npm run demo` runs: it fills the database that `npm start` opens, and tells how to sign in.
try {
  const { databaseUrl, dataDir } = useSettings(readSettings(process.env));
  await openStore({ url: databaseUrl, dataDir, standsBy: false });
  if (await users.findOne({})) {
    const setting = databaseUrl ? 'DATABASE_URL' : 'DATA_DIR';
    console.error(
      `The demonstration needs an empty database, and this one has users. Choose another with ${setting}=…`,
    );
    // Setting the code instead of exiting at once lets closeStore below still run.
    process.exitCode = 1;
  } else {
    await QuestionTypes.loadFixture();
    const { email, password, phoneNumber } = await addDemo();
    console.log(`Now run npm start, and sign in as ${email} with the password ${password}`);
    console.log(
      `As a player, enter the number ${phoneNumber} at /setup. The code comes as a file into ${dataDir}/outbox. On a European time zone no player can sign in there`,
    );
  }
  await closeStore();
} catch (error) {
  failStart(error);
}
