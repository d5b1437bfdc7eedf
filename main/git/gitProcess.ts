import { spawn, type ChildProcess, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { existsSync } from 'node:fs';
import { devNull } from 'node:os';
import { StringDecoder } from 'node:string_decoder';
import { createGitError } from '../../common/git/errorCodes.ts';
import { endTree, hasGroups } from '../processes/endTree.ts';
import { ensureFolderAnswers } from '../processes/ensureFolderAnswers.ts';
import { createGitFailure, createStartFailure, describeCommand, isFailureOfHook, talksToRemote } from './gitFailure.ts';
import { logGitError, showCommand } from './gitLog.ts';

export interface GitRun {
  /** The arguments of git, with the command first. */
  readonly args: readonly string[];
  readonly folder?: string | undefined;
  /** Settings for this run only: "user.name=ann". */
  readonly configuration?: readonly string[] | undefined;
  readonly environment?: NodeJS.ProcessEnv | undefined;
  readonly input?: string | undefined;
  /** Receives the output piece by piece. When it returns true, git is ended, which counts as a success. */
  readonly hasEnough?: ((piece: string) => boolean) | undefined;
  /** The signal of the window. Transfers end when it is closed. */
  readonly signal?: AbortSignal | undefined;
  /** While the person has to do something, git may be silent for as long as they need. */
  readonly isWaitingForPerson?: (() => boolean) | undefined;
  /** Another git program than the configured one. */
  readonly binary?: string | undefined;
}

let gitBinary = 'git';
export const setGitBinary = (path: string | null | undefined): void => {
  gitBinary = path || 'git';
};

/** Runs git and returns its output. Rejects with git's own message. */
export const runGitProcess = async (run: GitRun): Promise<Buffer> => {
  const { args, folder, binary = gitBinary } = run;
  run.signal?.throwIfAborted();
  if (folder !== undefined) {
    await ensureFolderAnswers(folder);
    // It may have been removed while its repository is open, and each start of a program takes time.
    if (!existsSync(folder)) throw createStartFailure(binary, false);
  }
  showCommand(describeCommand(args), folder);
  const child = startGit(run);
  const stopWaiting = stopTransferWith(run, () => end(child));
  const errors = collect(child.stderr);
  const output = collect(child.stdout);
  const enough = watchOutput(child, run.hasEnough);
  const silence = watchSilence(child, run.isWaitingForPerson);

  try {
    const status = await waitForEnd(child);
    if (silence.isTooLong()) throw createGitError('timeout', `Git was silent for too long: ${describeCommand(args)}`);
    if (status === 0 || enough.isReached()) return output();
    const outcome = { status, output: output().toString(), errors: errors().toString() };
    const failure = createGitFailure(args, outcome);
    if (!isFailureOfHook(args, outcome)) throw failure;
    logGitError(failure, folder);
    return output();
  } catch (error) {
    if (child.pid !== undefined) throw error;
    throw createStartFailure(binary, folder === undefined || existsSync(folder));
  } finally {
    silence.stop();
    stopWaiting();
  }
};

/**
 * Waits for git itself. A hook may start a program that keeps git's output open, but git's own output is complete by
 * then.
 */
const waitForEnd = (child: ChildProcessWithoutNullStreams): Promise<number | null> =>
  new Promise((resolve, reject) => {
    child.once('error', reject).once('close', resolve);
    child.once('exit', (status) => {
      const giveUp = () => {
        for (const output of [child.stdout, child.stderr]) output.destroy();
        resolve(status);
      };
      const patience = setTimeout(() => setImmediate(giveUp), 2000);
      child.once('close', () => clearTimeout(patience));
    });
  });

const startGit = ({ args, folder, configuration = [], environment, input, binary = gitBinary }: GitRun) => {
  const settings = [...safeConfiguration, ...plainConfiguration, ...configuration].flatMap((setting) => [
    '-c',
    setting,
  ]);
  const child = spawn(binary, [...settings, ...args], {
    cwd: folder,
    env: { ...gitEnvironment(args, folder), ...environment },
    // Git gets its own process group, so that programs which it starts, such as ssh, end with it.
    detached: hasGroups,
    windowsHide: true,
    stdio: 'pipe',
  });
  // Git may end before it has read all of the input.
  child.stdin.on('error', () => {}).end(input);
  return child;
};

/**
 * Settings against foreign repositories, which could contain a folder that looks like another repository, or name a
 * program to run for each status.
 */
const safeConfiguration = ['safe.bareRepository=explicit', 'core.fsmonitor=false'];

/**
 * Settings of the person that would change the output: they could add lines to the history, leave out commits, or
 * change letters.
 */
const plainConfiguration = [
  'log.showSignature=false',
  'log.showRoot=true',
  'log.follow=false',
  'i18n.logOutputEncoding=UTF-8',
  'i18n.commitEncoding=UTF-8',
  // Conflicts that git solves as it has solved them before would be reported as an error. Left as conflicts, they only
  // have to be confirmed.
  'rerere.autoUpdate=false',
];

/**
 * The environment is read for each process, since tests and people change it. Messages must be in English to be
 * recognised. File names must not be read as patterns, since discarding "a[1].json" would delete "a1.json", too. There
 * is no terminal, so an editor would wait for ever.
 */
const gitEnvironment = (args: readonly string[], folder: string | undefined): NodeJS.ProcessEnv => ({
  // Git holds all versions of a large model in memory. On Linux, large pages make this faster.
  GLIBC_TUNABLES: 'glibc.malloc.hugetlb=1',
  ...process.env,
  // Commands without a repository must not use the settings of the one in the current folder.
  GIT_DIR: folder === undefined || args[0] === 'clone' ? devNull : undefined,
  GIT_WORK_TREE: undefined,
  GIT_INDEX_FILE: undefined,
  GIT_PREFIX: undefined,
  // This setting is for the application's own search for git. Hooks may need to start a batch file of the repository by
  // its name.
  NoDefaultCurrentDirectoryInExePath: undefined,
  LANGUAGE: 'en',
  GIT_LITERAL_PATHSPECS: runsHooks(args) ? undefined : '1',
  GIT_EDITOR: 'true',
  GIT_TERMINAL_PROMPT: '0',
  GIT_OPTIONAL_LOCKS: '0',
  // If this were left out, git would use another program to ask.
  GIT_ASKPASS: '',
});

/**
 * Whether the command runs hooks. They get the same environment, and many of them find files by patterns, which must
 * work there.
 */
export const runsHooks = ([command = '']: readonly string[]): boolean => commandsWithHooks.has(command);

const commandsWithHooks = new Set(['commit', 'checkout', 'merge', 'push', 'rebase', 'cherry-pick', 'revert']);

const transfers = new Set<() => void>();
process.once('exit', () => transfers.forEach((stop) => stop()));

/**
 * Ends transfers when the window is closed. Commands that change local files are always completed, even after the
 * application has ended.
 */
const stopTransferWith = ({ args, signal }: GitRun, stop: () => void): (() => void) => {
  if (!talksToRemote(args)) return () => {};
  transfers.add(stop);
  signal?.addEventListener('abort', stop);
  return () => {
    transfers.delete(stop);
    signal?.removeEventListener('abort', stop);
  };
};

/**
 * Ends git with a signal that lets it remove its lock files. If it were killed, they would stay and block the
 * repository.
 */
const end = ({ pid, exitCode, signalCode }: ChildProcess): void => {
  if (exitCode === null && signalCode === null) endTree(pid, 'SIGTERM');
};

const collect = (stream: NodeJS.ReadableStream) => {
  const chunks: Buffer[] = [];
  stream.on('data', (chunk: Buffer) => chunks.push(chunk));
  return () => Buffer.concat(chunks);
};

const watchOutput = (child: ChildProcess, hasEnough: GitRun['hasEnough']) => {
  let isReached = false;
  const decoder = new StringDecoder('utf8');
  if (hasEnough) {
    child.stdout?.on('data', (chunk: Buffer) => {
      if (isReached || !hasEnough(decoder.write(chunk))) return;
      isReached = true;
      end(child);
    });
  }
  return { isReached: () => isReached };
};

const secondsOfSilence = 60;

const watchSilence = (child: ChildProcess, isWaitingForPerson = () => false) => {
  let seconds = 0;
  const reset = () => void (seconds = 0);
  child.stdout?.on('data', reset);
  child.stderr?.on('data', reset);
  const timer = setInterval(() => {
    if (isWaitingForPerson()) reset();
    else if (++seconds === secondsOfSilence) end(child);
  }, 1000);
  return { isTooLong: () => seconds >= secondsOfSilence, stop: () => clearInterval(timer) };
};
