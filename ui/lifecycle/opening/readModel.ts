import type {} from '../../../common/channels/files.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../dialogs/messageBox.ts';
import type { Document } from '../../store/document.ts';
import type { Thunk } from '../../store/store.ts';
import { readModelFile, type ModelReading } from '../modelFile/readModelFile.ts';
import { removeWrongPathFromRecentFiles } from '../recent/recentFiles.ts';

/** Reads a whole document from a file. Where that isn't possible the person is told why, and nothing comes back. */
export const readModel = (path: string): Thunk<Promise<Document | undefined>> =>
  async function readModelAction(dispatch) {
    const reading = await dispatch(tryToRead(path));
    if (reading.kind === 'document') return reading.document;

    await dispatch(
      showMessageBox({
        type: 'error',
        title: getText(undefined, 'MODAL_WINDOW___ERROR_OPENING_FILE'),
        message: `${reading.message}\n${path}`,
        buttons: { close: getText(undefined, 'MODAL_WINDOW___CLOSE') },
      }),
    );
    return undefined;
  };

const tryToRead = (path: string): Thunk<Promise<ModelReading>> =>
  async function tryToReadAction(dispatch, getState, { host }) {
    try {
      const text = await host.main.request('files:readText', { path });
      return readModelFile(text, getState().targets);
    } catch (error) {
      const { code, message } = error as Error & { readonly code?: string };
      if (code === undefined) throw error;
      if (code !== 'ENOENT') return { kind: 'problem', message };

      dispatch(removeWrongPathFromRecentFiles(path));
      return { kind: 'problem', message: getText(undefined, 'MODAL_WINDOW___THERE_IS_NO_FILE') };
    }
  };
