/*
 * Writes the naming options of one target to a JSON file and reads them back from such a file.
 * Export wraps the options in an info block with a marker and the target, and import accepts a
 * file only if that block is there and the target is known. Import changes no options itself: it
 * returns them to the caller, or undefined after a cancelled choice or a reported problem.
 */
import { parseJsonText } from '../../common/parseJson.ts';
import { getText } from '../../config/texts/getText.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import {
  getVocabularyPath,
  readNamingOptions,
  type NamingOptions,
} from '../../modelling/names/conventions/namingOptions.ts';
import { chooseFileToOpen, chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { closeButton, showMessageBox, showProblem } from '../frame/dialogs/messageBox.ts';
import { writeChosenFile } from '../frame/dialogs/files/writeChosenFile.ts';
import type { Thunk } from '../store/store.ts';

/** The naming options of a target, as a file that goes from one person to another. */
export interface SharedNaming {
  readonly target: string;
  readonly options: NamingOptions;
}

/**
 * Export writes this and import requires it, so with another value the files exported earlier
 * would be refused.
 */
const marker = 'namingConventions';
const filters = [{ name: 'JSON', extensions: ['json'] }];

export const exportNamingOptions = ({ target, options }: SharedNaming): Thunk<Promise<void>> =>
  async function exportNamingOptionsAction(dispatch) {
    const title = getText('MODAL_WINDOW___BUTTON_EXPORT');
    const path = await dispatch(chooseFileToSave({ title, filters, fileName: `NamingConventions-${target}` }));
    const text = JSON.stringify({ info: { type: marker, target }, options }, null, 4);
    if (path) await dispatch(writeChosenFile({ title, path, text }));
  };

export const importNamingOptions: Thunk<Promise<SharedNaming | undefined>> = async function importNamingOptionsAction(
  dispatch,
  getState,
  { host },
) {
  const path = await dispatch(chooseFileToOpen({ title: getText('MODAL_WINDOW___BUTTON_IMPORT'), filters }));
  if (!path) return undefined;
  // A failed read doesn't end the import with an exception: it goes on as an empty text to the
  // same check as other content.
  const text = await host.main.request('files:readText', { path }).catch(() => '');
  // A string is the reason for refusal, an object the options that were read.
  const read = readSharedNaming(parseJsonText(text), new Set(getState().targets.keys()));
  if (typeof read === 'string')
    return void (await dispatch(showProblem(getText('MODAL_WINDOW__NAMING_CONVENTIONS_IMPORT_ERROR'), read)));

  const conversionFilePath = getVocabularyPath(read.options);
  // A vocabulary path may hold only on the machine of the sender. If nothing is found there, the
  // person is warned and just the conversion source is reset.
  if (!conversionFilePath || (await host.main.request('files:describe', { path: conversionFilePath }))) return read;
  const title = getText('MODAL_WINDOW__NAMING_CONVENTIONS_IMPORT_WARNING');
  const message = getText('MODAL_WINDOW__NAMING_CONVENTIONS_CONVERSION_FILE_SKIPPED', {
    conversionFilePath,
  });
  await dispatch(showMessageBox({ type: 'warning', title, message, buttons: closeButton }));
  return { ...read, options: { ...read.options, conversionSource: { type: 'withoutFile', pathToFile: '' } } };
};

/** Or the sentence that says why the file is of no use. */
export const readSharedNaming = (content: unknown, targets: ReadonlySet<string>): SharedNaming | string => {
  // Content that is no record leaves both undefined, so the check below refuses it too.
  const { info, options } = isRecord(content) ? content : {};
  const target = isRecord(info) && info['type'] === marker && textOf(info['target']);
  if (!target || !isRecord(options)) return getText('MODAL_WINDOW__NAMING_CONVENTIONS_INVALID_FILE');

  return targets.has(target)
    ? { target, options: readNamingOptions(options) }
    : getText('MODAL_WINDOW__NAMING_CONVENTIONS_PLUGIN_NOT_INSTALLED', { pluginName: target });
};
