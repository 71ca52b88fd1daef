/*
 * Sends mails, texts and push notices through the real senders to small servers on this machine,
 * and looks at what arrives there, what lands in the outbox and how failures read. Tests first set
 * the environment with `configure`, which decides whether a message leaves or is kept as a file.
 * The servers record requests in arrays that the tests compare, and a path, a device token or a
 * shared variable chooses how they answer. Some of these arrays and counters carry over from test
 * to test, so the order within the push groups matters.
 */
import { generateKeyPairSync, type KeyObject, verify } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage } from 'node:http';
import { createServer as createHttp2Server } from 'node:http2';
import { type AddressInfo, connect, createServer as createSocketServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { useMailServer } from '../../../test/mail-server';
import { readSettings, useSettings } from '../settings.server';
import { MayHaveArrived, sendMail } from './mail.server';
import { Refused } from './not-taken.server';
import { sendPush } from './push.server';
import { silence } from './silence.server';
import { sendText } from './text.server';

let dataDir = '';
const servers: Server[] = [];

beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'outgoing-'));
});
afterEach(async () => {
  // Settings keep pointing at the same folder, so without this `outbox()` would also give the
  // messages of earlier tests.
  await rm(join(dataDir, 'outbox'), { recursive: true, force: true });
  vi.restoreAllMocks();
});
afterAll(async () => {
  for (const server of servers) server.close();
  await rm(dataDir, { recursive: true });
});

/**
 * `dataDir` is empty until the first `beforeAll` has run, so this has to be called from a hook or
 * a test, not straight from a `describe` body. What a test leaves out counts too: without
 * SEND_EXTERNAL_EMAIL the server behaves as one outside production.
 */
const configure = (environment: NodeJS.ProcessEnv) => useSettings(readSettings({ DATA_DIR: dataDir, ...environment }));

/** Starts the server of an outside service and gives the part of its address that follows the protocol. */
async function listen(server: Server): Promise<string> {
  servers.push(server);
  // Port 0 lets the system choose a free one, which is known once the server is listening.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * File names begin with the time of the message, so sorting them gives the order of sending. A
 * folder that was never made counts as an empty outbox.
 */
async function outbox(): Promise<unknown[]> {
  const folder = join(dataDir, 'outbox');
  const files = await readdir(folder).catch(() => []);
  return Promise.all(files.sort().map(async (file) => JSON.parse(await readFile(join(folder, file), 'utf8'))));
}

const patienceOf = (milliseconds: number) => {
  // The real function is kept before the spy replaces it, or the replacement would call itself
  // without end. Whatever time the sender asks for, it gets `milliseconds`, until `afterEach`
  // restores the mocks.
  const timeout = AbortSignal.timeout;
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout(milliseconds));
};

describe('the outbox', () => {
  beforeEach(() => {
    // Messages may leave here, so it is the lack of a service alone that brings them to the
    // outbox.
    configure({ SEND_EXTERNAL_EMAIL: 'true' });
  });

  test('takes every message when there is no service', async () => {
    // One file is text and stays readable in the outbox. The other holds bytes that JSON can't
    // carry as text, so 37, 80, 0, 255 become "JVAA/w==" in base64.
    const attachments = [
      { filename: 'a.csv', content: 'Åsa,5', contentType: 'text/csv' },
      { filename: 'b.pdf', content: Uint8Array.of(37, 80, 0, 255) },
    ];
    const payload = { action: 'newAnnouncement' };
    await sendMail({ to: 'ann@club.example', subject: 'Report', text: 'Attached', attachments });
    await sendText({ to: '+12025550123', body: 'Code: 123456', kind: 'account' });
    await sendPush({ token: 'phone', service: 'APN', title: 'Hello', text: 'world', badge: 1, payload });

    // The three are sent within moments of each other, yet their order can be relied on, since
    // `keepInOutbox` gives each a later time than the one before.
    expect(await outbox()).toEqual([
      {
        kind: 'mail',
        to: 'ann@club.example',
        subject: 'Report',
        body: 'Attached',
        attachments: [attachments[0], { filename: 'b.pdf', content: 'JVAA/w==', encoding: 'base64' }],
      },
      { kind: 'text', to: '+12025550123', body: 'Code: 123456' },
      { kind: 'push', to: 'phone', subject: 'Hello', body: 'world', service: 'APN', badge: 1, payload },
    ]);
  });

  test('is closed to other users of the machine', async () => {
    await sendText({ to: '+12025550123', body: 'Code: 123456', kind: 'account' });
    const folder = join(dataDir, 'outbox');
    const [file = ''] = await readdir(folder);
    // The mask 0o077 keeps the rights of the group and of others. A folder with 0o700 and a file
    // with 0o600 both leave 0.
    const modes = await Promise.all([folder, join(folder, file)].map(async (path) => (await stat(path)).mode & 0o077));
    expect(modes).toEqual([0, 0]);
  });
});

describe('mail', () => {
  const server = useMailServer();
  beforeEach(() => {
    server.be('working');
    // Called to drop what earlier tests left behind. A mail taken just before the server hung up,
    // for example, would otherwise be counted by the next test.
    server.taken();
  });

  const mail = { to: 'ann@club.example', subject: 'Grüße', text: 'Hello Ann', html: '<b>Hello</b>' };

  test('reaches its server with its files', async () => {
    configure({ MAIL_URL: server.url(), MAIL_FROM: 'Team <team@club.example>', SEND_EXTERNAL_EMAIL: 'true' });
    await sendMail({ ...mail, attachments: [{ filename: 'r.pdf', content: Uint8Array.of(37, 80, 0, 255) }] });

    const [arrived, ...more] = server.taken();
    expect(arrived).toMatchObject({ from: '<team@club.example>', to: ['<ann@club.example>'] });
    expect(more).toEqual([]);
    // The subject has letters outside ASCII, so it travels encoded, and the four bytes of the file
    // show up as the same base64 as in the outbox.
    for (const part of ['Subject: =?UTF-8?', 'Hello Ann', '<b>Hello</b>', 'filename=r.pdf', 'JVAA/w==']) {
      expect(arrived?.content).toContain(part);
    }
    expect(await outbox()).toEqual([]);
  });

  test('goes out outside production only about accounts, or to the developers', async () => {
    configure({ MAIL_URL: server.url(), DEV_EMAIL: 'dev@club.example' });
    // Of the three mails this one stays behind: it has no kind and its address isn't DEV_EMAIL.
    // The next leaves for its kind, the last for its address.
    await sendMail(mail);
    await sendMail({ ...mail, kind: 'account' });
    await sendMail({ ...mail, to: 'dev@club.example' });
    expect(server.taken().map(({ to }) => to)).toEqual([['<ann@club.example>'], ['<dev@club.example>']]);
    expect(await outbox()).toMatchObject([{ to: 'ann@club.example', subject: 'Grüße' }]);
  });

  test('a text that pretends to be one address reaches no second one', async () => {
    configure({ MAIL_URL: server.url(), SEND_EXTERNAL_EMAIL: 'true' });
    // Whether the server takes or refuses such an address doesn't matter here, so a failure is
    // swallowed. What counts is that no envelope names the second receiver.
    await sendMail({ ...mail, to: 'ann@club.example, eve@club.example\r\nBcc: eve@club.example' }).catch(() => {});
    const receivers = server.taken().flatMap(({ to }) => to);
    expect(receivers.filter((to) => to === '<eve@club.example>')).toEqual([]);
  });

  test('tells what became of it when it isn’t taken, and the log whose it was', async () => {
    configure({ MAIL_URL: server.url(), SEND_EXTERNAL_EMAIL: 'true' });
    const ann = { ...mail, whose: 'user ann' };
    // The server answers the address with a refusal, which becomes a `Failure` with a reason for
    // the sender. The server's own words and the owner are in its cause.
    const refused = sendMail({ ...ann, to: 'unknown@club.example' });
    await expect(refused).rejects.toMatchObject({
      reason: 'The mail server refuses the address unknown@club.example.',
      cause: { message: expect.stringMatching(/^The mail server .* user ann: .*no such mailbox/) },
    });

    server.be('hanging up');
    // The connection breaks after the content has gone out and before an answer with a code, so
    // the mail may have arrived. A server that is away breaks it earlier, and the plain error
    // comes instead.
    await expect(sendMail(ann)).rejects.toBeInstanceOf(MayHaveArrived);
    server.be('away');
    await expect(sendMail(ann)).rejects.toThrow(/^The mail server .* user ann: Connection closed/);

    // It accepts connections and never says a word. The limit in the address replaces the ten
    // seconds of `patience`, so the test needn't wait that long.
    const silent = await listen(createSocketServer());
    configure({ MAIL_URL: `smtp://${silent}?greetingTimeout=100`, SEND_EXTERNAL_EMAIL: 'true' });
    await expect(sendMail(mail)).rejects.toThrow(/greeting/i);

    // Nothing is expected to listen on port 1, so the connection itself is refused.
    configure({ MAIL_URL: 'smtp://127.0.0.1:1', SEND_EXTERNAL_EMAIL: 'true' });
    await expect(sendMail(mail)).rejects.toThrow('ECONNREFUSED');
    // A mail that failed on its way out isn't put in the outbox instead: the caller learns of it
    // by the error alone.
    expect(await outbox()).toEqual([]);
  });

  test('in a job waits for a server that looks through it at length, so that it isn’t sent twice', async () => {
    configure({ MAIL_URL: server.url(), SEND_EXTERNAL_EMAIL: 'true' });
    const large = { ...mail, subject: 'Large' };
    // With 100 milliseconds of patience the sender gives up while the server still has the mail,
    // although it takes it in the end. The second call waits for the answer, and the two mails
    // counted below are one from each call.
    await expect(sendMail(large, 100)).rejects.toBeInstanceOf(MayHaveArrived);
    await sendMail(large, silence.queued);
    expect(server.taken()).toHaveLength(2);
  });
});

describe('text messages', () => {
  let arrived: { body: unknown; headers: IncomingMessage['headers'] }[] = [];
  let host = '';

  beforeAll(async () => {
    const server = createServer(async (request, response) => {
      // Noted before the path is looked at, so a request that gets no answer is recorded as well.
      arrived.push({ body: JSON.parse(await text(request)), headers: request.headers });
      if (request.url === '/silent') return;
      // The redirect leads to "/", which answers 201. A sender that followed it would report
      // success, so the test for "moved" notices that.
      response.writeHead(request.url === '/refusing' ? 402 : request.url === '/moved' ? 302 : 201, { location: '/' });
      // The answer repeats the message on purpose, so that a failure quoting the service's answer
      // would give the code away.
      response.end('Code: 123456');
    });
    host = await listen(server);
  });
  beforeEach(() => {
    arrived = [];
  });

  const message = { to: '+12025550123', body: 'Code: 123456' };

  test('reach their service, with its password in a header', async () => {
    // An @ within a password has to be written as %40 in an address. The header must hold the
    // decoded form, "club:s@fe".
    configure({ TEXT_URL: `http://club:s%40fe@${host}/`, TEXT_FROM: '+1202', SEND_EXTERNAL_EMAIL: 'true' });
    await sendText(message);
    const headers = { authorization: `Basic ${btoa('club:s@fe')}`, 'content-type': 'application/json' };
    expect(arrived).toMatchObject([{ body: { ...message, from: '+1202' }, headers }]);
  });

  test('go out outside production only with sign-in codes', async () => {
    configure({ TEXT_URL: `http://${host}/` });
    await sendText({ to: '+1', body: 'New survey' });
    await sendText({ ...message, kind: 'account' });
    expect(arrived).toMatchObject([{ body: message }]);
    expect(await outbox()).toEqual([{ kind: 'text', to: '+1', body: 'New survey' }]);
  });

  test.each([
    ['refusing', /402/],
    ['moved', /302/],
    ['silent', /silent/],
  ])('tell when the service is %s, without the message or the password', async (path, reason) => {
    // Needed for the silent service, which would otherwise hold the test for the full patience.
    // The other two answer well within 200 milliseconds.
    patienceOf(200);
    configure({ TEXT_URL: `http://club:secret@${host}/${path}`, SEND_EXTERNAL_EMAIL: 'true' });
    // Turns the rejection into a value, so that both message and stack can be read. If the sending
    // succeeds, `unreachable` throws, and the second handler doesn't catch that.
    const failure: Error = await sendText(message).then(
      () => expect.unreachable(),
      (error) => error,
    );
    expect(failure.message).toMatch(reason);
    expect(failure.stack).not.toMatch(/123456|secret/);
  });
});

/** The claims of a token, once its signature has been found right. */
function checked(token: string, publicKey: KeyObject): Record<string, unknown> {
  const [header = '', claims = '', signature = ''] = token.split('.');
  // Signatures of ES256 tokens are the two bare numbers side by side, not the DER form that Node
  // expects by default. For RSA keys the option has no effect.
  const key = { key: publicKey, dsaEncoding: 'ieee-p1363' } as const;
  // The signature covers the two encoded parts with their dot, exactly as sent, so they are
  // checked before being decoded.
  expect(verify('sha256', Buffer.from(`${header}.${claims}`), key, Buffer.from(signature, 'base64url'))).toBe(true);
  const read = (part: string) => JSON.parse(Buffer.from(part, 'base64url').toString());
  return { ...read(header), ...read(claims) };
}

const inFile = (key: KeyObject) => key.export({ type: 'pkcs8', format: 'pem' }).toString();

const payload = { action: 'loadSurvey', surveyId: 's1', surveyInstanceId: 'i1' };
const notice = { title: 'New Survey Available', text: 'Click here to start survey', badge: 1, payload };

describe("Google's push service", () => {
  const keys = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const push = { ...notice, token: 'android', service: 'GCM' } as const;
  const passes: Record<string, unknown>[] = [];
  const arrived: unknown[] = [];
  let environment: NodeJS.ProcessEnv;
  // The tests change these two to make the service refuse a notice or a pass, and must set them
  // back to 200 for what follows.
  let answer = 200;
  let passAnswer = 200;

  beforeAll(async () => {
    const server = createServer(async (request, response) => {
      const body = await text(request);
      if (request.url === '/token') {
        response.statusCode = passAnswer;
        // Requests for a pass are counted even when they are answered with 400, so the number in a
        // pass tells how often one was asked for.
        passes.push(checked(new URLSearchParams(body).get('assertion') ?? '', keys.publicKey));
        response.end(JSON.stringify({ access_token: `pass ${passes.length}`, expires_in: 3600 }));
      } else {
        arrived.push({ url: request.url, pass: request.headers.authorization, ...JSON.parse(body) });
        response.writeHead(answer).end('{}');
      }
    });
    const url = `http://${await listen(server)}`;
    const file = join(dataDir, 'google.json');
    const account = { client_email: 'push@club.example', project_id: 'club', private_key: inFile(keys.privateKey) };
    // `token_uri` sends the exchange of the key to this server as well. Without it the default
    // address of Google would be asked.
    await writeFile(file, JSON.stringify({ type: 'service_account', token_uri: `${url}/token`, ...account }));
    environment = { GOOGLE_PUSH_CREDENTIALS: file, GOOGLE_PUSH_URL: url };
  });

  test('gets each notice, all with one pass until it refuses that', async () => {
    configure({ ...environment, SEND_EXTERNAL_EMAIL: 'true' });
    // Both start before there is a pass, and still a single request for one is made, which the two
    // then share.
    await Promise.all([sendPush(push), sendPush(push)]);
    expect(passes).toMatchObject([{ alg: 'RS256', iss: 'push@club.example' }]);
    expect(arrived).toHaveLength(2);
    expect(arrived[0]).toEqual({
      url: '/v1/projects/club/messages:send',
      pass: 'Bearer pass 1',
      message: {
        token: 'android',
        notification: { title: push.title, body: push.text },
        data: payload,
        android: { priority: 'high', notification: { notification_count: 1 } },
      },
    });

    // The refusal makes the sender forget pass 1. The next push asks for the second, which is
    // denied, and the last gets "pass 3".
    answer = 401;
    await expect(sendPush(push)).rejects.toThrow(Refused);
    answer = 200;
    // That there is no pass says nothing against the phone.
    passAnswer = 400;
    await expect(sendPush(push)).rejects.not.toThrow(Refused);
    passAnswer = 200;
    await sendPush(push);
    expect(arrived.at(-1)).toMatchObject({ pass: 'Bearer pass 3' });
  });

  test('gets nothing from a server that is not in production', async () => {
    configure(environment);
    // The list still holds the notices of the test before, so the comparison is with its length
    // and not with zero.
    const before = arrived.length;
    await sendPush(push);
    expect(arrived).toHaveLength(before);
    expect(await outbox()).toMatchObject([{ kind: 'push', to: 'android', payload }]);
  });
});

describe("Apple's push service", () => {
  const keys = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const push = { ...notice, token: 'iphone', service: 'APN', sound: 'default' } as const;
  const arrived: Record<string, unknown>[] = [];
  let connections = 0;
  let isDead = false;

  beforeAll(async () => {
    const server = createHttp2Server();
    server.on('session', () => connections++);
    server.on('stream', async (stream, headers) => {
      // A sender that gives up may reset its stream, and an error event without a listener would
      // end the whole test run.
      stream.on('error', () => {});
      const path = headers[':path'] ?? '';
      arrived.push({ ...headers, body: JSON.parse(await text(stream)) });
      // The path ends with the device token, so a test picks the behaviour by its token: "silent"
      // gets no answer, "gone" a 410.
      if (path.endsWith('silent')) return;
      const gone = path.endsWith('gone');
      stream.respond({ ':status': gone ? 410 : 200 });
      stream.end(gone ? '{"reason":"Unregistered"}' : '');
    });
    const service = Number((await listen(server)).split(':')[1]);
    // A relay between sender and service, for which APPLE_PUSH_URL holds the address. It can make
    // a connection go dead without closing it, which the service itself couldn't imitate as
    // simply.
    const network = createSocketServer((socket) => {
      const onward = connect(service, '127.0.0.1');
      // While `isDead` is set, what the sender writes is thrown away and the socket stays open, so
      // nothing but the missing replies tells the sender.
      socket.on('data', (sent) => isDead || onward.write(sent));
      onward.pipe(socket);
      for (const end of [socket, onward]) end.on('error', () => {}).on('close', () => onward.destroy());
    });
    const url = `http://${await listen(network)}`;
    const file = join(dataDir, 'apple.p8');
    await writeFile(file, inFile(keys.privateKey));
    configure({
      SEND_EXTERNAL_EMAIL: 'true',
      APPLE_PUSH_KEY: file,
      APPLE_PUSH_KEY_ID: 'KEY1',
      APPLE_PUSH_TEAM_ID: 'TEAM1',
      APPLE_PUSH_TOPIC: 'example.club',
      APPLE_PUSH_URL: url,
    });
  });

  test('gets each notice over one connection', async () => {
    await Promise.all([sendPush(push), sendPush(push)]);
    // This connection stays open for the following tests, and the last one counts on it being the
    // first of two.
    expect(connections).toBe(1);
    expect(arrived).toHaveLength(2);
    expect(arrived[0]).toMatchObject({
      ':method': 'POST',
      ':path': '/3/device/iphone',
      'apns-topic': 'example.club',
      body: { aps: { alert: { title: push.title, body: push.text }, badge: 1, sound: 'default' }, ...payload },
    });
    const pass = String(arrived[0]?.authorization).replace('bearer ', '');
    expect(checked(pass, keys.publicKey)).toMatchObject({ alg: 'ES256', kid: 'KEY1', iss: 'TEAM1' });
  });

  test('tells when a phone is gone, or no answer comes', async () => {
    // The status comes from the answer's header and the word after it from the JSON body.
    await expect(sendPush({ ...push, token: 'gone', whose: 'player leo' })).rejects.toThrow(
      "Apple's push service doesn't take a message for player leo: 410 Unregistered",
    );
    await expect(sendPush({ ...push, token: 'silent' }, 100)).rejects.toThrow('silent');
  });

  test('is asked over another connection when the old one is dead', async () => {
    isDead = true;
    // Has to come before the push, so that the sender's timers are the fake ones. Just timeouts
    // and intervals are replaced: the sockets still need the real event loop.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
    // The expectation is attached before time moves on, so the rejection finds a handler when it
    // comes. The word "dead" sets it apart from a service that merely keeps silent.
    const waiting = expect(sendPush(push, silence.queued)).rejects.toThrow('dead');
    await vi.advanceTimersByTimeAsync(20_000);
    await waiting;
    vi.useRealTimers();

    isDead = false;
    await sendPush(push);
    // One from the first test and one opened for this push. Had the sender kept the dead
    // connection, the count would still be 1.
    expect(connections).toBe(2);
  });
});

// The first path can't be read at all. The file package.json can, but it is neither a service
// account nor a private key, so the other two rows reach the later checks. Each expected text is a
// part of the message, not the whole.
test.each([
  [{ APPLE_PUSH_KEY: '/nowhere.p8' }, 'APPLE_PUSH_KEY must name a file that can be read'],
  [{ GOOGLE_PUSH_CREDENTIALS: 'package.json' }, 'GOOGLE_PUSH_CREDENTIALS must name the key file of a service account'],
  [{ APPLE_PUSH_KEY: 'package.json' }, 'APPLE_PUSH_KEY must name a file with a private key'],
])('wrong credentials stop the start: %j', (environment, message) => {
  expect(() => readSettings(environment)).toThrow(message);
});
