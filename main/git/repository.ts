import { readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { GitCommand } from '../../common/git/actions.ts';
import type { ConnectionOptions } from '../../common/git/channels.ts';
import { parseDomain } from '../../common/git/providerAddress.ts';
import type { Login } from './askpass/attempt.ts';
import { withLogin } from './askpass/login.ts';
import { runGitProcess, runsHooks, type GitRun } from './gitProcess.ts';
import { findIdentitySettings } from './identity.ts';
import { guardCommand } from './trust.ts';

/** Runs git in a repository. It stores nothing between commands. */
export interface Repository {
  readonly folder: string;
  readonly access: Access;
  /** Runs git in the repository's folder, and returns its output. */
  readonly git: (args: readonly string[], more?: RunOptions) => Promise<string>;
  readonly gitBytes: (args: readonly string[], more?: RunOptions) => Promise<Buffer>;
}

export type RunOptions = Pick<GitRun, 'input' | 'environment' | 'configuration' | 'hasEnough'>;

export interface Access {
  readonly login?: Login;
  readonly connectionOptions?: ConnectionOptions | undefined;
  readonly signal?: AbortSignal | undefined;
  /** Receives a large model while git merges it (`announceModel.ts`). */
  readonly onMergingModel?: ((filePath: string, text: string) => void) | undefined;
}

/**
 * Opens a repository. With a login, any command may ask for a password: even a checkout may load large files from a
 * server.
 */
export const openRepository = (folder: string, access: Access = {}): Repository => {
  const { login, connectionOptions, signal } = access;
  const trust = connectionOptions?.useCustomCa ? trustAuthority(connectionOptions) : undefined;
  const gitBytes: Repository['gitBytes'] = async (
    args,
    { environment: added, configuration = [], ...options } = {},
  ) => {
    const guard = args[0] === 'clone' ? {} : await guardCommand(folder, args);
    const environment = { ...trust?.environment, ...guard, ...added };
    const identity = makesCommits(args) ? await findIdentitySettings(folder) : [];
    // What a person has typed stays as it is, while git's own messages have comments.
    const isTyped = args.some((word) => word.startsWith('--message='));
    const cleanup = isTyped ? ['commit.cleanup=whitespace'] : [];
    const settings = [...identity, ...cleanup, ...(trust?.configuration ?? []), ...configuration];
    const run = { ...options, args, folder, configuration: settings, signal };
    const start = async () => {
      if (!login) return runGitProcess({ ...run, environment });
      return withLogin({ ...login, findSigningKey: () => findSigningKey(folder) }, (asking) =>
        runGitProcess({ ...run, ...asking, environment: { ...asking.environment, ...environment } }),
      );
    };
    return args[0] === 'fetch' || args[0] === 'push' ? runOneByOne(folder, start) : retryWhileLocked(args, start);
  };
  return { folder, access, gitBytes, git: async (args, more) => (await gitBytes(args, more)).toString() };
};

/** Returns the path of the signing key. The setting mostly names its public part. */
const findSigningKey = async (folder: string): Promise<string> => {
  const path = await runGitProcess({ args: ['config', '--type=path', '--get', 'user.signingKey'], folder });
  return path
    .toString()
    .trim()
    .replace(/\.pub$/, '');
};

/**
 * Settings that trust the connection's certificate authority. The environment variable has priority over them, so it is
 * replaced by a setting for other servers. On Windows, the system's own library needs permission to use the file.
 */
const trustAuthority = ({ domain, sslCustomCaPath = '' }: ConnectionOptions) => {
  const { GIT_SSL_CAINFO: others } = process.env;
  const server = `http.${parseDomain(domain).origin}`;
  const configuration = [`${server}.sslCAInfo=${sslCustomCaPath}`, `${server}.schannelUseSSLCAInfo=true`];
  if (others) configuration.push(`http.sslCAInfo=${others}`);
  return { environment: { GIT_SSL_CAINFO: undefined }, configuration };
};

/** Repeats a command while another program, such as an editor or a second window, has locked the index. */
const retryWhileLocked = async <Result>(args: readonly string[], run: () => Promise<Result>): Promise<Result> => {
  for (const pause of [100, 300, 1000]) {
    try {
      return await run();
    } catch (error) {
      if (!mayRunAgain(args, (error as Error).message)) throw error;
    }
    await setTimeout(pause);
  }
  return run();
};

const mayRunAgain = (args: readonly string[], message: string): boolean => {
  // Git stashes in several steps, some of which may already have run.
  if (args[0] === 'stash') return false;
  if (/index\.lock': File exists/.test(message)) return true;
  // Another program has committed first. A commit of whole files can be repeated on top of it, while any other would
  // undo that commit.
  return args.includes('--only') && /cannot lock ref 'HEAD'/.test(message);
};

const lastTransfers = new Map<string, Promise<unknown>>();

/**
 * Runs transfers one after another. If a person's and one in the background ran at the same time, they would fail on
 * each other's references.
 */
const runOneByOne = async <Result>(folder: string, transfer: () => Promise<Result>): Promise<Result> => {
  const turn = (lastTransfers.get(folder) ?? Promise.resolve()).then(transfer, transfer);
  lastTransfers.set(folder, turn);
  try {
    return await turn;
  } finally {
    if (lastTransfers.get(folder) === turn) lastTransfers.delete(folder);
  }
};

const makesCommits = ([command = '']: readonly string[]): boolean => commandsWithAuthor.has(command);

const commandsWithAuthor = new Set(['commit', 'merge', 'tag', 'rebase', 'cherry-pick', 'revert', 'am']);

/**
 * Runs a command with many files. Windows limits a command line to about 32,000 characters, so the files are passed by
 * the input if git supports that.
 */
export const runCommand = async (
  { folder, git }: Repository,
  command: GitCommand,
  options: RunOptions = {},
): Promise<string> => {
  const { args, paths } = command;
  if (!paths) return git(args, options);
  if (!readsPathsFromInput.has(args[0] ?? '')) return runInPortions(git, { args, paths });
  const names = runsHooks(args) ? paths.map((path) => `:(literal)${path}`) : paths;
  return acceptLineFeeds(folder, {
    listPaths: () => paths,
    run: (configuration) =>
      git([...args, '--pathspec-from-file=-', '--pathspec-file-nul'], {
        ...options,
        configuration: [...(options.configuration ?? []), ...configuration],
        input: names.join('\0'),
      }),
  });
};

const readsPathsFromInput: ReadonlySet<string> = new Set(['add', 'commit', 'reset', 'checkout', 'rm', 'stash']);

const signsInPortion = 8000;

const runInPortions = async (git: Repository['git'], { args, paths }: Required<GitCommand>): Promise<string> => {
  let output = '';
  let portion = [] as string[];
  let length = 0;
  for (const [index, path] of paths.entries()) {
    portion.push(path);
    length += path.length;
    if (length < signsInPortion && index < paths.length - 1) continue;
    output += await git([...args, '--', ...portion]);
    [portion, length] = [[], 0];
  }
  return output;
};

interface Accepting<Result> {
  readonly listPaths: () => readonly string[] | Promise<readonly string[]>;
  readonly run: (configuration: readonly string[]) => Promise<Result>;
}

/**
 * Models are written with LF. If git is set to protect line breaks, it refuses such files where it checks out others
 * with CRLF, since it couldn't restore a file that contains both. When each file contains only one kind, nothing is
 * lost, so the command is repeated without that protection.
 */
export const acceptLineFeeds = async <Result>(
  folder: string,
  { listPaths, run }: Accepting<Result>,
): Promise<Result> => {
  try {
    return await run([]);
  } catch (error) {
    const isGuarded = /LF would be replaced by CRLF/.test((error as Error).message);
    if (!isGuarded || !(await haveOneLineEnd(folder, await listPaths()))) throw error;
    return run([keepsLineFeeds]);
  }
};

export const keepsLineFeeds = 'core.safecrlf=false';

const haveOneLineEnd = async (folder: string, paths: readonly string[]): Promise<boolean> => {
  for (const path of paths) {
    const text = await readFile(join(folder, path), 'latin1').catch((error: NodeJS.ErrnoException) =>
      error.code === 'ENOENT' ? '' : undefined,
    );
    // Binary files have no line breaks, and git doesn't change them.
    if (text?.includes('\0')) continue;
    if (text === undefined || (text.includes('\r\n') && /(^|[^\r])\n/.test(text))) return false;
  }
  return true;
};

/** Splits output that was requested with "-z". */
export const splitAtNul = (output: string): readonly string[] => output.split('\0').filter(Boolean);

/** Splits a line at the first occurrence of a character. */
export const splitOnce = (line: string, sign: string): [string, string] => {
  const end = line.indexOf(sign);
  return [line.slice(0, end), line.slice(end + 1)];
};

/** Returns undefined if the command fails, for questions such as whether a commit or a branch exists. */
export const orUndefined = (output: Promise<string>): Promise<string | undefined> =>
  output.then(
    (text) => text.trim(),
    () => undefined,
  );

/** Returns the hash for a name such as "HEAD" or "main^". */
export const findObject = ({ git }: Repository, name: string): Promise<string | undefined> =>
  orUndefined(git(['rev-parse', '--quiet', '--verify', name]));

/** Returns the path of one of git's own files, such as "MERGE_MSG" or "hooks". */
export const findOwnFile = async ({ folder, git }: Repository, name: string): Promise<string> =>
  resolve(folder, (await git(['rev-parse', '--git-path', name])).replace(/\n$/, ''));
