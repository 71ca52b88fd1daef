import { prepareCollections } from './collection.server';
import { closeDatabase, type DatabaseOptions, openDatabase } from './database.server';

const preparations = [prepareCollections];

/** Has a part of the platform make its own tables too, each time the database is opened. */
export const prepareToo = (prepare: () => Promise<void>): void => void preparations.push(prepare);

/** Opens the database and makes the tables of all declared collections. */
export async function openStore(options: DatabaseOptions): Promise<void> {
  await openDatabase(options);
  try {
    for (const prepare of preparations) await prepare();
  } catch (error) {
    await closeDatabase();
    throw error;
  }
}

export const closeStore = closeDatabase;
