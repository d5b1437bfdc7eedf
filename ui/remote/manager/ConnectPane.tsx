/*
 * Shows a notice and one button that opens the connections dialog. Without an account it invites
 * the person to connect to the provider; with one, it warns that the connection isn't valid and
 * offers to edit it. The account that comes back goes to `onConnect`, and the parent decides what
 * to show next.
 */
import type { GitProviderId } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { showGitProviderConnectionsModal } from '../../providers/connectionsDialog.ts';
import { ProviderLogo } from '../../providers/ProviderLogo.tsx';

interface ConnectPaneProps {
  readonly provider: GitProviderId;
  /** An account that the provider refuses by now. */
  readonly account?: ProviderAccount | undefined;
  readonly onConnect: (account: ProviderAccount) => void;
}

/** In place of repositories, while nobody has logged in. */
export const ConnectPane = ({ provider: id, account, onConnect }: ConnectPaneProps) => {
  const dispatch = useWindowDispatch();
  const provider = titleOfProvider(id);
  const connect = async () => {
    // An existing account is selected by its id, so that its settings can be corrected. Otherwise
    // the dialog gets only the provider to begin with.
    const request = account ? { selectedConnectionId: account.id } : { providerToSelect: id };
    const connected = await dispatch(showGitProviderConnectionsModal({ ...request, isForOne: true }));
    // If the dialog ends without an account, nothing is reported and the pane stays, ready for
    // another press.
    if (connected) onConnect(connected);
  };
  return (
    <div className="placeholder">
      {account ? <Icon name="triangleAlert" className="icon warning" /> : <ProviderLogo provider={id} />}
      {getText(
        account
          ? 'DATA_SOURCE_MANAGER__MODAL_YOUR_CONNECTION_NOT_VALID'
          : 'DATA_SOURCE_MANAGER__MODAL_CONNECT_TO_BROWSE_REPOSITORIES',
        { provider },
      )}
      <button type="button" className="button" data-autofocus onClick={() => void connect()}>
        {account
          ? getText('DATA_SOURCE_MANAGER__MODAL_EDIT_CONNECTION_SETTINGS')
          : getText('DATA_SOURCE_MANAGER__MODAL_CONNECT_TO_PROVIDER', { provider })}
      </button>
    </div>
  );
};
