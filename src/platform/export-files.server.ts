import { mkdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Failure } from './failure';
import { settings } from './settings.server';

/** Writes a file directly into the folder for exports. A name that would lead out of it is refused. */
export async function writeExport(name: string, content: string): Promise<void> {
  if (name !== basename(name) || name.includes('\\') || /^\.*$/.test(name)) {
    throw new Failure(400, 'An export has a plain file name');
  }
  const { exportDir } = settings();
  await mkdir(exportDir, { recursive: true });
  await writeFile(join(exportDir, name), content);
}
