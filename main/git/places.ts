/*
 * Tells where a folder or a file stands in git: its root, remote, branch, last commit and distance
 * from the server. Most of these functions open the repository from a path, so they also serve
 * places that no window has opened. Git failures that mean "not here" are turned into undefined or
 * an empty answer, while `checkIsRepository` turns them into errors with an explanation. The sync
 * status builds on `getCurrentHeadReference` and fetches before it compares.
 */
import { access, stat } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { succeeds } from '../../common/succeeds.ts';
import { createGitError } from '../../common/git/errorCodes.ts';
import type { EntrySyncStatus } from '../../common/git/records.ts';
import { toRemoteReference, toShortName } from '../../common/git/references.ts';
import { getDefaultRemote } from '../../common/git/remoteAddress.ts';
import type { AnswerOf } from '../../common/messages/channels.ts';
import { findBranch } from './branches.ts';
import { readText, workTree } from './fileTexts.ts';
import { fetchRemotes, getBranches, getRemotes } from './remotes.ts';
import { findObject, openRepository, orUndefined, type Repository } from './repository.ts';

/** Fails with an explanation if the folder isn't the root of a repository. */
export const checkIsRepository = async (folder: string): Promise<void> => {
  // A path that can't be read and a path that leads to a file both count as no folder.
  const isFolder = await stat(folder).then(
    (found) => found.isDirectory(),
    () => false,
  );
  if (!isFolder) throw createGitError('folderDoesNotExist', 'Selected folder does not exist anymore');
  // The prefix is the way from the root to this folder: empty at the root itself, "sales/eu/" two
  // folders below it.
  const steps = await openRepository(folder)
    .git(['rev-parse', '--show-prefix'])
    .catch((error: Error) => {
      // If the folder belongs to somebody else, git explains that itself.
      if (!/not a git repository|cannot use bare repository/i.test(error.message)) throw error;
      throw createGitError('isNotGitRepositoryFolder', 'Selected folder is not a Git repository');
    });
  // Git reports the way to the root, since comparing paths would fail for links.
  if (steps.trim() === '') return;
  // The error carries the root's path, so that the receiver can name the right folder.
  throw createGitError(
    'isGitRepositorySubFolder',
    'The selected folder is not the root directory of a Git repository',
    { rootFolderPath: await getRepositoryRootFolder(folder) },
  );
};

/**
 * Gives undefined where git finds no working tree, so callers can treat it as a plain yes or no.
 */
const getRepositoryRootFolder = async (folder: string): Promise<string | undefined> => {
  const root = await orUndefined(openRepository(folder).git(['rev-parse', '--show-toplevel']));
  // Git writes "C:/shop".
  return root && resolve(root);
};

export const getRepositoryRemoteUrl = async (folder: string): Promise<AnswerOf<'git:getRepositoryRemoteUrl'>> => {
  const repositoryRootFolderPath = await getRepositoryRootFolder(folder);
  if (!repositoryRootFolderPath) return { isRepository: false };
  const repository = openRepository(folder);
  const originRemoteUrl = getDefaultRemote(await getRemotes(repository));
  // Just the line break is cut off. Trimming would also take the space from a folder name that
  // begins with one.
  const pathInRepository = (await repository.git(['rev-parse', '--show-prefix'])).replace(/\n$/, '');
  return {
    isRepository: true,
    repositoryRootFolderPath,
    pathInRepository,
    ...(originRemoteUrl && { originRemoteUrl }),
  };
};

/** Returns recent files that are in a repository, including those that git doesn't know yet. */
export const getRecentFilesVersionedGit = async (
  recentFiles: readonly string[],
): Promise<AnswerOf<'git:getRecentFilesVersionedGit'>> => {
  // Each folder is asked about once: ten recent files in two folders take two git processes
  // instead of ten.
  const folders = [...new Set(recentFiles.map((path) => dirname(path)))];
  const roots = await Promise.all(folders.map(getRepositoryRootFolder));
  // `Promise.all` keeps the order, so the root at an index belongs to the folder at the same
  // index.
  const recentPlacesVersionedGit = Object.fromEntries(folders.map((folder, index) => [folder, Boolean(roots[index])]));
  const files = recentFiles.map(async (path): Promise<[string, boolean]> => {
    // A file that has been removed counts as not versioned, even if its folder still is in a
    // repository.
    const isThere = await succeeds(access(path));
    return [path, isThere && recentPlacesVersionedGit[dirname(path)] === true];
  });
  return { recentFilesVersionedGit: Object.fromEntries(await Promise.all(files)), recentPlacesVersionedGit };
};

export const getCurrentHeadReference = async (folder: string): Promise<AnswerOf<'git:getCurrentHeadReference'>> => {
  const repository = openRepository(folder);
  const { git } = repository;
  // HEAD names a branch here even before the first commit. If HEAD is detached, git fails, and
  // undefined leads to the answer with the commit's hash and an empty branch name.
  const branch = await orUndefined(git(['symbolic-ref', '--quiet', 'HEAD']));
  if (branch === undefined) {
    return { branchName: '', detachedState: { latestCommitHash: (await git(['rev-parse', 'HEAD'])).trim() } };
  }
  const known = await getBranches(repository);
  const { name: branchName, place, published } = findBranch(known, toShortName(branch));
  // The remote is found by name among the known ones. If the branch has no place on one, the
  // answer has no `remote`.
  const remote = known.remotes.find(({ name }) => name === place?.remoteName);
  return { branchName, detachedState: null, ...(remote && { remote }), ...(published && { published }) };
};

/**
 * Git prints a line for a changed or unknown file and nothing for an unchanged one. It runs in the
 * file's own folder, so the bare name is enough.
 */
export const hasUncommittedChanges = async (filePath: string): Promise<boolean> =>
  (await openRepository(dirname(filePath)).git(['status', '--porcelain', '--', basename(filePath)])) !== '';

export const findCommitOfFile = async (filePath: string): Promise<AnswerOf<'git:findCommitOfFile'>> => {
  const repository = openRepository(dirname(filePath));
  // Before the first commit there is no HEAD to compare with.
  if (!(await findObject(repository, 'HEAD'))) return undefined;
  // "./" makes the path start at the file's folder, where git runs, and not at the root of the
  // repository.
  const [committed, present] = await Promise.all(
    ['HEAD', workTree].map((source) =>
      readText(repository, { sources: [source], filePath: `./${basename(filePath)}` }),
    ),
  );
  // On Windows, a checkout may change the ends of lines.
  if (committed === undefined || committed !== present?.replaceAll('\r\n', '\n')) return undefined;
  // Before trust, git log may not run.
  const commit = await repository.git(['cat-file', '--batch'], { input: 'HEAD\n' });
  // The raw commit has a line such as "committer Ann <ann> 1700000000 +0000". The number is in
  // seconds and becomes 1700000000000 in milliseconds. The commit is HEAD itself, whichever commit
  // last changed the file.
  const [, seconds] = /^committer .*> (\d+) /m.exec(commit) ?? [];
  // The headers end at the first empty line. Since a dot doesn't match a line break, the first
  // line of the message is taken and the rest left out.
  const [, message = ''] = /\n\n(.*)/.exec(commit) ?? [];
  return { message, committedAt: Number(seconds) * 1000 };
};

/**
 * Returns how far a file's branch is from the place where it lives on a server, after a fetch. If the branch was never
 * pushed, all its commits count as ahead.
 */
export const getRepositoryEntrySyncStatus = async (
  repository: Repository,
  filePath: string,
): Promise<EntrySyncStatus> => {
  const { git } = repository;
  await fetchRemotes(repository);
  const { detachedState, published } = await getCurrentHeadReference(repository.folder);
  // Splitting leaves an empty string at the end, or as the sole entry if there is no output. Hence
  // `some(Boolean)` below looks for a real name.
  const having = (await git(['for-each-ref', '--format=%(refname)', '--contains=HEAD', 'refs/remotes'])).split('\n');
  const status = {
    isDetached: detachedState !== null,
    // A commit is reached from any branch, and a branch only in its place.
    isCommitExistsInRemote: detachedState
      ? having.some(Boolean)
      : published !== undefined && having.includes(toRemoteReference(published)),
  };
  // Without a branch there is nothing to be ahead of or behind.
  if (detachedState) return { ...status, behindCommitsCount: 0, aheadCommitsCount: 0 };

  // A range that git can't count gives 0 instead of an error.
  const count = async (...range: readonly string[]) =>
    Number((await orUndefined(git(['rev-list', '--count', ...range, '--', basename(filePath)]))) ?? 0);
  // Counts the commits of HEAD that no remote branch known here contains.
  if (published === undefined)
    return { ...status, behindCommitsCount: 0, aheadCommitsCount: await count('HEAD', '--not', '--remotes') };
  const place = toRemoteReference(published);
  // "A..B" means the commits of B that A lacks. If the server has three new ones for the file and
  // the branch has two, it is 3 behind and 2 ahead.
  return {
    ...status,
    behindCommitsCount: await count(`HEAD..${place}`),
    aheadCommitsCount: await count(`${place}..HEAD`),
  };
};
