import { getFileName } from '../../../common/fileName.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { joinPath } from '../../frame/dialogs/files/paths.ts';
import { toFileName } from '../../lifecycle/saving/choosePathToSave.ts';
import type { Thunk } from '../../store/store.ts';
import { openFromDialog, type OpenRequest } from './dataSources.ts';

/** For whoever reads files: the path of one of this computer, or of a copy that goes with the window. */
export const chooseFileFrom = (request: OpenRequest): Thunk<Promise<string | undefined>> =>
  async function chooseFileFromAction(dispatch, _getState, { host: { main, start } }) {
    const chosen = await dispatch(openDialog(openFromDialog, request));
    if (chosen === undefined || typeof chosen === 'string') return chosen;

    const folder = await main.request('files:createTemporaryFolder');
    // The name is a server's, and may be anything.
    const path = joinPath(folder, toFileName(getFileName(chosen.name)), start.pathSeparator);
    await main.request('files:writeText', { path, text: chosen.text });
    return path;
  };
