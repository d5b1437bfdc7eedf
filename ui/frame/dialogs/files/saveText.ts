/*
 * Asks for a place, writes the text there and confirms it with a toast, ending without one when no
 * path is chosen or the write reports no success.
 */
import { getText } from '../../../../config/texts/getText.ts';
import type { Thunk } from '../../../store/store.ts';
import { showWritten } from '../../toast/toast.ts';
import { chooseFileToSave, type FileChoice } from './chooseFiles.ts';
import { writeChosenFile } from './writeChosenFile.ts';

interface ShownText extends Pick<FileChoice, 'filters'> {
  readonly fileName: string;
  readonly title: string;
  readonly text: string;
}

/** Saves a text as the window shows it, where the person wants it. */
export const saveText = ({ text, ...choice }: ShownText): Thunk<Promise<void>> =>
  async function saveTextAction(dispatch) {
    // The text was split off above, so it does not travel along in the dialog's request.
    const path = await dispatch(chooseFileToSave({ ...choice, category: 'forwardEngineering' }));
    if (path === undefined || !(await dispatch(writeChosenFile({ title: choice.title, path, text })))) return;
    dispatch(showWritten(getText('MODAL_WINDOW___FILE_WRITTEN', { path }), path));
  };
