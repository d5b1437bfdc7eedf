import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { ownPrograms } from '../main/window/findBrowser.ts';

/** A run of the tests has a temporary folder of its own, which goes with all that a test or a killed browser left. */
export const setup = (): (() => void) => {
  // Short, since sockets lie in it, and their paths may have only a hundred signs.
  const folder = mkdtempSync(join(tmpdir(), 'q'));
  Object.assign(process.env, { TMPDIR: folder, TEMP: folder, TMP: folder });
  // On Windows, it would lead to the person's own settings, whatever home a test has.
  delete process.env['APPDATA'];
  // All processes of the run compile a library once, whatever folders a test gives them.
  process.env['NODE_COMPILE_CACHE'] = join(folder, 'compiled');
  process.env['PATH'] = [process.env['PATH'], ownPrograms].join(delimiter);
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
};
