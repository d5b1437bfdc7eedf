/*
 * Lets a person pick one of the repositories that their GitHub account reaches and hands its clone
 * address to onClone. Without an account it shows only a button that leads to the connections
 * dialog. With one, SearchMenu reports what is typed, search asks the provider, and the answer
 * lands in options, from which the menu draws its list.
 */
import { useState } from 'react';
import { parseDomain } from '../../common/git/providerAddress.ts';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import { askProvider } from '../providers/accounts.ts';
import { showGitProviderConnectionsModal } from '../providers/connectionsDialog.ts';
import { showProviderError } from '../providers/providerFailures.ts';
import { SearchMenu } from './SearchMenu.tsx';
import type { SearchOption } from './searchOption.ts';

interface GithubBoxProps {
  readonly onClone: (repositoryUrl: string) => void;
}

/** The repositories that the person's account reaches, to copy one of them. */
export const GithubBox = ({ onClone }: GithubBoxProps) => {
  const dispatch = useWindowDispatch();
  // Takes the first GitHub account in the list. Others of the same provider are not offered here.
  const account = useWindowState(({ providerAccounts }) =>
    providerAccounts.find(({ provider }) => provider === 'github'),
  );
  // Has to stand before the early return below, since React needs the same hooks in the same order
  // on each render.
  const [options, setOptions] = useState<readonly SearchOption[]>([]);
  if (!account) {
    const connect = () => dispatch(showGitProviderConnectionsModal({ providerToSelect: 'github', isForOne: true }));
    return (
      <button type="button" className="welcome-row" onClick={() => void connect()}>
        <Icon name="keyRound" />
        <span className="name">{getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT')}</span>
      </button>
    );
  }

  const { origin } = parseDomain(account.domain);
  const search = async (searchName: string) => {
    try {
      // The provider does the filtering, so getOptions below returns the list as it is and ignores
      // the typed text. Owner "team" and name "tools" become the origin followed by
      // "/team/tools.git".
      const { list } = await dispatch(askProvider('getRepositories', { accountId: account.id }, { searchName }));
      setOptions(
        list.map(({ name, ownerName }) => ({
          value: `${origin}/${ownerName}/${name}.git`,
          label: name,
          subLabel: ownerName,
        })),
      );
    } catch (error) {
      // The list found before stays in the menu when a search fails.
      await dispatch(showProviderError(error, { selectedConnectionId: account.id }));
    }
  };
  const label = getText('GIT_CONTEXT_TOP_BAR_REPOSITORY_SELECTOR___PLACEHOLDER_TEXT');
  return (
    <SearchMenu
      label={label}
      className="welcome-row"
      getOptions={() => options}
      onSearch={(searchName) => void search(searchName)}
      onChoose={({ value }) => onClone(value)}
    >
      <Icon name="folderOpen" />
      <span className="name">{label}</span>
    </SearchMenu>
  );
};
