/*
 * Checks which file names become keys. Empty files are enough, as no loader is called here and so
 * nothing is imported.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { listModules } from './listModules.ts';

test.runIf(process.platform === 'linux')('a file is found by its name, a test is not, and two of one name fail', () => {
  const folder = mkdtempSync(join(tmpdir(), 'modules-'));
  for (const name of ['genDoc.ts', 'genDoc.test.ts']) writeFileSync(join(folder, name), '');
  expect([...listModules(folder).keys()]).toEqual(['gendoc']);
  // Differs from genDoc.ts only in case, which Linux keeps apart, while both give the key
  // "gendoc".
  writeFileSync(join(folder, 'gendoc.ts'), '');
  expect(() => listModules(folder)).toThrow('have the name "gendoc"');
  rmSync(folder, { recursive: true });
});
