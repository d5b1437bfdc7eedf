import { createGitError, type GitErrorCode } from '../../common/git/errorCodes.ts';
import { maskAddress } from '../../common/git/remoteAddress.ts';

export interface Outcome {
  readonly status: number | null;
  readonly output: string;
  readonly errors: string;
}

/**
 * Creates an error with git's own message, and with a `GitErrorCode` if the message is a known one. `command` is for
 * the log.
 */
export const createGitFailure = (args: readonly string[], { status, output, errors }: Outcome): Error => {
  const command = describeCommand(args);
  // A merge reports its conflicts in its output.
  const said = [errors, output].map(withoutProgress).find(Boolean);
  const message = maskAddress(said ?? `${command} ended with ${status}`);
  // For other commands, "Permission denied" refers to files on this computer.
  const code = talksToRemote(args) ? findCode(message) : undefined;
  return Object.assign(new Error(message), { command, ...(code && { code }) });
};

/**
 * Whether only a hook has failed. The hook after a checkout can't undo it: git returns its status, but only writes
 * "error" for its own failures.
 */
export const isFailureOfHook = ([command = '']: readonly string[], { status, errors }: Outcome): boolean =>
  ['checkout', 'worktree'].includes(command) && status !== null && !/^(error|fatal): /m.test(errors);

/** Explains why git couldn't be started: the folder doesn't exist, or git doesn't. */
export const createStartFailure = (binary: string, isFolderThere: boolean): Error =>
  isFolderThere
    ? createGitError('gitClientNotFound', `Git can't be started: "${binary}"`)
    : createGitError('folderDoesNotExist', 'The folder does not exist anymore');

export const describeCommand = (args: readonly string[]): string => maskAddress(['git', ...args].join(' '));

/** The last alternative is also printed by a push that was interrupted before it sent anything. */
const progress = /^(Cloning into '|(remote: )?[A-Z][\w ]+: +(\d+% \(|\d+, done)|Everything up-to-date$)/;

const withoutProgress = (said: string): string =>
  said
    .split(/[\r\n]+/)
    .filter((line) => line.trim() !== '' && !progress.test(line))
    .join('\n')
    .trim();

export const talksToRemote = ([command = '']: readonly string[]): boolean =>
  ['clone', 'fetch', 'push', 'ls-remote'].includes(command);

/**
 * The connection was cut off, as far as nothing else tells why: a proxy that refuses a large push ends in the same way, and
 * so does a server whose disk is full.
 */
const cutOff =
  /^(?![^]*(?:HTTP \d{3}|remote: (?:fatal|error)))[^]*(?:remote end hung up|early EOF|unexpected disconnect)/;

/** What curl and ssh say of the network. A hook of the server may speak of its own. */
const ofNetwork = new RegExp(
  `(?<!^remote:.*)(?:${[
    'Could not resolve (?:host|proxy)',
    'Failed to connect to',
    "Couldn't connect to server",
    'Connection (?:refused|timed out|reset|was reset|closed by)',
    'Operation (?:timed out|too slow)',
    'Network is (?:unreachable|down)',
    'No route to host',
    'Broken pipe',
    'Empty reply from server',
    '(?:Recv|Send) failure',
    'transfer closed with',
  ].join('|')})`,
  'm',
);

/** The last matching entry counts. */
const codesByWords: readonly (readonly [RegExp, GitErrorCode | undefined])[] = [
  [cutOff, 'remoteUnreachable'],
  [/Write access to repository not granted|permission.*denied/i, 'writeAccessToRepositoryNotGranted'],
  [/Repository not found/, 'repositoryNotFound'],
  [
    /certificate verification failed|server verification failed|SSL certificate problem|_UNTRUSTED_ROOT/,
    'sslCertificateValidationFailed',
  ],
  [/fatal: Could not read from remote repository/, 'couldNotReadFromRemoteRepository'],
  [/does not appear to be a git repository|repository '.*' not found/, 'repositoryNotFound'],
  // Over SSH, git adds the message above to these errors.
  [ofNetwork, 'remoteUnreachable'],
  [/TF402455/, 'pushToProtectedBranchAzureDevOps'],
  // Missing permissions on this computer, or a changed server, aren't missing permissions at the remote.
  [/(cannot open|Unable to create) '.*': Permission denied|HOST IDENTIFICATION HAS CHANGED/, undefined],
];

const findCode = (message: string): GitErrorCode | undefined =>
  codesByWords.findLast(([words]) => words.test(message))?.[1];
