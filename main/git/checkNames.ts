import { refuse } from '../../common/git/errorCodes.ts';

/** The members of requests that contain the name of a branch, a commit, a tag, a remote or a stash. */
const names: ReadonlySet<string> = new Set([
  'branch',
  'branchName',
  'baseBranch',
  'headBranch',
  'sourceBranch',
  'targetBranch',
  'tagName',
  'remoteName',
  'commit',
  'commitHash',
  'mergeCommitSha',
  'mergeBaseSha',
  'from',
  'to',
  'stash',
  'stashHash',
  'value',
]);

/** Refuses names that begin with "-". Git would read them as options, and some options run programs. */
export const checkNames = (request: unknown): void => {
  for (const [key, value] of Object.entries(request ?? {})) {
    if (typeof value === 'object') checkNames(value);
    else if (names.has(key) && typeof value === 'string' && value.startsWith('-')) {
      throw refuse(`A name can't begin with "-" in Git: "${value}"`);
    }
  }
};
