import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { runLong, type LongRun } from '../frame/longRun/longRun.ts';
import { openPath } from '../frame/openPath.ts';
import { documentationOptions, type DocumentationOptions } from '../store/documentationOptions.ts';
import type { Thunk } from '../store/store.ts';
import type {} from './channels.ts';
import { packWork } from './documentWork.ts';
import { writeDocument, type DocumentRequest } from './writeDocument.ts';

export interface ExportRequest extends Omit<DocumentRequest, 'options'> {
  readonly openDoc: boolean;
  /** In place of what the person has set. */
  readonly options?: Partial<DocumentationOptions>;
}

/** Writes the documentation of the open model, for a dialog or a command. False after a cancel: the old file stays. */
export const exportToFile = ({ openDoc, ...wanted }: ExportRequest): Thunk<Promise<boolean>> =>
  async function exportToFileAction(dispatch, getState, { host: { main, unattended } }) {
    const { format, path } = wanted;
    if ((await main.request('files:describe', { path }))?.isFolder) {
      throw new Error(getText('DOCUMENTATION___IS_FOLDER', { path }));
    }
    const request = { ...wanted, options: { ...documentationOptions.get(getState()), ...wanted.options } };
    const write = async (long: LongRun): Promise<true> => {
      const run = stopInTime(long, request.options.timeLimit);
      try {
        await dispatch(unattended ? writeDocument(request, run) : writeInOtherProcess(request, run));
        return true;
      } catch (error) {
        run.signal.throwIfAborted();
        const isTooLarge = format === 'pdf' && /Printing failed|Target closed/.test(toPlainError(error).message);
        if (!isTooLarge) throw error;
        throw new Error(getText('DOCUMENTATION___ERROR_GENERATING_PDF_MESSAGE_BIG_FILE'), { cause: error });
      } finally {
        run.end();
      }
    };

    const isWritten = await dispatch(runLong({ title: getText('DOCUMENTATION___PROGRESS_TITLE') }, write));
    if (isWritten && openDoc) await dispatch(openPath(path));
    return isWritten === true;
  };

/**
 * A person's window has the document written by another process, and only hears how far that is: the document of a
 * large model could take all memory, and the open model would be lost.
 */
const writeInOtherProcess = (request: DocumentRequest, { signal, report }: LongRun): Thunk<Promise<void>> =>
  async function writeInOtherProcessAction(_dispatch, getState, { host: { main, start } }) {
    const cancel = () => void main.request('documents:cancel').catch(() => {});
    signal.throwIfAborted();
    signal.addEventListener('abort', cancel);
    const stopListening = main.listen('documents:progress', report);
    try {
      await main.request('documents:write', packWork(request, getState(), start));
    } finally {
      signal.removeEventListener('abort', cancel);
      stopListening();
    }
  };

/** A run that also stops when its time is up. That is a failure, and says so. */
const stopInTime = ({ signal, report }: LongRun, timeLimit: number): LongRun & { readonly end: () => void } => {
  const controller = new AbortController();
  const late = new Error(getText('DOCUMENTATION___TIME_IS_UP', { timeLimit }));
  const timer = setTimeout(() => controller.abort(late), Math.min(timeLimit, 2 ** 31 - 1));
  signal.addEventListener('abort', () => controller.abort(signal.reason));
  return { signal: controller.signal, report, end: () => clearTimeout(timer) };
};
