import { mkdtemp, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser } from 'puppeteer-core';
import type { PdfRequest } from '../../common/channels/pages.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { launchBrowser } from '../window/browser.ts';
import { embedFonts } from './embedFonts.ts';

/**
 * The one way from a page to a PDF file. Each has a browser of its own: printing can't be interrupted, only killed.
 * After a failure, a cancel or the time limit, the old file is as it was.
 */
export const writePdf = async (request: PdfRequest, signal?: AbortSignal): Promise<void> => {
  const { path, html, timeLimit } = request;
  if ((await stat(path).catch(() => undefined))?.isDirectory()) {
    throw Object.assign(new Error(`"${path}" is a folder. Choose the name of a file.`), { code: 'EISDIR' });
  }
  const late = timeLimit === undefined ? undefined : AbortSignal.timeout(Math.min(Math.ceil(timeLimit), 2 ** 31 - 1));
  const stop = AbortSignal.any([signal, late].filter((each) => each !== undefined));
  const folder = await mkdtemp(join(tmpdir(), 'quorvelan-pdf-'));
  let browser: Browser | undefined;
  const kill = () => browser?.process()?.kill('SIGKILL');
  stop.addEventListener('abort', kill);

  try {
    const file = join(folder, 'page.html');
    await writeFile(file, (await embedFonts(html)).replace('<head>', `<head>${nothingFromOutside}`));
    browser = await launchBrowser({ protocolTimeout: 0 });
    stop.throwIfAborted();
    await writeWholeFile(path, await print(browser, file, request));
  } catch (error) {
    signal?.throwIfAborted();
    if (!late?.aborted) throw error;
    throw Object.assign(new Error(`The PDF was not finished within ${timeLimit} ms.`), { code: 'TIME_LIMIT' });
  } finally {
    stop.removeEventListener('abort', kill);
    await browser?.close().catch(() => {});
    await rm(folder, { recursive: true, force: true });
  }
};

/** A page that is a file could read other files into the PDF. */
const nothingFromOutside = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:">`;

const print = async (browser: Browser, file: string, { isTagged = false }: PdfRequest) => {
  const page = await browser.newPage();
  // Out of memory, it would never answer.
  page.once('error', () => browser.process()?.kill('SIGKILL'));
  // Otherwise all is laid out twice, first for a screen.
  await page.emulateMediaType('print');
  await page.goto(pathToFileURL(file).href, { timeout: 0 });
  const look = { format: 'A4', preferCSSPageSize: true, printBackground: true } as const;
  return page.createPDFStream({ ...look, tagged: isTagged, outline: isTagged, timeout: 0 });
};
