import { spawn, type SpawnOptions } from 'node:child_process';
import { statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isInTestEnvironment } from '../environment.ts';

/** Opens an address in the person's browser or mail program. Anything else that a model may hold is left alone. */
export const openExternally = (address: string): void => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // As the parser writes it: other programs read quotes, blanks and line breaks in their own ways.
  if (url && ['http:', 'https:', 'mailto:'].includes(url.protocol)) void openWithSystem(url.href);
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

/** What opens addresses on Windows loses letters that an old encoding lacks; its file manager splits a path at commas. */
const openOnDisk = (path: string): Promise<boolean> =>
  process.platform === 'win32'
    ? openWithSystem(`"${path}"`, ['explorer'], { windowsVerbatimArguments: true })
    : openWithSystem(path);

/** No shell takes part, and neither an address nor a whole path begins like an option. */
const openWithSystem = (
  target: string,
  [command, ...words]: Opener = openers[process.platform] ?? ['xdg-open'],
  options: SpawnOptions = {},
): Promise<boolean> => {
  const program = spawn(command, [...words, target], { detached: true, stdio: 'ignore', ...options });
  program.unref();
  const { promise, resolve: answer } = Promise.withResolvers<boolean>();
  program.on('error', (error) => {
    console.warn(`"${target}" can't be opened: ${error.message}`);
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
