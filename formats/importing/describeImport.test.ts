import { expect, test } from 'vitest';
import type { FailedFile } from './channels.ts';
import { describeFailures, describeSkipped } from './describeImport.ts';

const broken: FailedFile = {
  path: '/in/a.json',
  format: 'json',
  error: { message: 'Broken', place: { line: 2, column: 5 } },
};
const empty: FailedFile = { path: '/in/b.yaml', format: 'yaml', error: { message: 'Empty', type: 'warning' } };
const heading = 'Reverse engineering finished with error for files(for more details please check log file):';

test.each([
  [[broken], 1, 'Error reading JSON Data file', '1) a.json, line 2, column 5: Broken'],
  [[empty], 3, 'Warning', '1) b.yaml: Empty'],
  [[{ ...empty, error: { ...empty.error, title: 'Nothing there' } }], 3, 'Nothing there', '1) b.yaml: Empty'],
  [
    [broken, empty],
    3,
    'Error reading YAML and JSON file types',
    `${heading}\n1) a.json, line 2, column 5: Broken\n2) b.yaml: [warning]: Empty`,
  ],
])('files that failed, %#', (failures, fileCount, title, message) => {
  expect(describeFailures(failures, fileCount)).toMatchObject({ title, message });
});

test('what was skipped is counted by its kind', () => {
  const warnings = [
    { skipped: 'index', count: 2 },
    { skipped: 'line' },
    {},
    { skipped: 'index' },
    { skipped: 'unlimited length of a text', count: 2 },
  ];

  expect(describeSkipped(warnings.map((each) => ({ message: '', ...each })))).toBe(
    'Skipped: 3 indexes, 1 line, 2 unlimited lengths of a text',
  );
});
