import './install.js';
import { buildClient } from './build.js';

// What `npm start` runs: it brings everything up to date and then becomes the server.

const clientDir = buildClient();
const { register } = await import('tsx/esm/api');
register();
const { runServer } = await import('../src/app/process.server.ts');
await runServer({ clientDir });
