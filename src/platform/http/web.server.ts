import { createHash } from 'node:crypto';
import { readdir, readFile, utimes } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { basename, dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import fastify, { type FastifyInstance } from 'fastify';
import sirv, { type Options } from 'sirv';
import { log } from '../log.server';
import { settings } from '../settings.server';
import { query } from '../store/database.server';
import { dayLength } from '../time/spans';
import { ownHosts } from './address.server';

/** What answers every address that no route names. */
type Pages = (request: IncomingMessage, response: ServerResponse) => void;

const headers = (): Record<string, string> => ({
  'x-content-type-options': 'nosniff',
  'x-frame-options': 'DENY',
  // Mailed links carry secrets in their address.
  'referrer-policy': 'same-origin',
  ...(settings().rootUrl.startsWith('https:') && { 'strict-transport-security': 'max-age=31536000' }),
});

/** What a page may load and send. Some browsers don't take WebSockets to the own host for 'self'. */
const contentPolicy = (request: IncomingMessage, scripts: readonly string[]) =>
  [
    "default-src 'self'",
    ["script-src 'self'", ...scripts].join(' '),
    [
      "connect-src 'self'",
      ...ownHosts(request)
        .filter(isName)
        .map((host) => `ws://${host}:* wss://${host}:*`),
      settings().biometricsApi ?? '',
    ].join(' '),
    "img-src 'self' data: blob: https:",
    "font-src 'self' data:",
    "style-src 'self' 'unsafe-inline'",
    "object-src 'none'",
    "base-uri 'self'",
    "form-action 'self'",
    "frame-ancestors 'none'",
  ].join('; ');

/** An address of the newer kind has no place in a policy. */
const isName = (host: string) => /^[\w.-]+$/.test(host);

/**
 * The web server: the client's files, its page for every other address, and `/health`. Without the folder of a built
 * client it serves the sources as they are, and the page follows each change of them.
 */
export async function openWeb(clientDir: string | undefined): Promise<FastifyInstance> {
  const web = fastify({
    trustProxy: (_address, hop) => settings().trustProxy && hop === 0,
    // A connection on which nobody says anything would keep the program from ending.
    forceCloseConnections: true,
  });
  const pages = clientDir ? await builtPages(web, clientDir) : await livePages(web);

  web.addHook('onRequest', async (_request, reply) => {
    for (const [name, value] of Object.entries(headers())) reply.raw.setHeader(name, value);
  });
  web.setErrorHandler((error: Error & { statusCode?: number }, request, reply) => {
    if (error.statusCode && error.statusCode < 500) return reply.send(error);
    log.error(`${request.method} ${request.routeOptions.url} failed`, error);
    return reply.code(500).send({ error: 'Internal server error' });
  });

  web.get('/health', async (_request, reply) => {
    const database = await isDatabaseAnswering();
    return reply.code(database ? 200 : 503).send({ database });
  });
  web.get('/websocket', (_request, reply) => reply.code(426).send({ error: 'This address takes WebSockets' }));
  web.get('/*', (request, reply) => {
    reply.hijack();
    pages(request.raw, reply.raw);
  });
  return web;
}

async function isDatabaseAnswering(): Promise<boolean> {
  const answer = query('select 1').then(
    () => true,
    () => false,
  );
  return Promise.race([answer, setTimeout(5000, false, { ref: false })]);
}

async function builtPages(web: FastifyInstance, clientDir: string): Promise<Pages> {
  // A later build removes those that nobody has used for a week, and a file that is gone would end this process.
  const use = () => utimes(clientDir, new Date(), new Date()).catch(() => {});
  await use();
  const daily = setInterval(use, dayLength);
  web.addHook('onClose', async () => clearInterval(daily));

  const [home, scripts, earlierAssets] = await Promise.all([
    linksToHome(clientDir),
    scriptsInPage(clientDir),
    assetsBefore(clientDir),
  ]);
  const files = sirv(clientDir, sending);
  return (request, response) => {
    response.setHeader('content-security-policy', contentPolicy(request, scripts));
    if (!isRange(request.headers.range)) delete request.headers.range;
    files(request, response, () => {
      if (request.url?.startsWith('/assets/')) return earlierAssets(request, response);
      if (request.url?.startsWith('/main')) response.setHeader('link', home);
      request.url = '/';
      files(request, response);
    });
  };
}

const sending: Options = {
  brotli: true,
  gzip: true,
  etag: true,
  setHeaders: (response, path) => {
    // The name of an asset changes with its content.
    const isAsset = path.startsWith('/assets/');
    response.setHeader('cache-control', isAsset ? 'public, max-age=31536000, immutable' : 'no-cache');
  },
};

/** Pages that were open during an update still ask for the code of the build that they came with. */
async function assetsBefore(clientDir: string): Promise<Pages> {
  const builds = dirname(clientDir);
  const before = (await readdir(builds)).filter((name) => name !== basename(clientDir));
  // These aren't in use: a later build may remove them, so each request looks for itself.
  const folders = before.map((name) => sirv(join(builds, name), { ...sending, dev: true }));
  return (request, response) => {
    const ask = ([folder, ...others]: typeof folders): void =>
      folder ? folder(request, response, () => ask(others)) : void response.writeHead(404).end();
    ask(folders);
  };
}

/** Has a coach's browser load the code of the home screen, as the build names it, beside the page's own and not after it. */
async function linksToHome(clientDir: string): Promise<string[]> {
  const kinds = { js: 'rel=modulepreload', css: 'rel=preload; as=style' };
  const assets = await readdir(join(clientDir, 'assets')).catch(() => []);
  return Object.entries(kinds).flatMap(([ending, kind]) =>
    assets
      .filter((name) => /^(home|pieces)-/.test(name) && name.endsWith(`.${ending}`))
      .map((name) => `</assets/${name}>; ${kind}; crossorigin`),
  );
}

/** What a policy calls the script that stands in the page itself, so that no other one runs there. */
async function scriptsInPage(clientDir: string): Promise<string[]> {
  const page = await readFile(join(clientDir, 'index.html'), 'utf8').catch(() => '');
  const hashOf = (script: string) => createHash('sha256').update(script).digest('base64');
  return [...page.matchAll(/<script>(.*?)<\/script>/gs)].map(([, script = '']) => `'sha256-${hashOf(script)}'`);
}

/** Whether it names a part that can be there. A file is sent whole to whoever asks for one that can't. */
function isRange(range = ''): boolean {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  return first !== undefined && (!last || Number(first) <= Number(last));
}

async function livePages(web: FastifyInstance): Promise<Pages> {
  const { createServer } = await import('vite');
  const vite = await createServer({ server: { middlewareMode: true }, appType: 'spa' });
  web.addHook('onClose', () => vite.close());
  return vite.middlewares;
}
