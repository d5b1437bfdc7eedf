import { isCancellation } from '../../common/cancellation.ts';
import type { GitErrorCode } from '../../common/git/errorCodes.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { showGitProviderConnectionsModal, type ConnectionsRequest } from './connectionsDialog.ts';

const mendable: ReadonlySet<GitErrorCode | undefined> = new Set<GitErrorCode>([
  'providerBadCredentials',
  'providerTokenExpired',
  'providerTokenScopesIssue',
  'providerPermissionsError',
  'providerNotEnoughPermissions',
  'providerHostIssue',
  'sslCertificateValidationFailed',
  'basicAuthIsDisabled',
  'undefinedProviderOrganization',
]);

/** Whether the settings of the connection may be what is wrong. */
export const isConnectionFailure = (error: unknown): boolean =>
  mendable.has((error as { readonly code?: GitErrorCode }).code);

const manage = getText('GIT_PROVIDER_ERROR_MODAL_OPEN_CONNECTION_MANAGER');
const close = getText('MODAL_WINDOW___CLOSE');

/** Says what a provider has refused, in the words that came with it and with its cause, and leads to the connections where they can help. */
export const showProviderError = (error: unknown, connection: ConnectionsRequest = {}): Thunk<Promise<void>> =>
  async function showProviderErrorAction(dispatch) {
    if (isCancellation(error)) return;
    const { message, cause } = error as Error;
    const choice = await dispatch(
      showMessageBox<string>({
        type: 'error',
        title: getText('GIT_ERROR_MODAL_GENERAL_TITLE'),
        message,
        ...(cause instanceof Error && { advice: cause.message }),
        buttons: isConnectionFailure(error) ? { manage, close } : { close },
      }),
    );
    if (choice === 'manage') await dispatch(showGitProviderConnectionsModal(connection));
  };
