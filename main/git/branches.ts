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

/** Of branches and tags with this name, branches first. */
export const findReferences = async ({ git }: Repository, name: string): Promise<readonly string[]> => {
  const references = ['heads', 'remotes', 'tags'].map((kind) => `refs/${kind}/${name}`);
  // It also lists what is below a name.
  const found = (await git(['for-each-ref', '--format=%(refname)', ...references])).split('\n');
  return references.filter((reference) => found.includes(reference));
};

/** Git itself would take a tag that has the name of a branch. A hash, "HEAD" and "main~1" stay as they are. */
export const toRevision = async (repository: Repository, name: string): Promise<string> =>
  (await findReferences(repository, name))[0] ?? name;
