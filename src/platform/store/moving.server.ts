import { createReadStream, createWriteStream } from 'node:fs';
import { createInterface } from 'node:readline';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createGzip } from 'node:zlib';
import { query, transaction } from './database.server';

/**
 * All that a database holds in one file, from which any other takes it: the embedded one or a server's. The file has a line
 * with the name of each table, and after it one with each of the table's rows.
 */
interface Table {
  name: string;
  /** Those that aren't worked out from others. */
  columns: string;
  /** The column that counts the rows, if one does. */
  counter: string | null;
}

const tables = () =>
  query<Table>(
    `select format('%I.%I', table_schema, table_name) as name, string_agg(format('%I', column_name), ', ') as columns,
       max(column_name) filter (where is_identity = 'YES') as counter
     from information_schema.columns join information_schema.tables using (table_schema, table_name)
     where table_type = 'BASE TABLE' and table_schema in ('public', 'graphile_worker') and table_name <> 'migrations'
       and is_generated = 'NEVER'
     group by table_schema, table_name order by name`,
  );

/** Writes the file, which may not be there yet. It holds what passwords are checked by, so only its owner can read it. */
export const saveDatabase = (file: string): Promise<void> =>
  pipeline(allLines, createGzip(), createWriteStream(file, { flags: 'wx', mode: 0o600 }));

/** Pages of a table that are read at a time. */
const atATime = 64;

async function* allLines(): AsyncGenerator<string> {
  for (const { name } of await tables()) {
    yield `${JSON.stringify(name)}\n`;
    const [{ pages = 0 } = {}] = await query<{ pages: number }>(
      `select (pg_relation_size($1::regclass) / current_setting('block_size')::int)::int as pages`,
      [name],
    );
    for (let page = 0; page < pages; page += atATime) {
      const rows = await query<{ row: string }>(
        `select row_to_json(stored)::text as row from ${name} as stored
         where ctid >= '(${page},0)' and ctid < '(${page + atATime},0)'`,
      );
      for (const { row } of rows) yield `${row.replaceAll('\n', ' ')}\n`;
    }
  }
}

/** Characters that are stored at a time. */
const longest = 1_000_000;

/** Puts what the file holds in place of all that the database holds, or fails and changes nothing. */
export async function loadDatabase(file: string): Promise<void> {
  const known = await tables();
  await transaction(async () => {
    await query(`truncate ${known.map(({ name }) => name).join(', ')}`);
    await pipeline(createReadStream(file), createGunzip(), (text: AsyncIterable<Buffer>) =>
      store(createInterface({ input: Readable.from(text) }), known),
    );
    for (const { name, counter } of known) {
      if (!counter) continue;
      const next = `(select coalesce(max("${counter}"), 0) + 1 from ${name})`;
      await query(`select setval(pg_get_serial_sequence($1, $2), ${next}, false)`, [name, counter]);
    }
  });
}

async function store(lines: AsyncIterable<string>, known: readonly Table[]): Promise<void> {
  let table: Table | undefined;
  let rows: string[] = [];
  let length = 0;
  const storeRows = async () => {
    if (table && rows.length > 0) {
      await query(
        `insert into ${table.name} (${table.columns}) overriding system value
         select ${table.columns} from json_populate_recordset(null::${table.name}, $1::json)`,
        [`[${rows.join()}]`],
      );
    }
    rows = [];
    length = 0;
  };
  for await (const line of lines) {
    if (line.startsWith('"')) {
      await storeRows();
      table = known.find(({ name }) => name === JSON.parse(line));
      if (!table) throw new Error(`This version of the program has no table ${line}`);
    } else {
      rows.push(line);
      length += line.length;
      if (length > longest) await storeRows();
    }
  }
  await storeRows();
}
