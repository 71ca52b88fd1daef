import { parseArgs } from 'node:util';
import { addDemo } from '../src/app/demo/demo.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { desktop, openPage, phone, startProgram } from '../test/program';

// Shows what a signed-in coach sees: npx tsx scripts/look.ts /path out.png [--phone] [--signed-out] [--full]
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { phone: { type: 'boolean' }, 'signed-out': { type: 'boolean' }, full: { type: 'boolean' } },
});
const [path = '/', file = 'look.png'] = positionals;

const program = await startProgram();
const browser = await launchChromium();
const { coachId, teamId } = await addDemo();
const page = await openPage(browser, program.url, {
  // The demonstration's team has another id each time.
  path: path.replace(':teamId', teamId),
  size: values.phone ? phone : desktop,
  userId: values['signed-out'] ? undefined : coachId,
  onOpen: (opened) => {
    opened.on('console', (message) => message.type() === 'error' && console.error(message.text()));
    opened.on('pageerror', (error) => console.error(error.stack));
  },
});
await page.waitForLoadState('networkidle');
await page.waitForTimeout(1000);
await page.screenshot({ path: file, fullPage: values.full });
console.log(`${page.url()} is in ${file}`);
await browser.close();
await program.stop();
