import { getFileName } from '../../../common/fileName.ts';
import { describeModelSource } from '../../../common/git/modelSource.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { joinPath } from '../../frame/dialogs/files/paths.ts';
import type { FetchedModel } from '../../lifecycle/hooks.ts';
import { toFileName } from '../../lifecycle/saving/choosePathToSave.ts';
import type { Thunk } from '../../store/store.ts';
import { openFromDialog, type OpenRequest } from './dataSources.ts';

export interface FoundFile {
  /** The path of a file of this computer, or of a copy that goes with the window. */
  readonly path: string;
  /** For a copy: where its original is, in words. */
  readonly origin?: string;
}

/** Lets the person choose a file to be read, from this computer or from elsewhere. */
export const chooseFileFrom = (request: OpenRequest): Thunk<Promise<FoundFile | undefined>> =>
  async function chooseFileFromAction(dispatch, _getState, { host: { main, start } }) {
    const chosen = await dispatch(openDialog(openFromDialog, request));
    if (chosen === undefined) return undefined;
    if (typeof chosen === 'string') return { path: chosen };

    const folder = await main.request('files:createTemporaryFolder');
    // The name is a server's, and may be anything.
    const path = joinPath(folder, toFileName(getFileName(chosen.name)), start.pathSeparator);
    await main.request('files:writeText', { path, text: chosen.text, chosen: 'file' });
    return { path, origin: describeOrigin(chosen) };
  };

const describeOrigin = ({ name, source }: FetchedModel): string =>
  source?.type === 'gitProviderApi' ? `${describeModelSource(source).place} · ${source.filePath}` : name;
