import { spawn } from 'node:child_process';
import { resolve } from 'node:path';

/** Opens an address in the person's browser or mail program. Anything else that a model may hold is left alone. */
export const openExternally = (address: string): void => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // As the parser writes it: other programs read quotes, blanks and line breaks in their own ways.
  if (url && ['http:', 'https:', 'mailto:'].includes(url.protocol)) openWithSystem(url.href);
};

/** Shows a file or a folder in the program that the system has for it. */
export const openPath = (path: string): void => openWithSystem(resolve(path));

/** No shell takes part, and neither an address nor a whole path begins like an option. */
const openWithSystem = (target: string) => {
  const [command, ...words] = openers[process.platform] ?? ['xdg-open'];
  const program = spawn(command, [...words, target], { detached: true, stdio: 'ignore' });
  program.on('error', (error) => console.warn(`"${target}" can't be opened: ${error.message}`));
  program.unref();
};

const openers: Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};
