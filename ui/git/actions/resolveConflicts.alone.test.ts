/*
 * Solves conflicts the way a person does: starts a merge, decides in the comparison, answers the
 * dialogs, and then compares files, commits and the window's state. An action that waits for the
 * person is dispatched without await, the test polls until the comparison or a dialog is there,
 * and the promise is awaited after the answer. While files are compared, dialogs[0] is the
 * comparison and dialogs[1] a message on top of it. The tests share one store, so each opens its
 * own repository first.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { answer, host, nameIn, rename, printShop, store } from '../../../testing/windowRun.ts';
import { comparedFileChanged, getComparedRows, getShownFile } from '../../comparing/comparing.ts';
import { pressSideBox, takeSide } from '../../comparing/decide.ts';
import { mayClose, saveDecisions } from '../../comparing/saveDecisions.ts';
import { openProject } from '../../lifecycle/opening/openModel.ts';
import { saveProject } from '../../lifecycle/saving/saveModel.ts';
import { isModelChanged } from '../../store/openFile.ts';
import { openLocalRepository } from '../repository.ts';
import { mergeBranch } from './merging.ts';
import { resolveConflicts } from './resolveConflicts.ts';

test(
  'edits that were made while a merge was unsolved outlast it, and the next save merges them with the solved file',
  { timeout: 300_000 },
  async () => {
    using repository = createTestRepository({ files: { 'shop.json': printShop('Shop') } });
    repository.git('checkout', '--quiet', '-b', 'other');
    repository.commit('Other', { 'shop.json': printShop('Other shop') });
    repository.git('checkout', '--quiet', 'main');
    repository.commit('Mine', { 'shop.json': printShop('My shop') });
    const path = join(repository.folder, 'shop.json');
    await store.dispatch(openLocalRepository(repository.folder));
    await store.dispatch(openProject({ path }));
    expect(await store.dispatch(mergeBranch('other'))).toBe(false);
    // Changes only the open model. The file on disk is still in conflict, and the two must not be
    // mixed until the model is saved.
    rename('Unsaved');

    const solved = store.dispatch(resolveConflicts('solveConflicts'));
    await expect.poll(() => getShownFile(store.getState())).toBeDefined();
    // Saving doesn't resolve before its question is answered, so the promise is taken first and
    // returned at the end. Two dialogs mean that the question has appeared above the comparison.
    const decideAndAnswer = async (choice: string) => {
      const saved = store.dispatch(saveDecisions);
      await expect.poll(() => store.getState().dialogs).toHaveLength(2);
      store.getState().dialogs[1]!.answer(choice);
      return saved;
    };
    // Both have renamed it. Whoever only glances at that loses neither name without having been told.
    expect(await decideAndAnswer('show')).toBe(false);
    // Right is the incoming side, so the file gets the name "Other shop".
    store.dispatch(takeSide(getComparedRows(store.getState())[0]!.row, 'right'));
    expect(await store.dispatch(saveDecisions)).toBe(true);
    // Closes the comparison. resolveConflicts waits for that, even after the decisions have been
    // saved.
    store.getState().dialogs[0]!.answer();
    expect(await solved).toBe(true);
    expect([nameIn(path), store.getState().mainModel.modelName]).toEqual(['Other shop', 'Unsaved']);
    expect(isModelChanged(store.getState())).toBe(true);

    // The file now says "Other shop" and the open model "Unsaved", so saving asks before it
    // replaces anything. In this second comparison, left is the open model.
    const saved = store.dispatch(saveProject());
    expect(await answer('merge')).toContain('Saving would replace');
    await expect.poll(() => getShownFile(store.getState())).toBeDefined();
    store.dispatch(takeSide(getComparedRows(store.getState())[0]!.row, 'left'));
    expect(await store.dispatch(saveDecisions)).toBe(true);
    store.getState().dialogs[0]?.answer();
    expect(await saved).toBe(true);
    expect(nameIn(path)).toBe('Unsaved');
  },
);

test('a decision that changed after the commit was refused is the one that is committed', async () => {
  using repository = createTestRepository({ files: { 'shop.json': printShop('Shop') } });
  repository.git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'shop.json': printShop('Other shop') });
  repository.git('checkout', '--quiet', 'main');
  repository.commit('Mine', { 'shop.json': printShop('My shop') });
  await store.dispatch(openLocalRepository(repository.folder));
  expect(await store.dispatch(mergeBranch('other'))).toBe(false);
  const hook = join(repository.folder, '.git/hooks/pre-merge-commit');
  // Git runs pre-merge-commit when a merge commits by itself and pre-commit when a commit
  // concludes a stopped merge. Both refuse here, and they are written after mergeBranch so that
  // only the solving meets them.
  for (const name of [hook, join(repository.folder, '.git/hooks/pre-commit')]) {
    writeFileSync(name, '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  }

  const solved = store.dispatch(resolveConflicts('solveConflicts'));
  await expect.poll(() => getShownFile(store.getState())).toBeDefined();
  store.dispatch(takeSide(getComparedRows(store.getState())[0]!.row, 'right'));
  const refused = store.dispatch(saveDecisions);
  await expect.poll(() => store.getState().dialogs, { timeout: 30_000 }).toHaveLength(2);
  store.getState().dialogs[1]!.answer();
  expect(await refused).toBe(false);
  // They are in the file: nobody is asked whether to lose them.
  expect(repository.read('shop.json')).toContain('"Other shop"');
  // The decisions count as written although the commit failed, because writeSolved notes that
  // before git is asked to commit.
  expect(await store.dispatch(mayClose)).toBe(true);

  rmSync(join(repository.folder, '.git/hooks'), { recursive: true });
  // Git has "Other shop" staged since the refused attempt and no longer lists the file as in
  // conflict. writeSolved therefore has to stage it again, or the commit would contain the first
  // decision instead of "My shop".
  store.dispatch(pressSideBox(getComparedRows(store.getState())[0]!.row, 'left'));
  expect(await store.dispatch(saveDecisions)).toBe(true);
  store.getState().dialogs[0]!.answer();
  expect(await solved).toBe(true);
  expect(repository.git('show', 'HEAD:shop.json')).toContain('"My shop"');
  expect(repository.git('status', '--short')).toBe('');
});

test('a message that a hook refuses is changed, and ends the merge', async () => {
  using repository = createTestRepository({ files: { 'a.txt': 'a' } });
  repository.git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'b.txt': 'other' });
  repository.git('checkout', '--quiet', 'main');
  // The branches touch different files, so there is no conflict and the hook alone stops the
  // merge.
  repository.commit('Mine', { 'a.txt': 'mine' });
  const hook = join(repository.folder, '.git/hooks/commit-msg');
  // Git passes the file with the message as the first argument. What the hook prints to stderr
  // becomes the reason shown in the dialog.
  writeFileSync(hook, '#!/bin/sh\ngrep "#12" "$1" || { echo "Name the ticket" >&2; exit 1; }\n', { mode: 0o755 });
  await store.dispatch(openLocalRepository(repository.folder));

  const begun = store.dispatch(mergeBranch('other'));
  await expect.poll(() => store.getState().dialogs, { timeout: 30_000 }).toHaveLength(1);
  const [dialog] = store.getState().dialogs;
  expect(dialog!.request).toMatchObject({
    reason: expect.stringContaining('Name the ticket'),
    value: "Merge branch 'other'",
  });
  // An answer without a text cancels: changeRefusedMessage returns the refused state, and the
  // merge stays unfinished.
  dialog!.answer();
  expect(await begun).toBe(false);

  const ended = store.dispatch(resolveConflicts('markAsResolved'));
  // Git's own message is refused first, which opens the first dialog. "No ticket" lacks #12 and
  // opens another, and "#12 Merge" passes.
  for (const message of ['No ticket', '#12 Merge']) {
    await expect.poll(() => store.getState().dialogs[0], { timeout: 30_000 }).toBeDefined();
    store.getState().dialogs[0]!.answer(message);
  }
  expect(await ended).toBe(true);
  // Four parts are "#12", "Merge" and two parent hashes, so the commit is a merge and not an
  // ordinary one.
  expect(repository.git('log', '-1', '--format=%s %p').split(' ')).toHaveLength(4);
  expect(repository.git('status', '--short')).toBe('');
});

test('nothing is written as long as a file is undecided', { timeout: 60_000 }, async () => {
  using repository = createTestRepository({ files: { 'a.txt': 'a', 'b.txt': 'b' } });
  repository.git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'a.txt': 'other', 'b.txt': 'other' });
  repository.git('checkout', '--quiet', 'main');
  repository.commit('Mine', { 'a.txt': 'mine', 'b.txt': 'mine' });
  await store.dispatch(openLocalRepository(repository.folder));
  expect(await store.dispatch(mergeBranch('other'))).toBe(false);

  const solved = store.dispatch(resolveConflicts('solveConflicts'));
  await expect.poll(() => getShownFile(store.getState())).toBeDefined();
  // Decides a.txt only, the first file in the comparison. The save then finds b.txt undecided and
  // names it.
  store.dispatch(comparedFileChanged({ kept: 'right' }));
  const refused = store.dispatch(saveDecisions);
  await expect.poll(() => store.getState().dialogs).toHaveLength(2);
  expect(store.getState().dialogs[1]!.request).toMatchObject({ message: expect.stringContaining('b.txt') });
  store.getState().dialogs[1]!.answer();
  expect(await refused).toBe(false);
  // Both files are still unmerged: the decision about a.txt is held back until b.txt has one, too.
  expect(repository.git('status', '--short')).toBe('UU a.txt\nUU b.txt');

  // After the message is closed, the comparison moves on to the undecided file, at index 1.
  await expect.poll(() => store.getState().comparing.fileIndex).toBe(1);
  store.dispatch(comparedFileChanged({ kept: 'left' }));
  expect(await store.dispatch(saveDecisions)).toBe(true);
  store.getState().dialogs[0]!.answer();
  expect(await solved).toBe(true);
  // Prints the lines of all committed files in the order of their paths: a.txt with the incoming
  // text, then b.txt with the local one.
  expect(repository.git('grep', '-h', '', 'HEAD')).toBe('other\nmine');
});

test.each([
  { ended: 'solved', kept: 'Solved' },
  { ended: 'again', kept: 'Other shop' },
])(
  'a file that was edited since the conflict is the solution, unless the person decides again: $ended',
  async (each) => {
    using repository = createTestRepository({
      files: { 'gone.json': printShop('Shop'), 'shop.json': printShop('Shop') },
    });
    repository.git('checkout', '--quiet', '-b', 'other');
    // One side deletes gone.json and the other changes it, which is a conflict without two
    // versions to choose from.
    repository.git('rm', '--quiet', 'gone.json');
    repository.commit('Other', { 'shop.json': printShop('Other shop') });
    repository.git('checkout', '--quiet', 'main');
    repository.commit('Mine', { 'gone.json': printShop('My shop'), 'shop.json': printShop('My shop') });
    expect(() => repository.git('merge', 'other')).toThrow('git merge other');
    await store.dispatch(openLocalRepository(repository.folder));

    // Nobody has edited anything yet, so nobody is asked.
    const { main } = host;
    const request = { repositoryFolderPath: repository.folder };
    expect(await main.request('git:findEditedConflicts', request)).toEqual([]);
    // Neither text has marks, so keepEdited counts both files as solved and asks its second
    // question only.
    repository.write({ 'gone.json': printShop('Solved'), 'shop.json': printShop('Solved') });
    const isDone = store.dispatch(resolveConflicts('keepIncomingChanges'));
    const question = await answer(each.ended);
    expect(question).toContain('gone.json\nshop.json');
    expect(await isDone).toBe(true);
    expect(repository.git('status', '--short')).toBe('');
    expect(repository.git('show', 'HEAD:shop.json')).toContain(`"${each.kept}"`);
    // "solved" stages both files before the incoming side is applied, so gone.json survives.
    // "again" takes the incoming side for both, and there it was deleted.
    expect(repository.git('ls-files')).toBe(each.ended === 'solved' ? 'gone.json\nshop.json' : 'shop.json');
  },
);

// Each command leaves marks of its own, with other labels or, for diff3, the base text in between.
// Without a command, the merge is begun by mergeBranch.
test.each([
  { command: ['merge', 'other'] },
  { command: ['-c', 'merge.conflictStyle=diff3', 'merge', 'other'] },
  { command: ['rebase', 'other'] },
  { command: ['cherry-pick', 'other'] },
  { command: undefined },
])('what was solved by hand isn’t replaced without a question while other marks are left: $command', async (each) => {
  // Eight equal lines between the first and the last keep the two changes apart, so git writes two
  // separate conflicts.
  const print = (first: string, last: string): string => [first, 2, 3, 4, 5, 6, 7, 8, 9, last, ''].join('\n');
  using repository = createTestRepository({ files: { 'a.txt': print('a', 'z') } });
  repository.git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'a.txt': print('other a', 'other z') });
  repository.git('checkout', '--quiet', 'main');
  repository.commit('Mine', { 'a.txt': print('my a', 'my z') });
  await store.dispatch(openLocalRepository(repository.folder));
  if (each.command) expect(() => repository.git(...each.command)).toThrow('git');
  else expect(await store.dispatch(mergeBranch('other'))).toBe(false);
  const findEdited = () => host.main.request('git:findEditedConflicts', { repositoryFolderPath: repository.folder });
  // Whatever the marks look like, a file that is just as git left it doesn't count as edited.
  expect(await findEdited()).toEqual([]);

  // The lazy match ends at the first closing mark, and without the g flag only one conflict is
  // replaced. The second keeps its marks, so the file counts as begun, not as solved.
  const halfSolved = repository.read('a.txt').replace(/^<{7}[^]*?>{7} .*$/m, 'both');
  repository.write({ 'a.txt': halfSolved });
  const isDone = store.dispatch(resolveConflicts('solveConflicts'));
  expect(await answer('cancel')).toContain('a.txt');
  expect(await isDone).toBe(false);
  expect(repository.read('a.txt')).toBe(halfSolved);
});
