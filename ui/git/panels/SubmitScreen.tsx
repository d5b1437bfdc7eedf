/*
 * Shows the form for a new pull request, or a placeholder for connecting when the repository has
 * no account. Once there is an account, the provider is asked for what the form needs, and asked
 * again if the account changes. A refresh first reads the local repository, then checks the
 * branches and asks the provider.
 */
import { useEffect } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import type { Thunk } from '../../store/store.ts';
import { ConnectPlaceholder } from '../pullRequests/ConnectPlaceholder.tsx';
import { getOpeningDefaults, getRepoMetadataFromProvider } from '../pullRequests/newPullRequest.ts';
import { isPending } from '../pullRequests/pullRequests.ts';
import { changeTopic } from '../pullRequests/questions.ts';
import { checkRepositoryPermissions } from '../pullRequests/review.ts';
import { refreshLocalRepositoryData } from '../repository.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { ActionPanel } from './ActionPanel.tsx';
import { checkBranches, pullRequestPanel } from './pullRequestPanel.ts';

/** Asks others to look at the work of a branch, before it goes into another one. */
const SubmitScreen = () => {
  const dispatch = useWindowDispatch();
  // The empty object lets this work without an account. The id is then undefined, which skips the
  // questions to the provider and shows the placeholder.
  const { id: accountId, username } = useWindowState(findRepositoryAccount) ?? {};
  const isOpening = useWindowState((state) => isPending(state, changeTopic));
  useEffect(() => {
    if (accountId) void dispatch(askProvider);
  }, [dispatch, accountId, username]);
  return (
    <ScreenFrame
      title={getText('GIT_CONTEXT_SUBMIT_FOR_REVIEW_SCREEN___TITLE')}
      refresh={refresh}
      isLoading={isOpening}
    >
      {accountId ? (
        <div className="scroll git-panels">
          <ActionPanel panel={pullRequestPanel} isMain />
        </div>
      ) : (
        <ConnectPlaceholder isToOpen />
      )}
    </ScreenFrame>
  );
};

export default SubmitScreen;

/** What the person may do there, what the repository was forked from, and how it wants pull requests to begin. */
const askProvider: Thunk<Promise<unknown>> = function askProviderAction(dispatch) {
  // The three don't wait for each other. The joined promise fails as soon as one of them does.
  return Promise.all([checkRepositoryPermissions, getRepoMetadataFromProvider, getOpeningDefaults].map(dispatch));
};

const refresh: Thunk<Promise<void>> = async function refreshSubmitScreenAction(dispatch, getState) {
  // Must be awaited first: the account is looked up afterwards, in a state that is read anew.
  await dispatch(refreshLocalRepositoryData);
  // Without an account there is nobody to ask, so the refresh ends with the local data.
  if (!findRepositoryAccount(getState())) return;
  dispatch(checkBranches);
  await dispatch(askProvider);
};
