import { isAddress } from '../../../common/address.ts';
import type {} from '../../../common/channels/links.ts';
import { getText } from '../../../config/texts/getText.ts';
import { createReadFailure } from '../../../formats/reading/readFailure.ts';
import { findHost, type ModelFolders } from '../../../modelling/external/links.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

declare module '../../store/state.ts' {
  interface WindowState {
    /** Other computers that the person has let this window call for a model. */
    readonly agreedHosts: readonly string[];
  }
}

const { hostsAgreed } = createSlice('agreedHosts', [], {
  hostsAgreed: (known, hosts: readonly string[]) => [...new Set([...known, ...hosts])],
}).actions;

/** The folders at which relative links of the open model begin. */
export const getModelFolders: Thunk<ModelFolders> = function getModelFoldersAction(_dispatch, getState, { host }) {
  const { openFile, options } = getState();
  const currentModelPath = openFile.path ?? '';
  return { currentModelPath, defaultModelPath: options.paths.models || host.start.homeFolder };
};

/** Allows reading these paths without a question: the person has typed them, or has seen them in a question. */
export const allowReading = (filePaths: readonly string[]): Thunk =>
  function allowReadingAction(dispatch) {
    dispatch(hostsAgreed(filePaths.flatMap((path) => findHost(path) ?? [])));
  };

const mostRedirects = 10;

/**
 * Fails with a read failure that says why. No other computer is called only because a file or a server says so.
 * @param declined gathers those that the person has said no to, so that a run of many files asks once for each
 */
export const readLinkedText = (filePath: string, declined = new Set<string>()): Thunk<Promise<string>> =>
  async function readLinkedTextAction(dispatch, _getState, { host }) {
    let path = filePath;
    for (let count = 0; count <= mostRedirects; count += 1) {
      await dispatch(ensureMayCall(path, declined));
      const content = await host.main.request('links:readLinkedFile', { path });
      if (typeof content === 'string') return content;
      path = content.movedTo;
    }
    throw createReadFailure(getText('LINKED_FILE___TOO_MANY_REDIRECTS'));
  };

const ensureMayCall = (path: string, declined: Set<string>): Thunk<Promise<void>> =>
  async function ensureMayCallAction(dispatch, getState, { host }) {
    const computer = findHost(path);
    if (computer === undefined || getState().agreedHosts.includes(computer)) return;
    if (host.unattended) {
      // A web server learns nothing of the person. A shared folder gets their login.
      if (isAddress(path)) return;
      throw createReadFailure(getText('LINKED_FILE___SHARE_NOT_NAMED', { computer }));
    }

    const question = showMessageBox({
      type: 'warning',
      title: getText('LINKED_FILE___ASK_TO_CALL', { computer }),
      message: path,
      buttons: { yes: getText('MODAL_WINDOW___YES'), no: getText('MODAL_WINDOW___NO') },
    });
    if (!declined.has(computer) && (await dispatch(question)) === 'yes') return dispatch(allowReading([path]));
    declined.add(computer);
    throw createReadFailure(getText('LINKED_FILE___NOT_CALLED', { computer }));
  };
