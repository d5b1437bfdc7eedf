/*
 * Takes a model through a whole pull request at each provider in fakeProviders, against a fake
 * server and Git repositories made for the test. One store plays both people: connect() swaps
 * Ann's account for Bob's, so Ann opens the pull request and Bob reviews and merges it. The steps
 * build on the state that earlier ones leave in the store, so they can't be reordered freely. The
 * second test does this from a fork, with the remotes rewritten between the two people.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createTestRepository } from '../../../testing/gitRepository.ts';
import {
  joinProvider,
  fakeProviders,
  routeToProvider,
  type FakeProviderId,
} from '../../../testing/providers/fakeProviders.ts';
import type { FakeServer } from '../../../testing/providers/fakeServer.ts';
import { answer, host, printShop, store } from '../../../testing/windowRun.ts';
import { getShownFile } from '../../comparing/comparing.ts';
import { createConnection } from '../../providers/connectionForm.ts';
import { saveConnection, tryConnection } from '../../providers/connectionsDialog.ts';
import { watchRepository } from '../watchRepository.ts';
import { getPanelView } from '../panels/panel.ts';
import { pullRequestPanel } from '../panels/pullRequestPanel.ts';
import { changeInputs } from '../panels/runPanel.ts';
import { ensureTargetRemote } from '../panels/targetRepository.ts';
import { openLocalRepository } from '../repository.ts';
import { getAssignableUsers } from './assignableUsers.ts';
import { createPRReview, newComment } from './comments.ts';
import { changeDraft } from './drafts.ts';
import { getOpenPullRequestCounts, getPullRequests } from './lists.ts';
import { mergePullRequest, updateSourceBranch } from './merging.ts';
import { checkIfPRCanBeCreated, getRepoMetadataFromProvider, openPullRequest } from './newPullRequest.ts';
import { getList, reviewChanged } from './pullRequests.ts';
import { openReviewScreen } from './review.ts';
import { reviewPullRequest } from './reviewModels.ts';
import { reviewTraits } from './traits.ts';

const getKnown = () => store.getState().pullRequests;
/** Addresses and queries have other meanings for some of these. */
const branch = 'größe+#1/100%&co';
/**
 * Both are named with their remote. The source branch has a slash of its own, so only the first
 * slash parts the remote from the branch.
 */
const branches = { sourceBranch: `origin/${branch}`, targetBranch: 'origin/main' };
const listVerdicts = () =>
  getKnown().review?.reviewEvents.flatMap((event) => (event.event === 'reviewed' ? event.state : []));
const told = {
  approve: 'approved',
  approvedWithSuggestions: 'approvedWithSuggestions',
  waitForAuthor: 'waitingForAuthor',
  requestChanges: expect.stringMatching('changesRequested|rejected'),
  resetReview: 'reset',
};

beforeEach(() => store.dispatch(watchRepository));

const providers = Object.keys(fakeProviders) as FakeProviderId[];

/** With a token of one of them. Whoever connects once more takes the place of the other. */
const connect = async (provider: FakeProviderId, server: FakeServer, username: 'ann' | 'bob') => {
  const living = fakeProviders[provider];
  const { id } = store.getState().providerAccounts[0] ?? {};
  const domain = 'cloud' in living ? undefined : server.origin + ('basePath' in living ? living.basePath : '');
  const typed = { ...('typed' in living && living.typed), accessToken: `secret-${username}` };
  const connection = { ...createConnection(provider, domain), ...typed, ...(id && { id }) };
  // The inner dispatch runs first: what is saved is the connection that tryConnection returns, not
  // the one typed in.
  await store.dispatch(saveConnection({ connection: await store.dispatch(tryConnection(connection)) }));
};

test.each(providers)('a model goes through a pull request of %s', { timeout: 120_000 }, async (provider) => {
  const living = fakeProviders[provider];
  // Disposed of when the test ends, also after a failed expectation, in reverse order: the clones
  // go before the server they come from.
  await using server = await living.start({ 'shop.json': printShop('Shop') });
  using clone = createTestRepository({ cloneOf: server.repository.folder });
  clone.git('checkout', '--quiet', '-b', branch);
  clone.commit('Orders', { 'shop.json': printShop('Shop with orders') });
  clone.git('push', '--quiet', '--set-upstream', 'origin', branch);
  vi.stubEnv('TEST_ENV', '1');
  joinProvider(living, server, clone);
  await host.main.request('proxy:setHttpRedirects', routeToProvider(living, server));

  await connect(provider, server, 'ann');
  await store.dispatch(openLocalRepository(clone.folder));
  // Counts are loaded before the pull request is opened, because counting along needs something to
  // start from: changeCounts does nothing while the state has no counts.
  await store.dispatch(getOpenPullRequestCounts);
  await store.dispatch(checkIfPRCanBeCreated(branches));
  // Ann is one of those who review by default, but not what is her own.
  const defaultReviewers = reviewTraits[provider].hasDefaultReviewers ? [{ login: 'bob' }] : [];
  expect(getKnown().creation).toMatchObject({ isDiffForMerge: true, existingPRData: undefined, defaultReviewers });
  await store.dispatch(getAssignableUsers({ searchQuery: 'bob' }));
  const reviewers = getKnown().users?.found;
  expect(reviewers).toMatchObject([{ login: 'bob', displayName: 'Bob Stone' }]);
  await store.dispatch(openPullRequest({ ...branches, title: 'Add orders', description: '', reviewers }));
  expect(getKnown().counts).toMatchObject({ openByMe: 1, allReviews: 1 });
  await store.dispatch(checkIfPRCanBeCreated(branches));
  expect(getKnown().creation?.existingPRData?.number).toBe(1);
  expect(JSON.stringify(store.getState())).not.toContain('secret-ann"');

  await connect(provider, server, 'bob');
  await store.dispatch(getPullRequests('myReviews'));
  expect(getList(store.getState(), 'myReviews').pullRequests).toMatchObject([{ title: 'Add orders' }]);
  expect(getKnown().counts).toEqual({ openByMe: 0, assignedToMe: 0, myReviews: 1, allReviews: 1 });
  await store.dispatch(openReviewScreen(1));
  // Not awaited here, because the comparison must be looked at and answered while the review is
  // still running.
  const shown = store.dispatch(reviewPullRequest);
  await expect.poll(() => getShownFile(store.getState())?.comparison?.differences).toHaveLength(1);
  await answer();
  await shown;

  const { verdicts } = reviewTraits[provider];
  for (const verdict of verdicts) {
    store.dispatch(changeDraft(newComment(1), `I say ${verdict}`));
    store.dispatch(reviewChanged({ number: 1, verdict }));
    expect(await store.dispatch(createPRReview)).toBe(true);
  }
  // Compares order and number too: with approve and requestChanges as verdicts, exactly two states
  // must come back, approved first.
  expect(listVerdicts()).toEqual(verdicts.map((verdict) => told[verdict]));

  // Meanwhile, the target branch has gone on.
  using upstream = createTestRepository({ cloneOf: server.repository.folder });
  // A new file leaves shop.json alone, so the update below meets no conflict and needs no answer
  // from a person.
  upstream.commit('Notes', { 'notes.md': 'New' });
  upstream.git('push', '--quiet', 'origin', 'main');
  await store.dispatch(openReviewScreen(1));
  expect(getKnown().review?.isSourceBranchOutOfDate).toBe(true);
  expect(await store.dispatch(updateSourceBranch)).toBe(true);

  // Without a number, the merge takes the pull request of the open review. It also counts down,
  // which is why allReviews goes from 1 to 0 below.
  expect(await store.dispatch(mergePullRequest({ mergeMethod: 'merge', deleteSourceBranch: true }))).toBe(true);
  expect(getKnown().review?.pullRequest).toMatchObject({ state: 'merged', mergeCommitSha: expect.any(String) });
  expect(getKnown().counts?.allReviews).toBe(0);
  expect(server.repository.git('show', 'main:shop.json')).toContain('Shop with orders');
});

// Each provider comes twice: with the fork as origin, and with the shared repository as origin and
// the fork as a second remote.
test.each(
  providers.flatMap((provider) => [
    { provider, isCloned: true },
    { provider, isCloned: false },
  ]),
)(
  'what somebody has done in a fork goes into the repository that it comes from, at $provider (cloned: $isCloned)',
  { timeout: 120_000 },
  async ({ provider, isCloned }) => {
    const living = fakeProviders[provider];
    await using server = await living.start({ 'shop.json': printShop('Shop') });
    using clone = createTestRepository({ cloneOf: server.repository.folder });
    clone.git('checkout', '--quiet', '-b', 'orders');
    clone.commit('Orders', { 'shop.json': printShop('Shop with orders') });
    const fork = isCloned ? 'origin' : 'fork';
    // Both remotes lead to the same folder at this point, so the push puts the orders branch into
    // the one repository that the server has.
    if (!isCloned) clone.git('remote', 'add', fork, server.repository.folder);
    clone.git('push', '--quiet', '--set-upstream', fork, 'orders');
    vi.stubEnv('TEST_ENV', '1');
    joinProvider(living, server, clone);
    // The other repository is added without a login.
    clone.git('config', 'http.extraHeader', `Authorization: Basic ${btoa('ann:secret-ann')}`);
    await host.main.request('proxy:setHttpRedirects', routeToProvider(living, server));
    // Kept before origin may be rewritten, since Bob's part needs the address of the shared
    // repository back.
    const own = clone.git('remote', 'get-url', 'origin');

    await connect(provider, server, 'ann');
    // Turns the shared address into Ann's: /shop/ becomes /ann/, and Our%20Models becomes
    // Anns%20Models, where they occur. It comes before the repository is opened, so that the
    // remotes are read with the new address.
    clone.git('remote', 'set-url', fork, own.replace('/shop/', '/ann/').replace('Our%20Models', 'Anns%20Models'));
    await store.dispatch(openLocalRepository(clone.folder));
    await store.dispatch(getRepoMetadataFromProvider);
    // If the fork is origin, the target has no remote yet and ensureTargetRemote has to provide
    // upstream; otherwise origin is the target already.
    const remote = isCloned ? 'upstream' : 'origin';
    expect(await store.dispatch(ensureTargetRemote(remote))).toBe(true);
    store.dispatch(changeInputs('openPullRequest', { remote, name: 'Add orders' }));
    // The view is taken from the state when run is called, so the inputs have to be changed
    // before.
    const submit = pullRequestPanel.buttons[0]!.run(getPanelView(store.getState(), 'openPullRequest'));
    expect(await store.dispatch(submit)).toBe(true);

    await connect(provider, server, 'bob');
    clone.git('remote', 'set-url', 'origin', own);
    // Leaves origin as the only remote, so Bob reviews without one for the fork.
    clone.git('remote', 'remove', isCloned ? 'upstream' : fork);
    await store.dispatch(openLocalRepository(clone.folder));
    await store.dispatch(openReviewScreen(1));
    expect(getKnown().review?.pullRequest?.sourceBranchOwner).toContain(provider === 'bitbucketServer' ? 'Ann' : 'ann');
    const shown = store.dispatch(reviewPullRequest);
    await expect.poll(() => getShownFile(store.getState())?.comparison?.differences).toHaveLength(1);
    await answer();
    await shown;
    expect(await store.dispatch(mergePullRequest({ mergeMethod: 'merge', deleteSourceBranch: false }))).toBe(true);
    expect(server.repository.git('show', 'main:shop.json')).toContain('Shop with orders');
  },
);
