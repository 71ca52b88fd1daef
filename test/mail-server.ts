import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll } from 'vitest';

export interface TakenMail {
  from: string;
  to: string[];
  /** With its headers. */
  content: string;
}

interface MailServer {
  url: () => string;
  /** What it has taken since it was last asked. */
  taken: () => TakenMail[];
  /**
   * From now on it is like this: "hanging up" means that it takes a mail and breaks the link before it says so, "silent" that it
   * says nothing until it is something else.
   */
  be: (state: 'working' | 'away' | 'hanging up' | 'silent') => void;
}

/** Gives the tests of a file a mail server that knows nobody called "unknown", and looks at length through large mails. */
export function useMailServer(): MailServer {
  const taken: TakenMail[] = [];
  const ignored: Socket[] = [];
  let state: Parameters<MailServer['be']>[0] = 'working';
  const server = createServer(async (socket) => {
    // Whoever has hung up is told nothing more.
    socket.on('error', () => {});
    if (state === 'away') return socket.destroy();
    if (state === 'silent') return ignored.push(socket);
    const say = (line: string) => socket.write(`${line}\r\n`);
    let mail: TakenMail = { from: '', to: [], content: '' };
    let inContent = false;
    say('220 ready');
    for await (const line of createInterface(socket)) {
      if (inContent && line !== '.') mail.content += `${line}\n`;
      else if (inContent) {
        inContent = false;
        taken.push(mail);
        if (state === 'hanging up') return socket.destroy();
        if (mail.content.includes('Subject: Large')) await pause(300);
        mail = { from: '', to: [], content: '' };
        say('250 taken');
      } else if (line.startsWith('MAIL FROM:')) {
        mail.from = line.slice(10);
        say('250 ok');
      } else if (line.startsWith('RCPT TO:')) {
        mail.to.push(line.slice(8));
        say(line.includes('unknown') ? '550 no such mailbox' : '250 ok');
      } else if (line === 'DATA') {
        inContent = true;
        say('354 go on');
      } else if (line === 'QUIT') socket.end('221 bye\r\n');
      else say('250 ok');
    }
    return undefined;
  });

  beforeAll(async () => void (await once(server.listen(0, '127.0.0.1'), 'listening')));
  afterAll(() => void server.close());

  return {
    url: () => `smtp://127.0.0.1:${(server.address() as AddressInfo).port}`,
    taken: () => taken.splice(0),
    be: (next) => {
      state = next;
      for (const socket of ignored.splice(0)) socket.destroy();
    },
  };
}
