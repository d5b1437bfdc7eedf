import { createGitError, type GitErrorCode } from '../../common/git/errorCodes.ts';
import { maskAddress } from '../../common/git/remoteAddress.ts';

export interface Outcome {
  readonly status: number | null;
  readonly output: string;
  readonly errors: string;
}

/** Says what git said, and has a `GitErrorCode` where its words tell which. `command` is for the log. */
export const createGitFailure = (args: readonly string[], { status, output, errors }: Outcome): Error => {
  const command = describeCommand(args);
  // A merge tells of its conflicts in its output.
  const said = [errors, output].map(withoutProgress).find(Boolean);
  const message = maskAddress(said ?? `${command} ended with ${status}`);
  // Elsewhere, "Permission denied" tells of files of this computer.
  const code = talksToRemote(args) ? findCode(message) : undefined;
  return Object.assign(new Error(message), { command, ...(code && { code }) });
};

/** The hook that runs after a checkout can't undo it. Git ends with its status, but says "error" only of its own. */
export const isFailureOfHook = ([command = '']: readonly string[], { status, errors }: Outcome): boolean =>
  ['checkout', 'worktree'].includes(command) && status !== null && !/^(error|fatal): /m.test(errors);

/** The folder is gone, or there is no git. */
export const createStartFailure = (binary: string, isFolderThere: boolean): Error =>
  isFolderThere
    ? createGitError('gitClientNotFound', `Git can't be started: "${binary}"`)
    : createGitError('folderDoesNotExist', 'The folder does not exist anymore');

export const describeCommand = (args: readonly string[]): string => maskAddress(['git', ...args].join(' '));

/** The last is also said by a push that was cut off before it had sent anything. */
const progress = /^(Cloning into '|(remote: )?[A-Z][\w ]+: +(\d+% \(|\d+, done)|Everything up-to-date$)/;

const withoutProgress = (said: string): string =>
  said
    .split(/[\r\n]+/)
    .filter((line) => line.trim() !== '' && !progress.test(line))
    .join('\n')
    .trim();

export const talksToRemote = ([command = '']: readonly string[]): boolean =>
  ['clone', 'fetch', 'push', 'ls-remote'].includes(command);

/** The last that fits decides. */
const codesByWords: readonly (readonly [RegExp, GitErrorCode | undefined])[] = [
  [/Write access to repository not granted|permission.*denied/i, 'writeAccessToRepositoryNotGranted'],
  [/Repository not found/, 'repositoryNotFound'],
  [
    /certificate verification failed|server verification failed|SSL certificate problem|_UNTRUSTED_ROOT/,
    'sslCertificateValidationFailed',
  ],
  [/fatal: Could not read from remote repository/, 'couldNotReadFromRemoteRepository'],
  [/does not appear to be a git repository|repository '.*' not found/, 'repositoryNotFound'],
  // Over SSH, the words above follow this.
  [
    /Could not resolve (host|proxy)|Failed to connect to|Connection (refused|timed out)|Network is unreachable/,
    'remoteUnreachable',
  ],
  [/TF402455/, 'pushToProtectedBranchAzureDevOps'],
  // The rights at the remote have nothing to do with a file of this computer, nor with a server that may be another one.
  [/(cannot open|Unable to create) '.*': Permission denied|HOST IDENTIFICATION HAS CHANGED/, undefined],
];

const findCode = (message: string): GitErrorCode | undefined =>
  codesByWords.findLast(([words]) => words.test(message))?.[1];
