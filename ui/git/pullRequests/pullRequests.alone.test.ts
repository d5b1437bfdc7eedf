/*
 * Runs the window's pull request code against a fake GitLab server and real git repositories. The
 * tests share one store, so `connect` reuses its connection, while each test gets its own server
 * and clone from `openOrders` and gives them back at its end. The usual path is to propose pull
 * request 1, open its review screen and then act, with `interfere` refusing or holding chosen
 * requests. An action that asks something waits for its answer, so such actions are dispatched
 * without `await`, then answered, and only then awaited.
 */
import { chmodSync, rmSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import { startFakeGitlab } from '../../../testing/providers/fakeGitlab.ts';
import { people, type Person } from '../../../testing/providers/proposals.ts';
import { answer, printShop, store } from '../../../testing/windowRun.ts';
import { getShownFile } from '../../comparing/comparing.ts';
import { mergeAll } from '../../comparing/decideListed.ts';
import { mayClose, saveDecisions } from '../../comparing/saveDecisions.ts';
import type { MessageBoxRequest } from '../../frame/dialogs/messageBox.ts';
import { createConnection } from '../../providers/connectionForm.ts';
import { saveConnection, tryConnection } from '../../providers/connectionsDialog.ts';
import { watchRepository } from '../watchRepository.ts';
import { openLocalRepository } from '../repository.ts';
import { closePRWithComment, createPRComment, createPRReview, newComment, replyTo } from './comments.ts';
import { changeDraft, getDraft } from './drafts.ts';
import { filterPullRequests, getPullRequests } from './lists.ts';
import { askAndMerge, updateSourceBranch } from './merging.ts';
import { openPullRequest } from './newPullRequest.ts';
import { getList, reviewChanged } from './pullRequests.ts';
import { eventsTopic, getReviewData, loadMoreEvents, openReviewScreen } from './review.ts';
import { reviewPullRequest } from './reviewModels.ts';

/** As somebody else from now on, where there is a connection already. */
const connect = async (domain: string, username: 'ann' | 'bob') => {
  // The store outlives a test, so a connection may be there from the one before. Its id is used
  // again and replaces the new one, which is why the first test can expect a list of exactly one
  // account.
  const { id } = store.getState().providerAccounts[0] ?? {};
  const begun = createConnection('gitlabServer', domain);
  const connection = { ...begun, accessToken: `glpat-${username}`, ...(id !== undefined && { id }) };
  await store.dispatch(saveConnection({ connection: await store.dispatch(tryConnection(connection)) }));
};

/** A clone with a branch "orders" that was pushed, open in the window of Ann. */
const openOrders = async () => {
  const gitlab = await startFakeGitlab({ 'shop.json': printShop('Shop') });
  const clone = createTestRepository({ cloneOf: gitlab.repository.folder });
  clone.git('checkout', '--quiet', '-b', 'orders');
  clone.commit('Orders', { 'shop.json': printShop('Shop with orders') });
  clone.git('push', '--quiet', '--set-upstream', 'origin', 'orders');
  // Until here, origin is the folder of the repository, and the push goes straight into it. The
  // address changes before the window opens the clone, so that the window finds a remote at the
  // server that Ann is connected to.
  clone.git('remote', 'set-url', 'origin', gitlab.getAddress('ann'));
  await connect(gitlab.origin, 'ann');
  await store.dispatch(openLocalRepository(clone.folder));
  return {
    ...gitlab,
    clone,
    // Stands after the spread because that brings the server's own disposal along, which this one
    // replaces. The clone goes first, then the server.
    [Symbol.asyncDispose]: async () => {
      clone[Symbol.dispose]();
      await gitlab[Symbol.asyncDispose]();
    },
  };
};

const branches = { sourceBranch: 'origin/orders', targetBranch: 'origin/main' };
const getKnown = () => store.getState().pullRequests;
const propose = () => store.dispatch(openPullRequest({ ...branches, title: 'Add orders', description: 'All' }));
/**
 * One text for each event: the messages of a thread joined, such as "Comment 1 / Yes", with "-"
 * for a deleted one, or else the kind of the event.
 */
const listMessages = () =>
  getKnown().review?.reviewEvents.map((event) =>
    event.event === 'thread'
      ? event.comments.map(({ message, isDeleted }) => (isDeleted ? '-' : message)).join(' / ')
      : event.event,
  );

/** Such a branch in review, after Bob has changed the one that it goes into. */
const openOutdated = async () => {
  const gitlab = await openOrders();
  // Cloned after "orders" has been pushed, so that Bob can check that branch out later.
  const other = createTestRepository({ cloneOf: gitlab.repository.folder, author: 'Bob' });
  // Both branches now give the shop another name than the one they started from: "Shop with
  // orders" here, "Shop and sales" on main. That is the conflict which the tests decide.
  other.commit('Sales', { 'shop.json': printShop('Shop and sales') });
  other.git('push', '--quiet');
  await propose();
  await store.dispatch(openReviewScreen(1));
  return {
    ...gitlab,
    other,
    [Symbol.asyncDispose]: async () => {
      other[Symbol.dispose]();
      await gitlab[Symbol.asyncDispose]();
    },
  };
};

/** Answers what is asked above the comparison, and returns its message. */
const answerAbove = async (given?: string) => {
  // The comparison is the first dialog and the question the second, so two must be there before
  // there is anything to answer.
  await expect.poll(() => store.getState().dialogs, { timeout: 30_000 }).toHaveLength(2);
  const [, dialog] = store.getState().dialogs;
  dialog!.answer(given);
  return (dialog!.request as MessageBoxRequest).message;
};

beforeEach(() => store.dispatch(watchRepository));

test(
  'what was typed stays until the provider has it, and each failure has its own words',
  { timeout: 60_000 },
  async () => {
    await using gitlab = await openOrders();
    await propose();
    await store.dispatch(openReviewScreen(1));
    store.dispatch(changeDraft(newComment(1), 'Well done'));

    const refusals = [
      [{ status: 401 }, /^Error: Bad credentials/],
      [{ status: 403 }, /^Error: Insufficient permissions/],
      [{ status: 429, headers: { 'retry-after': '30' } }, /^Error: Too many requests/],
    ] as const;
    for (const [refusal, words] of refusals) {
      // Only what is sent gets refused; reading still works. The next round replaces this rule
      // with its own.
      gitlab.interfere((line) => (line.startsWith('POST') ? refusal : undefined));
      const sent = store.dispatch(createPRComment());
      expect(await answer()).toMatch(words);
      expect(await sent).toBe(false);
      // The draft has to survive each round, as the next one sends the same text again without
      // typing it.
      expect(getDraft(store.getState(), newComment(1))).toBe('Well done');
    }
    expect(store.getState().providerAccounts).toMatchObject([{ error: true }]);

    gitlab.interfere(() => undefined);
    expect(await store.dispatch(createPRComment())).toBe(true);
    // A single comment: the three refused attempts have left nothing at the server.
    expect(listMessages()).toEqual(['Well done']);
  },
);

test('a refused verdict leaves its comment, and a reply is seen wherever its thread stands', async () => {
  await using gitlab = await openOrders();
  await propose();
  await store.dispatch(openReviewScreen(1));
  for (let count = 1; count <= 31; count += 1) {
    store.dispatch(changeDraft(newComment(1), `Comment ${count}`));
    // The last round sends nothing. Its comment stays a draft and gets a verdict, so that
    // `createPRReview` has both to send.
    if (count === 31) store.dispatch(reviewChanged({ number: 1, verdict: 'approve' }));
    if (count < 31) await store.dispatch(createPRComment());
  }
  gitlab.interfere((line) => (line.endsWith('/approve') ? { status: 401 } : undefined));
  const refused = store.dispatch(createPRReview);
  // The same status that means bad credentials for a comment in the test before is told as missing
  // permissions for an approval.
  expect(await answer()).toMatch(/^Error: Insufficient permissions/);
  expect(await refused).toBe(false);
  // The comment had arrived before the verdict was refused, so its draft is gone and can't be sent
  // twice.
  expect(getDraft(store.getState(), newComment(1))).toBeUndefined();

  await store.dispatch(loadMoreEvents);
  // Thirty comments from the loop and the one that came with the refused verdict.
  expect(listMessages()).toHaveLength(31);
  const [first] = getKnown().review!.reviewEvents;
  store.dispatch(changeDraft(replyTo(1, first!.id), 'Yes'));
  await store.dispatch(createPRComment(first!.id));
  expect(listMessages()?.[0]).toBe('Comment 1 / Yes');
  // Still 31, because the reply has joined the first thread and isn't an event of its own.
  expect(listMessages()).toHaveLength(31);

  // What has succeeded is no failure because the rest can't be read.
  gitlab.interfere((line) => (/^GET .*discussions/.test(line) ? { status: 500 } : undefined));
  store.dispatch(changeDraft(newComment(1), 'Comment 32'));
  expect(await store.dispatch(createPRComment())).toBe(true);
  expect(getKnown().failures).toHaveProperty(eventsTopic);
});

test('an answer that comes late doesn’t replace a newer one', { timeout: 60_000 }, async () => {
  await using gitlab = await openOrders();
  await propose();
  let goOn = () => {};
  // The function given to a promise runs at once, so `goOn` is the real one before anything can
  // call it.
  const held = new Promise<void>((resolve) => (goOn = resolve));
  gitlab.interfere((line) => (line === 'GET /projects/shop%2Fshop/merge_requests' ? held : undefined));
  const late = store.dispatch(getPullRequests('allReviews'));
  // The old request must have reached the server before the rule is lifted. Otherwise it might
  // pass without being held, and the answers would come in the usual order.
  await expect.poll(() => gitlab.asked.at(-1)).toContain('merge_requests');
  gitlab.interfere(() => undefined);

  await store.dispatch(filterPullRequests('allReviews', 'closed'));
  goOn();
  await late;
  // The only pull request is open, so the closed list is empty. Had the late answer won, it would
  // be listed here.
  expect(getList(store.getState(), 'allReviews')).toMatchObject({ state: 'closed', pullRequests: [] });
});

test(
  'a branch is brought up to date beside the person’s own files, conflicts between models included',
  { timeout: 60_000 },
  async () => {
    await using gitlab = await openOutdated();
    const { repository, clone } = gitlab;
    expect(getKnown().review?.isSourceBranchOutOfDate).toBe(true);

    // Can't be awaited yet: it goes on only when the conflicts in the comparison have been decided
    // and saved.
    const updated = store.dispatch(updateSourceBranch);
    await expect.poll(() => getShownFile(store.getState())).toBeDefined();
    store.dispatch(mergeAll('left'));
    expect(await store.dispatch(saveDecisions)).toBe(true);
    await answer();
    expect(await updated).toBe(true);
    expect(getKnown().review?.isSourceBranchOutOfDate).toBe(false);
    // `%p` prints the short hashes of the parents. Two of them mean that the branch ends in a
    // merge commit.
    expect(repository.git('log', '-1', '--format=%p', 'orders').split(' ')).toHaveLength(2);
    expect(repository.git('show', 'orders:shop.json')).toContain('Shop with orders');
    // Ann's own branch hasn't moved. It lacks two commits of the remote one: Bob's "Sales" and the
    // merge.
    expect(clone.git('status', '--porcelain', '--branch')).toContain('[behind 2]');
  },
);

test(
  'decisions stay until they have arrived, also where the remote is away and a colleague pushes to the branch',
  { timeout: 120_000 },
  async () => {
    await using gitlab = await openOutdated();
    const { repository, clone, other } = gitlab;
    const updated = store.dispatch(updateSourceBranch);
    await expect.poll(() => getShownFile(store.getState())).toBeDefined();
    store.dispatch(mergeAll('left'));

    // Breaks only the address for pushing; fetching still reaches the server.
    clone.git('remote', 'set-url', '--push', 'origin', 'http://127.0.0.1:1/shop.git');
    const failed = store.dispatch(saveDecisions);
    expect(await answerAbove()).toContain('connection');
    expect(await failed).toBe(false);
    // The decisions haven't arrived anywhere yet, so closing must ask, and after "cancel" the
    // comparison stays with them.
    const closing = store.dispatch(mayClose);
    expect(await answerAbove('cancel')).toContain('decisions');
    expect(await closing).toBe(false);

    clone.git('remote', 'set-url', '--push', 'origin', gitlab.getAddress('ann'));
    other.git('checkout', '--quiet', 'orders');
    // Touches another file than the decisions do, so it can be joined without a further question.
    other.commit('Notes', { 'notes.md': 'New' });
    other.git('push', '--quiet', 'origin', 'orders');
    expect(await store.dispatch(saveDecisions)).toBe(true);
    await answer();
    // Still the action from the beginning: the failed attempt hasn't ended it, and it succeeds
    // once the decisions are pushed.
    expect(await updated).toBe(true);
    expect(repository.git('show', 'orders:shop.json')).toContain('Shop with orders');
    expect(repository.git('show', 'orders:notes.md')).toBe('New');
  },
);

test(
  'what a colleague has pushed meanwhile stays, wherever the connection breaks and the decisions are sent again',
  { timeout: 120_000 },
  async () => {
    await using gitlab = await openOutdated();
    const { repository, clone, other } = gitlab;
    const updated = store.dispatch(updateSourceBranch);
    await expect.poll(() => getShownFile(store.getState())).toBeDefined();
    // Takes the name from main, "Shop and sales". Bob's next commit leaves the name as it is on
    // "orders" and adds only a description, so both can be kept.
    store.dispatch(mergeAll('right'));
    other.git('checkout', '--quiet', 'orders');
    other.commit('Words', { 'shop.json': printShop('Shop with orders', { description: 'All that we sell' }) });
    other.git('push', '--quiet', 'origin', 'orders');

    // The first push is refused for the new commit, and the connection breaks after that has been joined.
    const script = '#!/bin/sh\ntest -e pushed && echo "fatal: Connection reset" >&2 && exit 1\ntouch pushed\n';
    // In the first push, the file "pushed" is missing, so the hook creates it and lets git go on
    // to the server. In the second, the file is there, and the hook prints the error and ends with
    // 1, which stops the push.
    clone.write({ '.git/hooks/pre-push': script });
    // Git runs a hook only if it is executable.
    chmodSync(`${clone.folder}/.git/hooks/pre-push`, 0o755);
    const failed = store.dispatch(saveDecisions);
    expect(await answerAbove()).toContain('connection');
    expect(await failed).toBe(false);
    // The file "pushed" is still there, so the hook would stop each further push as well.
    rmSync(`${clone.folder}/.git/hooks/pre-push`);
    expect(await store.dispatch(saveDecisions)).toBe(true);
    await answer();
    expect(await updated).toBe(true);
    const merged = JSON.parse(repository.git('show', 'orders:shop.json')) as object;
    expect(merged).toMatchObject({ modelName: 'Shop and sales', description: 'All that we sell' });
  },
);

test('a colleague’s push that meets the decisions is asked about, too', { timeout: 120_000 }, async () => {
  await using gitlab = await openOutdated();
  const { repository, other } = gitlab;
  const updated = store.dispatch(updateSourceBranch);
  const decide = async (side: 'left' | 'right') => {
    await expect.poll(() => getShownFile(store.getState()), { timeout: 20_000 }).toBeDefined();
    store.dispatch(mergeAll(side));
    expect(await store.dispatch(saveDecisions)).toBe(true);
    await answer();
  };
  // Bob pushes only once the comparison is shown, so his commit is newer than what the decisions
  // are about.
  await expect.poll(() => getShownFile(store.getState()), { timeout: 20_000 }).toBeDefined();
  other.git('checkout', '--quiet', 'orders');
  // Changes the same name that is being decided, so unlike a change elsewhere in the model it
  // can't be joined without asking.
  other.commit('More', { 'shop.json': printShop('Shop with more orders') });
  other.git('push', '--quiet', 'origin', 'orders');
  await decide('right');
  expect(await answer()).toContain('origin/orders has new commits');
  // This comparison is a second one, about Bob's new commit. Its right side is "Shop with more
  // orders", whereas in the first the right side was the name from main.
  await decide('right');

  expect(await updated).toBe(true);
  expect(repository.git('show', 'orders:shop.json')).toContain('Shop with more orders');
});

test(
  'only what the person has chosen to merge is merged, whatever they look at meanwhile',
  { timeout: 60_000 },
  async () => {
    await using gitlab = await openOrders();
    using other = createTestRepository({ cloneOf: gitlab.repository.folder });
    other.commit('News', { 'news.md': 'New' });
    // Puts one commit on two branches: on main, which leaves "orders" out of date, and on a new
    // branch "other" for the second pull request.
    other.git('push', '--quiet', 'origin', 'main', 'main:other');
    await propose();
    await store.dispatch(
      openPullRequest({ ...branches, sourceBranch: 'origin/other', title: 'Other', description: '' }),
    );

    // As soon as the pull request is there, and before git has fetched its branches.
    const opened = store.dispatch(openReviewScreen(1));
    await expect.poll(() => getKnown().review?.pullRequest).toBeDefined();
    expect(getKnown().review?.isSourceBranchOutOfDate).toBeUndefined();
    // Starts while it is still unknown whether the branch is out of date, so the question answered
    // next shows that merging has waited to find out.
    const merged = store.dispatch(askAndMerge({ mergeMethod: 'merge', deleteSourceBranch: false }));
    await answer('update');
    await opened;
    // The second pull request is on the screen while the first is being merged. The states below
    // show that the merge kept to the one it was started for.
    await store.dispatch(openReviewScreen(2));
    expect(await merged).toBe(true);
    const getStates = () => [1, 2].map((number) => gitlab.proposals.find(number).state);
    expect(getStates()).toEqual(['merged', 'open']);

    // In another repository, the same number is another pull request.
    let goOn = () => {};
    const held = new Promise<void>((resolve) => (goOn = resolve));
    gitlab.interfere((line) => (line.startsWith('POST') ? held : undefined));
    store.dispatch(changeDraft(newComment(2), 'Not needed'));
    const closed = store.dispatch(closePRWithComment);
    // Only when the request is at the server may the repository change; before that, the action
    // wouldn't be caught halfway.
    await expect.poll(() => gitlab.asked.at(-1)).toContain('POST');
    other.git('remote', 'set-url', 'origin', gitlab.getAddress('ann'));
    await store.dispatch(openLocalRepository(other.folder));
    goOn();
    expect(await answer()).toContain('You went to another repository');
    expect(await closed).toBe(false);
    // The second pull request is still open: after the change of repository, closing didn't go on.
    expect(getStates()).toEqual(['merged', 'open']);
  },
);

test('merging right after a refresh asks about what is new in the target branch', { timeout: 60_000 }, async () => {
  await using gitlab = await openOrders();
  await propose();
  await store.dispatch(openReviewScreen(1));
  // What the window knows at this point becomes outdated with the push below.
  expect(getKnown().review?.isSourceBranchOutOfDate).toBe(false);
  using other = createTestRepository({ cloneOf: gitlab.repository.folder });
  other.commit('News', { 'news.md': 'New' });
  other.git('push', '--quiet', 'origin', 'main');

  const refreshed = store.dispatch(getReviewData);
  // Comes while the refresh is still under way. Relying on the earlier `false` would merge without
  // a question.
  const merged = store.dispatch(askAndMerge({ mergeMethod: 'merge', deleteSourceBranch: false }));
  expect(await answer('cancel')).toContain('out-of-date');
  await refreshed;
  expect(await merged).toBe(false);
  expect(gitlab.proposals.find(1).state).toBe('open');
});

test('merging asks first while somebody wants changes', { timeout: 60_000 }, async () => {
  await using gitlab = await openOrders();
  await propose();
  const [ann, bob] = people as [Person, Person];
  const proposal = gitlab.proposals.find(1);
  gitlab.proposals.judge(proposal, bob, 'changesRequested');
  // Ann's approval comes later than Bob's request, but doesn't lift it: what counts is the verdict
  // of each person.
  gitlab.proposals.judge(proposal, ann, 'approved');
  await store.dispatch(openReviewScreen(1));
  const merge = () => store.dispatch(askAndMerge({ mergeMethod: 'merge', deleteSourceBranch: false }));
  const asked = merge();
  expect(await answer('cancel')).toContain('unresolved Request for Changes');
  expect(await asked).toBe(false);
  expect(proposal.state).toBe('open');

  gitlab.proposals.judge(proposal, bob, 'approved');
  // Reads the verdicts again, as Bob's new one has been given at the server only. The merge then
  // runs through without a dialog to answer.
  await store.dispatch(openReviewScreen(1));
  expect(await merge()).toBe(true);
});

test('what comes from a fork is compared, too', { timeout: 60_000 }, async () => {
  await using gitlab = await openOrders();
  await using fork = await startFakeGitlab({ 'shop.json': printShop('Shop of Bob') });
  const opened = await propose();
  // At the server, this remains an ordinary pull request within one repository. Only the window's
  // copy is made to come from the fork.
  const pullRequest = {
    ...opened!,
    sourceBranch: 'main',
    sourceBranchOwner: 'people/bob',
    sourceBranchRepoUrl: { ssh: 'git@gitlab.example:people/bob.git', https: fork.getAddress('bob') },
  };
  await store.dispatch(openReviewScreen(1));
  // Must follow the opening of the screen, which reads the pull request from the server and would
  // put the ordinary one back.
  store.dispatch(reviewChanged({ number: 1, pullRequest }));
  const shown = store.dispatch(reviewPullRequest);
  await expect.poll(() => getShownFile(store.getState())?.comparison?.differences).toHaveLength(1);
  // The fork was added as a second remote, named after its owner with a hyphen in place of the
  // slash: "people/bob" gives "people-bob".
  expect(gitlab.clone.git('remote')).toBe('origin\npeople-bob');
  await answer();
  await shown;
});
