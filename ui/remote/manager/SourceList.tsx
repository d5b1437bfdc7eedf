/*
 * Draws the column in which a person picks where files come from or go to: this computer, the
 * clipboard if wanted, the connected accounts, and the providers that can still be connected. It
 * keeps no choice of its own: a click only calls `onChoose`, and the mark moves once the caller
 * passes the new `source` back.
 */
import clipboard from 'lucide-static/icons/clipboard.svg?raw';
import type { ReactNode } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { describeServer } from '../../providers/connectionForm.ts';
import { ProviderLogo } from '../../providers/ProviderLogo.tsx';
import { listOtherProviders, type DataSource } from './dataSources.ts';

interface SourceListProps {
  readonly source: DataSource;
  readonly hasClipboard?: boolean;
  readonly onChoose: (source: DataSource) => void;
}

export const SourceList = ({ source, hasClipboard, onChoose }: SourceListProps) => {
  const accounts = useWindowState(({ providerAccounts }) => providerAccounts);
  const renderSource = (id: DataSource, icon: ReactNode, name: string, title = name) => (
    <button
      key={id}
      type="button"
      className="list-row file-row"
      title={title}
      aria-current={id === source}
      onClick={() => onChoose(id)}
    >
      {icon}
      <span className="name">{name}</span>
    </button>
  );
  // A cloud provider drops out once an account without an organization exists for it; kinds
  // without a cloud domain stay. If nothing is left, the second heading goes too.
  const others = listOtherProviders(accounts);
  return (
    <nav className="file-places data-sources">
      <h3>{getText('DATA_SOURCE_MANAGER__MODAL_MY_SOURCES')}</h3>
      {renderSource('thisComputer', <Icon name="hardDrive" />, getText('DATA_SOURCE_MANAGER__MODAL_THIS_COMPUTER'))}
      {hasClipboard &&
        renderSource(
          'clipboard',
          <Icon name={{ drawing: clipboard }} />,
          getText('DATA_SOURCE_MANAGER__MODAL_CLIPBOARD'),
        )}
      {accounts.map((account) => {
        const server = describeServer(account);
        // An account without a username shows the server alone: "ann" and "server" give
        // "ann@server", otherwise just "server", without a stray "@".
        const title = [account.username, server].filter(Boolean).join('@');
        return renderSource(account.id, <ProviderLogo provider={account.provider} />, server, title);
      })}
      {others.length > 0 && <h3>{getText('DATA_SOURCE_MANAGER__MODAL_OTHER_SOURCES')}</h3>}
      {others.map((id) => renderSource(id, <ProviderLogo provider={id} />, titleOfProvider(id)))}
    </nav>
  );
};
