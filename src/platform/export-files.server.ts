import { mkdir, open, readdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Failure } from './failure';
import { newId } from './ids';
import { settings } from './settings.server';
import { daysAgo } from './time/spans';

/** Writes a file directly into the folder for exports. A name that would lead out of it is refused. */
export async function writeExport(name: string, content: string): Promise<void> {
  await writeFile(await pathOf(name), content);
}

/**
 * The same for a file that doesn't fit into memory: its lines come bit by bit, joined by line breaks. It takes its name when
 * it is whole. Without any lines there is no file.
 */
export async function writeLongExport(name: string, lines: AsyncIterable<string>): Promise<void> {
  const path = await pathOf(name);
  const unfinished = `${path}.${newId()}`;
  const file = await open(unfinished, 'w');
  try {
    let isEmpty = true;
    for await (const next of lines) {
      await file.write(isEmpty ? next : `\n${next}`);
      isEmpty = false;
    }
    if (!isEmpty) await rename(unfinished, path);
  } finally {
    await file.close();
    await rm(unfinished, { force: true });
  }
}

/** What the end of the process has cut off: nobody goes on with it. */
export async function removeUnfinishedExports(): Promise<void> {
  const { exportDir } = settings();
  const names = await readdir(exportDir).catch(() => []);
  for (const name of names.filter((name) => /\.csv\.\w{17}$/.test(name))) {
    const path = join(exportDir, name);
    const written = await stat(path).catch(() => undefined);
    if (written && written.mtime < daysAgo(1)) await rm(path, { force: true });
  }
}

async function pathOf(name: string): Promise<string> {
  if (name !== basename(name) || name.includes('\\') || /^\.*$/.test(name)) {
    throw new Failure(400, 'An export has a plain file name');
  }
  const { exportDir } = settings();
  await mkdir(exportDir, { recursive: true });
  return join(exportDir, name);
}
