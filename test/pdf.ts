/*
 * Reads the text and the size of each page out of a PDF, be it given as bytes or printed from a
 * browser's page.
 */
import type { Page } from 'playwright-core';
import { extractText, getDocumentProxy } from 'unpdf';

export interface Pdf {
  /** Each page's text. */
  pages: string[];
  /** Each page's width and height, in inches. */
  sizes: [width: number, height: number][];
}

export async function readPdf(data: Uint8Array): Promise<Pdf> {
  // pdf.js wants a plain `Uint8Array`, and Playwright gives a `Buffer`.
  const file = await getDocumentProxy(new Uint8Array(data));
  const { text } = await extractText(file);
  const sizes = await Promise.all(
    text.map(async (_, index): Promise<[number, number]> => {
      // Pages count from 1, and `view` is in points: 612 by 792 gives 8.5 by 11 inches.
      const [left = 0, top = 0, right = 0, bottom = 0] = (await file.getPage(index + 1)).view;
      return [(right - left) / 72, (bottom - top) / 72];
    }),
  );
  return { pages: text, sizes };
}

/** A page as it prints. */
export const printed = async (page: Page): Promise<Pdf> =>
  readPdf(await page.pdf({ preferCSSPageSize: true, printBackground: true }));
