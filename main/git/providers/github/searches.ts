/*
 * Finds pull requests, counts them, and looks up assignable users and forks, each with one GraphQL
 * query. Lists and counts are GitHub searches, whose text is built by toSearchText and sent
 * through search, which asks again under the new name if the repository was renamed. Users and
 * forks are read from the repository itself and skip that step. The interfaces describe exactly
 * the fields that the query texts at the end select, so the two have to change together.
 */
import type { PullRequest, PullRequestList, RepoFork } from '../../../../common/git/providers.ts';
import type { PullRequestQuery } from '../../../../common/git/providerOperations.ts';
import { unknownOwner } from '../branches.ts';
import type { ProviderClient } from '../providerClient.ts';
import type { GithubApi } from './api.ts';

/** Requests to GraphQL, where REST would need many. */
export const createSearches = ({ askGraphql, repository }: GithubApi) => {
  // The search texts use the name that is passed in, while the variables for the repository keep
  // the configured one. The old name is enough there, because GitHub still resolves it outside
  // searches.
  const getCountQueries = (named: Repository) => {
    const countOf = (list: PullRequestList) => toSearchText(named, { list, state: 'open' });
    return {
      ...toVariables(repository),
      openByMeQuery: countOf('openByMe'),
      assignedToMeQuery: countOf('assignedToMe'),
      myReviewsQuery: countOf('myReviews'),
      allReviewsQuery: countOf('allReviews'),
    };
  };
  /**
   * After a repository was renamed, GitHub finds it by its old name everywhere except in searches, which return
   * nothing.
   */
  const search = async <Data>(query: string, getVariables: (named: Repository) => object): Promise<Data> => {
    // The query has to select the nameWithOwner of the repository, or the comparison below has
    // nothing to work with. countFields does this for both searches.
    const ask = (named: Repository) => askGraphql<Data & { repository: Named }>(query, getVariables(named));
    // The first answer is used as it is, unless the name in it shows that the search ran under an
    // old one.
    const answer = await ask(repository);
    const { nameWithOwner } = answer.repository;
    const [owner = '', repo = ''] = nameWithOwner.split('/');
    // GitHub ignores case in names. If "Ann/App" is configured and "ann/app" returned, they count
    // as the same, and a needless second request is avoided.
    const isSame = nameWithOwner.toLowerCase() === `${repository.owner}/${repository.repo}`.toLowerCase();
    // The second answer isn't compared again, so there are at most two requests. As the new name
    // isn't stored, a renamed repository costs two for each search.
    return isSame ? answer : ask({ owner, repo });
  };

  return {
    // The page limits are taken out first, and what remains describes the list: its kind, state
    // and order. "first" goes with "after" to read forwards, "last" with "before" to read
    // backwards.
    getPullRequests: async ({ first, last, after, before, ...query }) => {
      // The counts come in the same answer as the list, so both show the same moment and need no
      // further request.
      const { search: found, ...counts } = await search<Counted & { search: Found }>(pullRequestsQuery, (named) => ({
        searchQuery: toSearchText(named, query),
        ...getCountQueries(named),
        first,
        last,
        after,
        before,
      }));
      return {
        pullRequests: found.edges.map(({ cursor, node }) => ({ ...toPullRequest(node), cursor })),
        pageInfo: found.pageInfo,
        openPullRequestCounts: toCounts(counts),
      };
    },
    // getCountQueries is passed as a function, so that search can call it a second time with the
    // new name.
    getOpenPullRequestCounts: async () => toCounts(await search<Counted>(countsQuery, getCountQueries)),
    getAssignableUsers: async ({ searchQuery, elementsPerPage, after }) => {
      const { repository: found } = await askGraphql<{ repository: { assignableUsers: Users } }>(assignableUsersQuery, {
        ...toVariables(repository),
        searchQuery,
        elementsPerPage,
        after,
      });
      // The cursor is returned only if another page follows. The caller passes it back as "after".
      const { nodes, pageInfo } = found.assignableUsers;
      return {
        assignableUsers: nodes.map(toUser),
        hasMoreAssignableUsers: pageInfo.hasNextPage,
        ...(pageInfo.hasNextPage && { nextPage: pageInfo.endCursor }),
      };
    },
    getRepoForks: async () => {
      // The one limit applies to both levels: up to 100 forks, and up to 100 forks of each of
      // these.
      const { repository: found } = await askGraphql<{ repository: Fork }>(forksQuery, {
        ...toVariables(repository),
        first: 100,
      });
      // Forks of forks are joined into one flat list, which no longer shows which fork each came
      // from.
      const children = found.forks?.nodes ?? [];
      return {
        repository: toFork(found),
        childForks: children.map(toFork),
        grandchildForks: children.flatMap(({ forks }) => forks?.nodes ?? []).map(toFork),
      };
    },
  } satisfies Partial<ProviderClient>;
};

type Repository = GithubApi['repository'];

const toVariables = ({ owner, repo }: Repository) => ({ repoOwner: owner, repoName: repo });

/** Counts always refer to open pull requests, whatever the list shows. */
const toSearchText = ({ owner, repo }: Repository, { list, state = 'open', sort, order = 'desc' }: PullRequestQuery) =>
  [`repo:${owner}/${repo}`, 'type:pr', stateFilters[state], list && listFilters[list], sort && `sort:${sort}-${order}`]
    .filter(Boolean)
    .join(' ');

/** GitHub also counts merged pull requests as closed. */
const stateFilters = { open: 'state:open', closed: 'state:closed is:unmerged', merged: 'is:merged', all: '' };

const listFilters: Readonly<Record<PullRequestList, string>> = {
  openByMe: 'author:@me',
  assignedToMe: 'assignee:@me',
  myReviews: 'user-review-requested:@me',
  allReviews: '',
};

interface PageInfo {
  readonly startCursor?: string;
  readonly endCursor: string;
  readonly hasNextPage: boolean;
  readonly hasPreviousPage: boolean;
}

interface User {
  readonly login: string;
  readonly name?: string | null;
  readonly avatarUrl: string;
}

interface Users {
  readonly nodes: readonly User[];
  readonly pageInfo: PageInfo;
}

interface Found {
  readonly edges: readonly { readonly cursor: string; readonly node: FoundPullRequest }[];
  readonly pageInfo: PageInfo;
}

/**
 * Mirrors the node in pullRequestsQuery. A field that is added here but not there would be
 * undefined at run time, without an error from the compiler.
 */
interface FoundPullRequest {
  readonly url: string;
  readonly number: number;
  readonly title: string;
  readonly body: string;
  /**
   * GraphQL has a state of its own for merged pull requests, so unlike with REST no date has to be
   * tested.
   */
  readonly state: 'OPEN' | 'CLOSED' | 'MERGED';
  readonly headRefName: string;
  readonly baseRefName: string;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly isCrossRepository: boolean;
  readonly headRepositoryOwner: { readonly login: string } | null;
  /**
   * Null until the pull request is merged.
   */
  readonly mergeCommit: { readonly oid: string } | null;
  readonly author: Pick<User, 'login' | 'name'> | null;
  readonly assignees: { readonly nodes: readonly User[] };
  /**
   * The query selects fields of users only, so a team arrives as an object without a login. Hence
   * the Partial.
   */
  readonly reviewRequests: { readonly nodes: readonly { readonly requestedReviewer: Partial<User> | null }[] } | null;
}

/**
 * Gives the same type as the REST conversion, but without the clone addresses of a fork and
 * without rebase conflicts, which the query doesn't ask for. Reviewers without a login, such as
 * teams, are skipped. If the owner of a fork is gone, unknownOwner takes its place.
 */
const toPullRequest = (found: FoundPullRequest): PullRequest => ({
  url: found.url,
  number: found.number,
  title: found.title,
  description: found.body,
  state: states[found.state],
  sourceBranch: found.headRefName,
  targetBranch: found.baseRefName,
  created: found.createdAt,
  updated: found.updatedAt,
  user: { login: found.author?.login ?? '', name: found.author?.name || found.author?.login || '' },
  ...(found.mergeCommit && { mergeCommitSha: found.mergeCommit.oid }),
  assignees: found.assignees.nodes.map(toUser),
  reviewers: (found.reviewRequests?.nodes ?? []).flatMap(({ requestedReviewer: user }) =>
    user?.login ? [toUser(user as User)] : [],
  ),
  sourceBranchOwner: found.isCrossRepository ? (found.headRepositoryOwner?.login ?? unknownOwner) : '',
});

const states = { OPEN: 'open', CLOSED: 'closed', MERGED: 'merged' } as const;

const toUser = ({ login, name, avatarUrl }: User) => ({ userId: login, login, displayName: name || login, avatarUrl });

/**
 * The keys must match the aliases in countFields.
 */
type Counted = Readonly<Record<PullRequestList, { readonly openCount: number }>>;

const toCounts = ({ openByMe, assignedToMe, myReviews, allReviews }: Counted) => ({
  openByMe: openByMe.openCount,
  assignedToMe: assignedToMe.openCount,
  myReviews: myReviews.openCount,
  allReviews: allReviews.openCount,
});

interface Named {
  readonly nameWithOwner: string;
}

/**
 * The forks are optional because the innermost level of forksQuery doesn't select them, which ends
 * the nesting.
 */
interface Fork extends Named {
  readonly url: string;
  readonly sshUrl: string;
  readonly forks?: { readonly nodes: readonly Fork[] };
}

/**
 * GraphQL gives the address of the web page, and ".git" makes it the address for cloning over
 * HTTPS.
 */
const toFork = ({ nameWithOwner, url, sshUrl }: Fork): RepoFork => ({ nameWithOwner, url: `${url}.git`, sshUrl });

/**
 * Searches of type ISSUE include pull requests, and "type:pr" in the search text leaves just
 * those. One result is requested because only the total matters, and issueCount gives it whatever
 * the page size. The last line feeds the check for a new name in search.
 */
const countFields = `
  openByMe: search(query: $openByMeQuery, type: ISSUE, first: 1) { openCount: issueCount }
  assignedToMe: search(query: $assignedToMeQuery, type: ISSUE, first: 1) { openCount: issueCount }
  myReviews: search(query: $myReviewsQuery, type: ISSUE, first: 1) { openCount: issueCount }
  allReviews: search(query: $allReviewsQuery, type: ISSUE, first: 1) { openCount: issueCount }
  repository(owner: $repoOwner, name: $repoName) { nameWithOwner }`;
/**
 * Declares the variables that countFields uses. The names must equal the keys that getCountQueries
 * returns.
 */
const countVariables = `$repoOwner: String!, $repoName: String!,
  $openByMeQuery: String!, $assignedToMeQuery: String!, $myReviewsQuery: String!, $allReviewsQuery: String!`;
const userFields = 'login name avatarUrl';
const pageFields = 'pageInfo { startCursor endCursor hasNextPage hasPreviousPage }';

const countsQuery = `query (${countVariables}) {${countFields}
}`;

/**
 * Only users have a name, so for a bot as author toPullRequest falls back to the login. Assignees
 * beyond 20 and review requests beyond 50 are missing from the result without a sign.
 */
const pullRequestsQuery = `query (
  $searchQuery: String!, $first: Int, $last: Int, $after: String, $before: String, ${countVariables}
) {
  search(query: $searchQuery, type: ISSUE, first: $first, last: $last, after: $after, before: $before) {
    edges {
      cursor
      node {
        ... on PullRequest {
          url number title body state headRefName baseRefName createdAt updatedAt isCrossRepository
          headRepositoryOwner { login }
          mergeCommit { oid }
          author { login ... on User { name } }
          assignees(first: 20) { nodes { ${userFields} } }
          reviewRequests(first: 50) { nodes { requestedReviewer { ... on User { ${userFields} } } } }
        }
      }
    }
    ${pageFields}
  }${countFields}
}`;

const assignableUsersQuery = `query (
  $repoOwner: String!, $repoName: String!, $after: String, $searchQuery: String, $elementsPerPage: Int
) {
  repository(owner: $repoOwner, name: $repoName) {
    assignableUsers(first: $elementsPerPage, after: $after, query: $searchQuery) {
      nodes { ${userFields} }
      ${pageFields}
    }
  }
}`;

const forkFields = 'nameWithOwner url sshUrl';
/**
 * The same fields are selected on all three levels, so toFork can convert the repository, its
 * forks and their forks alike.
 */
const forksQuery = `query ($repoOwner: String!, $repoName: String!, $first: Int) {
  repository(owner: $repoOwner, name: $repoName) {
    ${forkFields}
    forks(first: $first) { nodes { ${forkFields} forks(first: $first) { nodes { ${forkFields} } } } }
  }
}`;
