import type { RequestOf } from '../../common/messages/channels.ts';
import { refuse } from '../../common/git/errorCodes.ts';
import { toRemoteReference } from '../../common/git/references.ts';
import { splitRemoteBranch } from '../../common/git/remoteAddress.ts';
import { checkNoCommitIsLost, checkNoOperationHasStopped } from './preventLoss.ts';
import { getBranches } from './remotes.ts';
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

  const { localBranches, remotes } = await getBranches(repository);
  const { remoteName = '', name } = splitRemoteBranch(
    branchName,
    remotes.map((remote) => remote.name),
  ) ?? { name: branchName };
  // The branch of that name may belong to another remote, such as "main" of a fork.
  for (const wanted of [name, `${remoteName}-${name}`]) {
    const local = localBranches.find((branch) => branch.name === wanted);
    // The full reference is used, since a tag may have the same name as the remote branch.
    if (!local) return void (await checkOut('-b', wanted, '--track', toRemoteReference(branchName)));
    if (local.published === branchName || local.upstream === branchName) return void (await checkOut(wanted));
  }
  throw refuse(`Both "${name}" and "${remoteName}-${name}" are branches already. Please rename one of them first.`);
};
