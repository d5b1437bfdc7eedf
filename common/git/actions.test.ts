/*
 * Compares the command lines that the git actions yield, as printed text, so no git runs and no
 * repository is needed.
 */
import { expect, test } from 'vitest';
import { gitActions, printCommand, type GitStep } from './actions.ts';

const print = (steps: readonly GitStep[]) => steps.flatMap(({ commands }) => commands.map(printCommand));

test('commands read as a person would type them', () => {
  const filePaths = ['shop.json', 'old models/a[1].json'];
  expect(print(gitActions.commitFiles({ filePaths, commitMessage: 'Add "orders"' }))).toEqual([
    'git add -- shop.json "old models/a[1].json"',
    String.raw`git commit --only "--message=Add \"orders\"" -- shop.json "old models/a[1].json"`,
  ]);
  // A dollar sign calls for single quotes, since a shell would run `$(...)` between double ones.
  // The apostrophe closes them, stands escaped, and opens them again.
  expect(printCommand({ args: ['add'], paths: ["$(start game)'s.json"] })).toBe(
    String.raw`git add -- '$(start game)'\''s.json'`,
  );
  expect(print(gitActions.createTag({ tagName: 'v1', pushToRemoteRepository: true, remoteName: 'origin' }))).toEqual([
    'git tag v1',
    'git push --progress origin refs/tags/v1',
  ]);
});

test('no files are never all files', () => {
  // For `stashFiles`, an empty list differs from a missing one, which stashes everything.
  const steps = [
    ...gitActions.commitFiles({ filePaths: [], commitMessage: 'Nothing' }),
    ...gitActions.stashFiles({ filePaths: [] }),
    ...gitActions.discardChanges({ addedFilePaths: [], modifedFilePaths: [] }),
  ];
  // Steps are still returned, but their lists of commands are empty.
  expect(print(steps)).toEqual([]);
});
