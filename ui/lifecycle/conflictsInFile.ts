import { getText, type TextKey } from '../../config/texts/getText.ts';
import { hasConflictMarkers } from '../../formats/modelFile/parseModelFile.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { listEntries } from '../frame/hook.ts';
import type { Thunk } from '../store/store.ts';
import { conflictSolving } from './hooks.ts';

/** Whether a merge has stopped at the file, here or in another program. */
export const isFileInConflict = (path: string): Thunk<Promise<boolean>> =>
  async function isFileInConflictAction(_dispatch, _getState, { host }) {
    return hasConflictMarkers(await host.main.request('files:readText', { path }).catch(() => ''));
  };

/**
 * Tells the person that the open model's file has conflicts, and offers to solve them. Returns the name of the button
 * that was pressed.
 */
export const showConflicts = (
  message: TextKey,
  others: Readonly<Record<string, string>> = {},
): Thunk<Promise<string | undefined>> =>
  async function showConflictsAction(dispatch, getState) {
    const [solve] = listEntries(conflictSolving).flatMap((find) => find(getState()) ?? []);
    const choice = await dispatch(
      showMessageBox<string>({
        type: 'warning',
        title: getText('MODAL_WINDOW___GIT_CONFLICTS_MARKERS_DETECTED_TITLE'),
        message: getText(message),
        buttons: {
          ...(solve && { solve: getText('GIT_CONTEXT_MENU___SOLVE_CONFLICTS') }),
          ...others,
          close: getText('MODAL_WINDOW___CLOSE'),
        },
      }),
    );
    if (choice === 'solve' && solve) dispatch(solve);
    return choice;
  };
