/*
 * Times requests about Git as the window sends them, on two kinds of generated repository: one
 * with many files, some of them changed, and one with a long history. `measure` creates the
 * repository and opens the window before timing, repeats the requests through `medianTime`, and
 * cleans up afterwards. The repository is created anew for each measure.
 */
import { execFileSync } from 'node:child_process';
import type { Peer } from '../../common/messages/peer.ts';
import { createTestRepository, type TestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';
import { medianTime, type Measure } from './measure.ts';

const textOf = (number: number): string =>
  JSON.stringify({ modelName: `Model ${number}`, entities: [number] }, null, 4);

/**
 * Spreads the files over 50 folders: number 107 becomes `models/area 7/shop 107.qzv.json`.
 */
const inFolder = (number: number): string => `models/area ${number % 50}/shop ${number}.qzv.json`;

/**
 * Creates a repository in which every hundredth file has changed since the last commit, and every thousandth is new.
 */
const createLargeRepository = () => {
  const numbers = Array.from({ length: 5000 }, (_, number) => number);
  const repository = createTestRepository({
    files: Object.fromEntries(numbers.map((number) => [inFolder(number), textOf(number)])),
  });
  const changed = numbers.filter((number) => number % 100 === 0);
  // The sign changes the content but not the path: the file of number 100 now says `Model -100`.
  // Nothing is committed after this, so the differences remain for the status to find.
  repository.write(Object.fromEntries(changed.map((number) => [inFolder(number), textOf(-number)])));
  repository.write(Object.fromEntries(changed.slice(0, 5).map((number) => [`new/${number}.qzv.json`, textOf(number)])));
  return repository;
};

/** Creates a history in which a branch is created and merged every ten commits. */
const createLongHistory = (length: number) => {
  const repository = createTestRepository();
  const commits = Array.from({ length }, (_, index) => {
    const mark = index + 1;
    // The first commit has no parent. Commit 9 only gets `from :8`, while commit 10 gets `from :9`
    // and `merge :5`, which gives it two parents.
    const parents = index === 0 ? '' : `from :${index}\n${mark % 10 === 0 ? `merge :${mark - 5}\n` : ''}`;
    const message = `Change ${mark}`;
    // `git fast-import` expects the length of each `data` block in bytes. `length` counts
    // characters, which is the same only as long as message and text are plain ASCII.
    const text = textOf(mark);
    return [
      `commit refs/heads/main\nmark :${mark}\ncommitter Ann <ann@example.com> ${1_700_000_000 + mark * 600} +0000`,
      `data ${message.length}\n${message}\n${parents}M 100644 inline ${inFolder(mark % 200)}`,
      `data ${text.length}\n${text}\n`,
    ].join('\n');
  });
  // A single process reads the whole history from its input, where separate commits would need
  // thousands of processes. It writes commits and the branch, but leaves the files in the working
  // folder alone.
  execFileSync('git', ['fast-import', '--quiet'], { cwd: repository.folder, input: commits.join('\n') });
  return repository;
};

type Work = (window: Peer, repositoryFolderPath: string) => Promise<unknown>;

const measure = async (create: () => TestRepository, work: Work): Promise<string> => {
  // `using` cleans up in reverse order at the end of the function: first the window, then the
  // repository it works on. The `await` below keeps both alive until the last run is over.
  using repository = create();
  using window = openGitWindow();
  return await medianTime(() => work(window, repository.folder));
};

export const measures: readonly Measure[] = [
  {
    name: 'status and table of models in a repository of 5000 files',
    run: () =>
      measure(createLargeRepository, (window, repositoryFolderPath) =>
        Promise.all([
          window.request('git:status', { repositoryFolderPath }),
          window.request('git:getRepositoryFiles', { repositoryFolderPath, quorvelanModelDetectionType: 'qzvSuffix' }),
        ]),
      ),
  },
  ...[0, 9000].map((skip) => ({
    name: `a page of the history of 10000 commits, after ${skip}`,
    // Comparing the first page with one behind 9000 commits shows what skipping costs.
    run: () =>
      measure(
        () => createLongHistory(10_000),
        (window, repositoryFolderPath) =>
          window.request('git:getCommitsLog', { repositoryFolderPath, skip, maxCount: 50 }),
      ),
  })),
];
