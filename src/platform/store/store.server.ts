import { prepareCollections } from './collection.server';
import { closeDatabase, type DatabaseOptions, openDatabase } from './database.server';

/** Opens the database and makes the tables of all declared collections. */
export async function openStore(options: DatabaseOptions): Promise<void> {
  await openDatabase(options);
  try {
    await prepareCollections();
  } catch (error) {
    await closeDatabase();
    throw error;
  }
}

export const closeStore = closeDatabase;
