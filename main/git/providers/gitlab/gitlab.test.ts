import { expect, test } from 'vitest';
import { gitlab, gitlabStage as stage } from '../../../../testing/providers/gitlab.ts';
import { playProvider } from '../../../../testing/providers/playProvider.ts';

const ann = { id: 11, username: 'ann', name: 'Ann' };
const at = (minute: number) => `2026-03-31T14:0${minute}:00Z`;
const say = (minute: number) => ({
  id: `d${minute}`,
  notes: [{ id: minute, body: 'Hm', author: ann, system: false, created_at: at(minute) }],
});
const talks = 'GET /projects/{id}/merge_requests/{iid}/discussions';

test.each([
  [1, [say(1), say(3)], '3', ['thread', 'closed', 'thread']],
  [2, [say(5)], '', ['reopened', 'thread', 'merged']],
])('page %i of a story has the changes of state since the one before it', async (page, body, next, events) => {
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      gitlab(talks, { query: { per_page: 2, page }, headers: { 'x-next-page': next }, answer: body }),
      gitlab('GET /projects/{id}/merge_requests/{iid}/resource_state_events', {
        query: { per_page: 100 },
        answer: [
          { id: 1, state: 'closed', created_at: at(2), user: ann },
          { id: 2, state: 'reopened', created_at: at(4), user: ann },
          { id: 3, state: 'merged', created_at: at(6), user: ann },
        ],
      }),
      ...(page > 1 ? [gitlab(talks, { query: { per_page: 1, page: 2 }, answer: [say(3)] })] : []),
    ],
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage: page, elementsPerPage: 2 },
  });
  expect(outcome).toMatchObject({ reviewEvents: events.map((event) => ({ event })) });
});

test('a merge request goes to the fork that was chosen', async () => {
  const targetRepoData = { owner: 'people/bob', name: 'models' };
  const { asked, expected } = await playProvider({
    stage: { ...stage, connection: { ...stage.connection, targetRepoData } },
    exchanges: [
      gitlab('GET /projects/{id}', { path: { id: 'people/bob/models' }, answer: { id: 4 } }),
      gitlab('POST /projects/{id}/merge_requests', {
        body: {
          source_branch: 'orders',
          target_branch: 'main',
          target_project_id: 4,
          reviewer_ids: [],
          assignee_ids: [],
        },
        answer: { iid: 7, author: ann, source_project_id: 4, target_project_id: 4 },
      }),
    ],
    operation: 'openPullRequest',
    request: { pullRequest: { currentBranch: 'orders', targetBranch: 'main' } },
  });
  expect(asked).toEqual(expected);
});
