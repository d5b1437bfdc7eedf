import { escapeHtml } from '../../../common/escape.ts';
import { maskAddress } from '../../../common/git/remoteAddress.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { gitContextChanged } from '../gitContext.ts';
import { getRepositoryRequest, runOnRepository } from '../runOnRepository.ts';

export interface NewRemote {
  readonly remoteName: string;
  readonly remoteUrl: string;
}

/** Lets a remote lead to an address, and fetches what is there. Tells whether it does. */
export const setRemote = (remote: NewRemote): Thunk<Promise<boolean>> =>
  async function setRemoteAction(dispatch, getState, { host }) {
    const request = { ...getRepositoryRequest(getState()), ...remote };
    const known = await dispatch(runOnRepository(() => host.main.request('git:addNewRemote', request)));
    if (known) dispatch(gitContextChanged(known));
    return known !== undefined;
  };

interface RemoteToReach extends NewRemote {
  /** The title of the question. */
  readonly title: string;
  readonly warning:
    | 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_UPSTREAM_REMOTE_REPLACE_WARNING'
    | 'GIT_CONTEXT_ACTIONS_MERGE_PR___REVIEW_CHANGES_NEEDS_TO_RESET_REMOTE_REF_WARNING';
}

/**
 * The same for a name that the window has chosen. If a remote of that name leads elsewhere, the person is asked first.
 */
export const ensureRemote = ({ title, warning, ...remote }: RemoteToReach): Thunk<Promise<boolean>> =>
  async function ensureRemoteAction(dispatch, getState) {
    const taken = getState().gitContext.remotes.find(({ name }) => name === remote.remoteName);
    if (taken) {
      const html = getText(warning, {
        remoteName: escapeHtml(remote.remoteName),
        from: escapeHtml(maskAddress(taken.ref)),
        to: escapeHtml(maskAddress(remote.remoteUrl)),
      });
      const buttons = { yes: getText('MODAL_WINDOW___YES'), no: getText('MODAL_WINDOW___NO') };
      if ((await dispatch(showMessageBox({ type: 'warning', title, html, buttons }))) !== 'yes') return false;
    }
    return dispatch(setRemote(remote));
  };
