import type { RequestOf } from '../../common/messages/channels.ts';
import { toRemoteReference } from '../../common/git/references.ts';
import { findOwnUpstream, splitRemoteBranch } from '../../common/git/remoteAddress.ts';
import { getBranches } from './branches.ts';
import { checkNoCommitIsLost, checkNoOperationHasStopped } from './preventLoss.ts';
import { getRemotes } from './remotes.ts';
import type { Repository } from './repository.ts';
import { restoreAndThrow } from './restoreWritten.ts';

export const checkoutBranch = async (
  repository: Repository,
  { branchName, createBranch, remoteBranch }: RequestOf<'git:checkoutBranch'>,
): Promise<void> => {
  await checkNoOperationHasStopped(repository);
  if (createBranch) return void (await repository.git(['checkout', '-b', branchName]));
  await checkNoCommitIsLost(repository);
  // The branch is given unambiguously, since a file may have the same name. Ignored files that the branch contains
  // aren't overwritten.
  const checkOut = (...words: readonly string[]) =>
    repository.git(['checkout', '--no-overwrite-ignore', ...words, '--']).catch((error: unknown) => {
      const reference = words.at(-1) ?? '';
      return restoreAndThrow(repository, { reference, range: `HEAD..${reference}` }, error);
    });
  if (!remoteBranch) return void (await checkOut(branchName));

  const { localBranches } = await getBranches(repository);
  const following = localBranches.find((branch) => findOwnUpstream(branch) === branchName);
  if (following) return void (await checkOut(following.name));
  const remoteNames = (await getRemotes(repository)).map(({ name }) => name);
  const { name } = splitRemoteBranch(branchName, remoteNames) ?? { name: branchName };
  // The full reference is used, since a tag may have the same name as the remote branch.
  await checkOut('-b', name, '--track', toRemoteReference(branchName));
};
