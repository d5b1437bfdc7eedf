/*
 * Gathers the texts in a window that would be lost with it, and asks before they go. The members
 * of `unsentTexts` all rest on `listTexts`, which reads the state afresh at each call: to tell
 * whether there is something, to hand the texts out, and to show them in the warning.
 */
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { UnsavedWork } from '../lifecycle/hooks.ts';
import type { WindowState } from '../store/state.ts';
import type { GitContextState } from './gitContext.ts';
import './pullRequests/pullRequests.ts';

/** Messages of commits, titles and descriptions of reviews, comments: typed for some repository, and not sent yet. */
const listTexts = ({ gitContext, pullRequests }: WindowState): readonly string[] => {
  const { actions, leftActions, repositoryFolderPath } = gitContext;
  // The key of the open repository comes last, so its current actions win over an entry that
  // `leftActions` may hold under the same path.
  const all = Object.values({ ...leftActions, [repositoryFolderPath]: actions });
  // Drops texts of nothing but white space, and with them the '' that `listInputs` puts for a
  // missing name or message.
  return [...all.flatMap(listInputs), ...Object.values(pullRequests.drafts)].filter((text) => text.trim() !== '');
};

const listInputs = (actions: GitContextState['actions']): readonly string[] =>
  Object.values(actions).flatMap(({ inputs: { name = '', message = '' } }) => [name, message]);

export const unsentTexts: UnsavedWork = {
  goesWith: 'window',
  mayBeThere: (state) => listTexts(state).length > 0,
  readTexts: (state) => listTexts(state).map((text) => ({ place: getText('MAIN_MENU___REPOSITORY'), text })),
  mayClose: async function mayDropTextsAction(dispatch, getState) {
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MAIN_MENU___REPOSITORY'),
        message: getText('GIT_CONTEXT_ACTIONS__UNSENT_TEXTS', { texts: listTexts(getState()).join('\n\n') }),
        buttons: { discard: getText('MODAL_WINDOW___DISCARD_CHANGES'), cancel: getText('MODAL_WINDOW___CANCEL') },
        isDestructive: true,
      }),
    );
    return answer === 'discard';
  },
};
