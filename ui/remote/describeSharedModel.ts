import { getFileName } from '../../common/fileName.ts';
import type { RepositorySource } from '../../common/git/modelSource.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';

/** "The link below opens shop.json from acme/models on github.com. It refers to the branch main." */
export const describeSharedModel = (beginning: TextKey, source: RepositorySource): string => {
  const { filePath, organizationName, repoOwner, repoName, gitProviderDomain, branchName, commitHash } = source;
  const repository = [organizationName, repoOwner, repoName].filter(Boolean).join('/');
  const from = getText(undefined, 'MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_SHARED_META_FROM');
  const on = getText(undefined, 'SAVE_TO_REMOTE_REPOSITORY__ON_DOMAIN');
  const sentence = [getText(undefined, beginning), getFileName(filePath), from, repository, on, gitProviderDomain];
  const version = commitHash
    ? [getText(undefined, 'MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_SHARED_META_REFERS_COMMIT'), commitHash.slice(0, 7)]
    : branchName && [getText(undefined, 'MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_SHARED_META_REFERS_BRANCH'), branchName];
  return [sentence, version].flatMap((words) => (words ? `${words.join(' ')}.` : [])).join(' ');
};
