import { isAddress } from '../../../common/address.ts';
import type {} from '../../../common/channels/files.ts';
import type {} from '../../../common/channels/instances.ts';
import { getFileName } from '../../../common/fileName.ts';
import { withoutEscapes } from '../../../common/withoutEscapes.ts';
import { getText } from '../../../config/texts/getText.ts';
import { chooseFileToSave } from '../../frame/dialogs/files/chooseFiles.ts';
import { getParentFolder, resolveTyped } from '../../frame/dialogs/files/paths.ts';
import { showMessageBox, showProblem } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { allowReading, readLinkedText } from '../linked/linkedFiles.ts';
import { toFileName } from '../saving/choosePathToSave.ts';

/** Opens a model beside this one, in a window of its own. One from the web becomes a file of this machine first. */
export const openInNewInstanceByPath = (path: string): Thunk<Promise<void>> =>
  async function openInNewInstanceByPathAction(dispatch, _getState, { host }) {
    const modelPath = isAddress(path) ? await dispatch(downloadModel(path)) : path;
    if (modelPath === undefined) return;

    // The new instance would end without a window, and nobody reads what it says.
    if (await host.main.request('files:describe', { path: modelPath })) {
      return host.main.request('instances:start', { modelPath });
    }
    const message = `${getText('MODAL_WINDOW___THERE_IS_NO_FILE')}\n${modelPath}`;
    await dispatch(showProblem(title, message));
  };

/**
 * Opens the file that a reference names, with the fragment that it may have:
 * "../shared/people.json#/definitions/address".
 */
export const openReferencedModel = (reference: string): Thunk =>
  function openReferencedModelAction(dispatch, getState, { host }) {
    const { homeFolder, pathSeparator: separator } = host.start;
    // Folders may have such a sign in their names, too.
    const [, text = reference] = /^(.*\.\w+)#/.exec(reference) ?? [];
    const { path: ownPath } = getState().openFile;
    const folder = (ownPath && getParentFolder(ownPath, separator)) ?? homeFolder;
    const path = isAddress(text) ? text : resolveTyped({ text, folder, homeFolder, separator });
    void dispatch(openInNewInstanceByPath(path));
  };

const title = getText('MODAL_WINDOW___OPEN_IN_NEW_INSTANCE__TITLE');

/** Where the person has put it; nothing where they didn't want to, or where it couldn't be had. */
const downloadModel = (address: string): Thunk<Promise<string | undefined>> =>
  async function downloadModelAction(dispatch, _getState, { host }) {
    const answer = await dispatch(
      showMessageBox({
        title,
        message: `${getText('MODAL_WINDOW___OPEN_IN_NEW_INSTANCE__INTERNET_LINK_MESSAGE')}\n${address}`,
        buttons: { yes: getText('MODAL_WINDOW___YES'), no: getText('MODAL_WINDOW___NO') },
      }),
    );
    if (answer !== 'yes') return undefined;

    dispatch(allowReading([address]));
    try {
      const text = await dispatch(readLinkedText(address));
      const path = await dispatch(
        chooseFileToSave({
          title,
          category: 'models',
          fileName: getNameFromAddress(address),
          filters: [{ name: 'JSON', extensions: ['json'] }],
        }),
      );
      if (path !== undefined) await host.main.request('files:writeText', { path, text, chosen: 'file' });
      return path;
    } catch (error) {
      const { message } = error as Error;
      await dispatch(showProblem(title, message));
      return undefined;
    }
  };

/** "https://models.example/shop%20v2.json?raw=1" is "shop v2.json". */
const getNameFromAddress = (address: string): string => {
  const [path = ''] = address.replace(/^https?:\/+[^/?#]*/i, '').split(/[?#]/);
  return toFileName(getFileName(withoutEscapes(path)));
};
