/*
 * Sends git requests through one window, opened once for the whole file, and checks what they do
 * to real repositories. A test first builds its repositories and brings them into an awkward state
 * with plain git commands, hooks or filters. It then sends requests, and compares files, the index
 * and the history with what git itself reports, so an answer that merely claims success isn't
 * enough. Where requests build on each other, as in a pull, its conflicts and their resolution,
 * their order matters, since the state between them lives in the repository on disk. Two tests
 * move a branch while a commit or a stash is being prepared, and the last one listens for updates
 * instead of asking.
 */
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { GitFilesUpdate, GitStatusUpdate } from '../../common/git/channels.ts';
import type { ChainAnswer, ConflictSide } from '../../common/git/records.ts';
import { createTestRepository, type TestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';
import { setUpFolders } from '../environment.ts';

/**
 * Shared by the tests below, so a listener that one of them adds or a repository that it has
 * opened would still be there for the next.
 */
const { request, listen } = openGitWindow();

const resultsOf = ({ gitOperationStatuses }: ChainAnswer): readonly string[] =>
  gitOperationStatuses.map(({ result }) => result);

/** Ann's and Bob's clones of one remote. Bob has pushed "bob" into the second line, Ann has committed "ann" there. */
const createMeeting = () => {
  // Both clones start from these three lines, which later serve as the base of the conflict in
  // `shop.json`.
  const remote = createTestRepository({ isBare: true, files: { 'shop.json': '1\n2\n3\n', 'gone.json': '{}' } });
  // To the compiler, `map` returns an array of any length, so the cast restores the pair that the
  // destructuring relies on.
  const [ann, bob] = ['Ann', 'Bob'].map((author) => createTestRepository({ cloneOf: remote.folder, author })) as [
    TestRepository,
    TestRepository,
  ];
  // Bob changes both files and pushes first, so Ann's branch and `origin/main` have diverged by
  // one commit on each side.
  bob.commit('Of Bob', { 'shop.json': '1\nbob\n3\n', 'gone.json': '{ "by": "Bob" }' });
  bob.git('push', '--quiet');
  // Deleting the file that Bob has edited gives a second kind of conflict, one without marked
  // sections in a text. That is why a pull reports 0 conflicts for `gone.json`, but 1 for
  // `shop.json`.
  rmSync(join(ann.folder, 'gone.json'));
  ann.commit('Of Ann', { 'shop.json': '1\nann\n3\n' });
  // In a terminal, Ann prefers to rebase.
  ann.git('config', 'merge.ff', 'only');
  return { ann, bob, remote, repositoryFolderPath: ann.folder };
};

test('a pull that meets other changes tells both sides, can be undone, and ends with the side that is chosen', async () => {
  const { ann, repositoryFolderPath } = createMeeting();
  // A function, because the same pull is run again after it has been undone.
  const pull = () => request('git:pullCommits', { repositoryFolderPath, sourceBranch: 'origin/main' });

  // With `merge.ff` set to `only`, git would refuse to merge diverged branches. Reaching conflicts
  // at all shows that the pull doesn't depend on that setting.
  const pulled = await pull();
  expect(pulled).toMatchObject({
    gitOperationStatuses: [{ result: 'success' }, { result: 'error' }],
    error: { code: 'mergeConflictsOnPull' },
    mergeConflicts: [
      { filePath: 'gone.json', conflictsNumber: 0 },
      { filePath: 'shop.json', conflictsNumber: 1 },
    ],
  });
  // While the merge is open, the file is available in three versions: Ann's as `current`, Bob's as
  // `incoming`, and the one both started from as `base`.
  const versions = { repositoryFolderPath, filePath: 'shop.json', compareType: 'conflicts' } as const;
  expect(await request('git:getRepositoryFileVersions', versions)).toEqual({
    current: '1\nann\n3\n',
    incoming: '1\nbob\n3\n',
    base: '1\n2\n3\n',
  });

  // Nothing has been edited yet, so the claim that the conflicts are resolved is refused.
  // `toMatchObject` compares the length of arrays, so `gone.json`, which has no marked sections,
  // must be missing from this list.
  const early = await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'markAsResolved' });
  expect(early).toMatchObject({
    error: { code: 'mergeConflictsPresent' },
    mergeConflicts: [{ filePath: 'shop.json' }],
  });
  // Undoing has to leave Ann's commit and a clean status, or the second pull would not start from
  // the same point as the first.
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'undoOperation' });
  expect([ann.read('shop.json'), ann.git('status', '--short')]).toEqual(['1\nann\n3\n', '']);

  await pull();
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'keepLocalChanges' });
  expect(ann.read('shop.json')).toBe('1\nann\n3\n');
  // Ann's side has no such file.
  expect(existsSync(join(ann.folder, 'gone.json'))).toBe(false);
  // The two commits to push are Ann's own and the merge. Bob's commit is now part of her history,
  // so nothing is left to pull.
  expect(await request('git:status', { repositoryFolderPath })).toMatchObject({
    commitsToPull: 0,
    commitsToPush: 2,
    isMergeInProgress: false,
    files: [],
  });
});

test('the source branch of a pull request is updated beside the files that the person works on', async () => {
  const { ann, bob, remote, repositoryFolderPath } = createMeeting();
  // The remote's `feature` now holds Ann's commit and its `main` holds Bob's, so updating the one
  // from the other meets the same two conflicts as a pull.
  ann.git('push', '--quiet', 'origin', 'main:feature');
  // This edit is never committed. It must still be there at the end, which it wouldn't be if the
  // merge ran in Ann's own folder.
  ann.write({ 'shop.json': 'half-way' });
  const branches = { sourceBranch: 'origin/feature', targetBranch: 'origin/main' };

  const update = await request('git:updateSourceBranch', { repositoryFolderPath, ...branches });
  expect(update.mergeConflicts).toHaveLength(2);
  // The push is asked for with Ann's folder, and is refused as long as the merge beside it has
  // conflicts.
  const early = await request('git:pushTemporaryBranch', { repositoryFolderPath });
  expect(early.error?.code).toBe('mergeConflictsPresent');
  // Conflicts are solved in the temporary worktree, so its path takes the place of Ann's folder
  // here. The empty default satisfies the type, as the path is optional in the answer.
  const solved = {
    repositoryFolderPath: update.tempWorktreeFolderPath ?? '',
    mergeType: 'keepIncomingChanges',
  } as const;
  await request('git:resolveConflicts', solved);
  // Until it has arrived, it may be decided otherwise.
  await request('git:autoSolveConflicts', {
    repositoryFolderPath: solved.repositoryFolderPath,
    filePaths: ['shop.json'],
    corruptedModelResolutionStrategy: 'keepLocalChanges',
  });
  // First Bob's side was taken for both files, then Ann's for `shop.json`. The last choice counts,
  // so the pushed branch must contain "ann".
  const pushed = await request('git:pushTemporaryBranch', { repositoryFolderPath });

  expect([pushed.isSourceBranchOutOfDate, resultsOf(pushed)]).toEqual([
    false,
    Array.from({ length: 6 }, () => 'success'),
  ]);
  // The text from `git show` is expected without its final line feed, unlike what `read` returns.
  expect([remote.git('show', 'feature:shop.json'), ann.read('shop.json')]).toEqual(['1\nann\n3', 'half-way']);
  // Neither a temporary branch nor the worktree's folder may remain after the push.
  expect([ann.git('branch'), existsSync(solved.repositoryFolderPath)]).toEqual(['* main', false]);
  expect(bob.git('status', '--short')).toBe('');
});

test('a commit takes the chosen files and no others, whatever they are called and whoever staged them', async () => {
  const files = { 'a1.json': '1', 'deleted.json': '1', 'other.json': '1' };
  // `using` disposes of the repository when the test's block ends, even if an expectation fails
  // before that.
  using shop = createTestRepository({ files });
  // The deletion is already staged, so the file is missing both from the folder and from the index
  // when its path is handed to the commit.
  shop.git('rm', '--quiet', 'deleted.json');
  // Read as a pattern, `a[1].json` matches `a1.json`, which must stay out of the commit. Git also
  // quotes names with umlauts or quotation marks in its usual output, so the last name only comes
  // back intact if that is avoided or undone.
  shop.write({ 'a[1].json': 'new', 'a1.json': '2', 'Übersicht "neu".json': 'new', 'other.json': '2' });
  // Staged by somebody else: a plain `git commit` would take this file along.
  shop.git('add', 'other.json');

  const filePaths = ['a[1].json', 'deleted.json', 'Übersicht "neu".json'];
  const repositoryFolderPath = shop.folder;
  // The message begins like an option and contains a variable, so it arrives unchanged only if
  // neither git nor a shell interprets it.
  const answer = await request('git:commitFiles', {
    repositoryFolderPath,
    filePaths,
    commitMessage: '-m "x"\n\n$HOME',
  });
  expect(answer.committedFiles?.map(({ filePath, fileStatus }) => [filePath, fileStatus])).toEqual(
    filePaths.map((path) => [path, undefined]),
  );
  // `a1.json` is still changed but not staged, and `other.json` is still staged. The commit has
  // moved neither of them into or out of the index.
  expect([shop.git('log', '-1', '--format=%B'), shop.git('status', '--short')]).toEqual([
    '-m "x"\n\n$HOME\n',
    ' M a1.json\nM  other.json',
  ]);
});

test('a commit can have only a part of what has changed in a file', async () => {
  using shop = createTestRepository({ files: { 'a,b.json': '1\n2\n', 'other.json': '1', 'third.json': '1' } });
  shop.write({ 'a,b.json': 'one\ntwo\n', 'new.json': 'x\ny\n', 'other.json': '2', 'third.json': '2' });
  // The index now holds the whole new text of each file, more than the commit is to take.
  shop.git('add', '--all');
  // For a path in `versions`, the given text is committed instead of the file's. `other.json` has
  // no such text and is taken whole, while `third.json` isn't listed and must stay out.
  const answer = await request('git:commitFiles', {
    repositoryFolderPath: shop.folder,
    filePaths: ['a,b.json', 'new.json', 'other.json'],
    commitMessage: 'Part',
    versions: [
      { filePath: 'a,b.json', text: 'one\n2\n' },
      { filePath: 'new.json', text: 'x\n' },
    ],
  });
  expect(answer.error).toBeUndefined();
  expect(['a,b.json', 'new.json', 'other.json'].map((path) => shop.git('show', `HEAD:${path}`))).toEqual([
    'one\n2',
    'x',
    '2',
  ]);
  // The first two are no longer staged: their index entries match the committed part, and the rest
  // shows as a change in the folder. `third.json` keeps its place in the index.
  expect(shop.git('status', '--short')).toBe(' M a,b.json\n M new.json\nM  third.json');
  expect(shop.read('a,b.json')).toBe('one\ntwo\n');
});

test('a commit of a part doesn’t take back what another program commits at that moment', async () => {
  using shop = createTestRepository({
    files: { 'a.json': '1\n2\n', 'b.json': '1', '.gitattributes': 'a.json filter=slow' },
  });
  // The other program's commit is prepared on a branch of its own, so that the filter has nothing
  // to do but move `main` to it.
  shop.git('checkout', '--quiet', '-b', 'other');
  shop.commit('Other', { 'b.json': '2' });
  shop.git('checkout', '--quiet', 'main');
  // Runs while the commit is prepared.
  shop.git('config', 'filter.slow.clean', 'git update-ref refs/heads/main refs/heads/other; cat');
  // Git runs the clean filter when it turns this file into an object, so `main` moves after the
  // commit has begun. The `cat` at the end of the filter passes the text through unchanged.
  shop.write({ 'a.json': 'one\ntwo\n' });
  const words = { filePaths: ['a.json'], commitMessage: 'Part', versions: [{ filePath: 'a.json', text: 'one\n2\n' }] };
  const { error } = await request('git:commitFiles', { repositoryFolderPath: shop.folder, ...words });
  // A commit built on the old tip would contain `b.json` as "1" and so revert the other program's
  // "2". The request is refused instead, and the history ends with "Other".
  expect(error).toMatchObject({ code: 'refused' });
  expect([shop.git('log', '--format=%s'), shop.git('show', 'HEAD:b.json')]).toEqual(['Other\nFirst', '2']);

  // Now the filter leaves `main` alone, so the same request succeeds on top of "Other" and keeps
  // its `b.json`.
  shop.git('config', 'filter.slow.clean', 'cat');
  expect((await request('git:commitFiles', { repositoryFolderPath: shop.folder, ...words })).error).toBeUndefined();
  expect([shop.git('show', 'HEAD:a.json'), shop.git('show', 'HEAD:b.json')]).toEqual(['one\n2', '2']);
});

test('a stashed file with other line ends than the repository is unchanged afterwards, and can be stashed again', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1\n', 'other.json': '1\n' } });
  // Git now stores LF but checks files out with CRLF. A file written with LF therefore has other
  // bytes once git has written it anew.
  shop.git('config', 'core.autocrlf', 'true');
  shop.write({ 'shop.json': '2\n', 'new.json': '1\n', 'other.json': '2\n' });
  const repositoryFolderPath = shop.folder;
  const filePaths = ['shop.json', 'new.json'];
  // The second round stashes what the first has just brought back, which shows that the restored
  // files are still seen as the same changes.
  for (const shouldPopStash of [true, false]) {
    expect((await request('git:stashFiles', { repositoryFolderPath, filePaths })).error).toBeUndefined();
    // `shop.json` is back at the committed text, now with CRLF. `new.json` is gone although git
    // didn't track it, and `other.json`, which wasn't listed, is still changed.
    expect([shop.read('shop.json'), shop.git('status', '--short')]).toEqual(['1\r\n', ' M other.json']);
    const [{ hash = '' } = {}] = await request('git:getStashes', { repositoryFolderPath });
    const { error } = await request('git:applyStash', { repositoryFolderPath, stash: hash, shouldPopStash });
    expect(error).toBeUndefined();
  }
});

test('a model is committed and stashed where git guards line ends, and a file with both kinds is not', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1\n', 'notes.txt': '1\n' } });
  shop.git('config', 'core.autocrlf', 'true');
  // With this, git refuses a file whose line ends it couldn't restore after a conversion, which
  // here includes one that has only LF.
  shop.git('config', 'core.safecrlf', 'true');
  const repositoryFolderPath = shop.folder;
  const commit = (...filePaths: readonly string[]) =>
    request('git:commitFiles', { repositoryFolderPath, filePaths, commitMessage: 'Change' });
  // `shop.json` has only LF. `logo.png` has both kinds, but its NUL marks it as binary, so they
  // don't count. `notes.txt` has both kinds as text: checked out again, its second line would end
  // in CRLF.
  shop.write({ 'shop.json': '1\n2\n', 'logo.png': 'PNG\r\n\0\n', 'notes.txt': '1\r\n2\n' });
  expect((await commit('shop.json', 'logo.png')).error).toBeUndefined();
  // `haveOneLineEnd` finds both CRLF and a bare LF here, so `acceptLineFeeds` passes git's error
  // on instead of repeating the command without the protection.
  expect((await commit('notes.txt')).error).toMatchObject({ message: expect.stringMatching(/LF would be replaced/) });

  shop.write({ 'shop.json': '1\n' });
  expect((await request('git:stashFiles', { repositoryFolderPath, filePaths: ['shop.json'] })).error).toBeUndefined();
  expect(shop.git('show', 'stash:shop.json')).toBe('1');
  expect(shop.git('show', 'HEAD:shop.json')).toBe('1\n2');

  // Without a list of paths, a stash takes in whatever has changed, so one file with mixed line
  // ends is enough to stop it. As soon as `notes.txt` has only CRLF, the same request goes
  // through.
  shop.write({ 'shop.json': '3\n', 'new.json': '3\n', 'notes.txt': '1\r\n2\n' });
  const stashAll = () => request('git:stashFiles', { repositoryFolderPath });
  expect((await stashAll()).error).toBeDefined();
  shop.write({ 'notes.txt': '1\r\n2\r\n' });
  expect((await stashAll()).error).toBeUndefined();
  expect([shop.git('show', 'stash:shop.json'), shop.git('status', '--short')]).toEqual(['3', '']);
});

test('stashing what only an inner repository has changed is told to have done nothing', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  using types = createTestRepository({ files: { 'types.json': '1' } });
  // Git doesn't clone submodules from local paths by default, so the permission is given for this
  // one command.
  shop.git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', types.folder, 'types');
  shop.commit('With types');
  // The inner repository is now a commit ahead of the one that the outer records. `git status`
  // shows that as a change, but a stash doesn't take it.
  shop.git('-C', 'types', 'commit', '--quiet', '--allow-empty', '--message=More');
  const { error } = await request('git:stashFiles', { repositoryFolderPath: shop.folder });
  expect(error?.message).toContain('nothing to stash');
});

test('a stash of some files doesn’t take back what another program commits at that moment', async () => {
  using shop = createTestRepository({
    files: { 'a.json': '1\n2\n', 'b.json': '1', 'c.json': '1', '.gitattributes': 'a.json filter=slow' },
  });
  shop.git('checkout', '--quiet', '-b', 'other');
  shop.commit('Other', { 'b.json': '2' });
  shop.git('checkout', '--quiet', 'main');
  // Runs while the stash is prepared.
  shop.git('config', 'filter.slow.clean', 'git update-ref refs/heads/main refs/heads/other; cat');
  // `c.json` is changed but not listed below, so it has to outlast both the stash and its return.
  shop.write({ 'a.json': 'one\n2\n', 'new.json': 'new', 'c.json': '2' });
  const repositoryFolderPath = shop.folder;
  const words = { filePaths: ['a.json', 'new.json'], stashMessage: 'Mine' };
  const { error } = await request('git:stashFiles', { repositoryFolderPath, ...words });
  // Unlike the commit of a part, the stash isn't refused when the branch moves, since it adds no
  // commit to `main`.
  expect(error).toBeUndefined();
  // The filter has moved `main` without touching the folder or the index, so `b.json` still has
  // its old text there. Fetching it from the new tip leaves just this test's own changes in the
  // status.
  shop.git('checkout', '--quiet', 'HEAD', '--', 'b.json');

  const [{ hash = '', message } = {}, ...others] = await request('git:getStashes', { repositoryFolderPath });
  // The empty rest shows that a single stash was made, without a second one left over from the
  // preparation.
  expect([message, others]).toEqual(['On main: Mine', []]);
  expect((await request('git:applyStash', { repositoryFolderPath, stash: hash })).error).toBeUndefined();
  expect(shop.git('status', '--short')).toBe(' M a.json\n M c.json\n?? new.json');
  // `b.json` is still "2", so applying the stash hasn't brought back the state before the other
  // commit.
  expect([shop.read('a.json'), shop.read('b.json')]).toEqual(['one\n2\n', '2']);
});

test('both versions of a file are read whatever its name is, and a link is the text of where it leads', async () => {
  // Git could take these names for something else: `:(top)` begins a pathspec with a special
  // meaning, and `-f` looks like an option. The last two look the same but differ in their code
  // points, so each has to be found under its exact spelling.
  const names = ['line\nbreak.json', ':(top)a.json', '-f', 'tab\t"quote".json', 'U\u0308bung.json', 'Übung.json'];
  using shop = createTestRepository({ files: Object.fromEntries(names.map((name) => [name, '1'])) });
  shop.write(Object.fromEntries(names.map((name) => [name, '2'])));
  // Reading through this link would never end, as `/dev/zero` has no end. What git stores for a
  // link is the path it points to.
  symlinkSync('/dev/zero', join(shop.folder, 'link.json'));
  const readVersions = (filePath: string) =>
    request('git:getRepositoryFileVersions', { repositoryFolderPath: shop.folder, compareType: 'commit', filePath });
  for (const name of names) expect(await readVersions(name)).toMatchObject({ current: '1', incoming: '2' });
  // The link isn't committed, so its current version is empty.
  expect(await readVersions('link.json')).toMatchObject({ current: '', incoming: '/dev/zero' });
});

test('a commit waits for another program, and not for what its hook has left running', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  const hook = join(shop.folder, '.git/hooks/pre-commit');
  // The background `sleep` inherits the hook's output. Waiting until that output is closed would
  // take 50 seconds, longer than the 30 this test has.
  writeFileSync(hook, '#!/bin/sh\nsleep 50 &\n', { mode: 0o755 });
  const lock = join(shop.folder, '.git/index.lock');
  shop.write({ 'shop.json': '2', '.git/index.lock': '' });
  // `retryWhileLocked` pauses for 100 and then 300 ms, so a command that meets the lock is tried
  // again after roughly 100 and 400 ms. The second of these finds the lock gone.
  setTimeout(() => rmSync(lock), 300);
  const words = { filePaths: ['shop.json'], commitMessage: 'Second' };
  const { error } = await request('git:commitFiles', { repositoryFolderPath: shop.folder, ...words });
  expect([error, shop.git('log', '-1', '--format=%s')]).toEqual([undefined, 'Second']);

  // This time nobody removes the lock. `mayRunAgain` rejects a stash before it looks at the
  // message, because some of its steps may already have run, so the error arrives at once.
  shop.write({ 'shop.json': '3', '.git/index.lock': '' });
  const stashed = await request('git:stashFiles', { repositoryFolderPath: shop.folder });
  expect(stashed.error?.message).toContain('index.lock');
}, 30_000);

test('a hook finds programs as it does in a terminal, though Windows mustn’t look for git in the repository', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  setUpFolders();
  // `test -z` fails if the variable has a value, and a failing `pre-commit` hook stops the commit.
  // An answer without an error therefore means that the hook didn't see it.
  const hook = '#!/bin/sh\ntest -z "$NoDefaultCurrentDirectoryInExePath"\n';
  writeFileSync(join(shop.folder, '.git/hooks/pre-commit'), hook, { mode: 0o755 });
  shop.write({ 'shop.json': '2' });
  const words = { filePaths: ['shop.json'], commitMessage: 'Second' };
  const { error } = await request('git:commitFiles', { repositoryFolderPath: shop.folder, ...words });
  expect(error).toBeUndefined();
});

test('a hook finds what is committed by a pattern, and after it has formatted that, nothing is left to commit', async () => {
  using shop = createTestRepository({ files: { 'a[1].json': '1', 'a1.json': '1' } });
  // The hook needs `*.json` to work as a pattern, so git mustn't be told through the environment
  // to take paths literally. That is why `runCommand` marks each path with `:(literal)` for
  // commands that run hooks. The `-f` keeps the shell from expanding `a[1].json` to `a1.json`.
  const hook = `#!/bin/sh -f
for file in $(git diff --cached --name-only -- '*.json'); do
  echo formatted > "$file"; git --literal-pathspecs add "$file"
done
`;
  writeFileSync(join(shop.folder, '.git/hooks/pre-commit'), hook, { mode: 0o755 });
  shop.write({ 'a[1].json': '2', 'a1.json': '2' });
  const words = { filePaths: ['a[1].json'], commitMessage: 'Second' };
  const { committedFiles } = await request('git:commitFiles', { repositoryFolderPath: shop.folder, ...words });
  expect(committedFiles).toMatchObject([{ filePath: 'a[1].json' }]);
  // The commit holds the hook's text. Index and folder agree with it, so `a[1].json` no longer
  // appears in the status.
  expect([shop.git('show', 'HEAD:a[1].json'), shop.git('status', '--short')]).toEqual(['formatted', ' M a1.json']);
});

test('a commit that another one has overtaken comes on top of it', async () => {
  using shop = createTestRepository({ files: { 'a.json': '1', 'b.json': '1' } });
  // What another window commits while this one is at it.
  const overtake = 'git update-ref HEAD "$(git commit-tree -p HEAD -m Other other^{tree})"';
  // This branch only lends its tree. `commit-tree` makes a new commit named "Other" from it on top
  // of HEAD, which is why "Draft" is missing from the history below.
  shop.git('checkout', '--quiet', '-b', 'other');
  shop.commit('Draft', { 'b.json': '2' });
  shop.git('checkout', '--quiet', 'main');
  // The hook deletes itself first. Otherwise the repeated commit would run it again and be
  // overtaken once more.
  writeFileSync(join(shop.folder, '.git/hooks/pre-commit'), `#!/bin/sh\nrm "$0"; ${overtake}\n`, { mode: 0o755 });
  shop.write({ 'a.json': '2' });
  const words = { filePaths: ['a.json'], commitMessage: 'Mine' };
  const { error } = await request('git:commitFiles', { repositoryFolderPath: shop.folder, ...words });
  // Git notices that HEAD has moved, and `mayRunAgain` allows a commit of whole files to be
  // repeated. "Mine" lists `a.json` alone; if it had been built on the old state, it would also
  // list `b.json`, as taken back.
  expect([error, shop.git('log', '--format=%s', '--name-only')]).toEqual([
    undefined,
    'Mine\n\na.json\nOther\n\nb.json\nFirst\n\na.json\nb.json',
  ]);
});

test('discarding a new file leaves one alone that its name would match as a pattern', async () => {
  using shop = createTestRepository({ files: { 'a1.json': '1', 'kept.json': '1', 'sales/b.json': '1' } });
  shop.write({ 'a[1].json': 'new', 'new/folder/c.json': 'new', 'kept.json': '2', 'sales/b.json': '2' });
  const repositoryFolderPath = shop.folder;
  // New files are deleted and modified ones get their committed text back. `kept.json` is in
  // neither list and stays changed.
  await request('git:discardChanges', {
    repositoryFolderPath,
    addedFilePaths: ['a[1].json', 'new/folder/c.json'],
    modifedFilePaths: ['sales/b.json'],
  });
  expect(shop.git('status', '--short')).toBe(' M kept.json');

  // Empty lists have to mean nothing. Some git commands, such as `git clean`, take a missing path
  // for the whole folder, which would cost the change in `kept.json` here.
  await request('git:discardChanges', { repositoryFolderPath, addedFilePaths: [], modifedFilePaths: [] });
  expect(shop.git('status', '--short')).toBe(' M kept.json');
  expect(existsSync(join(shop.folder, 'a1.json'))).toBe(true);
});

test('a stash of some files holds only those, and after conflicts it can be undone and applied again', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1', 'staged.json': '1' } });
  shop.write({ 'shop.json': 'stashed', 'new.json': 'new', 'staged.json': '2' });
  shop.git('add', 'staged.json');
  const repositoryFolderPath = shop.folder;
  await request('git:stashFiles', { repositoryFolderPath, filePaths: ['shop.json', 'new.json'], stashMessage: 'Mine' });
  // The file staged before isn't part of the stash and is still staged afterwards.
  expect(shop.git('status', '--short')).toBe('M  staged.json');

  const [stash] = await request('git:getStashes', { repositoryFolderPath });
  const { hash = '' } = stash ?? {};
  // Git keeps untracked files in a separate commit of the stash, yet `new.json` has to be listed
  // as well, as added.
  const changed = await request('git:getStashChangedFiles', { repositoryFolderPath, stashHash: hash });
  expect(changed.map(({ filePath, fileStatus }) => [filePath, fileStatus])).toEqual([
    ['shop.json', 'modified'],
    ['new.json', 'added'],
  ]);

  // Both this commit and the stash change `shop.json` from "1", so applying the stash leads to a
  // conflict. The commit also takes in `staged.json`, which is why that file is clean until it is
  // edited below.
  shop.commit('Meets the stash', { 'shop.json': '2' });
  const apply = () => request('git:applyStash', { repositoryFolderPath, stash: hash, shouldPopStash: true });
  expect((await apply()).error?.code).toBe('applyStashConflicts');
  // Edited while the conflicts are open. Undoing must not reset this file, since the stash has
  // nothing to do with it.
  shop.write({ 'staged.json': 'edited meanwhile' });
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'undoOperation' });
  // `new.json` has to be gone again too: git wouldn't restore it from the stash over a file that
  // exists.
  expect(shop.git('status', '--short')).toBe(' M staged.json');

  expect((await apply()).mergeConflicts).toHaveLength(1);
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'keepIncomingChanges' });
  expect([shop.read('shop.json'), shop.read('new.json')]).toEqual(['stashed', 'new']);
  // Popping ended in conflicts, so the stash is still there and has to be dropped by itself.
  await request('git:dropStash', { repositoryFolderPath, stash: hash });
  expect(await request('git:getStashes', { repositoryFolderPath })).toEqual([]);
});

test('taking a stash back after conflicts keeps what was staged before', async () => {
  const files = { 'shop.json': '1', 'clean.json': '1', 'gone.json': '1', 'staged.json': '1' };
  using shop = createTestRepository({ files });
  // As on Windows, where the new file comes back with other line ends.
  shop.git('config', 'core.autocrlf', 'true');
  // These four meet different fates: `shop.json` conflicts by its text, `gone.json` because it is
  // deleted later, `clean.json` applies smoothly, and `new.json` comes back as an untracked file
  // with CRLF.
  shop.write({ 'shop.json': 'stashed', 'clean.json': 'stashed', 'gone.json': 'stashed', 'new.json': 'stashed\n' });
  const repositoryFolderPath = shop.folder;
  await request('git:stashFiles', { repositoryFolderPath });
  expect(shop.git('status', '--short')).toBe('');
  shop.git('rm', '--quiet', 'gone.json');
  shop.commit('Meets the stash', { 'shop.json': '2' });
  shop.write({ 'staged.json': 'mine' });
  shop.git('add', 'staged.json');

  const [{ hash = '' } = {}] = await request('git:getStashes', { repositoryFolderPath });
  const apply = () => request('git:applyStash', { repositoryFolderPath, stash: hash });
  expect((await apply()).mergeConflicts).toHaveLength(2);
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'undoOperation' });
  // `clean.json` has its committed text again and `new.json` is removed, though its bytes differ
  // from those in the stash. Both columns of `staged.json` are as before, so the index wasn't
  // simply reset.
  expect(shop.git('status', '--short')).toBe('M  staged.json');
  expect((await apply()).mergeConflicts).toHaveLength(2);
});

test('who solves a conflict once more gets the side that was chosen last, and loses no file', async () => {
  using shop = createTestRepository({ files: { 'both.txt': '1', 'gone.txt': '1' } });
  shop.git('checkout', '--quiet', '-b', 'other');
  shop.git('rm', '--quiet', 'gone.txt');
  shop.commit('Theirs', { 'both.txt': 'theirs' });
  shop.git('checkout', '--quiet', 'main');
  // Ours edits the file that theirs has deleted, so one conflict concerns a text and the other
  // whether a file exists.
  shop.commit('Ours', { 'both.txt': 'ours', 'gone.txt': 'ours' });
  const repositoryFolderPath = shop.folder;
  await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'other' });

  const filePaths = ['both.txt', 'gone.txt'];
  const take = (corruptedModelResolutionStrategy: ConflictSide) =>
    request('git:autoSolveConflicts', { repositoryFolderPath, filePaths, corruptedModelResolutionStrategy });
  // Once a side is taken, git's index no longer lists the file as conflicting, and the first
  // choice here also removes `gone.txt`. Repeating that choice must not fail, and the change to
  // our side has to bring the file back.
  for (const side of ['keepIncomingChanges', 'keepIncomingChanges', 'keepLocalChanges'] as const) await take(side);
  expect(filePaths.map((path) => shop.read(path))).toEqual(['ours', 'ours']);
  await take('keepIncomingChanges');
  // Both results of their side are staged: the other text, and the deletion.
  expect(shop.git('status', '--short')).toBe('M  both.txt\nD  gone.txt');
});

test('a side is taken of a repository inside of this one, too', async () => {
  using types = createTestRepository({ files: { 'types.json': '1' } });
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  shop.git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', types.folder, 'types');
  shop.commit('With types');
  // Commits on a branch of the inner repository and records that in a branch of the outer one with
  // the same name. The inner branch starts at `origin/main` both times, so neither commit contains
  // the other and git can't settle the merge by moving forward.
  const commitTypes = (branch: string) => {
    shop.git('checkout', '--quiet', '-B', branch);
    shop.git('-C', 'types', 'checkout', '--quiet', '-B', branch, 'origin/main');
    shop.git('-C', 'types', 'commit', '--quiet', '--allow-empty', `--message=${branch}`);
    shop.commit(branch);
    return shop.git('-C', 'types', 'rev-parse', 'HEAD');
  };
  const theirs = commitTypes('other');
  shop.git('checkout', '--quiet', 'main');
  commitTypes('main');
  const repositoryFolderPath = shop.folder;
  await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'other' });
  await request('git:resolveConflicts', { repositoryFolderPath, mergeType: 'keepIncomingChanges' });
  // For a submodule, the tree records a commit's hash, so this compares exactly which inner commit
  // was taken.
  expect(shop.git('rev-parse', 'HEAD:types')).toBe(theirs);
});

test('another repository is pulled into a folder, whether that is new or not', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '1' } });
  using library = createTestRepository({ files: { 'types.json': '1' } });
  const repositoryFolderPath = shop.folder;
  await request('git:addNewRemote', { repositoryFolderPath, remoteName: 'library', remoteUrl: library.folder });
  const pull = () =>
    request('git:pullCommits', {
      repositoryFolderPath,
      sourceBranch: 'library/main',
      subtreeFolderPath: 'common/types',
    });

  // The folder doesn't exist before this pull. A step that has nothing to do reports `empty`,
  // which isn't an error.
  expect(resultsOf(await pull())).toEqual(['success', 'success', 'empty']);
  const filePaths = ['common/types/types.json'];
  expect(await request('git:getRecentCommitForFiles', { repositoryFolderPath, filePaths })).toMatchObject([
    { commit: { message: 'Merge library/main into common/types' } },
  ]);
  // The second pull finds the folder in place and has to bring both a changed and a new file into
  // it.
  library.commit('More', { 'types.json': '2', 'more/types.json': '1' });
  await pull();
  // The library's files are found under `common/types` alone, and none at the top of the shop.
  expect(shop.git('ls-files').split('\n')).toEqual([
    'common/types/more/types.json',
    'common/types/types.json',
    'shop.json',
  ]);
  expect(shop.read('common/types/types.json')).toBe('2');
});

test('a remote that can not be reached replaces none', async () => {
  using library = createTestRepository({ files: { 'types.json': '1' } });
  using shop = createTestRepository({ cloneOf: library.folder });
  const words = { repositoryFolderPath: shop.folder, remoteUrl: join(library.folder, 'nowhere') };
  // `origin` exists and `new` doesn't. The failed attempts must neither change the address of the
  // first nor leave the second behind.
  for (const remoteName of ['origin', 'new']) {
    await expect(request('git:addNewRemote', { ...words, remoteName })).rejects.toMatchObject({
      code: 'repositoryNotFound',
      repositoryUrl: words.remoteUrl,
    });
  }
  expect(shop.git('remote', '--verbose').split('\n')[0]).toBe(`origin\t${library.folder} (fetch)`);
  expect(shop.git('remote')).toBe('origin');
});

test('what a terminal does shows in the window whose repository it is', async () => {
  using shop = createTestRepository({ files: { 'shop.qzv.json': '1', 'old.json': '1' } });
  // Opened through a link, it is the same. Some tools also keep git's own folder behind one.
  const repositoryFolderPath = `${shop.folder}-link`;
  // A junction can be created on Windows without special rights. Other systems ignore this
  // argument and make an ordinary link.
  symlinkSync(shop.folder, repositoryFolderPath, 'junction');
  renameSync(join(shop.folder, '.git'), `${shop.folder}.git`);
  symlinkSync(`${shop.folder}.git`, join(shop.folder, '.git'), 'junction');
  const files: GitFilesUpdate[] = [];
  const statuses: GitStatusUpdate[] = [];
  // The listeners are added before the repository is opened, so they can't miss an update.
  listen('git:filesChanged', (update) => files.push(update));
  listen('git:statusChanged', (update) => statuses.push(update));
  await request('git:getLocalRepositoryData', { repositoryFolderPath, quorvelanModelDetectionType: 'qzvSuffix' });

  rmSync(join(shop.folder, 'old.json'));
  shop.write({ 'new/folder/model.qzv.json': '1' });
  // Updates arrive some time after the change and may be spread over several messages, so they are
  // joined and polled for.
  await expect
    .poll(() => files.flatMap(({ updatedFiles }) => updatedFiles))
    .toEqual([
      { filePath: 'old.json', fileStatus: 'deleted', isQuorvelanModel: false },
      { filePath: 'new/folder/model.qzv.json', fileStatus: 'added', isQuorvelanModel: true },
    ]);
  // Changed files alone don't lead to a status update.
  expect(statuses).toEqual([]);

  shop.git('checkout', '--quiet', '-b', 'feature');
  // The update carries the path through the link, as the window gave it, and not the folder it
  // leads to.
  await expect.poll(() => statuses.at(-1)).toMatchObject({ repositoryFolderPath, currentBranch: { name: 'feature' } });
  shop.commit('Without the old one');
  await expect.poll(() => files.at(-1)?.deletedPaths).toEqual(['old.json']);

  // What leaves the status as it was is told as well: the window has lists of stashes and tags, and a history.
  const doAndHear = async (...args: readonly string[]) => {
    // Counted before the command runs, because the update may arrive at any time after it. One
    // command may also cause several, so any higher number will do.
    const count = statuses.length;
    shop.git(...args);
    await expect.poll(() => statuses.length).toBeGreaterThan(count);
  };
  shop.write({ 'shop.qzv.json': '2' });
  await doAndHear('stash', 'push');
  shop.write({ 'shop.qzv.json': '3' });
  await doAndHear('stash', 'push');
  // Dropping the older of two stashes leaves `refs/stash` as it is and changes just its log, so
  // watching the reference itself wouldn't be enough.
  await doAndHear('stash', 'drop', 'stash@{1}');
  await doAndHear('tag', 'v1');
  await doAndHear('commit', '--quiet', '--allow-empty', '--message=Empty');
  // This changes nothing but git's configuration file.
  await doAndHear('remote', 'add', 'origin', 'https://example.com/shop.git');
  expect(statuses.at(-1)?.remotes).toMatchObject([{ name: 'origin', refData: { host: 'example.com' } }]);
  // The first push makes two folders at once, and the next fetch writes into the inner one.
  mkdirSync(`${shop.folder}.git/refs/remotes/origin`, { recursive: true });
  await doAndHear('update-ref', 'refs/remotes/origin/main', 'HEAD');
  await doAndHear('update-ref', 'refs/remotes/origin/main', 'HEAD~1');

  // Cloned anew, in the same place.
  shop.git('clone', '--quiet', shop.folder, `${shop.folder} anew`);
  // Another folder now has the same path, with a `.git` inside it instead of a link. Its `origin`
  // is the path it was cloned from, by which the new repository can be told from the old.
  renameSync(shop.folder, `${shop.folder} before`);
  renameSync(`${shop.folder} anew`, shop.folder);
  await expect.poll(() => statuses.at(-1)?.remotes, { timeout: 5000 }).toMatchObject([{ ref: shop.folder }]);
  // An update for this tag shows that the new `.git` is being watched, and not just that the
  // exchange was noticed.
  await doAndHear('tag', 'v2');
  // Ends the subscriptions while the repository still exists, before `using` disposes of it.
  await request('git:clearSubscriptionsBeforeClosingRepository');
});
