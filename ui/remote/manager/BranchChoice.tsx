import { getText } from '../../../config/texts/getText.ts';
import { askProvider, type ProviderAccount } from '../../providers/accounts.ts';
import { getRepositoryPlace, type RemotePlace } from './remotePlace.ts';
import { useRemoteList } from './useRemoteList.tsx';

interface BranchChoiceProps {
  readonly account: ProviderAccount;
  readonly place: RemotePlace;
  readonly onGo: (place: RemotePlace) => void;
}

/** No branch can be called so. */
const more = '..';

export const BranchChoice = ({ account, place, onGo }: BranchChoiceProps) => {
  const { branchName } = place;
  const { entries, loadMore } = useRemoteList(({ page }) =>
    askProvider(
      'getRepositoryBranches',
      { accountId: account.id },
      { ...getRepositoryPlace(account.provider, place), ...(page !== undefined && { page }) },
    ),
  );
  const names = new Set([...(branchName ? [branchName] : []), ...entries.map(({ name }) => name)]);
  const title = getText(undefined, 'GIT_CONTEXT_TOP_BAR___BRANCH');
  return (
    names.size > 0 && (
      <select
        className="input branch-choice"
        aria-label={title}
        title={title}
        value={branchName}
        onChange={({ target }) => (target.value === more ? loadMore?.() : onGo({ ...place, branchName: target.value }))}
      >
        {[...names].map((name) => (
          <option key={name}>{name}</option>
        ))}
        {loadMore && (
          <option value={more}>{getText(undefined, 'DATA_SOURCE_MANAGER__MODAL_PAGINATION_LOAD_MORE')}</option>
        )}
      </select>
    )
  );
};
