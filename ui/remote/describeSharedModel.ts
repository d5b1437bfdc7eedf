/*
 * Puts the place of a model in a repository into sentences, for opening a shared link and for
 * saving. Both sentences join fixed texts with the same names for repository and server, so a
 * place reads alike in either.
 */
import { getFileName } from '../../common/fileName.ts';
import type { RepositorySource } from '../../common/git/modelSource.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { describeServer } from '../providers/connectionForm.ts';

/** "The link below opens shop.json from acme/models on github.com. It refers to the branch main." */
export const describeSharedModel = (beginning: TextKey, source: RepositorySource): string => {
  const { filePath, branchName, commitHash } = source;
  const sentence = [getText(beginning), getFileName(filePath), from, nameRepository(source), on];
  // A commit wins over a branch and is cut to seven characters: "3f2a91c04b" becomes "3f2a91c".
  // With neither, the second sentence is left out.
  const [refers, version] = commitHash ? [toCommit, commitHash.slice(0, 7)] : [toBranch, branchName];
  return `${sentence.join(' ')} ${nameServer(source)}.${version ? ` ${refers} ${version}.` : ''}`;
};

/** "You are about to save the model to acme/models/crm/shop.json on github.com." */
export const describeTarget = (target: RepositorySource): string =>
  `${savingTo} ${nameRepository(target)}/${target.filePath} ${on} ${nameServer(target)}.`;

/**
 * Parts that are missing or empty leave no stray slash: "acme", undefined and "models" give
 * "acme/models".
 */
export const nameRepository = ({ organizationName, repoOwner, repoName }: RepositorySource): string =>
  [organizationName, repoOwner, repoName].filter(Boolean).join('/');

const nameServer = ({ gitProviderDomain: domain }: RepositorySource): string => describeServer({ domain });

/**
 * These are read once, while the module loads, so the functions above can only be called after
 * that.
 */
const from = getText('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_SHARED_META_FROM');
const on = getText('SAVE_TO_REMOTE_REPOSITORY__ON_DOMAIN');
const toBranch = getText('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_SHARED_META_REFERS_BRANCH');
const toCommit = getText('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_SHARED_META_REFERS_COMMIT');
const savingTo = getText('SAVE_TO_REMOTE_REPOSITORY__YOU_ARE_ABOUT_TO_SAVE');
