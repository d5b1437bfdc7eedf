/*
 * Defines two panels for one stash: the first applies it, the second drops it once the person has
 * confirmed. In both, `subject` is the hash of the stash, which is what the actions receive, while
 * the shown steps need git's own reference and look it up in the state. Each button's thunk
 * resolves to whether the work was done, and a toast appears only if it was.
 */
import { gitActions } from '../../../common/git/actions.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { showToast } from '../../frame/toast/toast.ts';
import type { Thunk } from '../../store/store.ts';
import { dropStash } from '../actions/localChanges.ts';
import { applyStash } from '../actions/merging.ts';
import { getAction } from '../gitContext.ts';
import { findMergeObstacle } from './obstacles.ts';
import type { Panel, PanelView } from './panel.ts';

/** "stash@{0}" */
const getReference = ({ state: { gitContext }, subject }: PanelView): string =>
  gitContext.stashes.find(({ hash }) => hash === subject)?.ref ?? '';

/**
 * The tick arrives as `inputs.isMore`. `getSteps` reads the same input, so the steps on show match
 * what is run.
 */
const applyAndTell = ({ inputs, subject }: PanelView): Thunk<Promise<boolean>> =>
  async function applyAndTellAction(dispatch) {
    const isApplied = await dispatch(applyStash(subject, { shouldPopStash: inputs.isMore }));
    if (isApplied) dispatch(showToast(getText('GIT_APPLY_STASH_ACTION___APPLY_SUCCESSFUL')));
    return isApplied;
  };

export const applyStashPanel: Panel = {
  action: 'applyStash',
  heading: ['GIT_APPLY_STASH_ACTION___NAME', 'GIT_APPLY_STASH_ACTION___DESCRIPTION'],
  tip: 'GIT_APPLY_STASH_ACTION___TIP',
  fields: [{ kind: 'tick', label: 'GIT_APPLY_STASH_ACTION___POP_SELECTED_STASH_CHECKBOX_TITLE' }],
  // Both conditions are needed: the action can fail without leaving conflicts, and conflicts can
  // be there without this action having failed.
  describe: ({ state }) => {
    const hasConflicts = getAction(state, 'applyStash').actionStatuses.some(({ result }) => result === 'error');
    return hasConflicts && state.gitContext.mergeConflicts.length > 0
      ? getText('GIT_APPLY_STASH_ACTION___STASH_NOT_DELETED_AFTER_POP')
      : '';
  },
  buttons: [
    {
      text: 'GIT_APPLY_STASH_ACTION___APPLY_BUTTON',
      findObstacle: ({ state }) => findMergeObstacle(state),
      run: applyAndTell,
    },
  ],
  // Looked up for each view, because git renumbers the stashes: once stash@{0} is dropped, the
  // former stash@{1} takes its name.
  getSteps: (view) => gitActions.applyStash({ ref: getReference(view), shouldPopStash: view.inputs.isMore }),
  isMerging: true,
};

const askAndDrop = (stash: string): Thunk<Promise<boolean>> =>
  async function askAndDropAction(dispatch) {
    const drop = getText('GIT_DROP_STASH_ACTION___DROP_BUTTON');
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: drop,
        message: getText('GIT_DROP_STASH_ACTION___DROP_CONFIRMATION_MESSAGE'),
        buttons: { drop, cancel: getText('GIT_CONTEXT_ACTIONS__CANCEL_BUTTON') },
        isDestructive: true,
      }),
    );
    // The order matters: `dropStash` is dispatched only after the answer 'drop'. A cancelled
    // question and a failed drop both end in false, without a toast.
    if (choice !== 'drop' || !(await dispatch(dropStash(stash)))) return false;
    dispatch(showToast(getText('GIT_DROP_STASH_ACTION___DROP_SUCCESSFUL')));
    return true;
  };

export const dropStashPanel: Panel = {
  action: 'dropStash',
  heading: ['GIT_DROP_STASH_ACTION___NAME', 'GIT_DROP_STASH_ACTION___DESCRIPTION'],
  tip: 'GIT_DROP_STASH_ACTION___TIP',
  buttons: [
    {
      text: 'GIT_DROP_STASH_ACTION___DROP_BUTTON',
      // Nothing in the state holds this button back. The question in `askAndDrop` is what stands
      // before the loss.
      findObstacle: () => undefined,
      run: ({ subject }) => askAndDrop(subject),
    },
  ],
  getSteps: (view) => gitActions.dropStash({ ref: getReference(view) }),
};
