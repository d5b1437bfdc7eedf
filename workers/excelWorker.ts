/*
 * Writes and reads workbooks piece by piece, keeping its state between messages. One writer
 * collects portions until it is finished, while its bytes are pushed as Base64 text. For reading,
 * a book must be opened first.
 */
import type {} from '../formats/workbooks/channels.ts';
import type { SheetRow } from '../formats/workbooks/sheet.ts';
import { serveWorker } from './serveWorker.ts';
import { openXlsx, type XlsxReader } from './workbooks/readXlsx.ts';
import { createXlsxWriter } from './workbooks/writeXlsx.ts';

const application = serveWorker({
  'workbooks:add': ({ portions }) => {
    for (const portion of portions) {
      if ('head' in portion) writer.startSheet(portion.head);
      else writer.addRows(portion.rows);
    }
  },
  'workbooks:finish': () => writer.finish(),
  'workbooks:open': async ({ path }) => {
    book = await openXlsx(path);
    return book.sheetNames;
  },
  'workbooks:read': async ({ sheet, isFirst }) => {
    if (!book) throw new Error('No workbook is open');
    // The generator lives on between calls, so a call without `isFirst` continues where the last
    // one stopped. An empty list means the end.
    if (isFirst || !rows) rows = book.readSheet(sheet);
    const next = await rows.next();
    return next.done ? [] : next.value;
  },
});

const writer = createXlsxWriter((bytes) => application.push('workbooks:bytes', Buffer.from(bytes).toString('base64')));
let book: XlsxReader | undefined;
let rows: AsyncGenerator<readonly SheetRow[]> | undefined;
