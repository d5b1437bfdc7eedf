/*
 * Adds two commands to the menus: reading a running instance, and reading files of the kinds that
 * a target's plugin declares. Both are offered according to the current target's abilities, or
 * those of all known targets while no model is open. The file command passes its own question for
 * files to importInto, which gets the resulting request.
 */
import { canReadInstance, listReConfigs } from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { chooseFilesToOpen } from '../frame/dialogs/files/chooseFiles.ts';
import type { Feature } from '../frame/feature.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { importInto } from '../importing/importFromMenu.ts';
import type { ImportRequest } from '../importing/runImport.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { findTarget, getTarget } from '../store/targets.ts';
import { readInstance } from './readInstance.ts';

/**
 * A kind without a name is called like its target, and one without extensions gets an empty list.
 */
const listFileKinds = (target: TargetConfigs) =>
  listReConfigs(target, 'file').map(({ name = target.target.name, extensions = [] }) => ({ name, extensions }));

const canReadFiles = (target: TargetConfigs): boolean => listFileKinds(target).length > 0;

/**
 * Resolves to undefined when no files were chosen, so that there is no request to import.
 */
const askForPluginFiles: Thunk<Promise<ImportRequest | undefined>> = async function askForPluginFilesAction(
  dispatch,
  getState,
) {
  // Kinds without extensions can't filter a file dialog and are left out here, though they still
  // count in canReadFiles.
  const filters = listFileKinds(getTarget(getState())).filter(({ extensions }) => extensions.length > 0);
  const title = getText('MODAL_WINDOW___REVERSE_ENGINEER');
  const paths = await dispatch(chooseFilesToOpen({ title, category: 'reverseEngineering', filters }));

  return paths && { files: paths.map((path) => ({ path, format: 'plugin' })), isAllOrNothing: true };
};

/** Without a model, the person chooses among the targets that can. */
const isOffered = (can: (target: TargetConfigs) => boolean) => (state: WindowState) => {
  const target = findTarget(state);
  // Once there is a target, it alone decides: the others don't make a command visible that it
  // can't serve.
  return target ? can(target) : [...state.targets.values()].some(can);
};

export const instancesFeature: Feature = {
  commands: {
    reverseEngineerInstance: {
      text: 'MAIN_MENU___REVERSE_DB_COLLECTIONS',
      isVisible: isOffered(canReadInstance),
      readOnly: readOnlyModes,
      run: readInstance,
    },
    reverseEngineerPluginFile: {
      text: (state) => {
        const target = findTarget(state);
        // The text lists the names of all file kinds of the target, with a general word in their
        // place while there is none.
        const name = target ? listFileKinds(target).map((kind) => kind.name) : 'Target';
        return getTargetText(target, 'DATABASE_SESSION___FILE_MENU', { name });
      },
      isVisible: isOffered(canReadFiles),
      readOnly: readOnlyModes,
      run: importInto(canReadFiles, askForPluginFiles),
    },
  },
  menus: { '+readFiles': ['reverseEngineerPluginFile'], '+readInstances': ['reverseEngineerInstance'] },
};
