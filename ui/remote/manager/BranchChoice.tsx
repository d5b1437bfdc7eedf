/*
 * Loads the branches of a repository page by page and offers them in a select box. The hook yields
 * the list together with its `loadMore`, and the component reports a chosen branch as a complete
 * new place through `onGo`. The extra last option asks for the next page instead and leaves the
 * place as it is.
 */
import type { PagedList } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { askProvider, type ProviderAccount } from '../../providers/accounts.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepositoryPlace, type RemotePlace } from './remotePlace.ts';
import { useRemoteList, type RemoteList } from './useRemoteList.tsx';

interface Branch {
  readonly name: string;
}

/** The branches of the repository that somebody looks at; none before there is one. */
export const useBranches = (account: ProviderAccount, place: RemotePlace): RemoteList<Branch> =>
  useRemoteList(({ page }): Thunk<Promise<PagedList<Branch>>> => {
    // Hooks must run on every render, also before a repository is picked, so an empty page takes
    // the place of a request.
    if (!place.repository) return () => Promise.resolve({ list: [], paginationData: {} });
    // The page is left out, not sent as undefined, when none is given.
    const request = { ...getRepositoryPlace(account.provider, place), ...(page !== undefined && { page }) };
    return askProvider('getRepositoryBranches', { accountId: account.id }, request);
  });

interface BranchChoiceProps {
  readonly branches: RemoteList<Branch>;
  readonly place: RemotePlace;
  readonly onGo: (place: RemotePlace) => void;
}

/** No branch can be called so. */
const more = '..';

export const BranchChoice = ({ branches: { entries, loadMore }, place, onGo }: BranchChoiceProps) => {
  const { branchName } = place;
  // The current branch comes first even if its page isn't loaded yet, so that the select has an
  // option for its value. The set drops the repetition: with "dev" current and "main", "dev"
  // loaded, the options are "dev", "main".
  const names = new Set([...(branchName ? [branchName] : []), ...entries.map(({ name }) => name)]);
  const title = getText('GIT_CONTEXT_TOP_BAR___BRANCH');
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
        {loadMore && <option value={more}>{getText('DATA_SOURCE_MANAGER__MODAL_PAGINATION_LOAD_MORE')}</option>}
      </select>
    )
  );
};
