/*
 * Names the repository whose pull requests are shown, links to its page, and adds the parent for a
 * fork. The name comes from the repository subject at once, while the fork details wait for
 * metadata that is requested here if missing.
 */
import { useEffect } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { findRepositoryPage, findRepositorySubject } from '../repositoryAccount.ts';
import { getRepoMetadataFromProvider } from './newPullRequest.ts';
import { toWebAddress } from './webAddress.ts';

/** In which repository the pull requests are, and what that was forked from. */
export const RepositoryLink = () => {
  const dispatch = useWindowDispatch();
  // Returns a string, which compares by value, so an equal name causes no new render. Owner "octo"
  // and name "app" give "octo/app"; without a name the result is falsy and nothing is shown.
  const repository = useWindowState((state) => {
    const { owner, name } = findRepositorySubject(state)?.currentRepo ?? {};
    return name && `${owner}/${name}`;
  });
  const page = useWindowState(findRepositoryPage);
  const metadata = useWindowState(({ pullRequests }) => pullRequests.metadata);
  // As a boolean dependency it asks once while metadata is missing, and again if metadata is
  // cleared later.
  const isUnknown = metadata === undefined;
  useEffect(() => {
    if (isUnknown) void dispatch(getRepoMetadataFromProvider);
  }, [dispatch, isUnknown]);
  if (!repository) return undefined;
  const { isFork = false, parentRepoFullName, parentRepoHtmlUrl } = metadata ?? {};
  return (
    <span className="name secondary">
      {getText('GIT_CONTEXT_REVIEW_REVIEWS_IN')}{' '}
      <a href={page} target="_blank" rel="noreferrer">
        {repository}
      </a>
      {isFork && parentRepoFullName && (
        <>
          {getText('GIT_CONTEXT_REVIEW_REVIEWS_FORKED_FROM')}{' '}
          <a href={toWebAddress(parentRepoHtmlUrl)} target="_blank" rel="noreferrer">
            {parentRepoFullName}
          </a>
        </>
      )}
    </span>
  );
};
