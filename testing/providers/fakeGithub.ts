/*
 * Answers the REST and GraphQL calls of a GitHub client from a git repository and from pull
 * requests kept as `proposals`. Searches for pull requests and people arrive at one GraphQL route,
 * whose resolvers use `readSearch` and `toNode`, while the REST routes change the state and answer
 * through `toPullRequest` and the other `to…` functions. Both ways work on the same `proposals`,
 * but need shapes of their own, as the two APIs differ in names and states. Contents, branches and
 * commits come from git through `own`.
 */
import type { GithubRecords, GithubRoutes } from '../../main/git/providers/github/api.ts';
import { toBranchName } from '../../main/git/providers/branches.ts';
import { answerGraphql } from './github.ts';
import type { FakeFiles } from './fakeFiles.ts';
import { startFakeServer, type PartOf } from './fakeServer.ts';
import { findPeople, people, type Entry, type Person, type Proposal, type Wanted } from './proposals.ts';

/**
 * Adds the GraphQL endpoint to the typed REST routes. The answer is just an object, because its
 * shape depends on the query that the client sends.
 */
interface Graphql {
  readonly 'POST /graphql': {
    readonly body: { readonly query: string; readonly variables: Record<string, unknown> };
    readonly answer: object;
  };
}

/**
 * The pattern for the API covers "/api/v3" for REST as well as "/api" before "/graphql", which is
 * how GitHub Enterprise Server lays out its addresses.
 */
export const startFakeGithub = (files: Readonly<Record<string, string>>) =>
  startFakeServer<GithubRoutes & Graphql>({
    files,
    api: /^\/api(\/v3)?/,
    clonePath: '/shop/models.git',
    createRoutes: ({ repository, proposals, files: own, on }) => [
      on('POST /graphql', async ({ body, person }) => {
        const search = ({ query }: { readonly query: string }) => {
          // `readSearch` looks for "is:merged" before "state:closed", as merged pull requests are
          // a state of their own here. "is:unmerged" doesn't contain "is:merged", so "state:closed
          // is:unmerged" ends as "closed".
          const found = proposals.list(readSearch(query, person));
          // The results are on one page, so the cursors are there for the shape, and no later
          // search has to continue from one.
          const edges = found.map((each) => ({ cursor: String(each.number), node: toNode(each) }));
          return { issueCount: found.length, edges, pageInfo: lastPage };
        };
        // The default covers a missing argument, and `??` an explicit null, which GraphQL allows
        // for optional arguments. An empty text is part of every username and so lists everybody.
        const assignableUsers = ({ query = '' }: { readonly query?: string | null }) => ({
          nodes: people.filter(({ username }) => username.includes(query ?? '')).map(toPerson),
          pageInfo: lastPage,
        });
        // Hides the outer `own`, the files, within this handler.
        const own = {
          nameWithOwner: 'shop/models',
          url: 'https://git.example/shop/models',
          sshUrl: '',
          assignableUsers,
        };
        return { body: await answerGraphql({ search, repository: own }, body) };
      }),
      on('GET /user', ({ person }) => ({ headers: { 'x-oauth-scopes': 'repo' }, body: toUser(person) })),
      on('GET /repos/{owner}/{repo}', ({ words: { owner }, person, origin }) => {
        // A repository counts as a fork if its owner is the person who asks. For Ann, "ann/models"
        // is a fork with `parent`, while "shop/models" has none.
        const fork = owner === person.username;
        const login = `${person.username}:secret-${person.username}`;
        // The login is put between "//" and the host, so that git can clone from this address
        // without asking for a name and password.
        const parent = {
          full_name: 'shop/models',
          clone_url: `${origin.replace('//', `//${login}@`)}/shop/models.git`,
          default_branch: 'main',
        };
        return {
          body: {
            full_name: `${owner}/models`,
            fork,
            permissions: { push: true },
            allow_rebase_merge: false,
            ...(fork && { parent }),
          },
        };
      }),

      on('GET /repos/{owner}/{repo}/commits', ({ query }) => {
        // A repository without branches has no commits. Without this line, the failing `findHead`
        // would lead to an empty list, which a client couldn't tell from an unknown branch.
        if (own.listBranches().length === 0) return { status: 409, reason: 'Git Repository is empty.' };
        // `get` returns null for a missing parameter, but the default "main" applies to undefined
        // alone, hence the conversion.
        const [sha = 'main', path] = [query.get('sha') ?? undefined, query.get('path') ?? undefined];
        const head = own.findHead(sha, path);
        // `head` is undefined if git doesn't know the reference or if no commit has touched the
        // path. The list is then empty.
        return { body: head ? own.log(head, Number(query.get('per_page') ?? 30)).map(toCommit) : [] };
      }),
      // The token only has the scope "repo".
      on('GET /user/orgs', () => ({ status: 403, reason: 'You need at least read:org scope to list organizations.' })),
      on('GET /user/repos', () => ({
        body: [{ name: 'models', owner: { login: 'shop' }, default_branch: 'main' }],
      })),
      on('GET /repos/{owner}/{repo}/branches', () => ({ body: own.listBranches().map((name) => ({ name })) })),
      on('POST /repos/{owner}/{repo}/git/refs', ({ body: { ref, sha } }) => {
        // An existing name makes git fail, so this throws before the answer with 201 is built.
        own.createBranch(toBranchName(ref), sha);
        return { status: 201, body: { ref, object: { sha } } };
      }),
      on('HEAD /repos/{owner}/{repo}', () => ({})),
      on('HEAD /repos/{owner}/{repo}/contents/{path}', ({ words, query }) => ({
        status: own.findBlob(query.get('ref') ?? undefined, words['path'] ?? '') ? 200 : 404,
      })),
      on('GET /repos/{owner}/{repo}/contents/{path}', ({ words: { path = '' }, query }) => {
        // Git keeps no empty folders, so an empty list means that the path is a file or doesn't
        // exist. An empty path lists the root.
        const folder = own.list(query.get('ref') ?? undefined, path);
        if (folder.length > 0) {
          // Takes `isFolder` out, since the API expresses it as `type`. The other members have the
          // same names on both sides.
          const toEntry = ({ isFolder, ...entry }: (typeof folder)[number]) =>
            ({ ...entry, type: isFolder ? 'dir' : 'file', download_url: '' }) as const;
          return { body: folder.map(toEntry) };
        }
        const ref = query.get('ref') ?? undefined;
        const sha = own.findBlob(query.get('ref') ?? undefined, path);
        // The existence of a file is decided by its hash and not by its text, because `read`
        // returns undefined for an empty file too.
        if (!sha) return { status: 404 };
        // The fallback gives an empty file an empty content.
        const content = Buffer.from(own.read(ref, path) ?? '').toString('base64');
        return { body: { type: 'file' as const, encoding: 'base64', content, sha } };
      }),
      on('PUT /repos/{owner}/{repo}/contents/{path}', ({ words: { path = '' }, body }) => {
        const { branch = 'main', message, sha } = body;
        const known = own.findBlob(branch, path);
        // Both are undefined for a new file, which may then be created. An existing file without a
        // hash in the request gives 422, and a hash that is outdated or belongs to a missing file
        // gives 409.
        if (known !== sha) return { status: sha ? 409 : 422 };
        const text = Buffer.from(body.content, 'base64').toString();
        const commit = own.commit({ branch, path, text, message });
        // The hash is looked up again after the commit, since the client needs the new one for its
        // next change. `known` is outdated by now.
        return { body: { commit: { sha: commit }, content: { sha: own.findBlob(branch, path) } } };
      }),

      on('GET /repos/{owner}/{repo}/pulls', ({ query }) => {
        // Removes the owner, so "ann:topic" becomes "topic". A name without a colon stays as it
        // is, and a missing parameter stays undefined.
        const source = query.get('head')?.replace(/^.*:/, '');
        // Lists the open ones, whatever state the client asks for.
        const found = proposals.list({ state: 'open', source, target: query.get('base') ?? undefined });
        return { body: found.map(toPullRequest) };
      }),
      on('POST /repos/{owner}/{repo}/pulls', ({ body, person: author, origin }) => {
        const { title = '', body: description = '', head, base: target } = body;
        // Reversing puts the branch first in both forms: "ann:topic" gives "topic" and "ann", and
        // "topic" gives "topic" without an owner.
        const [source = '', owner] = head.split(':').toReversed();
        // An owner other than the author, as in "shop:topic", means a branch of the repository
        // itself.
        const fork = owner === author.username ? { owner: author, address: `${origin}/ann/models.git` } : undefined;
        const proposal = proposals.open({ title, description, source, target, author, fork });
        return { status: 201, body: toPullRequest(proposal) };
      }),
      on('GET /repos/{owner}/{repo}/pulls/{pull_number}', ({ words }) => ({
        body: toPullRequest(proposals.find(words['pull_number'])),
      })),
      on('GET /repos/{owner}/{repo}/pulls/{pull_number}/commits', ({ words }) => {
        const { source, target, mergeCommit } = proposals.find(words['pull_number']);
        // While the proposal is open, "target..source" holds the commits that the target lacks.
        // After the merge that range would be empty, so it starts at the first parent of the merge
        // commit instead, where the target was before. If the source branch has been deleted, git
        // fails and the list is empty.
        const range = `${mergeCommit ? `${mergeCommit}^` : target}..${source}`;
        // `log` returns the newest first, but this API lists the commits of a pull request from
        // the oldest on.
        return { body: own.log(range, 100).toReversed().map(toCommit) };
      }),
      on('PATCH /repos/{owner}/{repo}/pulls/{pull_number}', ({ words, body, person }) => {
        const proposal = proposals.find(words['pull_number']);
        proposal.title = body.title ?? proposal.title;
        proposal.description = body.body ?? proposal.description;
        // The other changes of the same request are applied before the proposal is closed. Other
        // values of `state` have no effect.
        if (body.state === 'closed') proposals.close(proposal, person);
        return { body: toPullRequest(proposal) };
      }),
      on('PUT /repos/{owner}/{repo}/pulls/{pull_number}/merge', ({ words, person }) => {
        const proposal = proposals.find(words['pull_number']);
        // Has to run before the answer is built, which reads the hash of the merge commit from the
        // proposal.
        proposals.merge(proposal, person);
        return { body: { merged: true, sha: proposal.mergeCommit ?? '' } };
      }),
      on('DELETE /repos/{owner}/{repo}/git/refs/{ref}', ({ words }) => {
        // The word from the path lacks the first part of the name: "heads/topic" stands for
        // "refs/heads/topic".
        repository.git('update-ref', '-d', `refs/${words['ref']}`);
        return { status: 204 };
      }),
      on('POST /repos/{owner}/{repo}/pulls/{pull_number}/requested_reviewers', ({ words, body }) => {
        const proposal = proposals.find(words['pull_number']);
        // The people listed before keep their places, and someone who is requested again isn't
        // listed twice.
        proposal.reviewers = [...new Set([...proposal.reviewers, ...findPeople(body.reviewers)])];
        return { status: 201, body: toPullRequest(proposal) };
      }),
      on('DELETE /repos/{owner}/{repo}/pulls/{pull_number}/requested_reviewers', ({ words, body }) => {
        const proposal = proposals.find(words['pull_number']);
        const removed = findPeople(body.reviewers);
        // Compares objects and not names, so `findPeople` has to return the same objects that the
        // proposal holds.
        proposal.reviewers = proposal.reviewers.filter((reviewer) => !removed.includes(reviewer));
        return { body: toPullRequest(proposal) };
      }),

      on('GET /repos/{owner}/{repo}/issues/{issue_number}/timeline', ({ words, query }) => {
        const all = proposals
          .find(words['issue_number'])
          .threads.flatMap(({ entries }) => entries.map(toTimelineEntry));
        // The client has to send the size and the page, as there are no defaults. Pages count from
        // 1.
        const size = Number(query.get('per_page'));
        const page = Number(query.get('page'));
        // With 25 entries and a size of 10 there are 3 pages. Page 2 holds the entries 10 to 19
        // and links to page 3 as the next and the last, while page 3 has an empty header.
        const last = Math.ceil(all.length / size);
        const toLink = (number: number, relation: string) => `<https://git.example/?page=${number}>; rel="${relation}"`;
        const link = page < last ? `${toLink(page + 1, 'next')}, ${toLink(last, 'last')}` : '';
        return { headers: { link }, body: all.slice(size * (page - 1), size * page) };
      }),
      on('POST /repos/{owner}/{repo}/issues/{issue_number}/comments', ({ words, body, person: author }) => {
        // `as const` keeps "said" as a literal type. Otherwise it would widen to a string, which
        // isn't one of the known events.
        const said = { author, event: 'said', text: body.body } as const;
        return { status: 201, body: toComment(proposals.addEntry(proposals.find(words['issue_number']), said)) };
      }),
      on('PATCH /repos/{owner}/{repo}/issues/comments/{comment_id}', ({ words, body }) => {
        // The path names no pull request, so the id has to be enough to find a comment among all
        // of them. There is no version to compare, and the last change wins.
        const entry = proposals.findEntry(words['comment_id']);
        entry.text = body.body ?? '';
        return { body: toComment(entry) };
      }),
      on('DELETE /repos/{owner}/{repo}/issues/comments/{comment_id}', ({ words }) => {
        proposals.removeEntry(words['comment_id']);
        return { status: 204 };
      }),
      on('POST /repos/{owner}/{repo}/pulls/{pull_number}/reviews', ({ words, body, person }) => {
        const proposal = proposals.find(words['pull_number']);
        // Authors can't review their own pull requests. The check comes before `judge`, so nothing
        // is recorded.
        if (person === proposal.author) return { status: 422 };
        proposals.judge(proposal, person, body.event === 'APPROVE' ? 'approved' : 'changesRequested');
        // `judge` takes no text, so the text of the review is added afterwards. This relies on
        // `judge` having put the verdict at the start of a new last thread.
        const entry = proposal.threads.at(-1)!.entries[0]!;
        entry.text = body.body ?? '';
        // People who have submitted a review are no longer listed as requested reviewers.
        proposal.reviewers = proposal.reviewers.filter((reviewer) => reviewer !== person);
        return { body: toReview(entry) };
      }),
    ],
  });

/** Parses a search like "repo:shop/models type:pr state:closed is:unmerged author:@me sort:created-asc". */
const readSearch = (query: string, person: Person): Wanted => ({
  state: query.includes('is:merged')
    ? 'merged'
    : query.includes('state:closed')
      ? 'closed'
      : query.includes('state:open')
        ? 'open'
        : undefined,
  author: query.includes('author:@me') ? person : undefined,
  assignee: query.includes('assignee:@me') ? person : undefined,
  reviewer: query.includes('user-review-requested:@me') ? person : undefined,
});

/**
 * Shared by the lists of the GraphQL answers, which are complete and tell the client not to ask
 * for more.
 */
const lastPage = { hasNextPage: false, hasPreviousPage: false, startCursor: null, endCursor: null };

const toPage = (number: number) => `https://git.example/shop/models/pull/${number}`;
/**
 * The shape of a person in GraphQL. `__typename` tells the type where a field can hold several,
 * such as `requestedReviewer`.
 */
const toPerson = ({ username: login, name }: Person) => ({
  __typename: 'User',
  login,
  name,
  avatarUrl: 'https://git.example/a.png',
});
const toUser = ({ username: login, name }: Person) => ({ login, name, avatar_url: '' });

/**
 * GraphQL has "MERGED" as a state of its own, so the state just needs capitals here, unlike in
 * `toPullRequest`.
 */
const toNode = ({ number, source, target, ...given }: Proposal) => ({
  __typename: 'PullRequest',
  url: toPage(number),
  number,
  title: given.title,
  body: given.description,
  state: given.state.toUpperCase(),
  headRefName: source,
  baseRefName: target,
  createdAt: given.created,
  updatedAt: given.created,
  isCrossRepository: given.fork !== undefined,
  headRepositoryOwner: given.fork ? toPerson(given.fork.owner) : null,
  mergeCommit: given.mergeCommit ? { oid: given.mergeCommit } : null,
  author: toPerson(given.author),
  assignees: { nodes: given.assignees.map(toPerson) },
  reviewRequests: { nodes: given.reviewers.map((reviewer) => ({ requestedReviewer: toPerson(reviewer) })) },
});

const toCommit = ({ hash, parents, written, message }: ReturnType<FakeFiles['log']>[number]) => ({
  sha: hash,
  commit: { message, author: { date: written } },
  parents: parents.map((sha) => ({ sha })),
});

/**
 * REST knows no merged state: such a pull request is "closed" and has a date in `merged_at`.
 * `merge_commit_sha` is also filled before the merge, as GitHub puts a test merge there, so a
 * client can't tell from it whether a pull request is merged.
 */
const toPullRequest = ({
  number,
  source,
  target,
  ...given
}: Proposal): PartOf<Omit<GithubRecords['pull-request'], 'labels'>> => {
  const repo = { id: 1 };
  const { owner, address } = given.fork ?? {};
  // There are three cases: without a fork, the head is in the same repository as the base, with id
  // 1. A fork with an address adds its owner and a repository with id 2, and one without an
  // address has an owner but no repository.
  const fork = owner && { user: toUser(owner), ...(address && { repo: { id: 2, clone_url: address, ssh_url: '' } }) };
  return {
    html_url: toPage(number),
    number,
    title: given.title,
    body: given.description,
    state: given.state === 'open' ? 'open' : 'closed',
    head: { ref: source, ...(fork ?? { repo }) },
    base: { ref: target, repo },
    user: toUser(given.author),
    merged_at: given.state === 'merged' ? given.created : null,
    merge_commit_sha: given.mergeCommit ?? 'a test merge',
    requested_reviewers: given.reviewers.map(toUser),
    assignees: given.assignees.map(toUser),
    created_at: given.created,
    updated_at: given.created,
  };
};

const toComment = ({ id, text: body, created, author }: Entry) => ({
  id,
  body,
  created_at: created,
  user: toUser(author),
});

const toReview = ({ id, text: body, created, author, event }: Entry) => ({
  id,
  body,
  submitted_at: created,
  user: toUser(author),
  state: event === 'approved' ? 'APPROVED' : 'CHANGES_REQUESTED',
});

/**
 * The timeline writes the state of a review in small letters, whereas the answer to a submitted
 * review has capitals. Both come from `toReview`, so the conversion happens here.
 */
const toTimelineEntry = (entry: Entry): PartOf<GithubRecords['timeline-issue-events']> => {
  switch (entry.event) {
    case 'said':
      return { event: 'commented', ...toComment(entry) };
    case 'closed':
    case 'merged':
      return { event: entry.event, id: entry.id, created_at: entry.created, actor: toUser(entry.author) };
    default:
      return { event: 'reviewed', ...toReview(entry), state: toReview(entry).state.toLowerCase() };
  }
};
