import { spawn } from 'node:child_process';

/** Opens an address in the person's browser or mail program. Anything else that a model may hold is left alone. */
export const openExternally = (address: string): void => {
  if (URL.canParse(address) && ['http:', 'https:', 'mailto:'].includes(new URL(address).protocol)) openWithSystem(address);
};

/** Shows a file or a folder in the program that the system has for it. */
export const openPath = (path: string): void => openWithSystem(path);

/** No shell takes part, so no character of the name means anything but itself. */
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
