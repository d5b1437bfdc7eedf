import { stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'puppeteer-core';
import { partBreak, type PdfRequest } from '../../common/channels/pages.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { launchBrowser } from '../window/browser.ts';
import { embedFonts } from './embedFonts.ts';
import { printBook } from './printBook.ts';

interface PdfJob extends PdfRequest {
  readonly onProgress?: (fraction: number) => void;
}

/**
 * Prints a page to a PDF file. Each one uses its own browser, since printing can't be interrupted, only killed. After a
 * failure, a cancellation or the time limit, the old file is unchanged.
 */
export const writePdf = async (request: PdfJob, signal?: AbortSignal): Promise<void> => {
  const { path, timeLimit, bookmarks, onProgress = () => {} } = request;
  if ((await stat(path).catch(() => undefined))?.isDirectory()) {
    throw Object.assign(new Error(`"${path}" is a folder. Choose the name of a file.`), { code: 'EISDIR' });
  }
  const late = timeLimit === undefined ? undefined : AbortSignal.timeout(Math.min(Math.ceil(timeLimit), 2 ** 31 - 1));
  const stop = AbortSignal.any([signal, late].filter((each) => each !== undefined));
  const folder = createTemporaryFolder('pdf');
  let browser: Browser | undefined;
  const kill = () => browser?.process()?.kill('SIGKILL');
  stop.addEventListener('abort', kill);

  try {
    const pagesFolder = folder.get();
    const html = (await embedFonts(request.html)).replace('<head>', `<head>${forPrinting}`);
    browser = await launchBrowser({ protocolTimeout: 0, args: ['--disable-back-forward-cache'] });
    stop.throwIfAborted();
    // Diagrams on single sheets have no text in an order.
    const isTagged = bookmarks !== undefined && html.length < mostTagged;
    const print = createPrinter(browser, pagesFolder, isTagged);
    const hasParts = bookmarks !== undefined || html.includes(partBreak);
    const bytes = hasParts ? await printBook({ html, bookmarks, print, onProgress }) : print(html);
    stop.throwIfAborted();
    await writeWholeFile(path, bytes, { chosen: 'file' });
  } catch (error) {
    signal?.throwIfAborted();
    if (late?.aborted)
      throw Object.assign(new Error(`The PDF was not finished within ${timeLimit} ms.`), { code: 'TIME_LIMIT' });
    if (browser?.connected !== false) throw error;
    throw new Error('The browser ended before the PDF was finished. It may have run out of memory.', { cause: error });
  } finally {
    stop.removeEventListener('abort', kill);
    await browser?.close().catch(() => {});
    folder.remove();
  }
};

/**
 * Without this policy, a local page could include other files in the PDF. Opened as a page, it would also be laid out
 * for the screen first.
 */
const forPrinting = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:">
<style>@media screen { body { display: none } }</style>`;

/** In characters, for some two thousand pages. Tags make a file three times as large. */
const mostTagged = 10_000_000;

/** Each page of the browser is a process that starts slowly, so it prints one part after another. */
const createPrinter = (browser: Browser, folder: string, tagged: boolean) => {
  const idle: Page[] = [];
  const open = async () => {
    const page = await browser.newPage();
    // Without memory, the browser would never answer.
    page.once('error', () => browser.process()?.kill('SIGKILL'));
    return page;
  };

  return async function* print(html: string): AsyncGenerator<Uint8Array> {
    const file = join(folder, `${crypto.randomUUID()}.html`);
    const [page] = await Promise.all([idle.pop() ?? open(), writeFile(file, html)]);
    await page.goto(pathToFileURL(file).href, { timeout: 0 });
    // Fonts are loaded when they are first used, and printing doesn't wait for them.
    await page.evaluate('Promise.allSettled([...document.fonts].map((font) => font.load())).then(() => {})');
    const look = { format: 'A4', preferCSSPageSize: true, printBackground: true } as const;
    yield* await page.createPDFStream({ ...look, tagged, waitForFonts: false, timeout: 0 });
    idle.push(page);
  };
};
