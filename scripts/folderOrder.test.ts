/*
 * Checks the messages about imports against the folder order, using small sets of made-up files.
 * Each case maps a path to the one import in that file and lists the expected messages, where an
 * empty list means that the imports are allowed.
 */
import { expect, test } from 'vitest';
import { findWrongImports } from './folderOrder.ts';

// Features such as ui/git and ui/comparing have the same rank, so one may import the other; only
// both directions together, as in the last case, are a fault.
test.each([
  [{ 'ui/git/a.ts': '../comparing/b.ts', 'ui/comparing/b.ts': '../../formats/sql/c.ts' }, []],
  [{ 'model/a.ts': '../config/b.ts' }, ['model/a.ts imports config/b.ts, which stands after it']],
  [{ 'ui/frame/a.ts': '../git/b.ts' }, ['ui/frame/a.ts imports ui/git/b.ts, which stands after it']],
  [{ 'main/a.ts': '../testing/b.ts' }, ['main/a.ts imports testing/b.ts, which stands after it']],
  [
    {
      'formats/sql/writing/alter/a.ts': './statements/b.ts',
      'formats/sql/writing/alter/statements/b.ts': '../tables/c.ts',
      'formats/sql/writing/d.ts': './alter/a.ts',
    },
    [],
  ],
  [
    { 'formats/sql/writing/alter/tables/a.ts': '../statements/b.ts' },
    ['formats/sql/writing/alter/tables/a.ts imports formats/sql/writing/alter/statements/b.ts, which stands after it'],
  ],
  [
    { 'ui/git/a.ts': '../comparing/b.ts', 'ui/comparing/c.ts': '../git/d.ts' },
    ['Folders import each other: ui/git/a.ts → ui/comparing/c.ts → ui/git'],
  ],
])('%j', (imports, faults) => {
  // Only the text is searched, so the imported files needn't exist, and an import of a type counts
  // like any other.
  const files = Object.entries(imports).map(([path, from]) => ({ path, text: `import type { A } from '${from}';` }));
  expect(findWrongImports(files)).toEqual(faults);
});
