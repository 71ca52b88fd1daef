import { runServer } from '../src/app/process.server';

// What `npm run dev` runs: the server starts anew when its sources change, and the page follows the client's.
await runServer({});
