/*
 * Runs the Windows check on other systems. A shell script named icacls lies in a temporary folder
 * at the front of PATH, so it is found before any real tool. The cases share that folder and
 * overwrite the script, each with its own answer.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { hostname, tmpdir, userInfo } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { isWriteableForWindows } from './hasWriteAccess.ts';

const { PATH, HOME } = process.env;
const folder = mkdtempSync(join(tmpdir(), 'icacls-'));
process.env['PATH'] = `${folder}${delimiter}${PATH}`;
process.env['HOME'] = folder;
afterAll(() => {
  Object.assign(process.env, { PATH, HOME });
  rmSync(folder, { recursive: true });
});

const account = `${hostname()}\\${userInfo().username}`;

test.skipIf(process.platform === 'win32').each([
  ['is denied to add files', `printf '%s\\n' '${account}:(DENY)(W,WD)'`, false],
  ['is denied to read only', `printf '%s\\n' '${account}:(DENY)(RD)'`, true],
  ['has no entry', `printf '%s\\n' 'OTHER\\SOMEONE:(DENY)(WD)'`, true],
  ['may not ask', `echo 'Access is denied.' >&2; exit 5`, false],
  ['has a broken tool', `exit 1`, true],
])('a person who %s', async (_, answer, isWriteable) => {
  const tool = join(folder, 'icacls');
  // A case that exits by itself never gets to the closing line; the others print it after their
  // entry.
  writeFileSync(tool, `#!/bin/sh\n${answer}\necho 'Successfully processed 1 files'\n`);
  chmodSync(tool, 0o755);
  expect(await isWriteableForWindows('C:\\Program Files')).toBe(isWriteable);
});
