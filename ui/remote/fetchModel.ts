import { getFileName } from '../../common/fileName.ts';
import { hasGitErrorCode } from '../../common/git/errorCodes.ts';
import { describeModelSource, type ModelSourceMeta } from '../../common/git/modelSource.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { FetchedModel } from '../lifecycle/hooks.ts';
import { showGitProviderConnectionsModal } from '../providers/connectionsDialog.ts';
import { showProviderError } from '../providers/providerFailures.ts';
import type { Thunk } from '../store/store.ts';
import { findAccount, readRemoteFile } from './remoteFiles.ts';

const title = getText(undefined, 'MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_FROM_URL');

/** The text of a model that lives elsewhere. Nothing comes back when the person was told why not, or cancelled. */
export const fetchModel = (source: ModelSourceMeta): Thunk<Promise<FetchedModel | undefined>> =>
  async function fetchModelAction(dispatch) {
    const { name } = describeModelSource(source);
    const message = getText(undefined, 'DATA_SOURCE_MANAGER__MODAL_DOWNLOADING_FILE_SPINNER_TITLE', {
      fileName: getFileName(name),
    });
    try {
      const file = await dispatch(runLong({ title, message }, () => dispatch(readRemoteFile(source))));
      return file && { name, ...file };
    } catch (error) {
      return (await dispatch(offerToConnect(error, source))) ? dispatch(fetchModel(source)) : undefined;
    }
  };

/** Says what went wrong. Tells whether the person has connected to the server since, which may have been all. */
const offerToConnect = (error: unknown, source: ModelSourceMeta): Thunk<Promise<boolean>> =>
  async function offerToConnectAction(dispatch) {
    if (source.type === 'shareableModelLink') {
      await dispatch(showProviderError(error));
      return false;
    }
    const account = await dispatch(findAccount(source));
    if (account) {
      await dispatch(showProviderError(withPlace(error), { selectedConnectionId: account.id }));
      return false;
    }
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title,
        message: getText(undefined, 'MODEL_SHARE_MANAGER__MODAL_ERROR_AUTHORIZATION_REQUIRED'),
        advice: source.gitProviderDomain,
        buttons: {
          connect: getText(undefined, 'MODEL_SHARE_MANAGER__CONFIGURE_CONNECTION'),
          cancel: getText(undefined, 'MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    const { gitProvider: providerToSelect, gitProviderDomain: domain } = source;
    const request = { isForOne: true, providerToSelect, domain };
    return choice === 'connect' && (await dispatch(showGitProviderConnectionsModal(request))) !== undefined;
  };

/** A file that a provider hides from the person looks like one that isn't there. */
const withPlace = (error: unknown): unknown =>
  hasGitErrorCode(error, 'providerHostIssue') && 'status' in (error as object)
    ? Object.assign(new Error(missing), { code: 'providerHostIssue' })
    : error;

const missing = getText(undefined, 'MODEL_SHARE_MANAGER__MODAL_ERROR_NOT_EXIST_OR_NOT_AUTHORIZED').replaceAll(
  '<br>',
  '\n',
);
