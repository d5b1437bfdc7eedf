import type { RequestOf } from '../../common/messages/channels.ts';
import { getBranches } from './branches.ts';
import type { Repository } from './repository.ts';

export const checkoutBranch = async (
  repository: Repository,
  { branchName, createBranch, remoteBranch }: RequestOf<'git:checkoutBranch'>,
): Promise<void> => {
  const { git } = repository;
  if (createBranch) return void (await git(['checkout', '-b', branchName]));
  // A file may have the name of a branch.
  if (!remoteBranch) return void (await git(['checkout', branchName, '--']));

  const { localBranches } = await getBranches(repository);
  const following = localBranches.find(({ upstream }) => upstream === branchName);
  await git(following ? ['checkout', following.name, '--'] : ['checkout', '--track', branchName]);
};
