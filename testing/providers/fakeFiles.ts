import { rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { toBranchReference } from '../../common/git/references.ts';
import type { TestRepository } from '../gitRepository.ts';

export type FakeFiles = ReturnType<typeof createFakeFiles>;

interface Commit {
  readonly branch: string;
  readonly path: string;
  readonly text: string;
  readonly message: string;
}

/** The files of a repository, as providers offer them without a clone. */
export const createFakeFiles = (repository: TestRepository) => {
  const { git } = repository;
  /** Runs git, and returns undefined if it fails. */
  const tryGit = (...args: readonly string[]): string | undefined => {
    try {
      return git(...args) || undefined;
    } catch {
      return undefined;
    }
  };
  return {
    /** Finds the latest commit, or the latest one that has changed the file. */
    findHead: (reference = 'main', path?: string, since?: string) =>
      tryGit('log', '-1', '--format=%H', reference, ...(since ? [`^${since}`] : []), '--', ...(path ? [path] : [])),
    /** Lists the commits of a reference or a range, the newest first. */
    log: (range: string, count: number) =>
      (tryGit('log', `-${count}`, '--format=%H%x00%P%x00%aI%x00%s', range, '--') ?? '')
        .split('\n')
        .filter(Boolean)
        .map((line) => {
          const [hash = '', parents = '', written = '', message = ''] = line.split('\0');
          return { hash, parents: parents.split(' ').filter(Boolean), written, message };
        }),
    read: (reference: string | undefined, path: string) => tryGit('show', `${reference ?? 'main'}:${path}`),
    /** Returns the hash of a file, which is the same for the same content. */
    findBlob: (reference: string | undefined, path: string) =>
      tryGit('rev-parse', '--verify', `${reference ?? 'main'}:${path}`),
    /** Lists the entries of a folder. */
    list: (reference: string | undefined, folder = '') =>
      (tryGit('ls-tree', '-z', reference ?? 'main', ...(folder ? [`${folder}/`] : [])) ?? '')
        .split('\0')
        .filter(Boolean)
        .map((line) => {
          const [, type = '', path = ''] = /^\d+ (\w+) \w+\t(.*)$/s.exec(line) ?? [];
          return { path, name: basename(path), isFolder: type === 'tree' };
        }),
    /** Creates a branch, or fails if the name exists. */
    createBranch: (name: string, start: string) => void git('update-ref', toBranchReference(name), start, ''),
    listBranches: () => git('for-each-ref', '--format=%(refname:short)', 'refs/heads').split('\n').filter(Boolean),
    commit: ({ branch, path, text, message }: Commit): string => {
      const draft = join(repository.folder, 'draft');
      writeFileSync(draft, text);
      const blob = git('hash-object', '-w', draft);
      rmSync(draft);
      // The first commit of a repository has no parent.
      const parent = tryGit('rev-parse', '--verify', toBranchReference(branch));
      git('read-tree', parent ?? '--empty');
      git('update-index', '--add', '--cacheinfo', `100644,${blob},${path}`);
      const commit = git('commit-tree', git('write-tree'), ...(parent ? ['-p', parent] : []), '-m', message);
      git('update-ref', `refs/heads/${branch}`, commit);
      return commit;
    },
  };
};
