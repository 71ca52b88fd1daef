import { parseArgs } from 'node:util';
import type { Page } from 'playwright-core';
import { addDemo } from '../src/app/demo/demo.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { startGallery } from '../test/gallery';
import { desktop, openPage, phone, startProgram } from '../test/program';

// Shows what a signed-in coach sees: npx tsx scripts/look.ts /path out.png [--phone] [--signed-out] [--full]
// With --gallery it shows a page of the developers' gallery of widgets: npx tsx scripts/look.ts charts out.png --gallery
// With a name that ends in .pdf it prints.
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    phone: { type: 'boolean' },
    'signed-out': { type: 'boolean' },
    full: { type: 'boolean' },
    gallery: { type: 'boolean' },
  },
});
const [path = '/', file = 'look.png'] = positionals;
const size = values.phone ? phone : desktop;

const browser = await launchChromium();
const { page, stop } = await (values.gallery ? openGallery() : openProgram());
await page.waitForLoadState('networkidle');
await page.waitForTimeout(1000);
if (file.endsWith('.pdf')) await page.pdf({ path: file, format: 'A4', printBackground: true });
else await page.screenshot({ path: file, fullPage: values.full || values.gallery });
console.log(`${page.url()} is in ${file}`);
await browser.close();
await stop();

async function openProgram() {
  const program = await startProgram();
  const { coachId, teamId } = await addDemo();
  const page = await openPage(browser, program.url, {
    // The demonstration's team has another id each time.
    path: path.replace(':teamId', teamId),
    size,
    userId: values['signed-out'] ? undefined : coachId,
    onOpen: showErrors,
  });
  return { page, stop: program.stop };
}

async function openGallery() {
  const gallery = await startGallery();
  return { page: await gallery.open(browser, path, { size, onOpen: showErrors }), stop: gallery.stop };
}

function showErrors(opened: Page) {
  opened.on('console', (message) => message.type() === 'error' && console.error(message.text()));
  opened.on('pageerror', (error) => console.error(error.stack));
}
