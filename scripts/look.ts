import { writeFile } from 'node:fs/promises';
import { parseArgs } from 'node:util';
import type { Page } from 'playwright-core';
import { addDemo } from '../src/app/demo/demo.server';
import { announcements } from '../src/model/messages/records.server';
import { groups, players, users } from '../src/model/people/records.server';
import { transmitterOf } from '../src/model/people/roster';
import { Player } from '../src/model/roster/player.server';
import { teamSessions, teamSessionTags } from '../src/model/sessions/records.server';
import { surveyInstances, surveys } from '../src/model/surveys/records.server';
import { newLogin } from '../src/platform/accounts/logins.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { crowd } from '../test/crowd';
import { startGallery } from '../test/gallery';
import { asPhoneApp } from '../test/phone-app';
import { desktop, openPage, startProgram, phone as usualPhone } from '../test/program';
import { runSession } from '../test/running-session';
import { train } from '../test/training';

// Shows what a signed-in coach sees: npx tsx scripts/look.ts /path out.png [--phone] [--signed-out] [--full]
// In a path :teamId, :playerId, :groupId, :surveyId, :instanceId (an open survey), :teamSessionId, :plannedSessionId, :tagId (a
// drill of the catalogue) and :announcementId stand for records of the demonstration.
// --player shows what that player's phone shows. With --app it is the phone app, and the team's transmitters are around it.
// --crowd gives the team 60 players with long names, --new takes its past away, --empty all players too, and --offline breaks
// the link at the end. With --from-home too it breaks on the home screen, from where the coach goes on to the others.
// --sheet puts several screens on one picture, each on a phone and a desktop: look.ts --sheet out.png /path1 /path2 …
// --width 360 shows a phone that narrow, --large letters twice as large, --contrast the system's high contrast.
// :liveSessionId stands for a session in which the team trains right now.
// --operator shows what an operator sees.
// --live has the team train, with a gateway at the field, and --tap "View Live" taps what is named so, one after another.
// With --gallery it shows a page of the developers' gallery of widgets: npx tsx scripts/look.ts charts out.png --gallery
// With a name that ends in .pdf it prints.
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    phone: { type: 'boolean' },
    'signed-out': { type: 'boolean' },
    full: { type: 'boolean' },
    crowd: { type: 'boolean' },
    new: { type: 'boolean' },
    empty: { type: 'boolean' },
    offline: { type: 'boolean' },
    'from-home': { type: 'boolean' },
    player: { type: 'boolean' },
    app: { type: 'boolean' },
    operator: { type: 'boolean' },
    live: { type: 'boolean' },
    tap: { type: 'string', multiple: true, default: [] },
    sheet: { type: 'string' },
    gallery: { type: 'boolean' },
    width: { type: 'string', default: `${usualPhone.width}` },
    large: { type: 'boolean' },
    contrast: { type: 'boolean' },
  },
});
const phone = { ...usualPhone, width: Number(values.width) };

const browser = await launchChromium(values.large ? ['--blink-settings=defaultFontSize=32'] : []);
const { open, addressOf, stop } = await (values.gallery ? openGallery() : openProgram());
if (values.sheet) {
  const pictures: Buffer[] = [];
  for (const path of positionals) {
    for (const size of [phone, desktop]) {
      const page = await look(path, size);
      pictures.push(await page.screenshot());
      await page.context().close();
    }
  }
  await writeSheet(values.sheet, pictures);
} else {
  const [path = '/', file = 'look.png'] = positionals;
  const page = await look(path, values.phone ? phone : desktop);
  if (file.endsWith('.pdf')) await page.pdf({ path: file, preferCSSPageSize: true, printBackground: true });
  else await page.screenshot({ path: file, fullPage: values.full || values.gallery });
  console.log(`${page.url()} is in ${file}`);
}
await browser.close();
await stop();
process.exit();

async function look(path: string, size: typeof phone): Promise<Page> {
  const isFromHome = values['from-home'];
  const page = await open(isFromHome ? '/' : path, size);
  await page.waitForLoadState('networkidle');
  await page.waitForTimeout(1000);
  // What the screen shows may take longer on a busy machine.
  await page
    .waitForFunction(() => !document.querySelector('[role="status"] [role="progressbar"]'))
    .catch(console.error);
  if (isFromHome) {
    await codeIsHere(page);
    await page.context().setOffline(true);
    await page.evaluate((address) => {
      history.pushState({ depth: 1 }, '', address);
      dispatchEvent(new PopStateEvent('popstate'));
    }, addressOf(path));
  }
  for (const name of values.tap) {
    await page.getByRole('button', { name, exact: true }).first().click();
    await page.waitForTimeout(3000);
  }
  if (values.offline) {
    await page.context().setOffline(true);
    await page.waitForTimeout(1500);
  }
  return page;
}

/** Screens that may come next load ahead, one after the other. */
async function codeIsHere(page: Page): Promise<void> {
  let last = Date.now();
  page.on('response', () => {
    last = Date.now();
  });
  while (Date.now() - last < 5000) await page.waitForTimeout(500);
}

/** A phone and a desktop a screen, side by side. */
async function writeSheet(file: string, pictures: readonly Buffer[]): Promise<void> {
  const images = pictures.map(
    (picture) => `<img height="700" src="data:image/png;base64,${picture.toString('base64')}">`,
  );
  const page = await browser.newPage({ viewport: { width: 1480, height: 700 } });
  await page.setContent(
    `<body style="margin:6px;background:#888;display:flex;flex-wrap:wrap;gap:6px">${images.join('')}`,
  );
  await writeFile(file, await page.screenshot({ fullPage: true }));
  console.log(`${pictures.length} pictures are in ${file}`);
}

async function openProgram() {
  const gatewayKey = 'of the simulation';
  const program = await startProgram({ GATEWAY_KEY: gatewayKey });
  const { coachId, teamId } = await addDemo({ season: !values.new && !values.empty });
  const [[player], [group], [survey], [instance], [session], [planned], [tag], [announcement]] = await Promise.all([
    players.find({ teams: teamId }, { sort: { lastName: 1 } }),
    groups.find({ teams: teamId }),
    surveys.find({ teamId }),
    surveyInstances.find({ complete: false }, { sort: { created: -1 } }),
    teamSessions.find({ teamId, completedAt: { $ne: null } }, { sort: { date: -1 }, limit: 1 }),
    teamSessions.find({ teamId, startedAt: null }, { sort: { date: 1 }, limit: 1 }),
    teamSessionTags.find({ teamId }),
    announcements.find({ teamId }, { sort: { created: -1 } }),
  ]);
  if (values.crowd) await crowd(teamId, coachId);
  const liveSessionId = positionals.some((path) => /liveteamstats|:liveSessionId/.test(path))
    ? await runSession(program.url, { coachId, teamId })
    : undefined;
  if (values.live) void train({ url: program.url, login: { resume: (await newLogin(coachId)).token }, gatewayKey });
  const ids = {
    teamId,
    playerId: player?._id,
    groupId: group?._id,
    surveyId: survey?._id,
    instanceId: instance?._id,
    teamSessionId: session?._id,
    plannedSessionId: planned?._id,
    tagId: tag?._id,
    announcementId: announcement?._id,
    liveSessionId,
  };
  if (values.operator) await users.updateOne({ _id: coachId }, { $set: { role: 'brovik-admin' } });
  if (values.empty)
    await Promise.all((await players.find({ teams: teamId })).map(({ _id }) => Player.removePlayer(_id)));
  const transmitters = (await players.find({ teams: teamId })).flatMap((worn) => transmitterOf(worn) ?? []);
  const addressOf = (path: string) =>
    path.replace(/:(\w+)/g, (part, name: string) => ids[name as keyof typeof ids] ?? part);
  const open = (path: string, size: typeof phone) =>
    openPage(browser, program.url, {
      path: addressOf(path),
      size,
      userId: values['signed-out'] || values.player ? undefined : coachId,
      onOpen: async (opened) => {
        await prepare(opened);
        if (values.app) await asPhoneApp(opened, { transmitters, scale: 73 });
        if (values.player) await opened.addInitScript((id) => localStorage.setItem('playerId', id), ids.playerId ?? '');
      },
    });
  return { open, addressOf, stop: program.stop };
}

async function openGallery() {
  const gallery = await startGallery();
  return {
    open: (path: string, size: typeof phone) => gallery.open(browser, path, { size, onOpen: prepare }),
    addressOf: (path: string) => path,
    stop: gallery.stop,
  };
}

async function prepare(opened: Page) {
  if (values.contrast) await opened.emulateMedia({ forcedColors: 'active', colorScheme: 'dark' });
  opened.on('console', (message) => message.type() === 'error' && console.error(message.text()));
  opened.on('pageerror', (error) => console.error(error.stack));
}
