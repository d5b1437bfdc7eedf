import type {} from '../../../common/channels/files.ts';
import { cleanFileName, getFileName } from '../../../common/fileName.ts';
import { getText } from '../../../config/texts/getText.ts';
import { chooseFileToSave, type FileToSave } from '../../frame/dialogs/files/chooseFiles.ts';
import { getParentFolder } from '../../frame/dialogs/files/paths.ts';
import type { Thunk } from '../../store/store.ts';
import { addModelExtension, getModelExtension } from './modelExtension.ts';

/** Asks for the file that a model is to be written to. It has the suffix of models. */
export const choosePathToSave = (
  given: Pick<FileToSave, 'title' | 'fileName' | 'takesExisting'> & {
    /** The file in whose folder a person begins. That of the open model, when left out. */
    readonly beside?: string | undefined;
  } = {},
): Thunk<Promise<string | undefined>> =>
  async function choosePathToSaveAction(dispatch, getState, { host }) {
    const { openFile, mainModel, options } = getState();
    const { takesExisting = false } = given;
    const suffix = getModelExtension(options);
    const { path: ownPath } = openFile;
    const neighbour = given.beside ?? ownPath;
    const startFolder = neighbour && getParentFolder(neighbour, host.start.pathSeparator);
    let fileName = given.fileName ?? (ownPath ? getFileName(ownPath) : `${toFileName(mainModel.modelName)}.${suffix}`);

    for (;;) {
      const path = await dispatch(
        chooseFileToSave({
          title: given.title ?? getText('MODAL_WINDOW___SAVE_MODEL'),
          category: 'models',
          startFolder,
          fileName,
          takesExisting,
          filters: [{ name: 'JSON', extensions: [suffix] }],
        }),
      );
      const whole = path && addModelExtension(path, options);
      if (!whole || whole === path) return whole;
      // Another name than the one that was typed may belong to a link, or to a file that nobody agreed to replace.
      const isLink = (await host.main.request('files:followLink', { path: whole })) !== undefined;
      const isFree = takesExisting || !(await host.main.request('files:describe', { path: whole }));
      if (isFree && !isLink) return whole;
      fileName = getFileName(whole);
    }
  };

/** What every system allows as the name of a file, for a name that may be empty. */
export const toFileName = (name: string): string => cleanFileName(name.replace(/^[\s.]+|[\s.]+$/g, '') || 'model');
