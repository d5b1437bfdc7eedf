import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { ownPrograms } from '../main/window/findBrowser.ts';

/**
 * Creates a temporary folder for the whole run. It is removed afterwards, with all files that tests or killed browsers
 * have left.
 */
export const setup = (): (() => void) => {
  // The path is short, since it contains sockets, whose paths may have only about a hundred characters.
  const folder = mkdtempSync(join(tmpdir(), 'q'));
  Object.assign(process.env, { TMPDIR: folder, TEMP: folder, TMP: folder });
  // On Windows, this would lead to the person's own settings, even if a test sets another home folder.
  delete process.env['APPDATA'];
  // All processes share the cache for compiled code, even if a test sets other folders.
  process.env['NODE_COMPILE_CACHE'] = join(folder, 'compiled');
  process.env['PATH'] = [process.env['PATH'], ownPrograms].join(delimiter);
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
};
