/*
 * Runs the real start script in fresh home folders and looks at where compiled code ends up. The
 * command must work each time, whether the cache folder is accepted or refused.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const run = (home: string) => {
  const temporary = join(home, 'tmp');
  mkdirSync(temporary, { recursive: true });
  // An undefined value is left out of the child's environment, so an inherited cache folder can't
  // interfere.
  const environment = { HOME: home, TMPDIR: temporary, XDG_CACHE_HOME: '', NODE_COMPILE_CACHE: undefined };
  const said = execFileSync(process.execPath, [join(import.meta.dirname, 'start.js'), 'version'], {
    env: { ...process.env, ...environment },
    encoding: 'utf8',
  });
  expect(said).toContain('Version');
  // Whoever makes a folder there first could put code into it.
  expect(readdirSync(temporary)).toEqual([]);
};

test.skipIf(process.platform !== 'linux')('compiled code is only kept where nobody else could put any', () => {
  const home = mkdtempSync(join(tmpdir(), 'start-'));
  const cache = join(home, '.cache/quorvelan-studio/compiled');
  run(home);
  expect(statSync(cache).mode & 0o777).toBe(0o700);
  expect(readdirSync(cache)).toHaveLength(1);

  const prepared = mkdtempSync(join(tmpdir(), 'start-'));
  const open = join(prepared, '.cache/quorvelan-studio/compiled');
  mkdirSync(open, { recursive: true });
  // A separate step, since the umask would cut the mode given to mkdir. Others may write and the
  // sticky bit is missing: 0o777 & 0o1002 is 0o002, which refuses the folder.
  chmodSync(open, 0o777);
  run(prepared);
  expect(readdirSync(open)).toEqual([]);

  // Its owner could put another one in the place of all that is in it.
  const shared = mkdtempSync(join(tmpdir(), 'start-'));
  chmodSync(shared, 0o777);
  run(shared);
  // The check climbs to the nearest existing folder and refuses it before anything is created.
  expect(existsSync(join(shared, '.cache'))).toBe(false);
});
