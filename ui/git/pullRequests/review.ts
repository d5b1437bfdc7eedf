import { hasGitErrorCode } from '../../../common/git/errorCodes.ts';
import type { MergeMethod, PullRequestList } from '../../../common/git/providers.ts';
import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { gitActionChanged } from '../gitContext.ts';
import { showGitScreen } from '../gitMenu.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { mergeReviewEvents } from './mergeReviewEvents.ts';
import { pullRequestsChanged, reviewChanged, type ReviewState } from './pullRequests.ts';
import { askRepositoryProvider, readForScreen, readFromProvider } from './questions.ts';
import { reviewTraits, type ReviewTraits } from './traits.ts';

export const reviewTopic = 'review';

/** What reviews are at the provider of the open repository. */
export const findReviewTraits = (state: WindowState): ReviewTraits | undefined => {
  const account = findRepositoryAccount(state);
  return account && reviewTraits[account.provider];
};

/** Goes to a pull request, in the list where the person will look for it. */
export const openReviewScreen = (number: number, list: PullRequestList = 'allReviews'): Thunk<Promise<void>> =>
  function openReviewScreenAction(dispatch) {
    dispatch(pullRequestsChanged({ review: { list, number, ...nothingRead } }));
    // The steps that are stored belong to the branch of another pull request.
    dispatch(gitActionChanged({ action: 'updateSourceBranch', actionStatuses: [] }));
    dispatch(showGitScreen(list));
    return dispatch(getReviewData);
  };

export const closeReviewScreen: Thunk = function closeReviewScreenAction(dispatch) {
  dispatch(pullRequestsChanged({ review: undefined }));
};

const nothingRead: Omit<ReviewState, 'list' | 'number'> = {
  reviewEvents: [],
  recentReviewEvents: [],
  reviewEventsPage: 1,
  hasMoreReviewEvents: false,
  verdict: 'comment',
};

/** Reads all of the pull request that is looked at. */
export const getReviewData: Thunk<Promise<void>> = async function getReviewDataAction(dispatch, getState) {
  const { review } = getState().pullRequests;
  if (!review) return;
  const { number } = review;
  // The target branch may have new commits. A merge waits until git has looked.
  if (!review.isSourceBranchOutOfDate) dispatch(reviewChanged({ number, isSourceBranchOutOfDate: undefined }));
  const isRead = await dispatch(
    readForScreen<Partial<ReviewState>>({
      topic: reviewTopic,
      ask: async function readReviewAction() {
        const [pullRequest, events] = await Promise.all([
          dispatch(askRepositoryProvider('getPullRequestByNumber', { prNumber: number })),
          dispatch(readEvents({ ...review, ...nothingRead })),
        ]);
        return { pullRequest, ...events };
      },
      use: (changes) => reviewChanged({ number, ...changes }),
    }),
  );
  if (isRead) await Promise.all([dispatch(checkSourceBranch), dispatch(readRights)]);
};

/** One page of the story, put into what is known of it. */
const readEvents = (review: ReviewState, isNext = false): Thunk<Promise<Partial<ReviewState>>> =>
  async function readEventsAction(dispatch, getState) {
    const { direction, elementsPerPage } = findReviewTraits(getState())?.timeline ?? fallback;
    const { number, reviewEvents: loaded, reviewEventsPage } = review;
    // What is new stands at the end of a story that begins with the oldest event, or else on its first page.
    const page = isNext ? reviewEventsPage + 1 : direction === 'asc' ? reviewEventsPage : 1;
    const answer = await dispatch(
      askRepositoryProvider('getReviewEvents', { prNumber: number, reviewEventsPage: page, elementsPerPage }),
    );
    const isLastKnown = isNext || direction === 'asc' || reviewEventsPage === 1;
    return {
      reviewEvents: mergeReviewEvents({ loaded, answer: answer.reviewEvents, direction, isNext }),
      recentReviewEvents: answer.recentReviewEvents ?? [],
      ...(isNext && { reviewEventsPage: page }),
      ...(isLastKnown && { hasMoreReviewEvents: answer.hasMoreReviewEvents }),
    };
  };

const fallback: ReviewTraits['timeline'] = { direction: 'asc', elementsPerPage: 30 };

/** A reply stands wherever its thread does, so all that is known is read again. */
const readKnownEvents = (review: ReviewState): Thunk<Promise<Partial<ReviewState>>> =>
  async function readKnownEventsAction(dispatch) {
    const unread = { ...review, ...nothingRead };
    let known = { ...unread, ...(await dispatch(readEvents(unread))) };
    while (known.reviewEventsPage < review.reviewEventsPage && known.hasMoreReviewEvents) {
      known = { ...known, ...(await dispatch(readEvents(known, true))) };
    }
    const { reviewEvents, recentReviewEvents, reviewEventsPage, hasMoreReviewEvents } = known;
    return { reviewEvents, recentReviewEvents, reviewEventsPage, hasMoreReviewEvents };
  };

export const eventsTopic = 'events';

const readMore = (ask: (review: ReviewState) => Thunk<Promise<Partial<ReviewState>>>): Thunk<Promise<void>> =>
  async function readMoreAction(dispatch, getState) {
    const { review } = getState().pullRequests;
    if (!review) return;
    const { number } = review;
    const use = (changes: Partial<ReviewState>) => reviewChanged({ number, ...changes });
    await dispatch(readForScreen({ topic: eventsTopic, ask: ask(review), use }));
  };

/** Reads the events again after a change. The change has succeeded even if that fails. */
export const updateReviewEvents = (number: number, isReply = false): Thunk<Promise<void>> =>
  async function updateReviewEventsAction(dispatch, getState) {
    if (getState().pullRequests.review?.number !== number) return;
    await dispatch(readMore(isReply ? readKnownEvents : (review) => readEvents(review)));
  };

export const loadMoreEvents: Thunk<Promise<void>> = readMore((review) => readEvents(review, true));

/** Reads a pull request again after a change whose answer doesn't say what has become of it. */
export const readPullRequestAgain = (number: number): Thunk<Promise<boolean>> =>
  readFromProvider({
    topic: 'changed',
    operation: 'getPullRequestByNumber',
    request: { prNumber: number },
    use: (pullRequest) => reviewChanged({ number, pullRequest }),
  });

/** A branch of a fork is its owner's to keep up to date. */
export const checkSourceBranch: Thunk<Promise<boolean>> = async function checkSourceBranchAction(
  dispatch,
  getState,
  { host: { main } },
) {
  const { pullRequest } = getState().pullRequests.review ?? {};
  const remote = getDefaultRemote(getState().gitContext.remotes)?.name;
  if (pullRequest?.state !== 'open' || pullRequest.sourceBranchOwner || remote === undefined) return false;
  // A branch that git doesn't find here can't be said to lack anything.
  const isSourceBranchOutOfDate = await main
    .request('git:checkIsSourceBranchOutOfDate', {
      ...getRepositoryRequest(getState()),
      sourceBranch: `${remote}/${pullRequest.sourceBranch}`,
      targetBranch: `${remote}/${pullRequest.targetBranch}`,
    })
    .catch(() => false);
  dispatch(reviewChanged({ number: pullRequest.number, isSourceBranchOutOfDate }));
  return isSourceBranchOutOfDate;
};

export const mergingTopic = 'merging';

/** What this person can do with it, as far as the provider tells. */
export const readRights: Thunk<Promise<void>> = async function readRightsAction(
  dispatch,
  getState,
  { host: { start } },
) {
  const { pullRequest } = getState().pullRequests.review ?? {};
  const traits = findReviewTraits(getState());
  if (!traits || pullRequest?.state !== 'open') return;
  const { number, targetBranch: targetBranchName } = pullRequest;
  const provider = findRepositoryAccount(getState())?.provider;
  await Promise.all([
    dispatch(checkRepositoryPermissions),
    dispatch(
      readFromProvider({
        topic: mergingTopic,
        operation: 'getDefaultMergeMethod',
        request: {
          targetBranchName,
          defaultEnabledMethods: traits.mergeMethods,
          recentMergeMethod:
            getState().pullRequests.recentMergeMethod ?? (start.settings[recentMergeMethodKey] as MergeMethod),
        },
        use: (merging) => reviewChanged({ number, merging }),
      }),
    ),
    (provider === 'gitlab' || provider === 'gitlabServer') &&
      dispatch(
        readFromProvider({
          topic: 'verdicts',
          operation: 'getPRReviewTypeOptions',
          request: { pullRequest, reviewTypes: traits.verdicts },
          use: (verdictOptions) => reviewChanged({ number, verdictOptions }),
        }),
      ),
  ]);
};

/** The setting with the way to merge that the person chose last. */
export const recentMergeMethodKey = 'recentMergeMethod';

/** People who may not write to the repository can comment, but neither merge nor ask others for a review. */
export const checkRepositoryPermissions: Thunk<Promise<void>> = async function checkRepositoryPermissionsAction(
  dispatch,
) {
  await dispatch(
    readForScreen({
      topic: 'permissions',
      ask: async function readPermissionsAction() {
        try {
          await dispatch(askRepositoryProvider('checkRepositoryPermissions', {}));
          return true;
        } catch (error) {
          if (!hasGitErrorCode(error, 'providerNotEnoughPermissions')) throw error;
          return false;
        }
      },
      use: (isCollaborator) => pullRequestsChanged({ isCollaborator }),
    }),
  );
};
