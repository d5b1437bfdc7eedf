/*
 * Checks whether a pull request can be opened between two remote branches, opens it, and reads the
 * repository's opening defaults, metadata and forks. What is read goes into the pull request state
 * through `pullRequestsChanged`, while a newly opened pull request is handed back to the caller.
 * Checking and opening share two helpers: `findRepositories` completes the repositories where a
 * fork is involved, and `nameBranches` takes the remotes off the branch names. Git is asked about
 * remote references, the provider about bare names. People whom the provider left out at the
 * opening are added in a second step.
 */
import type {
  AssignableUser,
  CursorPaging,
  NewPullRequest,
  PullRequest,
  RepoForks,
  RepoMetadata,
} from '../../../common/git/providers.ts';
import { splitRemoteBranch } from '../../../common/git/remoteAddress.ts';
import { toRemoteReference } from '../../../common/git/references.ts';
import type { ProviderSubject } from '../../providers/accounts.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { findRepositoryAccount, findRepositorySubject } from '../repositoryAccount.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { incrementOpenPullRequestCounts } from './lists.ts';
import { isSamePerson, pullRequestsChanged } from './pullRequests.ts';
import { askRepositoryProvider, changeAtProvider, readForScreen, readFromProvider } from './questions.ts';
import { reviewTraits } from './traits.ts';

/** Both as remotes have them: "origin/orders". */
export interface PullRequestBranches extends Repositories {
  /**
   * Keeps the name of its remote: `checkIfPRCanBeCreated` looks it up in `remoteBranches` as it
   * stands, and only `nameBranches` takes the remote off.
   */
  readonly sourceBranch: string;
  readonly targetBranch: string;
}

/** The repositories of a pull request, where they aren't both the open one. */
interface Repositories {
  /** Has the source branch. */
  readonly currentRepo?: ProviderSubject['currentRepo'];
  /** Where the pull request goes, such as the repository that a fork comes from. */
  readonly targetRepoData?: ProviderSubject['targetRepoData'];
}

/**
 * Two missing repositories count as the same, because undefined equals undefined on both sides.
 * The callers therefore make sure that there is a `targetRepoData` before they compare.
 */
const isSameRepository = (one: Repositories['currentRepo'], other: Repositories['currentRepo']): boolean =>
  one?.owner === other?.owner && one?.name === other?.name;

/** Some providers know a fork by its id alone. That of the open repository is known already. */
const findRepositories = ({ currentRepo, targetRepoData }: Repositories): Thunk<Promise<Repositories>> =>
  async function findRepositoriesAction(dispatch) {
    // Without a target, a given `currentRepo` is dropped, too, so that the question goes to the
    // open repository alone.
    if (!targetRepoData) return {};
    if (!currentRepo) return { targetRepoData };
    if (isSameRepository(currentRepo, targetRepoData)) return { currentRepo, targetRepoData };
    // The question is about `currentRepo`, the repository with the source branch, but the id
    // travels in `targetRepoData`, where it replaces one that is there already. An answer without
    // an id leaves the target as it was given.
    const { repoId } = await dispatch(askRepositoryProvider('getRepoMetadata', {}, { currentRepo }));
    return { currentRepo, targetRepoData: { ...targetRepoData, ...(repoId && { repoId }) } };
  };

export const creationTopic = 'new pull request';

/** Whether the branches differ, and whether there is an open pull request between them already. */
export const checkIfPRCanBeCreated = (branches: PullRequestBranches): Thunk<Promise<void>> =>
  async function checkIfPRCanBeCreatedAction(dispatch, getState, { host: { main } }) {
    const { sourceBranch, targetBranch } = branches;
    const { remoteBranches } = getState().gitContext;
    // Tells which pair the answer belongs to, such as "origin/orders origin/main". Git allows no
    // spaces in branch names, so two different pairs can't have the same key.
    const key = `${sourceBranch} ${targetBranch}`;
    // A branch that isn't known at a remote can't be compared, so neither git nor the provider is
    // asked. The key is stored all the same, and the state then has an answer for this pair.
    if (![sourceBranch, targetBranch].every((branch) => remoteBranches.includes(branch))) {
      dispatch(pullRequestsChanged({ creation: { key, isDiffForMerge: false } }));
      return;
    }
    const { headBranch, baseBranch, headBranchOwner } = nameBranches(getState(), branches);
    await dispatch(
      readForScreen({
        topic: creationTopic,
        ask: async function readCreationAction() {
          const repositories = await dispatch(findRepositories(branches));
          // The repositories had to come first, because two of these three questions need them;
          // the three then run side by side. One that fails takes the answers of the others with
          // it, except for the reviewers, whose failure is caught in `findDefaultReviewers`.
          // Without an open pull request the list is empty and `existingPRData` is undefined.
          const [isDiffForMerge, [existingPRData], defaultReviewers] = await Promise.all([
            main.request('git:isDiffForMerge', {
              ...getRepositoryRequest(getState()),
              headBranch: toRemoteReference(sourceBranch),
              baseBranch: toRemoteReference(targetBranch),
            }),
            dispatch(
              askRepositoryProvider(
                'getSimplePullRequests',
                { headBranch, baseBranch, ...(headBranchOwner !== undefined && { headBranchOwner }) },
                repositories,
              ),
            ),
            dispatch(findDefaultReviewers({ headBranch, baseBranch, ...repositories })),
          ]);
          return { isDiffForMerge, existingPRData, defaultReviewers };
        },
        // The key is the one from the beginning of the action, so the answer stays tied to the
        // branches that were asked about, even if others have been chosen since.
        use: (answer) => pullRequestsChanged({ creation: { key, ...answer } }),
      }),
    );
  };

/**
 * These names have lost their remotes already: "orders", not "origin/orders".
 */
interface BranchesToReview extends Repositories {
  readonly headBranch: string;
  readonly baseBranch: string;
}

/** A pull request can be opened without reviewers all the same. Nobody reviews what is their own. */
const findDefaultReviewers = ({
  headBranch: sourceBranch,
  baseBranch: targetBranch,
  ...repositories
}: BranchesToReview): Thunk<Promise<readonly AssignableUser[]>> =>
  async function findDefaultReviewersAction(dispatch, getState) {
    const account = findRepositoryAccount(getState());
    if (!account || !reviewTraits[account.provider].hasDefaultReviewers) return [];
    const ask = askRepositoryProvider('getDefaultReviewers', { sourceBranch, targetBranch }, repositories);
    // A failure becomes an empty list here. Passed on, it would reject the `Promise.all` in
    // `checkIfPRCanBeCreated` and lose the comparison and the existing pull request as well.
    const reviewers = await dispatch(ask).catch(() => []);
    return reviewers.filter((person) => !isSamePerson(account, person));
  };

/** How the repository wants pull requests to begin, where its provider tells. */
export const getOpeningDefaults: Thunk<Promise<void>> = async function getOpeningDefaultsAction(dispatch, getState) {
  const provider = findRepositoryAccount(getState())?.provider;
  // Leaves the state as it is: `openingDefaults` isn't set to anything for a provider that has
  // none.
  if (!provider || !reviewTraits[provider].hasOpeningDefaults) return;
  await dispatch(
    readFromProvider({
      topic: 'opening defaults',
      operation: 'getRepoPRDefaultData',
      request: {},
      use: (openingDefaults) => pullRequestsChanged({ openingDefaults }),
    }),
  );
};

/** The branches without the names of their remotes. */
const nameBranches = (
  state: WindowState,
  { sourceBranch, targetBranch, currentRepo, targetRepoData }: PullRequestBranches,
): { readonly headBranch: string; readonly baseBranch: string; readonly headBranchOwner?: string | undefined } => {
  const names = state.gitContext.remotes.map(({ name }) => name);
  // The names of the remotes tell which part of the branch to take off: with a remote "origin",
  // "origin/orders" becomes "orders". A branch for which no remote is found keeps its whole name.
  const withoutRemote = (branch: string) => splitRemoteBranch(branch, names)?.name ?? branch;
  // The owner is named only where there is a target repository: that of `currentRepo`, or else
  // that of the open repository. Otherwise it is undefined, and the callers leave the field out of
  // their requests.
  return {
    headBranch: withoutRemote(sourceBranch),
    baseBranch: withoutRemote(targetBranch),
    headBranchOwner: targetRepoData && (currentRepo ?? findRepositorySubject(state)?.currentRepo)?.owner,
  };
};

/**
 * The omitted fields are worked out from the branches and repositories. `targetBranch` has to go
 * because it means something else there: the bare name, where `PullRequestBranches` has the one
 * with its remote.
 */
interface WantedPullRequest
  extends PullRequestBranches, Omit<NewPullRequest, 'currentBranch' | 'targetBranch' | 'currentBranchOwner'> {}

/** Nothing comes back when the provider has refused it; then it has been said why. */
export const openPullRequest = ({
  sourceBranch,
  targetBranch,
  currentRepo,
  targetRepoData,
  ...wanted
}: WantedPullRequest): Thunk<Promise<PullRequest | undefined>> =>
  async function openPullRequestAction(dispatch, getState) {
    // Set from within the action, because `changeAtProvider` doesn't hand back the pull request.
    // It has its value before the missing people are added, so a failure in that later step
    // doesn't take it away.
    let opened: PullRequest | undefined;
    await dispatch(
      changeAtProvider(async function askForPullRequestAction() {
        const repositories = await dispatch(findRepositories({ currentRepo, targetRepoData }));
        const branches = nameBranches(getState(), { sourceBranch, targetBranch, ...repositories });
        opened = await dispatch(
          askRepositoryProvider(
            'openPullRequest',
            {
              pullRequest: {
                ...wanted,
                currentBranch: branches.headBranch,
                targetBranch: branches.baseBranch,
                ...(branches.headBranchOwner !== undefined && { currentBranchOwner: branches.headBranchOwner }),
              },
            },
            repositories,
          ),
        );
        // The counts are those of the open repository.
        if (!targetRepoData || isSameRepository(targetRepoData, findRepositorySubject(getState())?.currentRepo)) {
          // Counts the people who were wished for, since the answer may lack those whom
          // `addMissingPeople` adds only afterwards. The people of the answer stand in only where
          // a list wasn't given; an empty list stays empty.
          const { reviewers = opened.reviewers, assignees = opened.assignees } = wanted;
          dispatch(incrementOpenPullRequestCounts({ ...opened, reviewers, assignees }));
        }
        // Needs the opened pull request, and so comes last. What the provider answers to it isn't
        // kept: the returned pull request has the people that it was opened with.
        await dispatch(addMissingPeople(opened, { ...wanted, targetRepoData }));
      }),
    );
    return opened;
  };

/** Some providers take people only once the pull request is there. */
const addMissingPeople = (
  pullRequest: PullRequest,
  { reviewers = [], assignees = [], targetRepoData }: Omit<WantedPullRequest, 'sourceBranch' | 'targetBranch'>,
): Thunk<Promise<void>> =>
  async function addMissingPeopleAction(dispatch) {
    // Compares by `userId` alone. If Ann and Bob are wanted and Bob is there, only Ann is left to
    // add.
    const findMissing = (wanted: readonly AssignableUser[], there: readonly AssignableUser[]) =>
      wanted.filter(({ userId }) => !there.some((person) => person.userId === userId));
    const missing = {
      reviewers: findMissing(reviewers, pullRequest.reviewers),
      assignees: findMissing(assignees, pullRequest.assignees),
    };
    if (missing.reviewers.length > 0) {
      const request = { pullRequest, reviewers: missing.reviewers };
      await dispatch(askRepositoryProvider('addReviewers', request, { targetRepoData }));
    }
    // Asked only after the reviewers have been taken. If adding them fails, the assignees aren't
    // sent at all.
    if (missing.assignees.length > 0) {
      const request = { pullRequest, assignees: missing.assignees };
      await dispatch(askRepositoryProvider('addAssignees', request, { targetRepoData }));
    }
  };

/** What the repository was forked from, if it was. */
export const getRepoMetadataFromProvider: Thunk<Promise<void>> = async function getRepoMetadataAction(
  dispatch,
  getState,
) {
  // Without an account there is nobody to ask, and the metadata in the state stays as it is.
  if (!findRepositoryAccount(getState())) return;
  await dispatch(
    readFromProvider({
      topic: 'metadata',
      operation: 'getRepoMetadata',
      request: {},
      use: (metadata: RepoMetadata) => pullRequestsChanged({ metadata }),
    }),
  );
};

export const forksTopic = 'forks';

/**
 * Hands on just the forks of this one answer; pages aren't joined here.
 */
export const getRepoForksFromProvider = (paging: CursorPaging = {}): Thunk<Promise<void>> =>
  async function getRepoForksAction(dispatch) {
    await dispatch(
      readFromProvider({
        topic: forksTopic,
        operation: 'getRepoForks',
        request: paging,
        use: (forks: RepoForks) => pullRequestsChanged({ forks }),
      }),
    );
  };
