/*
 * Keeps pages of pull requests, and the numbers of open ones, in the store. The store also holds
 * what to ask for: filterPullRequests and turnPage first write a state or a cursor there, then
 * dispatch getPullRequests, which builds its query from it. Counts come with a page or by a
 * request of their own, and between reads changeCounts adjusts them locally. Without an account
 * for the repository, nothing is requested or counted.
 */
import type { CursorPaging, PullRequest, PullRequestList } from '../../../common/git/providers.ts';
import { mapValues } from '../../../common/records.ts';
import type { Thunk } from '../../store/store.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { untouchedTable } from '../table/tableSettings.ts';
import {
  getList,
  isAuthor,
  isSamePerson,
  pullRequestListChanged,
  pullRequestsChanged,
  type ListState,
} from './pullRequests.ts';
import { readFromProvider } from './questions.ts';
import { reviewTraits } from './traits.ts';

const perPage = 25;

/** All lists share one table: what one of them is ordered by, the others are too. */
export const listTable = 'pullRequests';

export const topicOfList = (list: PullRequestList): string => `list ${list}`;

/** Reads the chosen page of a list, and how many are open in each. */
export const getPullRequests = (list: PullRequestList): Thunk<Promise<void>> =>
  async function getPullRequestsAction(dispatch, getState) {
    const account = findRepositoryAccount(getState());
    if (!account) return;
    const { order } = getState().gitTables[listTable] ?? untouchedTable;
    // A position in one order means nothing in another.
    if (getList(getState(), list).order !== order) dispatch(pullRequestListChanged({ list, order, paging: {} }));
    // Read once more, since the dispatch above may just have emptied the paging.
    const { state, paging } = getList(getState(), list);
    // Undefined if no column is chosen or the provider can't order by it; the query then names
    // neither sort nor order.
    const sort = reviewTraits[account.provider].orders.find((each) => each === order?.column);
    const query = {
      list,
      state,
      ...(sort && { sort, order: order?.direction === 'ascending' ? ('asc' as const) : ('desc' as const) }),
      ...(paging.before === undefined ? { first: perPage } : { last: perPage }),
      ...paging,
    };
    // Set while the answer is used. If the page brought no counts, a second request fetches them,
    // but not after a failed read.
    let hasCounts = false;
    const isRead = await dispatch(
      readFromProvider({
        topic: topicOfList(list),
        operation: 'getPullRequests',
        request: query,
        use: ({ pullRequests, pageInfo, openPullRequestCounts: counts }) => {
          hasCounts = counts !== undefined;
          return pullRequestListChanged({ list, pullRequests, pageInfo, counts });
        },
      }),
    );
    if (isRead && !hasCounts) await dispatch(getOpenPullRequestCounts);
  };

export const getOpenPullRequestCounts: Thunk<Promise<void>> = async function getOpenPullRequestCountsAction(
  dispatch,
  getState,
) {
  if (!findRepositoryAccount(getState())) return;
  await dispatch(
    readFromProvider({
      topic: 'counts',
      operation: 'getOpenPullRequestCounts',
      request: {},
      use: (counts) => pullRequestsChanged({ counts }),
    }),
  );
};

/** Goes to the first page of those in another state. */
export const filterPullRequests = (list: PullRequestList, state: ListState['state']): Thunk<Promise<void>> =>
  function filterPullRequestsAction(dispatch) {
    // The cursor is dropped as well, because it marks a place among pull requests of the former
    // state.
    dispatch(pullRequestListChanged({ list, state, paging: {} }));
    return dispatch(getPullRequests(list));
  };

export const turnPage = (list: PullRequestList, where: 'first' | 'previous' | 'next'): Thunk<Promise<void>> =>
  function turnPageAction(dispatch, getState) {
    const { pullRequests = [] } = getList(getState(), list);
    // The next page starts after the last cursor shown, the previous one ends before the first.
    // With nothing shown the cursor is undefined, and for 'previous' getPullRequests then asks for
    // the first 25.
    const paging: CursorPaging =
      where === 'first'
        ? {}
        : where === 'next'
          ? { after: pullRequests.at(-1)?.cursor }
          : { before: pullRequests[0]?.cursor };
    dispatch(pullRequestListChanged({ list, paging }));
    return dispatch(getPullRequests(list));
  };

/** Searches know of a change only after a while, so the window counts along. */
const changeCounts = (change: Readonly<Partial<Record<PullRequestList, number>>>): Thunk =>
  function changeCountsAction(dispatch, getState) {
    const { counts } = getState().pullRequests;
    const account = findRepositoryAccount(getState());
    if (!counts || !account) return;
    // A count above this limit is left as it is. With a limit of 100, 101 stays 101 while 100 goes
    // down to 99; without a limit each count is changed. None falls below zero.
    const { countsUpTo = Infinity } = reviewTraits[account.provider];
    dispatch(
      pullRequestsChanged({
        counts: mapValues(counts, (count, list) =>
          count > countsUpTo ? count : Math.max(0, count + (change[list as PullRequestList] ?? 0)),
        ),
      }),
    );
  };

/** After it was merged or closed. */
export const decrementOpenPullRequestCounts = (pullRequest: PullRequest): Thunk => countPullRequest(pullRequest, -1);

export const incrementOpenPullRequestCounts = (pullRequest: PullRequest): Thunk => countPullRequest(pullRequest, 1);

/**
 * One pull request can change several counts. If somebody else's is merged and the person reviews
 * it, allReviews and myReviews go down by 1 and the other two stay.
 */
const countPullRequest = (pullRequest: PullRequest, step: 1 | -1): Thunk =>
  function countPullRequestAction(dispatch, getState) {
    const account = findRepositoryAccount(getState());
    if (!account) return;
    const isIn = (people: PullRequest['reviewers']) => people.some((person) => isSamePerson(account, person));
    dispatch(
      changeCounts({
        openByMe: step * Number(isAuthor(account, pullRequest)),
        assignedToMe: step * Number(isIn(pullRequest.assignees)),
        myReviews: step * Number(isIn(pullRequest.reviewers)),
        allReviews: step,
      }),
    );
  };

/**
 * Updates the counts after the person has become a reviewer or an assignee of an open pull request, or is none any
 * more.
 */
export const countOwnPart = (
  list: 'assignedToMe' | 'myReviews',
  { before, after }: { readonly before: PullRequest; readonly after: PullRequest },
): Thunk =>
  function countOwnPartAction(dispatch, getState) {
    const account = findRepositoryAccount(getState());
    if (!account || after.state !== 'open') return;
    const takesPart = ({ reviewers, assignees }: PullRequest) =>
      (list === 'myReviews' ? reviewers : assignees).some((person) => isSamePerson(account, person));
    // Becoming a reviewer gives 1 - 0 = 1, leaving gives -1, and no change gives 0. Lists that
    // aren't named here keep their counts.
    dispatch(changeCounts({ [list]: Number(takesPart(after)) - Number(takesPart(before)) }));
  };
