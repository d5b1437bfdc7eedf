import { expect, test } from 'vitest';
import { bitbucketCloud, bitbucketCloudStage as stage } from '../../../../testing/providers/bitbucketCloud.ts';
import { playProvider } from '../../../../testing/providers/playProvider.ts';
import { toTerm } from './api.ts';
import { pullRequest } from './routes.ts';
import { findLinkedFile } from './repositories.ts';

const ann = { uuid: '11', nickname: 'ann' };
const at = (minute: number) => `2026-03-31T14:0${minute}:00Z`;

const readStory = async (reviewEventsPage: number) => {
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`GET ${pullRequest}/activity`, {
        query: { pagelen: 50 },
        answer: {
          next: 'https://elsewhere.example/2.0/activity?ctx=older&pagelen=50',
          values: [
            { update: { date: at(8), changes: { status: { new: 'fulfilled' }, title: { old: 'A', new: 'B' } } } },
            { update: { date: at(7), changes: { reviewers: { added: [ann] } } } },
          ],
        },
      }),
      bitbucketCloud(`GET ${pullRequest}/activity`, {
        query: { pagelen: 50, ctx: 'older' },
        answer: {
          values: [
            { approval: { date: at(5), user: ann } },
            { comment: { id: 1, created_on: at(4), deleted: true } },
            { update: { date: at(2), changes: { status: { new: 'open' } } } },
          ],
        },
      }),
      bitbucketCloud(`GET ${pullRequest}/commits`, {
        query: { pagelen: 100 },
        answer: { values: [{ hash: 'c2', date: at(6), author: { raw: 'Bob <b> <bob@shop.example>' } }] },
      }),
    ],
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage, elementsPerPage: 3 },
  });
  return outcome;
};

test('a story is told from its end, page by page', async () => {
  expect(await readStory(1)).toMatchObject({
    hasMoreReviewEvents: true,
    reviewEvents: [
      { event: 'renamed', rename: { from: 'A', to: 'B' } },
      { event: 'updated', addedReviewerEvents: [{ reviewer: { username: 'ann' } }] },
      { event: 'committed', sha: 'c2', author: { username: 'Bob' } },
    ],
  });
  expect(await readStory(2)).toMatchObject({
    hasMoreReviewEvents: false,
    reviewEvents: [{ event: 'reviewed', state: 'approved', author: { username: 'ann' } }, { event: 'opened' }],
  });
});

test('whoever has voted is listed, asked or not, and stays', async () => {
  const bob = { uuid: '12', nickname: 'bob' };
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`GET ${pullRequest}`, {
        answer: {
          reviewers: [ann],
          participants: [
            { user: ann, role: 'REVIEWER', state: 'approved' },
            { user: bob, role: 'PARTICIPANT', state: 'approved' },
            { user: { uuid: '13' }, role: 'PARTICIPANT', state: null },
          ],
        },
      }),
    ],
    operation: 'getPullRequestByNumber',
    request: { prNumber: 7 },
  });
  expect(outcome).toMatchObject({
    reviewers: [
      { login: 'ann', disableRemoval: true },
      { login: 'bob', disableRemoval: true, participant: true },
    ],
  });
});

test('what a person types stays a value in a query', () => {
  expect(toTerm('name', 'a" OR name!="b\\', 'contains')).toBe(String.raw`name~"a\" OR name!=\"b\\"`);
});

test.each([
  ['https://bitbucket.org/shop/models/src/main/crm/%C3%A4.json', { branchName: 'main', filePath: 'crm/ä.json' }],
  [
    'https://bitbucket.org/shop/models/raw/c0ffee1/a.json?at=orders%2Fnew',
    { commitHash: 'c0ffee1', filePath: 'a.json' },
  ],
])('the link %s leads to a file', (url, file) => {
  expect(findLinkedFile(url, { domain: 'bitbucket.org' })).toEqual({ repoOwner: 'shop', repoName: 'models', ...file });
});
