import type { PdfRequest } from '../../../common/channels/pages.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { Thunk } from '../../store/store.ts';

interface PdfJob extends PdfRequest {
  /** Only a page of several parts tells how far it is. */
  readonly onProgress?: (fraction: number) => void;
}

/** Prints a page to a file, as a part of a long run. After a cancel the old file is as it was. */
export const savePdf = ({ onProgress, ...request }: PdfJob, signal: AbortSignal): Thunk<Promise<void>> =>
  async function savePdfAction(_dispatch, _getState, { host: { main } }) {
    const runId = getNewGuid();
    const cancel = () => void main.request('pages:cancel', { runId }).catch(() => {});
    signal.throwIfAborted();
    signal.addEventListener('abort', cancel);
    const stopListening = main.listen('pages:progress', (report) => {
      if (report.runId === runId) onProgress?.(report.fraction);
    });
    try {
      await main.request('pages:writePdf', { ...request, runId });
    } finally {
      signal.removeEventListener('abort', cancel);
      stopListening();
    }
  };
