import type {} from '../../../../common/channels/files.ts';
import { toPlainError } from '../../../../common/messages/plainError.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Thunk } from '../../../store/store.ts';
import { showWritten } from '../../toast/toast.ts';
import { showProblem } from '../messageBox.ts';
import { chooseFileToSave, type FileChoice } from './chooseFiles.ts';

interface ShownText extends Pick<FileChoice, 'filters'> {
  readonly fileName: string;
  readonly title: string;
  readonly text: string;
}

/** Saves a text as the window shows it, where the person wants it. */
export const saveText = ({ text, ...choice }: ShownText): Thunk<Promise<void>> =>
  async function saveTextAction(dispatch, _getState, { host }) {
    const path = await dispatch(chooseFileToSave({ ...choice, category: 'forwardEngineering' }));
    if (path === undefined) return;
    try {
      await host.main.request('files:writeText', { path, text, isOutside: true });
      dispatch(showWritten(getText('MODAL_WINDOW___FILE_WRITTEN', { path }), path));
    } catch (error) {
      await dispatch(showProblem(choice.title, toPlainError(error).message));
    }
  };
