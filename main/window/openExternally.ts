import { spawn, type SpawnOptions } from 'node:child_process';
import { statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isInTestEnvironment } from '../environment.ts';

/** Opens an address in the person's browser or mail program. Anything else that a model may hold is left alone. */
export const openExternally = (address: string): void => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // As the parser writes it: other programs read quotes, blanks and line breaks in their own ways.
  if (url?.protocol === 'mailto:') void openWithSystem(withoutAttachments(url));
  else if (url && ['http:', 'https:'].includes(url.protocol)) void openWithSystem(url.href);
};

/** Some mail programs attach any file that such an address names. */
const withoutAttachments = ({ pathname, search }: URL): string => {
  const parts = search
    .slice(1)
    .split('&')
    .filter((part) => /^(?:to|cc|bcc|subject|body)=/i.test(part));
  return `mailto:${pathname}${parts.length > 0 ? `?${parts.join('&')}` : ''}`;
};

/** Shows a file or a folder in the program that the system has for it. False when nothing can show it. */
export const openPath = async (path: string): Promise<boolean> => isInTestEnvironment() || openOnDisk(resolve(path));

/** Shows a file of this machine in the file manager. Asking another computer for one would hand it the person's login. */
export const showInFolder = (address: string): void => {
  const url = URL.parse(address);
  if (url?.protocol !== 'file:' || url.host !== '' || /^\/([/\\]|%2f|%5c)/i.test(url.pathname)) return;
  const path = resolve(fileURLToPath(url));
  const folder = dirname(path);
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return;
  // A Mac runs a folder that is an application when it is asked to open it.
  if (process.platform === 'darwin') void openWithSystem(path, ['open', '-R']);
  else void openOnDisk(folder);
};

/** A terminal that begins in a folder. False when the system has none. */
export const openTerminal = async (path: string): Promise<boolean> => {
  const cwd = resolve(path);
  if (isInTestEnvironment()) return true;
  if (process.platform === 'darwin') return openWithSystem(cwd, ['open', '-a', 'Terminal']);
  if (process.platform === 'win32') {
    // By its whole path: the folder is a stranger's repository, and may hold a program of the same name.
    const shell = process.env['ComSpec'] ?? String.raw`C:\Windows\System32\cmd.exe`;
    const line = `/d /s /c "start "" "${shell}""`;
    return startProgram([shell, line], { cwd, windowsVerbatimArguments: true });
  }
  for (const terminal of terminals) if (await startProgram([terminal], { cwd })) return true;
  return false;
};

/** The first is the one that the person has chosen, on systems that have such a name for it. */
const terminals = ['x-terminal-emulator', 'gnome-terminal', 'konsole', 'xfce4-terminal', 'xterm'];

/** What opens addresses on Windows loses letters that an old encoding lacks; its file manager splits a path at commas. */
const openOnDisk = (path: string): Promise<boolean> =>
  process.platform === 'win32'
    ? openWithSystem(`"${path}"`, ['explorer'], { windowsVerbatimArguments: true })
    : openWithSystem(path);

/** No shell takes part, and neither an address nor a whole path begins like an option. */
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
  // What opens things may stay for as long as the person looks at them. That of Windows ends with 1 when all is well.
  program.on('exit', (code) => answer(code === 0 || process.platform === 'win32'));
  setTimeout(answer, patience, true).unref();
  return promise;
};

/** In milliseconds. */
const patience = 3000;

type Opener = readonly [string, ...string[]];

const openers: Partial<Record<NodeJS.Platform, Opener>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};
