import { createReadStream, createWriteStream, existsSync } from 'node:fs';
import { chmod, mkdir, mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { delimiter, dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { fileURLToPath } from 'node:url';
import { createBrotliDecompress } from 'node:zlib';
import type { Browser } from 'playwright-core';
import { extract, type Headers } from 'tar-fs';
import { newId } from '../ids';

/** A browser on this machine, and what it needs in its environment. */
interface Program {
  executablePath: string;
  env?: Record<string, string>;
}

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
const cache = fileURLToPath(new URL('../../../.cache', import.meta.url));

/** Starts a headless browser: `CHROMIUM_PATH`, else one on the PATH, else the one that comes with the packages. */
export async function launchChromium(args: string[] = []): Promise<Browser> {
  const program = installed() ?? (await bundled());
  return start(program, args).catch((error) => {
    // Once in a while a browser crashes as it starts, and the next one doesn't.
    if (!String(error).includes('signal=SIG')) throw error;
    return start(program, args);
  });
}

async function start({ executablePath, env }: Program, args: string[]): Promise<Browser> {
  // It is large, and most processes print nothing for a long time.
  const { chromium } = await import('playwright-core');
  const launch = (chromiumSandbox: boolean) =>
    chromium.launch({
      executablePath,
      env: { ...process.env, ...env },
      args,
      chromiumSandbox,
      // A signal is for this process, which closes the browser when it needs it no more.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    });
  // Root gets no sandbox, and on some machines nobody does. The browser opens only pages of this program.
  if (process.getuid?.() === 0) return launch(false);
  return launch(true).catch((error) => {
    if (!String(error).includes('sandboxing failed')) throw error;
    return launch(false);
  });
}

function installed(): Program | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const candidates = folders.flatMap((folder) => names.map((name) => join(folder, name)));
  const executablePath = process.env.CHROMIUM_PATH || candidates.find(existsSync);
  return executablePath ? { executablePath } : undefined;
}

/** Unpacks the browser once, into a folder of this program. */
async function bundled(): Promise<Program> {
  const home = join(dirname(createRequire(import.meta.url).resolve('@sparticuz/chromium')), '../..');
  const { version } = JSON.parse(await readFile(join(home, 'package.json'), 'utf8'));
  const folder = join(cache, `chromium-${version}`);
  if (!existsSync(folder)) {
    await mkdir(cache, { recursive: true });
    const making = await mkdtemp(`${folder}-`);
    await Promise.all([
      unpack(join(home, 'bin/chromium.br'), createWriteStream(join(making, 'chromium'), { mode: 0o755 })),
      unpack(join(home, 'bin/al2023.tar.br'), extract(making, { map: asOwn })),
      unpack(join(home, 'bin/fonts.tar.br'), extract(making, { map: asOwn })),
    ]);
    await chmod(making, 0o755);
    // Another process may have done the same meanwhile.
    await rename(making, folder).catch(() => rm(making, { recursive: true }));
  }
  await nameFonts(folder);
  return {
    executablePath: join(folder, 'chromium'),
    env: { LD_LIBRARY_PATH: join(folder, 'lib'), FONTCONFIG_FILE: join(folder, 'fonts.conf') },
  };
}

const unpack = (file: string, into: NodeJS.WritableStream) =>
  pipeline(createReadStream(file), createBrotliDecompress(), into);

/** Root would otherwise give the files to whoever packed them. */
const asOwn = (header: Headers): Headers => ({
  ...header,
  uid: process.getuid?.() ?? header.uid,
  gid: process.getgid?.() ?? header.gid,
});

/** Tells the browser where fonts are. The folder may have moved since the last start, and others may start now. */
async function nameFonts(folder: string): Promise<void> {
  const writing = join(folder, `fonts-${newId(8)}.conf`);
  await writeFile(writing, fontsBeside(folder));
  await rename(writing, join(folder, 'fonts.conf'));
}

/** The machine's own fonts, which it may have without a list of them, and one for a machine that has none. */
const fontsBeside = (folder: string) => `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig>
  <include ignore_missing="yes">/etc/fonts/fonts.conf</include>
  <dir>/usr/share/fonts</dir>
  <dir>${folder.replace(/[<&]/g, (sign) => `&#${sign.charCodeAt(0)};`)}/fonts</dir>
  <cachedir prefix="xdg">fontconfig</cachedir>
</fontconfig>
`;
