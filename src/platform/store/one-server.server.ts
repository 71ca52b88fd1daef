import { setTimeout } from 'node:timers/promises';
import pg from 'pg';
import { log } from '../log.server';
import { CannotOpen } from './cannot-open.server';

/** Two servers that both changed a database would each miss what the other does. Any number works that nobody else uses. */
const lock = 7_204_511_938;

/**
 * Keeps a PostgreSQL database to one process. A second server stands by here until the first ends, however that
 * ends; what doesn't stand by is refused. The lock lives as long as its connection: should that break, `lost` hears
 * of it at once, since from then on another process may take over.
 */
export async function becomeTheServer(
  url: string,
  { lost, standsBy }: { lost: (reason: string) => void; standsBy: boolean },
): Promise<() => Promise<void>> {
  const client = await connect(url);
  await refuseEncoding(client);
  let ending = false;
  await client.query('set tcp_keepalives_idle = 10; set tcp_keepalives_interval = 5; set tcp_keepalives_count = 3');
  const free = await client.query('select pg_try_advisory_lock($1) as taken', [lock]);
  if (!free.rows[0]?.taken) {
    if (!standsBy) {
      await client.end();
      throw new CannotOpen('Another process is using the database. End the program first');
    }
    log.info('Another server process serves this database. This one stands by and takes over when that one ends.');
    await client.query('select pg_advisory_lock($1)', [lock]);
    log.info('Taking over.');
  }
  client.on('end', () => {
    if (!ending) lost('The connection that kept this database to one server process broke');
  });
  return async () => {
    ending = true;
    await client.end();
  };
}

/** The last one stores whatever it gets, as it is. */
const wholeEncodings = ['UTF8', 'SQL_ASCII'];

/** A name with a sign that the database doesn't know would fail only when somebody has it. */
async function refuseEncoding(client: pg.Client): Promise<void> {
  const { rows } = await client.query('show server_encoding');
  const encoding = rows[0]?.server_encoding;
  if (wholeEncodings.includes(encoding)) return;
  await client.end();
  throw new CannotOpen(
    `The database is in ${encoding}, which can't hold every name. Make one with: createdb --encoding=UTF8 --locale=C.UTF-8 --template=template0`,
  );
}

/** After a power cut a machine may be up before its database: what can't be reached yet is waited for. */
async function connect(url: string): Promise<pg.Client> {
  for (let told = ''; ; await setTimeout(1000)) {
    // When the network fails, this process knows after 20 seconds, and the server lets another one take over after 25.
    const client = new pg.Client({ connectionString: url, keepAlive: true, keepAliveInitialDelayMillis: 10_000 });
    client.on('error', () => {});
    try {
      await client.connect();
      return client;
    } catch (error) {
      const { code = '', message } = error as NodeJS.ErrnoException;
      // Without a code it is the driver's own, such as of a missing password.
      if (!passing.has(code)) throw code ? error : new CannotOpen(`The database can't be opened: ${message}`);
      if (told !== code) log.info(`Waiting for the database, which can't be reached yet: ${message || code}`);
      told = code;
    }
  }
}

/** Of a network that isn't there yet, and of a server that starts, stops or is full. */
const passing = new Set([
  ...['ECONNREFUSED', 'ECONNRESET', 'ETIMEDOUT', 'EHOSTUNREACH', 'ENETUNREACH', 'ENOTFOUND', 'EAI_AGAIN'],
  ...['57P01', '57P02', '57P03', '53300'],
]);
