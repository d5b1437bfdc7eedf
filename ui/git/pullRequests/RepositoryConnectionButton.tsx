/*
 * Shows the state of the repository's connection in the toolbar and opens the connection dialogue
 * when pressed. It also triggers reads: once an account and a folder are known, it fetches the
 * counts of open pull requests and the review data, and does so again when either changes.
 */
import { useEffect } from 'react';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { ProviderLogo } from '../../providers/ProviderLogo.tsx';
import { connectRepository } from '../connectRepository.ts';
import { findRepositoryAccount, findRepositoryAddress, findRepositoryProvider } from '../repositoryAccount.ts';
import { getOpenPullRequestCounts } from './lists.ts';
import { describeRepositoryConnection } from './repositoryConnection.ts';
import { getReviewData } from './review.ts';

/** The person's account where the repository is hosted, or a button to connect one. */
export const RepositoryConnectionButton = () => {
  const dispatch = useWindowDispatch();
  const address = useWindowState(findRepositoryAddress);
  const provider = useWindowState(findRepositoryProvider);
  const account = useWindowState(findRepositoryAccount);
  const folder = useWindowState(({ gitContext }) => gitContext.repositoryFolderPath);
  // Taken out as plain values, so that the effect depends on who the account is and not on the
  // identity of the account object.
  const { id, username } = account ?? {};
  useEffect(() => {
    if (id === undefined || !folder) return;
    void dispatch(getOpenPullRequestCounts);
    // Another account may have other rights.
    void dispatch(getReviewData);
  }, [dispatch, folder, id, username]);
  const shown = describeRepositoryConnection({ address, provider, account });
  // Nothing to describe means no button. The effect above has been registered by then, so its
  // reads do not depend on the button being visible.
  if (!shown) return undefined;

  return (
    <button
      type="button"
      className="toolbar-item with-text push git-connection"
      title={shown.tooltip}
      onClick={() => void dispatch(connectRepository)}
    >
      <ProviderLogo provider={provider} />
      <span className="name">{shown.title}</span>
      {shown.trouble && (
        <Icon name={shown.trouble === 'error' ? 'circleX' : 'triangleAlert'} className={`icon ${shown.trouble}`} />
      )}
    </button>
  );
};
