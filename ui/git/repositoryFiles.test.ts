/*
 * Checks how a list of repository files is brought up to date, from a new list of differences and
 * from writes and removals.
 */
import { expect, test } from 'vitest';
import { applyFilesUpdate, applyWorkTreeFiles } from './repositoryFiles.ts';

const files = [
  { filePath: 'models/orders.json', fileStatus: 'modified' },
  { filePath: 'models/shop.json', isQuorvelanModel: true },
  { filePath: 'models-old.json', fileStatus: 'deleted' },
  { filePath: 'notes.txt', fileStatus: 'added' },
] as const;

test('after a commit, what was committed is as git has it', () => {
  // The status goes from files that the second list doesn't name, and the deleted
  // `models-old.json` goes altogether.
  expect(applyWorkTreeFiles(files, [{ filePath: 'models/shop.json', fileStatus: 'conflict' }])).toEqual([
    { filePath: 'models/orders.json' },
    { filePath: 'models/shop.json', fileStatus: 'conflict' },
    { filePath: 'notes.txt' },
  ]);
});

test('a removed folder takes its files along, and no others', () => {
  // `models-old.json` must stay: it only begins like the folder.
  const update = { updatedFiles: [{ filePath: 'new.json', fileStatus: 'added' }] as const, deletedPaths: ['models'] };
  expect(applyFilesUpdate(files, update).map(({ filePath }) => filePath)).toEqual([
    'models-old.json',
    'notes.txt',
    'new.json',
  ]);
});
