import type { PdfRequest } from '../../../common/channels/pages.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { Thunk } from '../../store/store.ts';

/** Prints a page to a file, as a part of a long run. After a cancel the old file is as it was. */
export const savePdf = (request: PdfRequest, signal: AbortSignal): Thunk<Promise<void>> =>
  async function savePdfAction(_dispatch, _getState, { host: { main } }) {
    const runId = getNewGuid();
    const cancel = () => void main.request('pages:cancel', { runId }).catch(() => {});
    signal.throwIfAborted();
    signal.addEventListener('abort', cancel);
    await main
      .request('pages:writePdf', { ...request, runId })
      .finally(() => signal.removeEventListener('abort', cancel));
  };
