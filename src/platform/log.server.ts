/** One line a message, to the process's own output, where whatever runs the server collects it. */
export const log = {
  info: (text: string): void => write(process.stdout, text),
  error: (text: string, error?: unknown): void =>
    write(process.stderr, error === undefined ? text : `${text}: ${describe(error)}`),
};

function write(to: NodeJS.WriteStream, text: string): void {
  to.write(`${new Date().toISOString()} ${text}\n`);
}

function describe(error: unknown): string {
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}
