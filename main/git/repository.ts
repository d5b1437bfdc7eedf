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

/** A repository as its commands need it: nothing of it is kept between them. */
export interface Repository {
  readonly folder: string;
  readonly access: Access;
  /** Runs git there, and answers with what it prints. */
  readonly git: (args: readonly string[], more?: RunOptions) => Promise<string>;
  readonly gitBytes: (args: readonly string[], more?: RunOptions) => Promise<Buffer>;
}

export type RunOptions = Pick<GitRun, 'input' | 'environment' | 'configuration' | 'hasEnough'>;

export interface Access {
  readonly login?: Login;
  readonly connectionOptions?: ConnectionOptions | undefined;
  readonly signal?: AbortSignal | undefined;
}

/** With a login, each command may ask for a password: also a checkout, whose large files may lie on a server. */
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
    const settings = [...identity, ...(trust?.configuration ?? []), ...configuration];
    const run = { ...options, args, folder, configuration: settings, signal };
    const start = async () => {
      if (!login) return runGitProcess({ ...run, environment });
      return withLogin({ ...login, findSigningKey: () => findSigningKey(folder) }, (asking) =>
        runGitProcess({ ...run, ...asking, environment: { ...asking.environment, ...environment } }),
      );
    };
    return args[0] === 'fetch' || args[0] === 'push' ? inTurn(folder, start) : whenUnlocked(args, start);
  };
  return { folder, access, gitBytes, git: async (args, more) => (await gitBytes(args, more)).toString() };
};

/** Named by its public half, mostly. */
const findSigningKey = async (folder: string): Promise<string> => {
  const path = await runGitProcess({ args: ['config', '--type=path', '--get', 'user.signingKey'], folder });
  return path
    .toString()
    .trim()
    .replace(/\.pub$/, '');
};

/** The variable would win over the setting, and other servers have other authorities. Windows' own library needs leave. */
const trustAuthority = ({ domain, sslCustomCaPath = '' }: ConnectionOptions) => {
  const { GIT_SSL_CAINFO: others } = process.env;
  const server = `http.${parseDomain(domain).origin}`;
  const configuration = [`${server}.sslCAInfo=${sslCustomCaPath}`, `${server}.schannelUseSSLCAInfo=true`];
  if (others) configuration.push(`http.sslCAInfo=${others}`);
  return { environment: { GIT_SSL_CAINFO: undefined }, configuration };
};

/** Whenever another program looks at the repository, an editor or a second window, it may hold the index for a moment. */
const whenUnlocked = async <Result>(args: readonly string[], run: () => Promise<Result>): Promise<Result> => {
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
  // Stashing is several commands to git, and some may have run.
  if (args[0] === 'stash') return false;
  if (/index\.lock': File exists/.test(message)) return true;
  // Another commit came first. One of whole files begins anew on top of it; any other would take it back.
  return args.includes('--only') && /cannot lock ref 'HEAD'/.test(message);
};

const lastTransfers = new Map<string, Promise<unknown>>();

/** Two at once fail on each other's references: that of a person, and that of the background. */
const inTurn = async <Result>(folder: string, transfer: () => Promise<Result>): Promise<Result> => {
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

/** Windows allows some 32,000 signs in a command line, so files go in through the input where git can read them there. */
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
 * Models are written with LF. Told to guard line ends, git refuses such files where it checks out others: it can't give
 * back a file that has both kinds. Where each has one kind, nothing is lost.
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
    // Images have no line ends: git keeps them as they are.
    if (text?.includes('\0')) continue;
    if (text === undefined || (text.includes('\r\n') && /(^|[^\r])\n/.test(text))) return false;
  }
  return true;
};

/** Of output that was asked for with "-z". */
export const splitAtNul = (output: string): readonly string[] => output.split('\0').filter(Boolean);

/** At the first sign of this kind. */
export const splitOnce = (line: string, sign: string): [string, string] => {
  const end = line.indexOf(sign);
  return [line.slice(0, end), line.slice(end + 1)];
};

/** Of a command whose failure is an answer: there is no such commit, no such branch. */
export const orNothing = (output: Promise<string>): Promise<string | undefined> =>
  output.then(
    (text) => text.trim(),
    () => undefined,
  );

/** What a name stands for: "HEAD", "main^". */
export const findObject = ({ git }: Repository, name: string): Promise<string | undefined> =>
  orNothing(git(['rev-parse', '--quiet', '--verify', name]));

/** Where git keeps something of its own: "MERGE_MSG", "hooks". */
export const findOwnFile = async ({ folder, git }: Repository, name: string): Promise<string> =>
  resolve(folder, (await git(['rev-parse', '--git-path', name])).replace(/\n$/, ''));
