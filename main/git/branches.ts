import type { LocalBranch } from '../../common/git/records.ts';
import type { Repository } from './repository.ts';

interface Branches {
  readonly localBranches: readonly LocalBranch[];
  readonly remoteBranches: readonly string[];
}

export const getBranches = async ({ git }: Repository): Promise<Branches> => {
  const format = '--format=%(refname:lstrip=1)%00%(upstream:lstrip=2)%00%(symref)';
  const output = await git(['for-each-ref', format, 'refs/heads', 'refs/remotes']);
  const references = output.split('\n').map((line) => line.split('\0'));
  const below = (folder: string) =>
    references.flatMap(([name = '', upstream, pointsTo]) =>
      name.startsWith(folder) && !pointsTo ? [{ name: name.slice(folder.length), upstream }] : [],
    );
  return {
    localBranches: below('heads/').flatMap(({ name, upstream }) =>
      isTemporaryBranch(name) ? [] : [{ name, ...(upstream && { upstream }) }],
    ),
    remoteBranches: below('remotes/').map(({ name }) => name),
  };
};

/** In which the source branch of a pull request is being updated. */
const isTemporaryBranch = (name: string): boolean => /^tmp-\d{14}$/i.test(name);
