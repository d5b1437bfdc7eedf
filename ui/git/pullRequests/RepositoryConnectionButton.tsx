import { useEffect } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { isTokenCloseToExpire } from '../../providers/connectionForm.ts';
import { ProviderLogo } from '../../providers/ProviderLogo.tsx';
import { connectRepository } from '../connectRepository.ts';
import { findRepositoryAccount, findRepositoryAddress, findRepositoryProvider } from '../repositoryAccount.ts';
import { getOpenPullRequestCounts } from './lists.ts';
import { getReviewData } from './review.ts';

/** The person's account where the repository is hosted, or a button to connect one. */
export const RepositoryConnectionButton = () => {
  const dispatch = useWindowDispatch();
  const isHosted = useWindowState((state) => findRepositoryAddress(state) !== undefined);
  const provider = useWindowState(findRepositoryProvider);
  const account = useWindowState(findRepositoryAccount);
  const folder = useWindowState(({ gitContext }) => gitContext.repositoryFolderPath);
  const { id, username } = account ?? {};
  useEffect(() => {
    if (id === undefined || !folder) return;
    void dispatch(getOpenPullRequestCounts);
    // Another account may have other rights.
    void dispatch(getReviewData);
  }, [dispatch, folder, id, username]);
  if (!isHosted) return undefined;

  const title = account
    ? (account.username ?? '')
    : provider
      ? getText('GIT_PROVIDER_CONNECT_TO', { provider: titleOfProvider(provider) })
      : getText('GIT_PROVIDER_CONNECT_TO_PROVIDER');
  const isWarned = account && isTokenCloseToExpire(account);
  return (
    <button
      type="button"
      className="toolbar-item with-text push git-connection"
      title={account?.displayName ?? title}
      onClick={() => void dispatch(connectRepository)}
    >
      <ProviderLogo provider={provider} />
      <span className="name">{title}</span>
      {account && (account.error || isWarned) && (
        <Icon
          name={account.error ? 'circleX' : 'triangleAlert'}
          className={`icon ${account.error ? 'error' : 'warning'}`}
        />
      )}
    </button>
  );
};
