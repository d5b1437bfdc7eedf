/*
 * Makes sure that there is an account for a repository's server before an operation goes on. A
 * known account ends it silently; otherwise a warning offers the connections dialog, filled in
 * from the source.
 */
import type { RepositorySource } from '../../common/git/modelSource.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { showGitProviderConnectionsModal } from '../providers/connectionsDialog.ts';
import type { Thunk } from '../store/store.ts';
import { findAccount } from './remoteFiles.ts';

/**
 * For operations that need a login at the server of a repository. Returns whether the person has one, or has added one
 * now.
 */
export const ensureAccount = (source: RepositorySource, title: string, message: string): Thunk<Promise<boolean>> =>
  async function ensureAccountAction(dispatch) {
    if (await dispatch(findAccount(source))) return true;
    const { gitProvider: providerToSelect, gitProviderDomain: domain, organizationName } = source;
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title,
        message,
        advice: domain,
        buttons: {
          connect: getText('MODEL_SHARE_MANAGER__CONFIGURE_CONNECTION'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // With isForOne the dialog answers with the account that was connected. Closing it without one
    // gives undefined, and so false, as does any choice but "connect" in the message box.
    const request = { isForOne: true, providerToSelect, domain, organizationName };
    return choice === 'connect' && (await dispatch(showGitProviderConnectionsModal(request))) !== undefined;
  };
