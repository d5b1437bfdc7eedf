/*
 * Runs one pull request from the first push to the merge at each provider in livingProviders, on a
 * server and a repository started for that run. Ann pushes a branch and opens the pull request;
 * then the same store is connected as Bob, who reviews with each verdict that reviewTraits lists,
 * updates the source branch and merges. The checks read the store, and the last one reads the
 * server's repository itself.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../../formats/modelFile/writeModelFile.ts';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import {
  joinProvider,
  livingProviders,
  routeToProvider,
  type LivingProviderId,
} from '../../../testing/providers/livingProviders.ts';
import { answer, host, shop, store } from '../../../testing/windowRun.ts';
import { getShownFile } from '../../comparing/comparing.ts';
import { createConnection } from '../../providers/connectionForm.ts';
import { keepConnection, tryConnection } from '../../providers/connectionsDialog.ts';
import { followRepository } from '../followRepository.ts';
import { openLocalRepository } from '../repository.ts';
import { getAssignableUsers } from './assignableUsers.ts';
import { createPRReview, newComment } from './comments.ts';
import { changeDraft } from './drafts.ts';
import { getPullRequests } from './lists.ts';
import { mergePullRequest, updateSourceBranch } from './merging.ts';
import { checkIfPRCanBeCreated, openPullRequest } from './newPullRequest.ts';
import { getList, reviewChanged } from './pullRequests.ts';
import { openReviewScreen } from './review.ts';
import { reviewPullRequest } from './reviewModels.ts';
import { reviewTraits } from './traits.ts';

/**
 * Only the model name varies; document, target and version stay fixed. Two texts made here
 * therefore differ in one place, and the comparison below counts on exactly one difference.
 */
const toText = (modelName: string): string =>
  prepareModelContentForSave({
    document: { ...shop, model: { ...shop.model, modelName } },
    target: mongoDbTarget,
    applicationVersion: '1.0.0',
  });

const getKnown = () => store.getState().pullRequests;
/** Addresses and queries have other meanings for some of these. */
const branch = 'größe+#1/100%&co';
const branches = { sourceBranch: `origin/${branch}`, targetBranch: 'origin/main' };
/**
 * Other events give an empty array, which flatMap drops, so only the states of reviews are left,
 * in the order of the events.
 */
const listVerdicts = () =>
  getKnown().review?.reviewEvents.flatMap((event) => (event.event === 'reviewed' ? event.state : []));
/**
 * The state each verdict is expected to leave in the review events. The string given to
 * stringMatching acts as a regular expression, so either of the two words passes for
 * requestChanges.
 */
const told = {
  approve: 'approved',
  approvedWithSuggestions: 'approvedWithSuggestions',
  waitForAuthor: 'waitingForAuthor',
  requestChanges: expect.stringMatching('changesRequested|rejected'),
  resetReview: 'reset',
};

beforeEach(() => store.dispatch(followRepository));

test.each(Object.keys(livingProviders) as LivingProviderId[])(
  'a model goes through a pull request of %s',
  { timeout: 60_000 },
  async (provider) => {
    const living = livingProviders[provider];
    await using server = await living.start({ 'shop.json': toText('Shop') });
    using clone = createTestRepository({ cloneOf: server.repository.folder });
    clone.git('checkout', '--quiet', '-b', branch);
    clone.commit('Orders', { 'shop.json': toText('Shop with orders') });
    clone.git('push', '--quiet', '--set-upstream', 'origin', branch);
    vi.stubEnv('TEST_ENV', '1');
    joinProvider(living, server, clone);
    await host.main.request('proxy:setHttpRedirects', routeToProvider(living, server));
    const connect = async (username: 'ann' | 'bob') => {
      // Undefined while there is no account, and the spread below then adds no id. Later the id of
      // the first account is used again.
      const { id } = store.getState().providerAccounts[0] ?? {};
      const domain = 'cloud' in living ? undefined : server.origin + ('basePath' in living ? living.basePath : '');
      const typed = { ...('typed' in living && living.typed), accessToken: `secret-${username}` };
      const connection = { ...createConnection(provider, domain), ...typed, ...(id && { id }) };
      await store.dispatch(keepConnection({ connection: await store.dispatch(tryConnection(connection)) }));
    };

    await connect('ann');
    await store.dispatch(openLocalRepository(clone.folder));
    await store.dispatch(checkIfPRCanBeCreated(branches));
    // Ann is one of those who review by default, but not what is her own.
    const defaultReviewers = reviewTraits[provider].hasDefaultReviewers ? [{ login: 'bob' }] : [];
    expect(getKnown().creation).toMatchObject({ isDiffForMerge: true, existingPRData: undefined, defaultReviewers });
    await store.dispatch(getAssignableUsers({ searchQuery: 'bob' }));
    const reviewers = getKnown().users?.found;
    expect(reviewers).toMatchObject([{ login: 'bob', displayName: 'Bob Stone' }]);
    // The reviewers are passed on as the search found them, so the search has to come first.
    await store.dispatch(openPullRequest({ ...branches, title: 'Add orders', description: '', reviewers }));
    await store.dispatch(checkIfPRCanBeCreated(branches));
    expect(getKnown().creation?.existingPRData?.number).toBe(1);
    // The closing quote narrows the search to a string in the state that ends with the token.
    expect(JSON.stringify(store.getState())).not.toContain('secret-ann"');

    await connect('bob');
    await store.dispatch(getPullRequests('myReviews'));
    expect(getList(store.getState(), 'myReviews').pullRequests).toMatchObject([{ title: 'Add orders' }]);
    // Seen by Bob: Ann's pull request isn't his own, nobody is assigned, and he is its reviewer.
    expect(getKnown().counts).toEqual({ openByMe: 0, assignedToMe: 0, myReviews: 1, allReviews: 1 });
    await store.dispatch(openReviewScreen(1));
    const shown = store.dispatch(reviewPullRequest);
    // Polled because the comparison arrives some time after the dispatch, which is still running.
    await expect.poll(() => getShownFile(store.getState())?.comparison?.differences).toHaveLength(1);
    await answer();
    await shown;

    const { verdicts } = reviewTraits[provider];
    for (const verdict of verdicts) {
      // createPRReview is given no arguments, so the draft and the verdict must be in the state
      // before it is dispatched. Each pass sends one review.
      store.dispatch(changeDraft(newComment(1), `I say ${verdict}`));
      store.dispatch(reviewChanged({ number: 1, verdict }));
      expect(await store.dispatch(createPRReview)).toBe(true);
    }
    expect(listVerdicts()).toEqual(verdicts.map((verdict) => told[verdict]));

    // Meanwhile, the target branch has gone on.
    using upstream = createTestRepository({ cloneOf: server.repository.folder });
    upstream.commit('Notes', { 'notes.md': 'New' });
    upstream.git('push', '--quiet', 'origin', 'main');
    // Opened again because the push came from another clone, of which the state of this window
    // knows nothing yet.
    await store.dispatch(openReviewScreen(1));
    expect(getKnown().review?.isSourceBranchOutOfDate).toBe(true);
    expect(await store.dispatch(updateSourceBranch)).toBe(true);

    expect(await store.dispatch(mergePullRequest({ mergeMethod: 'merge', deleteSourceBranch: true }))).toBe(true);
    expect(getKnown().review?.pullRequest).toMatchObject({ state: 'merged', mergeCommitSha: expect.any(String) });
    expect(getKnown().counts?.allReviews).toBe(0);
    expect(server.repository.git('show', 'main:shop.json')).toContain('Shop with orders');
  },
);
