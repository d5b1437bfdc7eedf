/*
 * Asks for two places in a dialog and passes them to the comparison of models or of lines,
 * depending on the kind.
 */
import { getText } from '../../config/texts/getText.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import type { Thunk } from '../store/store.ts';
import { chooseModelsDialog } from './chooseModelsDialog.ts';
import { compareFiles, compareFileTexts } from './compareFiles.ts';

/** Asks which two models are meant, and shows them side by side. */
export const chooseAndCompare = (kind: 'models' | 'lines'): Thunk<Promise<void>> =>
  async function chooseAndCompareAction(dispatch) {
    const action = getText(kind === 'models' ? 'COMPARING___COMPARE' : 'COMPARING___SHOW_LINES');
    // Nothing is chosen if the dialog is cancelled, and then no comparison opens. Otherwise the
    // answer already has the left and right that both functions take.
    const chosen = await dispatch(openDialog(chooseModelsDialog, { action }));
    if (chosen) await dispatch(kind === 'models' ? compareFiles(chosen) : compareFileTexts(chosen));
  };
