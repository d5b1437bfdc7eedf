import { isAddress } from '../../../common/address.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Model } from '../../../model/model.ts';
import { findHost, getPathToFile } from '../../../modelling/external/links.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { listEntries } from '../../frame/hook.ts';
import type { Thunk } from '../../store/store.ts';
import { definitionFiles, type DefinitionFiles } from '../hooks.ts';
import { filesDecided, isDecided, readFileTimes } from './decidedFiles.ts';
import { allowReading, getModelFolders } from './linkedFiles.ts';

interface Opening {
  readonly model: Model;
  readonly path: string;
  /** The settings that were stored when the model was in the window last. */
  readonly uiSettings?: unknown;
  /** The answer, given beforehand. */
  readonly updateReferences?: boolean | undefined;
}

/**
 * Asks, before a model is shown, whether its definitions are to be read again from their files, and returns what is to
 * run afterwards; undefined when the person cancels. Files that are still as they were when the person decided about
 * them are no reason to ask again.
 */
export const askToUpdateDefinitions = (opening: Opening): Thunk<Promise<readonly Thunk<unknown>[] | undefined>> =>
  async function askToUpdateDefinitionsAction(dispatch) {
    const { model, path, uiSettings, updateReferences } = opening;
    const folders = { ...dispatch(getModelFolders), currentModelPath: path };
    const wanted: Thunk<unknown>[] = [];
    for (const entry of updateReferences === false ? [] : listEntries(definitionFiles)) {
      const paths = [...new Set(entry.findLinks(model).map((link) => getPathToFile(link, folders)))];
      if (paths.length === 0) continue;

      const times = await dispatch(readFileTimes(paths));
      if (!updateReferences && isDecided(uiSettings, paths, times)) continue;

      const answer = updateReferences ? 'ok' : await dispatch(ask(entry, paths));
      if (answer !== 'ok' && answer !== 'no') return undefined;
      if (answer === 'no') {
        wanted.push((run) => run(filesDecided(times)));
        continue;
      }
      // A person who answers beforehand hasn't seen which shared folders would get their login.
      dispatch(allowReading(updateReferences ? paths.filter(isAddress) : paths));
      wanted.push(entry.update);
    }
    return wanted;
  };

const shownPaths = 8;

/** Every other computer is named, however many files there are. */
const ask = ({ question }: DefinitionFiles, paths: readonly string[]): Thunk<Promise<string | undefined>> => {
  const hosts = new Set(paths.slice(shownPaths).flatMap((path) => findHost(path) ?? []));
  return showMessageBox({
    type: 'warning',
    title: getText(question),
    message: [...paths.slice(0, shownPaths), ...hosts, ...(paths.length > shownPaths ? ['…'] : [])].join('\n'),
    buttons: {
      ok: getText('MODAL_WINDOW___OK'),
      no: getText('MODAL_WINDOW___NO'),
      cancel: getText('MODAL_WINDOW___CANCEL'),
    },
  });
};
