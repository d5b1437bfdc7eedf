/*
 * Turns a planned job into a file. It asks for a path, writes a PDF, SVG or PNG as a long run with
 * progress, and then announces the file and opens it, or logs and shows the failure. Whether the
 * job has pages decides between PDF and image. The painting of pixels is handed in by the caller
 * as drawPng.
 */
import { toBase64 } from '../../common/base64.ts';
import { createBreather } from '../../common/breathe.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { toSvgFile, writeSvg } from '../../diagrams/paint/writeSvg.ts';
import { getPageArea } from '../../diagrams/print/paper.ts';
import { writePrintedPages } from '../../diagrams/print/printedPages.ts';
import { cleanFileName } from '../../common/fileName.ts';
import { chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { getFailureButtons } from '../frame/errors/failureButtons.ts';
import { runLong, type LongRun } from '../frame/longRun/longRun.ts';
import { savePdf } from '../frame/longRun/savePdf.ts';
import { showWritten } from '../frame/toast/toast.ts';
import { formatDate } from '../look/formatMoment.ts';
import type { Thunk } from '../store/store.ts';
import type { PrintJob } from './printJob.ts';

/** Pixels need a canvas, which only a page has. */
export type DrawPng = (job: PrintJob, run: LongRun) => Promise<Uint8Array>;

/** Asks for a file, writes it, and shows it in the system's program for it. */
export const printDiagram = (job: PrintJob, drawPng: DrawPng): Thunk<Promise<void>> =>
  async function printDiagramAction(dispatch, getState, { host }) {
    const title = getText('MODAL_WINDOW___PRINT');
    // Both PDF formats have pages, so "highResolutionPdf" never becomes an extension. For images,
    // the format is the extension.
    const extension = job.pages ? 'pdf' : job.outputFormat;
    const name = `${getState().mainModel.modelName} diagram - ${job.name}`;
    const filters = [{ name: extension, extensions: [extension] }];
    // Only the file name is cleaned. The name as it was goes on with the job and becomes the title
    // of the printed pages.
    const fileName = `${cleanFileName(name)}.${extension}`;
    const path = await dispatch(chooseFileToSave({ title, fileName, filters, category: 'documentation' }));
    if (!path) return;

    try {
      // Writing gives no value, so true marks a run that came to its end. Without it, the action
      // stops below with neither a success nor an error message.
      const write = (run: LongRun) =>
        dispatch(writeFile({ job: { ...job, name }, path, drawPng }, run)).then(() => true);
      const message = getText('MODAL_WINDOW___PRINT_PROCESSING');
      if (!(await dispatch(runLong({ title, message }, write)))) return;
    } catch (failure) {
      const error = toPlainError(failure);
      host.main.push('log:write', {
        kind: 'error',
        title: `Error while printing to ${job.pages ? 'PDF' : extension}`,
        data: { error },
      });
      const message = getText('MODAL_WINDOW___PRINT_NOT_WRITTEN', { path, problem: error.message });
      const buttons = getFailureButtons({ title, message });
      await dispatch(showMessageBox({ type: 'error', title, message, buttons }));
      return;
    }
    dispatch(showWritten(getText('MODAL_WINDOW___PRINT_WRITTEN', { path }), path));
    if (!host.start.isHidden) await host.main.request('links:openPath', { path });
  };

interface FileRequest {
  readonly job: PrintJob;
  readonly path: string;
  readonly drawPng: DrawPng;
}

const writeFile = ({ job, path, drawPng }: FileRequest, { signal, report }: LongRun): Thunk<Promise<void>> =>
  async function writePrintedFileAction(dispatch, _getState, { host: { main } }) {
    const { pages, chosenPages } = job;
    const processing = getText('MODAL_WINDOW___PRINT_PROCESSING');
    // A report without a fraction counts as 0; a fraction of 0.256 is shown as 26%.
    const reportPercent = ({ fraction = 0 }) =>
      report({ fraction, message: `${processing} ${Math.round(100 * fraction)}%` });

    if (pages) {
      const areas = chosenPages.map((page) => getPageArea(pages, page));
      // The job serves as its own paper, since it carries the page size and layout. The areas keep
      // the order of chosenPages.
      const pagesToWrite = { ...job, paper: job, title: job.name, areas, date: formatDate(Date.now()) };
      const html = await writePrintedPages(pagesToWrite, createBreather(signal));
      await dispatch(savePdf({ path, html, onProgress: (fraction) => reportPercent({ fraction }) }, signal));
    } else if (job.outputFormat === 'svg') {
      await main.request('files:writeText', { path, text: toSvgFile(writeSvg(job.drawing, job)), chosen: 'file' });
    } else {
      const bytes = toBase64(await drawPng(job, { signal, report: reportPercent }));
      // An abort that came after the last tile was painted is noticed here, before anything is
      // written to the path.
      signal.throwIfAborted();
      await main.request('files:writeBytes', { path, bytes, chosen: 'file' });
    }
  };
