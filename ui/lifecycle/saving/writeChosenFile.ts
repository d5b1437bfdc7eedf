import type {} from '../../../common/channels/files.ts';
import { showProblem } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { explainSavingFailure } from './saveModel.ts';

interface ChosenFile {
  /** Of the box that tells of a failure. */
  readonly title: string;
  readonly path: string;
  readonly text: string;
}

/** Writes what is no model to a file that the person has chosen, or says why it can't. Tells whether it is there. */
export const writeChosenFile = ({ title, path, text }: ChosenFile): Thunk<Promise<boolean>> =>
  async function writeChosenFileAction(dispatch, _getState, { host }) {
    try {
      await host.main.request('files:writeText', { path, text });
      return true;
    } catch (error) {
      const message = explainSavingFailure(error, path);
      await dispatch(showProblem(title, message));
      return false;
    }
  };
