import { spawn, type SpawnOptions } from 'node:child_process';
import { statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isInTestEnvironment } from '../environment.ts';

/** Opens an address in the person's browser or mail program. Anything else that a model may hold is left alone. */
export const openExternally = (address: string): void => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // As the parser writes it: other programs read quotes, blanks and line breaks in their own ways.
  if (url && ['http:', 'https:', 'mailto:'].includes(url.protocol)) openWithSystem(url.href);
};

/** Shows a file or a folder in the program that the system has for it. */
export const openPath = (path: string): void => {
  if (!isInTestEnvironment()) openOnDisk(resolve(path));
};

/** Shows a file of this machine in the file manager. Asking another computer for one would hand it the person's login. */
export const showInFolder = (address: string): void => {
  const url = URL.parse(address);
  if (url?.protocol !== 'file:' || url.host !== '' || /^\/([/\\]|%2f|%5c)/i.test(url.pathname)) return;
  const path = resolve(fileURLToPath(url));
  const folder = dirname(path);
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return;
  // A Mac runs a folder that is an application when it is asked to open it.
  if (process.platform === 'darwin') openWithSystem(path, ['open', '-R']);
  else openOnDisk(folder);
};

/** What opens addresses on Windows loses letters that an old encoding lacks; its file manager splits a path at commas. */
const openOnDisk = (path: string): void =>
  process.platform === 'win32'
    ? openWithSystem(`"${path}"`, ['explorer'], { windowsVerbatimArguments: true })
    : openWithSystem(path);

/** No shell takes part, and neither an address nor a whole path begins like an option. */
const openWithSystem = (
  target: string,
  [command, ...words]: Opener = openers[process.platform] ?? ['xdg-open'],
  options: SpawnOptions = {},
): void => {
  const program = spawn(command, [...words, target], { detached: true, stdio: 'ignore', ...options });
  program.on('error', (error) => console.warn(`"${target}" can't be opened: ${error.message}`));
  program.unref();
};

type Opener = readonly [string, ...string[]];

const openers: Partial<Record<NodeJS.Platform, Opener>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};
