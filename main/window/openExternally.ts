import { spawn, type SpawnOptions } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isInTestEnvironment } from '../environment.ts';
import { ensureFolderAnswers } from '../processes/ensureFolderAnswers.ts';

/**
 * Opens an address in the person's browser or mail program. Other kinds of addresses, which a model may contain, are
 * ignored.
 */
export const openExternally = (address: string): void => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // The address is passed on as the parser writes it, since programs treat quotes, spaces and line breaks differently.
  if (url?.protocol === 'mailto:') void openWithSystem(withoutAttachments(url));
  else if (url && ['http:', 'https:'].includes(url.protocol)) void openWithSystem(url.href);
};

/** Removes parameters, since some mail programs attach any file that such an address names. */
const withoutAttachments = ({ pathname, search }: URL): string => {
  const parts = search
    .slice(1)
    .split('&')
    .filter((part) => /^(?:to|cc|bcc|subject|body)=/i.test(part));
  return `mailto:${pathname}${parts.length > 0 ? `?${parts.join('&')}` : ''}`;
};

/** Opens a file or a folder with the system's default program. Returns false if there is none. */
export const openPath = async (path: string): Promise<boolean> => isInTestEnvironment() || openOnDisk(resolve(path));

/**
 * Shows a file in the file manager. Paths on other computers are ignored, since opening them would send the person's
 * login there.
 */
export const showInFolder = async (address: string): Promise<void> => {
  const url = URL.parse(address);
  if (url?.protocol !== 'file:' || url.host !== '' || /^\/([/\\]|%2f|%5c)/i.test(url.pathname)) return;
  const path = resolve(fileURLToPath(url));
  const folder = dirname(path);
  const found = await ensureFolderAnswers(folder)
    .then(() => stat(folder))
    .catch(() => undefined);
  if (!found?.isDirectory()) return;
  // A Mac would run a folder that is an application instead of showing it.
  if (process.platform === 'darwin') void openWithSystem(path, ['open', '-R']);
  else void openOnDisk(folder);
};

/** Opens a terminal in a folder. Returns false if the system has none. */
export const openTerminal = async (path: string): Promise<boolean> => {
  const cwd = resolve(path);
  if (isInTestEnvironment()) return true;
  await ensureFolderAnswers(cwd);
  if (process.platform === 'darwin') return openWithSystem(cwd, ['open', '-a', 'Terminal']);
  if (process.platform === 'win32') {
    // The shell needs its full path, because a foreign repository may contain a program with the same name.
    const shell = process.env['ComSpec'] ?? String.raw`C:\Windows\System32\cmd.exe`;
    const line = `/d /s /c "start "" "${shell}""`;
    return startProgram([shell, line], { cwd, windowsVerbatimArguments: true });
  }
  for (const terminal of terminals) if (await startProgram([terminal], { cwd })) return true;
  return false;
};

/** The first one is the terminal that the person has chosen, on systems with such a setting. */
const terminals = ['x-terminal-emulator', 'gnome-terminal', 'konsole', 'xfce4-terminal', 'xterm'];

/**
 * On Windows, the program for addresses loses characters that are missing in an old encoding, while the file manager
 * splits paths at commas.
 */
const openOnDisk = (path: string): Promise<boolean> =>
  process.platform === 'win32'
    ? openWithSystem(`"${path}"`, ['explorer'], { windowsVerbatimArguments: true })
    : openWithSystem(path);

/** Starts the program without a shell. Neither an address nor an absolute path can be read as an option. */
const openWithSystem = (
  target: string,
  opener: Opener = openers[process.platform] ?? ['xdg-open'],
  options: SpawnOptions = {},
): Promise<boolean> => startProgram([...opener, target], options);

const startProgram = ([command, ...words]: Opener, options: SpawnOptions): Promise<boolean> => {
  const program = spawn(command, words, { detached: true, stdio: 'ignore', ...options });
  program.unref();
  const { promise, resolve: answer } = Promise.withResolvers<boolean>();
  program.on('error', (error) => {
    console.warn(`"${words.at(-1) ?? command}" can't be opened: ${error.message}`);
    answer(false);
  });
  // The program may run for as long as the person uses it. The one on Windows returns 1 even when it succeeds.
  program.on('exit', (code) => answer(code === 0 || process.platform === 'win32'));
  const timer = setTimeout(answer, patience, true);
  // A command has nothing else to do, and would end without the answer.
  return promise.finally(() => clearTimeout(timer));
};

/** Milliseconds after which a running program counts as successful. */
const patience = 3000;

type Opener = readonly [string, ...string[]];

const openers: Partial<Record<NodeJS.Platform, Opener>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};
