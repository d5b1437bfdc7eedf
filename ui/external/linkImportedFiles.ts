import { createCancellation } from '../../common/cancellation.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import { createExternalDefinitionsReferences, findForeignPlaces } from '../../formats/external/linkParts.ts';
import type { ReadFile } from '../../formats/importing/channels.ts';
import type { Model } from '../../model/model.ts';
import { getLinkKind, getPathToFile, type LinkKind } from '../../modelling/external/links.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { LongRun } from '../frame/longRun/longRun.ts';
import { markFilesAsKnown } from '../lifecycle/linked/decidedFiles.ts';
import { allowReading, getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { readExternalFiles } from './readFiles.ts';

interface Importing {
  readonly model: Model;
  readonly files: readonly ReadFile[];
}

interface Linked extends Importing {
  /** What has hung on fields that the referenced files don't have any more. */
  readonly lost: readonly string[];
}

/** Turns what the schemas of an import refer to in other files into external definitions. Dispatches no edit. */
export const linkImportedFiles = (importing: Importing, run: LongRun): Thunk<Promise<Linked>> =>
  async function linkImportedFilesAction(dispatch, getState) {
    const target = getTarget(getState());
    // A model that lives elsewhere keeps the reader's copies: people who open it there don't have these files.
    if (checkFeature(target, 'disableDefinitions.external') || getState().openFile.source)
      return { ...importing, lost: [] };

    // What comes from a server has no folder: its paths begin at the folder of the model.
    const imports = importing.files.map(({ path, result }) => ({
      result,
      basePath: getLinkKind(path) === 'relative' ? getPathToFile({ link: '_' }, dispatch(getModelFolders)) : path,
    }));
    const places = imports.flatMap((imported) => [...findForeignPlaces(imported).values()]);
    if (places.length === 0) return { ...importing, lost: [] };

    // These files were read by the import already. A drive that the person has chosen may be a shared folder by its
    // real name.
    dispatch(allowReading(places.flatMap(({ isCopied, filePath }) => (isCopied ? filePath : []))));
    const files = await dispatch(readExternalFiles([...new Set(places.map(({ filePath }) => filePath))], run));
    await dispatch(markFilesAsKnown([...files.models.keys()]));
    const isNeeded = places.some(({ isRelative, filePath }) => isRelative && files.models.has(filePath));
    const { modelName } = getState().mainModel;
    const kind = isNeeded ? await dispatch(validateExternalDefinitions) : 'absolute';
    // If the model was saved for the first time just now, it got its name from the file.
    const { mainModel: saved } = getState();
    const model = saved.modelName === modelName ? importing.model : { ...importing.model, modelName: saved.modelName };
    const folders = dispatch(getModelFolders);
    const linked = createExternalDefinitionsReferences({ target, model, files, folders, kind }, imports);
    return {
      model: linked.model,
      lost: linked.lost,
      files: importing.files.map((file, index) => ({ ...file, result: linked.results[index] ?? file.result })),
    };
  };

/** Only a model that has a file can name others by relative paths. */
const validateExternalDefinitions: Thunk<Promise<LinkKind>> = async function validateExternalDefinitionsAction(
  dispatch,
  getState,
  { host },
) {
  if (getState().openFile.path !== undefined) return 'relative';
  if (host.unattended) return 'absolute';

  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('MODAL_WINDOW___SAVE_MODEL'),
      message: getText('MODAL_WINDOW___EXTERNAL_DEFINITIONS_RELATIVE_PATH_RE_WARNING'),
      buttons: {
        save: getText('MODAL_WINDOW___SAVE'),
        absolute: getText('MODAL_WINDOW___EXTERNAL_DEFINITIONS_ABSOLUTE_PATH'),
        cancel: getText('MODAL_WINDOW___CANCEL'),
      },
    }),
  );
  if (answer === 'absolute') return 'absolute';
  if (answer === 'save' && (await dispatch(saveProject()))) return 'relative';
  throw createCancellation();
};
