import type {} from '../../../../common/channels/files.ts';
import type { Thunk } from '../../../store/store.ts';
import { showProblem } from '../messageBox.ts';
import { explainSavingFailure } from './explainSavingFailure.ts';

interface ChosenFile {
  /** The title of the box that shows a failure. */
  readonly title: string;
  readonly path: string;
  readonly text: string;
}

/** Writes what is no model to a file that the person has chosen, or says why it can't. Tells whether it is there. */
export const writeChosenFile = ({ title, path, text }: ChosenFile): Thunk<Promise<boolean>> =>
  async function writeChosenFileAction(dispatch, _getState, { host }) {
    try {
      // Where that is the open model's file, the window must notice.
      await host.main.request('files:writeText', { path, text, isOutside: true, chosen: 'file' });
      return true;
    } catch (error) {
      await dispatch(showProblem(title, explainSavingFailure(error, path)));
      return false;
    }
  };
