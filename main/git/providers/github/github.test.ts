/*
 * Tests the GitHub operations in three ways. An emulator keeps state over a whole series of calls,
 * from the first branch to a refused edit. Scripted exchanges, played by playProvider, fix single
 * requests with their answers, for cases such as large files, renamed repositories and paged
 * timelines. Links are given straight to findLinkedFile and need no server.
 */
import { createEmulator } from 'emulate';
import { expect, test } from 'vitest';
import { askGraphql, github, githubStage } from '../../../../testing/providers/github.ts';
import { openProviders } from '../../../../testing/providers/openProviders.ts';
import { playProvider } from '../../../../testing/providers/playProvider.ts';
import type { ConnectionData } from '../../../../common/git/providers.ts';
import { findLinkedFile } from './api.ts';

test('a model goes through a pull request on GitHub, without a clone', async () => {
  // `auto_init` gives the repository a first commit; without one there would be no head for the
  // new branch to start from.
  const emulator = await createEmulator({
    service: 'github',
    port: 0,
    seed: {
      tokens: { secret: { login: 'ann' } },
      github: { users: [{ login: 'ann' }], repos: [{ owner: 'ann', name: 'models', auto_init: true }] },
    },
  });
  const { http, ask } = openProviders();
  // The connection keeps github.com as its domain, and only the requests go to the emulator.
  http.redirects.set({ routesMap: { 'https://api.github.com/*': emulator.url } });
  const connectionData: ConnectionData = {
    id: 'own',
    provider: 'github',
    domain: 'github.com',
    connectWith: 'token',
    accessToken: 'secret',
    currentRepo: { owner: 'ann', name: 'models' },
  };
  const place = { connectionData, repoOwner: 'ann', repoName: 'models' };
  try {
    // The calls build on each other: the branch needs this commit, the file needs the branch, and
    // the pull request needs a change to merge.
    const { commitSHA: parentCommitSHA = '' } = await ask('getRepositoryLocationHeadReference', place);
    const branch = { ...place, branchName: 'orders' };
    await ask('createBranchInRemoteRepository', { ...branch, parentCommitSHA });
    // The umlaut and the space test how the path is escaped, and the “é” in the content tests how
    // text is encoded on the way there and back.
    const file = { ...branch, filePath: 'crm/ä b.json' };
    const commit = { ...file, fileTextContent: '{"é":1}', commitMessage: 'Orders', changeType: 'add' as const };
    await ask('createCommitInRemoteRepository', commit);

    const pullRequest = await ask('openPullRequest', {
      connectionData,
      pullRequest: { title: 'Add orders', description: '', currentBranch: 'orders', targetBranch: 'main' },
    });
    const merged = await ask('mergePR', { connectionData, pullRequest, mergeMethod: 'squash' });
    expect([pullRequest.state, merged.state]).toEqual(['open', 'merged']);

    const read = await ask('getRepositoryFile', { ...file, branchName: 'main' });
    expect(read.fileTextContent).toBe('{"é":1}');
    const edit = { ...commit, branchName: 'main', changeType: 'edit' as const };
    await ask('createCommitInRemoteRepository', { ...edit, parentFileSHA: read.fileSHA, fileTextContent: '{}' });
    // The edit before this one replaced the file, so the SHA that was read earlier is out of date.
    // Using it again has to be a conflict, or the newer content would be lost.
    const stale = ask('createCommitInRemoteRepository', { ...edit, parentFileSHA: read.fileSHA });
    await expect(stale).rejects.toMatchObject({ code: 'requestConflictError' });
  } finally {
    await emulator.close();
  }
});

test('a file above a megabyte comes whole, although GitHub leaves its content out', async () => {
  const file = 'GET /repos/{owner}/{repo}/contents/{path}';
  const given = { path: { path: 'large.json' }, query: { ref: 'c1' } };
  // The same address is asked twice. The first answer has the encoding `none` and no content, but
  // it supplies the SHA; the second brings the text.
  const { outcome, asked, expected } = await playProvider({
    stage: githubStage,
    exchanges: [
      github(file, { ...given, answer: { type: 'file', encoding: 'none', content: '', sha: 'f1' } }),
      github(file, { ...given, raw: '{"é": 1}' }),
    ],
    operation: 'getRepositoryFile',
    request: { repoOwner: 'shop', repoName: 'models', filePath: 'large.json', commitHash: 'c1' },
  });
  expect(asked).toEqual(expected);
  expect(outcome).toEqual({ fileTextContent: '{"é": 1}', fileSHA: 'f1', commitSHA: 'c1' });
});

test('no name of a file leads out of its repository', async () => {
  // Resolved as a URL, `/repos/shop/models/contents/crm/../../../user` is `/repos/shop/user`,
  // which is outside the repository.
  const request = { repoOwner: 'shop', repoName: 'models', filePath: 'crm/../../../user', commitHash: 'c1' };
  const { asked, outcome } = await playProvider({
    stage: githubStage,
    exchanges: [],
    operation: 'getRepositoryFile',
    request,
  });
  // It isn't enough that the operation fails: no request may have been sent.
  expect([asked, outcome]).toEqual([[], expect.any(Error)]);
});

test('the pull requests of a repository that was renamed are found by its new name', async () => {
  // Counts 3 only for a query with the new name, and the space after it keeps longer names from
  // matching. The connection still has the old name, so the first answer teaches the new one and
  // the second exchange searches with it.
  const search = ({ query }: { query: string }) => ({ issueCount: query.startsWith('repo:crm/schemas ') ? 3 : 0 });
  const data = { search, repository: { nameWithOwner: 'crm/schemas' } };
  const { outcome } = await playProvider({
    stage: githubStage,
    exchanges: [askGraphql(data), askGraphql(data)],
    operation: 'getOpenPullRequestCounts',
    request: {},
  });
  expect(outcome).toMatchObject({ allReviews: 3 });
});

test('a long story begins at its start, and brings its newest entries along', async () => {
  const timeline = 'GET /repos/{owner}/{repo}/issues/{issue_number}/timeline';
  // Page 2 is next and page 9 is last. After page 1 the operation has to jump to 9 for the newest
  // entries, and the pages between are why hasMoreReviewEvents is true.
  const link = '<https://git.example/t?page=2>; rel="next", <https://git.example/t?page=9>; rel="last"';
  const ann = { login: 'ann' };
  const { outcome } = await playProvider({
    stage: githubStage,
    exchanges: [
      github(timeline, {
        query: { per_page: 2, page: 1 },
        headers: { link },
        answer: [
          { event: 'committed', sha: 'c1', message: 'Orders', author: { name: 'Ann' } },
          { event: 'reviewed', id: 2, user: ann, state: 'changes_requested', body: 'No' },
        ],
      }),
      github(timeline, { query: { per_page: 2, page: 9 }, answer: [{ event: 'merged', id: 3, actor: ann }] }),
    ],
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage: 1, elementsPerPage: 2 },
  });
  // GitHub's fields are translated on the way: `changes_requested` becomes changesRequested,
  // `body` becomes message, the number 3 becomes the string '3', and the actor becomes the author.
  expect(outcome).toMatchObject({
    reviewEvents: [
      { event: 'committed', sha: 'c1' },
      { event: 'reviewed', state: 'changesRequested', message: 'No' },
    ],
    hasMoreReviewEvents: true,
    recentReviewEvents: [{ event: 'merged', id: '3', author: { username: 'ann' } }],
  });
});

// `100%.json` holds a percent sign that begins no valid escape, on which decodeURIComponent would
// throw; the name has to stay as it is. The plain links lose their query and `refs/heads/`, and a
// commit may stand where a branch is expected.
test.each([
  ['https://github.com/shop/models/blob/main/crm/%C3%A4%20b.json', 'main', 'crm/ä b.json'],
  ['https://github.com/shop/models/blob/main/100%.json', 'main', '100%.json'],
  ['https://raw.githubusercontent.com/shop/models/refs/heads/main/a.json?token=x', 'main', 'a.json'],
  ['https://raw.githubusercontent.com/shop/models/c0ffee/a.json', 'c0ffee', 'a.json'],
])('the link %s leads to a file that the API is asked for', (url, branchName, filePath) => {
  expect(findLinkedFile(url, { domain: 'github.com' })).toEqual({
    repoOwner: 'shop',
    repoName: 'models',
    branchName,
    filePath,
  });
});

// The first host merely begins with github.com, so comparing the start of the text wouldn't do.
// The second link names no file, and the third is no URL.
test.each(['https://github.com.evil.example/shop/models/blob/main/a.json', 'https://github.com/shop/models', 'a.json'])(
  'the link %s leads to none',
  (url) => expect(findLinkedFile(url, { domain: 'github.com' })).toBeUndefined(),
);
