/*
 * Removes a remote once the person has confirmed it, then brings the window's state in line: first
 * the git context, then the history filter.
 */
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { gitContextChanged } from '../gitContext.ts';
import { getRepositoryRequest, runOnRepository } from '../runOnRepository.ts';
import { setHistoryViewFilter } from './historyPage.ts';

/** The server keeps all that it has. Only this repository forgets where it is. */
export const removeRemote = (remoteName: string): Thunk<Promise<void>> =>
  async function removeRemoteAction(dispatch, getState, { host }) {
    // One text serves as the title and as the label of the confirming button.
    const title = getText('GIT_DETAIL_PANE___TAB_DELETE');
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title,
        message: getText('GIT_REMOVE_REMOTE_ACTION___REMOVE_CONFIRMATION_MESSAGE', { remoteName }),
        buttons: { remove: title, cancel: getText('GIT_CONTEXT_ACTIONS__CANCEL_BUTTON') },
        isDestructive: true,
      }),
    );
    if (choice !== 'remove') return;
    const request = { ...getRepositoryRequest(getState()), remoteName };
    const left = await dispatch(runOnRepository(() => host.main.request('git:removeRemote', request)));
    // Without a result, the context and the filter stay as they were.
    if (!left) return;
    dispatch(gitContextChanged(left));
    // A filter by another remote is kept. Dropping this one also takes the history back to its
    // first page.
    if (getState().gitHistory.filters.remote?.value === remoteName)
      dispatch(setHistoryViewFilter({ remote: undefined }));
  };
