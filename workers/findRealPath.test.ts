/*
 * Checks the fallback of `findRealPath` for when the promise version of `realpath` refuses with
 * EPERM, a code that doesn't count as an answer.
 */
import { mkdtempSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findRealPath } from './findRealPath.ts';

vi.mock('node:fs/promises', async (load) => ({
  ...(await load<object>()),
  realpath: async (path: string) => {
    throw Object.assign(new Error(`operation not permitted, realpath '${path}'`), { code: 'EPERM' });
  },
}));

test('where the system won’t tell a final path, links are still followed, and what is missing stays missing', async () => {
  // The temporary folder may itself lie behind a link, as on macOS, so it is resolved first;
  // otherwise the expected path would differ from the result.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'real-')));
  writeFileSync(join(folder, 'shop.json'), '');
  symlinkSync(join(folder, 'shop.json'), join(folder, 'link.json'));

  expect(await findRealPath(join(folder, 'link.json'))).toBe(join(folder, 'shop.json'));
  await expect(findRealPath(join(folder, 'other.json'))).rejects.toMatchObject({ code: 'ENOENT' });
});
