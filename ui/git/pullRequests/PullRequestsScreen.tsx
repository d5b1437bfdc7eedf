/*
 * Shows a list of pull requests as a table with a state filter and paging, or the review that was
 * opened from that list. Without an account for the repository it shows a placeholder for
 * connecting instead. The list is read when it mounts and when the table's order changes; filter,
 * paging and refresh dispatch thunks, and the rows come back through the window state. Provider
 * traits decide which columns exist and which of them can be ordered.
 */
import { useEffect } from 'react';
import type { PullRequest, PullRequestList } from '../../../common/git/providers.ts';
import { memoize } from '../../../common/memoize.ts';
import { getTargetText, getText, type TextKey } from '../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { findRepositoryAccount, findRepositoryProvider } from '../repositoryAccount.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { GitTable, type Column } from '../table/GitTable.tsx';
import { Moment } from '../table/Moment.tsx';
import { PageBar } from '../table/PageBar.tsx';
import { ConnectPlaceholder } from './ConnectPlaceholder.tsx';
import { filterPullRequests, getPullRequests, listTable, topicOfList, turnPage } from './lists.ts';
import { getList, isPending, type ListState } from './pullRequests.ts';
import { ReadFailure } from './ReadFailure.tsx';
import { RepositoryLink } from './RepositoryLink.tsx';
import { openReviewScreen } from './review.ts';
import { ReviewScreen } from './ReviewScreen.tsx';
import { StatusIcon } from './StatusBadge.tsx';
import { reviewTraits, type ReviewTraits } from './traits.ts';
import '../files/files.css';
import './pullRequests.css';

const titles: Readonly<Record<PullRequestList, TextKey>> = {
  openByMe: 'GIT_CONTEXT_MENU___OPEN_BY_ME',
  assignedToMe: 'GIT_CONTEXT_MENU___ASSIGNED_TO_ME',
  myReviews: 'GIT_CONTEXT_MENU___MY_REVIEWS',
  allReviews: 'GIT_CONTEXT_MENU___ALL_REVIEWS',
};

/**
 * Text for a table without rows. Two lists share one text, since both are plain lists of pull
 * requests.
 */
const placeholders: Readonly<Record<PullRequestList, TextKey>> = {
  openByMe: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___PLACEHOLDER_TEXT_PRS',
  assignedToMe: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___PLACEHOLDER_TEXT_ASSIGNEES',
  myReviews: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___PLACEHOLDER_TEXT_REVIEWS',
  allReviews: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___PLACEHOLDER_TEXT_PRS',
};

/** A list of pull requests, or the one in it that the person looks at. */
export const PullRequestsScreen = ({ list }: { readonly list: PullRequestList }) => {
  const account = useWindowState(findRepositoryAccount);
  // A review remembers the list it was opened from, so it covers that list only. With no review
  // open the comparison is with undefined and gives false.
  const isReviewing = useWindowState(({ pullRequests }) => pullRequests.review?.list === list);
  const provider = useWindowState(findRepositoryProvider);
  // The hooks stand above this return because React needs the same hooks to run on every render.
  if (!account) {
    return (
      <ScreenFrame title={getTargetText(provider && wordingOfProvider(provider), titles[list])}>
        <ConnectPlaceholder />
      </ScreenFrame>
    );
  }
  // Another account has other lists.
  return isReviewing ? <ReviewScreen /> : <ListScreen key={account.username} list={list} />;
};

/**
 * Mounted anew when the account's username changes, through its key, and when a review is closed.
 * Either way the effect below runs again and reads the list afresh.
 */
const ListScreen = ({ list }: { readonly list: PullRequestList }) => {
  const dispatch = useWindowDispatch();
  const provider = useWindowState(findRepositoryProvider) ?? 'github';
  // The rows are absent until a first read has delivered them, hence the empty default.
  const { state, paging, pullRequests = [], pageInfo } = useWindowState((window) => getList(window, list));
  // All the lists share one table id, so an order chosen in one of them also holds for the others.
  const order = useWindowState(({ gitTables }) => gitTables[listTable]?.order);
  const isLoading = useWindowState((window) => isPending(window, topicOfList(list)));
  // Tests whether the topic is present as a key. ReadFailure looks up its message under the same
  // topic, so the two have to match.
  const hasFailed = useWindowState((window) => topicOfList(list) in window.pullRequests.failures);
  const refresh = getPullRequests(list);
  // The order is not used inside the effect, yet it must stay a dependency: sorting is left to the
  // provider, so a new order needs a new read. The thunk is created here again so that refresh
  // need not be a dependency.
  useEffect(() => void dispatch(getPullRequests(list)), [dispatch, list, order]);

  const title = getTargetText(wordingOfProvider(provider), titles[list]);
  // An empty paging means that nobody has turned a page yet. Otherwise only an explicit false from
  // the provider counts as the first page; when hasPreviousPage is unknown, the way back stays
  // open.
  const isFirst = Object.keys(paging).length === 0 || pageInfo?.hasPreviousPage === false;
  return (
    <ScreenFrame
      title={title}
      refresh={refresh}
      isLoading={isLoading}
      tools={
        <>
          <RepositoryLink />
          <StateFilter list={list} chosen={state} />
        </>
      }
    >
      {hasFailed ? (
        <ReadFailure topic={topicOfList(list)} retry={refresh} />
      ) : (
        <>
          <GitTable
            id={listTable}
            label={title}
            columns={getColumns(reviewTraits[provider])}
            rows={pullRequests}
            getKey={({ number }) => String(number)}
            onOpen={({ number }) => void dispatch(openReviewScreen(number, list))}
            placeholder={!isLoading && <p>{getText(placeholders[list])}</p>}
          />
          <PageBar
            isFirst={isFirst}
            hasMore={pageInfo?.hasNextPage ?? false}
            onGo={(where) => void dispatch(turnPage(list, where))}
          />
        </>
      )}
    </ScreenFrame>
  );
};

/**
 * The order of the keys is the order of the buttons. The satisfies clause makes the compiler
 * demand a text for each state, so a new state in ListState has to be added here.
 */
const filters = {
  open: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___FILTER_OPEN',
  merged: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___FILTER_MERGED',
  closed: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___FILTER_CLOSED',
  all: 'GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN___FILTER_ALL',
} as const satisfies Readonly<Record<ListState['state'], TextKey>>;

/**
 * The chosen state is marked with aria-pressed and comes from the parent, so a button changes only
 * after the dispatched filter has reached the window state.
 */
const StateFilter = ({ list, chosen }: { readonly list: PullRequestList; readonly chosen: ListState['state'] }) => {
  const dispatch = useWindowDispatch();
  const provider = useWindowState(findRepositoryProvider);
  const wording = provider && wordingOfProvider(provider);
  return (
    <span className="push git-state-filter">
      {(Object.keys(filters) as readonly ListState['state'][]).map((state) => (
        <button
          key={state}
          type="button"
          className="toolbar-item with-text git-toggle"
          aria-pressed={state === chosen}
          onClick={() => void dispatch(filterPullRequests(list, state))}
        >
          {getTargetText(wording, filters[state])}
        </button>
      ))}
    </span>
  );
};

/** A column that the provider can order by. Its rows come in that order. */
const asTheyCome = () => '';

/**
 * Memoized by traits, so that the table need not get new column definitions on each render. Of the
 * six columns, a provider without update times keeps five. Calling listColumns before its
 * declaration works because the callback runs while rendering, after the module has loaded.
 */
const getColumns = memoize((traits: ReviewTraits): readonly Column<PullRequest>[] =>
  listColumns(traits).filter(({ id }) => traits.hasUpdateTimes || id !== 'updated'),
);

/**
 * The created and updated columns get a sortBy only if the provider can order by them. With orders
 * holding just "created", the updated column is shown but has no sortBy.
 */
const listColumns = ({ orders }: ReviewTraits): readonly Column<PullRequest>[] => [
  {
    id: 'title',
    title: getText('GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN_TABLE_COLUMN_TITLE___TITLE'),
    width: '3fr',
    // Rendered as a component of its own, because Title uses hooks.
    Cell: (pullRequest) => <Title {...pullRequest} />,
  },
  {
    id: 'author',
    title: getText('GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN_TABLE_COLUMN_TITLE___AUTHOR'),
    width: '1fr',
    // Uses || and not ??, so an empty name falls back to the login as well.
    Cell: ({ user }) => <span className="name">{user.name || user.login}</span>,
  },
  {
    id: 'source',
    title: getText('GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN_TABLE_COLUMN_TITLE___SOURCE_BRANCH'),
    width: '1fr',
    Cell: ({ sourceBranch }) => (
      <span className="name" title={sourceBranch}>
        {sourceBranch}
      </span>
    ),
  },
  {
    id: 'target',
    title: getText('GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN_TABLE_COLUMN_TITLE___TARGET_BRANCH'),
    width: '1fr',
    Cell: ({ targetBranch }) => (
      <span className="name" title={targetBranch}>
        {targetBranch}
      </span>
    ),
  },
  {
    id: 'created',
    title: getText('GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN_TABLE_COLUMN_TITLE___CREATED_AT'),
    width: '110px',
    ...(orders.includes('created') && { sortBy: asTheyCome }),
    Cell: ({ created }) => <Moment date={created} />,
  },
  {
    id: 'updated',
    title: getText('GIT_CONTEXT_REVIEW_CHANGE_REQUEST_SCREEN_TABLE_COLUMN_TITLE___UPDATED_AT'),
    width: '110px',
    ...(orders.includes('updated') && { sortBy: asTheyCome }),
    Cell: ({ updated }) => <Moment date={updated} />,
  },
];

/**
 * The button is out of the tab order through tabIndex -1. It opens the same review as the table's
 * onOpen does for the row.
 */
const Title = ({ number, state, title }: PullRequest) => {
  const dispatch = useWindowDispatch();
  // A cell is given only its row, so the list is taken from the current screen. The cast holds
  // only while the table is shown on a screen named after a list; the value is stored as the
  // origin of the review and compared with the list again in PullRequestsScreen.
  const screen = useWindowState(({ gitContext }) => gitContext.screen) as PullRequestList;
  return (
    <>
      <StatusIcon state={state} />
      <button
        type="button"
        className="name git-model-name"
        tabIndex={-1}
        title={title}
        onClick={() => void dispatch(openReviewScreen(number, screen))}
      >
        {title}
      </button>
      <span className="secondary">{`#${number}`}</span>
    </>
  );
};
