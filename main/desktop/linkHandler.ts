import { mkdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { modelLinkProtocol } from '../../common/git/modelLinks.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { writeLog } from '../log/writeLog.ts';
import { runProgram } from '../processes/runProgram.ts';

const startFile = join(import.meta.dirname, '../start.js');
const words = ['open', '--customProtocolModelUrl'];

/**
 * Registers this application for links to shared models on the person's desktop, unless it is registered already. On a
 * Mac, only a packaged application can be registered, so nothing happens there.
 */
export const registerLinkHandler = async (platform: NodeJS.Platform = process.platform): Promise<void> => {
  try {
    if (platform === 'linux') await registerOnLinux();
    if (platform === 'win32') await registerOnWindows();
  } catch (error) {
    writeLog({ kind: 'warn', title: 'Registering links to shared models', data: toPlainError(error) });
  }
};

const desktopFile = 'quorvelan-studio.desktop';

const registerOnLinux = async (): Promise<void> => {
  const folder = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'applications');
  const path = join(folder, desktopFile);
  const text = describeForDesktop([process.execPath, startFile]);
  if ((await readFile(path, 'utf8').catch(() => '')) === text) return;
  await mkdir(folder, { recursive: true });
  await writeWholeFile(path, text, { chosen: 'file' });
  await runProgram('xdg-mime', ['default', desktopFile, `x-scheme-handler/${modelLinkProtocol}`]);
};

/** The entry stands in no menu: it only says which program opens such links. */
export const describeForDesktop = (program: readonly string[]): string =>
  [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Quorvelan Studio',
    `Exec=${[...program.map(quoteForDesktop), ...words, '%u'].join(' ')}`,
    'NoDisplay=true',
    `MimeType=x-scheme-handler/${modelLinkProtocol};`,
    '',
  ].join('\n');

/**
 * Quotes an argument. Some characters in it need a backslash and a percent sign is doubled; the result is then escaped
 * again as the value of a key.
 */
const quoteForDesktop = (word: string): string =>
  `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`.replaceAll('\\', '\\\\');

const registerOnWindows = async (): Promise<void> => {
  const key = `HKCU\\Software\\Classes\\${modelLinkProtocol}`;
  const command = `"${process.execPath}" "${startFile}" ${words.join(' ')} "%1"`;
  const known = await runProgram('reg', ['query', `${key}\\shell\\open\\command`, '/ve']).catch(() => ({ stdout: '' }));
  if (known.stdout.includes(command)) return;
  const set = (path: string, ...value: readonly string[]) => runProgram('reg', ['add', path, ...value, '/f']);
  await set(key, '/ve', '/d', 'URL:Quorvelan Studio');
  await set(key, '/v', 'URL Protocol', '/d', '');
  await set(`${key}\\shell\\open\\command`, '/ve', '/d', command);
};
