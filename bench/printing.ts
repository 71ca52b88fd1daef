import { addDemo } from '../src/app/demo/demo.server';
import { printReport } from '../src/model/report-delivery/printer.server';
import { knownOf, reportOf } from '../src/model/report-delivery/report-runs.server';
import { pdfOf } from '../src/platform/browser/browser.server';
import { crowd } from '../test/crowd';
import { startProgram } from '../test/program';
import { type Measurement, timeOf } from './measurement';

/** The daily report of a team with 60 players is printed, beside a page of the same server with nothing on it. */
export async function measurePrinting(): Promise<Measurement[]> {
  const program = await startProgram();
  try {
    const { coachId, teamId } = await addDemo({ sensors: false });
    await crowd(teamId, coachId);
    const known = await knownOf({ teamId, coachId, due: new Date() });
    const page = known && (await reportOf.daily(known))?.page;
    if (!page) throw new Error('There is no report');
    const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
    for (let time = 0; time < 6; time++) {
      best.ours = Math.min(best.ours, await timeOf(() => printReport(page, coachId)));
      best.raw = Math.min(best.raw, await timeOf(() => pdfOf('/health', { until: 'body' })));
    }
    // Two hundred reports that are due at seven are printed two at a time, and are to be there within ten minutes.
    return [{ what: 'the PDF of a daily report', ...best, unit: 'ms', aim: 3000 }];
  } finally {
    await program.stop();
  }
}
