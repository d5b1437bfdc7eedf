import type { RequestOf } from '../../common/messages/channels.ts';
import { getBranches } from './branches.ts';
import { orNothing, type Repository } from './repository.ts';

export const checkoutBranch = async (
  repository: Repository,
  { branchName, createBranch, remoteBranch }: RequestOf<'git:checkoutBranch'>,
): Promise<void> => {
  const { git } = repository;
  if (createBranch) return void (await git(['checkout', '-b', branchName]));
  await checkNothingIsLeftBehind(repository);
  // A file may have the name of a branch.
  if (!remoteBranch) return void (await git(['checkout', branchName, '--']));

  const { localBranches } = await getBranches(repository);
  const following = localBranches.find(({ upstream }) => upstream === branchName);
  await git(following ? ['checkout', following.name, '--'] : ['checkout', '--track', branchName]);
};

/** What was committed while no branch was checked out would be out of reach from any other place. */
export const checkNothingIsLeftBehind = async ({ git }: Repository): Promise<void> => {
  if ((await orNothing(git(['symbolic-ref', '--quiet', 'HEAD']))) !== undefined) return;
  const count = Number(await git(['rev-list', '--count', 'HEAD', '--not', '--branches', '--remotes', '--tags']));
  if (count === 0) return;
  throw new Error(
    `${count} commit(s) made here are on no branch, and would be lost. Please create a branch here first.`,
  );
};
