/*
 * Answers the REST calls of a Bitbucket Server client from a git repository and from pull requests
 * kept as `proposals`, so that tests need no real service. A route takes its input from the words
 * of the path, the query or the body, asks `files` or `proposals`, and the `to…` functions below
 * turn the result into the shapes of the API. Branches and file contents live in git, and the
 * state of pull requests lives in `proposals`. Changes to pull requests and comments are often
 * guarded by a version, so a client has to read before it writes.
 */
import { toBranchReference } from '../../common/git/references.ts';
import { toBranchName } from '../../main/git/providers/branches.ts';
import { whoAmI } from '../../main/git/providers/bitbucketServer/constants.ts';
import {
  pullRequest,
  pullRequests,
  repository,
  type ServerActivity,
  type ServerRecords,
  type ServerRoutes,
} from '../../main/git/providers/bitbucketServer/routes.ts';
import type { FakeFiles } from './fakeFiles.ts';
import { startFakeServer, type PartOf } from './fakeServer.ts';
import { findPeople, people, type Entry, type Person, type Proposal } from './proposals.ts';

/** Imitates version 7. Its address has a path, as on the servers of many companies: "/bitbucket". */
export const startFakeBitbucketServer = (files: Readonly<Record<string, string>>) =>
  startFakeServer<ServerRoutes & { readonly [whoAmI]: { readonly answer: string } }>({
    files,
    api: /^\/bitbucket(\/rest)?/,
    clonePath: '/bitbucket/scm/shop/models.git',
    // `repository` is renamed to `own` here, because the imported `repository` is the path from
    // which the route names below are built.
    createRoutes: ({ repository: own, proposals, files, on }) => {
      // Relies on the placeholder in the imported `pullRequest` path being called `pullRequestId`,
      // since the words of a path are looked up by that name.
      const find = ({ pullRequestId }: Readonly<Record<string, string>>) => proposals.find(pullRequestId);
      return [
        on(whoAmI, ({ person }) => ({ text: person.username })),
        on('GET /api/latest/users/{userSlug}', ({ words }) => ({ body: toUser(findPeople([words['userSlug']])[0]!) })),
        on('GET /api/latest/users', ({ query }) => ({
          body: pageOf(people.filter(({ username }) => username.includes(query.get('filter') ?? '')).map(toUser)),
        })),
        // This version doesn't know the parameter for the project, and returns all repositories.
        on('GET /api/latest/repos', ({ origin }) => ({ body: pageOf([toFork(toForkAddress(origin)), models]) })),
        on('GET /api/latest/projects/{projectKey}/repos', ({ words }) =>
          words['projectKey'] === models.project.key ? { body: pageOf([models]) } : { status: 404 },
        ),
        on(`GET ${repository}`, ({ words, origin }) => ({
          body: words['projectKey'] === 'ann' ? toFork(toForkAddress(origin)) : models,
        })),
        on(`GET ${repository}/settings/pull-requests`, () => ({
          body: {
            mergeConfig: {
              defaultStrategy: { id: 'no-ff' },
              strategies: ['no-ff', 'squash'].map((id) => ({ id, enabled: true })),
            },
          },
        })),
        on('GET /default-reviewers/latest/projects/{projectKey}/repos/{repositorySlug}/reviewers', () => ({
          body: people.map(toUser),
        })),
        on('DELETE /branch-utils/latest/projects/{projectKey}/repos/{repositorySlug}/branches', ({ body }) => {
          // `update-ref` takes the name literally, so the client has to send a full reference such
          // as "refs/heads/topic" and not the short name. Whether the branch has been merged isn't
          // checked.
          own.git('update-ref', '-d', body.name ?? '');
          return { status: 204 };
        }),

        on('GET /api/latest/projects', () => ({ body: pageOf([models.project]) })),
        on(`GET ${repository}/branches`, () => ({
          body: pageOf(files.listBranches().map((displayId) => ({ displayId }))),
        })),
        on(`GET ${repository}/branches/default`, () => ({ body: { displayId: 'main' } })),
        on(`POST ${repository}/branches`, ({ body: { name = '', startPoint = '' } }) => {
          // Fails for an existing name, because `createBranch` hands git an empty old value. The
          // start is echoed as the latest commit, so the client should send a hash and not a name.
          files.createBranch(name, startPoint);
          return { body: { displayId: name, latestCommit: startPoint } };
        }),
        on(`GET ${repository}/browse`, ({ query }) => ({ body: toFolder(files.list(query.get('at') ?? undefined)) })),
        on(`GET ${repository}/browse/{path}`, ({ words, query }) => ({
          body: toFolder(files.list(query.get('at') ?? undefined, words['path'])),
        })),
        on(`HEAD ${repository}`, () => ({})),
        on(`GET ${repository}/commits`, ({ query }) => {
          // With a path this is the latest commit that changed the file, otherwise the head of the
          // branch. A missing "until" falls back to "main", and a reference that git doesn't know
          // gives an empty page instead of an error.
          const id = files.findHead(query.get('until') ?? undefined, query.get('path') ?? undefined);
          return { body: pageOf(id ? [{ id }] : []) };
        }),
        on(`HEAD ${repository}/browse/{path}`, ({ words: { path = '' }, query }) => ({
          status: files.findBlob(query.get('at') ?? undefined, path) ? 200 : 404,
        })),
        on(`GET ${repository}/raw/{path}`, ({ words: { path = '' }, query }) => ({
          text: files.read(query.get('at') ?? undefined, path),
        })),
        on(`PUT ${repository}/browse/{path}`, ({ words: { path = '' }, body }) => {
          // `seen` is the commit at which the client read the file. It is undefined if the client
          // believes that the file is new.
          const { branch = 'main', content: text, message = '', sourceCommitId: seen } = body;
          // `findBlob` comes first because `findHead` alone would also find the commit that
          // deleted a file. For a path that isn't on the branch now, `latest` is therefore
          // undefined.
          const latest = files.findBlob(branch, path) && files.findHead(branch, path);
          // If the client read the file at commit A and commit B has changed it since, A differs
          // from B and nothing is written. Two undefined values are equal, so a new file passes,
          // while a request without a commit is refused for an existing file.
          if (latest !== seen) return { status: 409, reason: 'The file has changed.' };
          // The new commit is the one the client has to send as `sourceCommitId` with its next
          // change of this file.
          return { body: { id: files.commit({ branch, path, text, message }) } };
        }),

        on(`GET ${pullRequests}`, ({ query }) => {
          // The API filters by numbered pairs of name and role, of which the first is read. With
          // "username.1=ann" and "role.1=REVIEWER", Ann is passed on as the reviewer and the
          // author stays undefined.
          const person = findPeople([query.get('username.1') ?? undefined])[0];
          // The state is translated backwards through `states`, so "DECLINED" becomes "closed". A
          // word without a row, such as "ALL", becomes undefined.
          const found = proposals.list({
            state: states.find(([, word]) => word === query.get('state'))?.[0],
            author: query.get('role.1') === 'AUTHOR' ? person : undefined,
            reviewer: query.get('role.1') === 'REVIEWER' ? person : undefined,
            source: toBranchName(query.get('at') ?? undefined),
          });
          return { body: pageOf(found.map(toPullRequest)) };
        }),
        on(`POST ${pullRequests}`, ({ body, person: author, origin }) => {
          // The key of the source's project decides about the fork: "ann" gives one that belongs
          // to the author, and another key or none means a branch of `models` itself.
          // `toPullRequest` later picks the source repository by this.
          const proposal = proposals.open({
            title: body.title ?? '',
            description: body.description ?? '',
            source: toBranchName(body.fromRef?.id),
            target: toBranchName(body.toRef?.id),
            author,
            fork:
              body.fromRef?.repository?.project?.key === 'ann'
                ? { owner: author, address: toForkAddress(origin) }
                : undefined,
          });
          return { status: 201, body: toPullRequest(proposal) };
        }),
        on(`GET ${pullRequest}`, ({ words }) => ({ body: toPullRequest(find(words)) })),
        // Members that are missing in the request are removed, and a request with an older version is refused.
        on(`PUT ${pullRequest}`, ({ words, body }) => {
          const proposal = find(words);
          // Has to come before the assignments, so that a refused request leaves the proposal as
          // it was.
          if (body.version !== proposal.version) return { status: 409 };
          // The title is the exception to the rule above: a request without one keeps the old
          // title, whereas a missing description is emptied.
          proposal.title = body.title ?? proposal.title;
          proposal.description = body.description ?? '';
          proposal.reviewers = findPeople(body.reviewers?.map(({ user }) => user?.name));
          // A client that read version 3 can write once with it. The proposal then has version 4,
          // and a second write with 3 is answered with 409.
          proposal.version += 1;
          return { body: toPullRequest(proposal) };
        }),
        on(`POST ${pullRequest}/decline`, ({ words, query, person }) => {
          const proposal = find(words);
          // The version comes from the query as text and is converted for the comparison. A
          // missing one counts as 0.
          if (Number(query.get('version')) !== proposal.version) return { status: 409 };
          proposals.close(proposal, person);
          return { body: toPullRequest(proposal) };
        }),
        on(`POST ${pullRequest}/merge`, ({ words, query, person }) => {
          const proposal = find(words);
          // Compared as text, unlike in the route for declining, so a missing version, which is
          // null, doesn't match.
          if (query.get('version') !== String(proposal.version)) return { status: 409 };
          proposals.merge(proposal, person);
          return { body: toPullRequest(proposal) };
        }),
        on(`POST ${pullRequest}/participants`, ({ words, body }) => {
          const proposal = find(words);
          // The set drops duplicates by identity, which requires `findPeople` to return the same
          // object for the same name. The version isn't raised here.
          proposal.reviewers = [...new Set([...proposal.reviewers, ...findPeople([body.user?.name])])];
          return {};
        }),
        on(`PUT ${pullRequest}/participants/{userSlug}`, ({ words, body, person }) => {
          const proposal = find(words);
          // People can't review their own pull requests.
          if (person === proposal.author) return { status: 409 };
          // The verdict belongs to the person who sends the request, and the user in the path
          // isn't read. "UNAPPROVED" has no row in `verdicts` and gives undefined, which takes an
          // earlier verdict back.
          proposals.judge(proposal, person, verdicts.find(([, word]) => word === body.status)?.[0]);
          return {};
        }),
        on(`DELETE ${pullRequest}/participants/{userSlug}`, ({ words }) => {
          const proposal = find(words);
          // The slug can be compared with the username because `toUser` uses the username for
          // both. Someone who isn't a reviewer is answered with 204 as well.
          proposal.reviewers = proposal.reviewers.filter(({ username }) => username !== words['userSlug']);
          return { status: 204 };
        }),

        on(`GET ${pullRequest}/activities`, ({ words, query }) => {
          // The last entry of the last thread comes first. `flatMap` builds a new array, so the
          // threads keep their own order.
          const all = find(words)
            .threads.flatMap(({ entries }) => entries)
            .toReversed();
          const start = Number(query.get('start'));
          // The client has to send a limit. Without one it is 0, and as long as there are entries,
          // the empty page wouldn't count as the last.
          const limit = Number(query.get('limit'));
          // Entries don't carry the hash of the merge, so it is passed to `toActivity` separately.
          const merge = find(words).mergeCommit;
          const values = all.slice(start, start + limit).map((entry) => toActivity(entry, merge));
          // With 5 entries, start 2 and limit 2, the page holds the entries 2 and 3, and the next
          // one starts at 4. There 5 <= 6 holds, so it is the last, and `nextPageStart` is left
          // out.
          const isLastPage = all.length <= start + limit;
          return { body: { values, isLastPage, ...(!isLastPage && { nextPageStart: start + limit }) } };
        }),
        on(`POST ${pullRequest}/comments`, ({ words, body, person: author }) => ({
          status: 201,
          body: toComment(proposals.addEntry(find(words), { author, event: 'said', text: body.text })),
        })),
        on(`PUT ${pullRequest}/comments/{commentId}`, ({ words, body }) => {
          const entry = proposals.findEntry(words['commentId']);
          // A comment has a version of its own, independent of that of its pull request.
          if (body.version !== entry.version) return { status: 409 };
          entry.text = body.text ?? '';
          entry.version += 1;
          return { body: toComment(entry) };
        }),
        on(`DELETE ${pullRequest}/comments/{commentId}`, ({ words, query }) => {
          if (Number(query.get('version')) !== proposals.findEntry(words['commentId']).version) return { status: 409 };
          proposals.removeEntry(words['commentId']);
          return { status: 204 };
        }),
      ];
    },
  });

/**
 * The project key is "SHOP", but the addresses for cloning contain "shop". `toFork` copies these
 * members and replaces the id and the project.
 */
const models = { id: 1, slug: 'models', name: 'Our Models', project: { key: 'SHOP', name: 'Shop' } };

const toForkAddress = (origin: string): string => `${origin}/bitbucket/scm/ann/models.git`;
/**
 * The origin's address is derived from that of the fork: ".../scm/ann/models.git" becomes
 * ".../scm/shop/models.git". `href` can be undefined for a proposal whose fork has no address, and
 * then both addresses are undefined.
 */
const toFork = (href: string | undefined) => ({
  ...models,
  id: 2,
  project: { key: 'ann', name: 'Ann Miller' },
  links: { clone: [{ name: 'http', href }] },
  origin: { ...models, links: { clone: [{ name: 'http', href: href?.replace('/ann/', '/shop/') }] } },
});

/**
 * Puts the whole list on one page, whatever start and limit the client asks for. Paging is
 * imitated by the route for activities, which cuts its list itself.
 */
const pageOf = <Each>(values: readonly Each[]) => ({ values, size: values.length, isLastPage: true });

/**
 * `components` holds the name within the listed folder and not the path from the root, so the
 * client has to add the folder itself.
 */
const toFolder = (entries: ReturnType<FakeFiles['list']>) => ({
  children: pageOf(
    entries.map(({ name, isFolder }) => ({
      path: { components: [name] },
      type: isFolder ? ('DIRECTORY' as const) : ('FILE' as const),
    })),
  ),
});

/**
 * Read in both directions: `toPullRequest` looks for the first word of a pair, and the list of
 * pull requests for the second.
 */
const states = [
  ['open', 'OPEN'],
  ['closed', 'DECLINED'],
  ['merged', 'MERGED'],
] as const;

const verdicts = [
  ['approved', 'APPROVED'],
  ['changesRequested', 'NEEDS_WORK'],
] as const;

const toUser = ({ username, name }: Person) => ({ name: username, slug: username, displayName: name });

/**
 * Dates become milliseconds, as the API has them. The date of the update is that of the creation,
 * so later changes don't show in it. The target is `models` even if the source is in a fork.
 */
const toPullRequest = ({
  number: id,
  source,
  target,
  ...given
}: Proposal): PartOf<ServerRecords['RestPullRequest']> & { readonly author: object } => ({
  id,
  version: given.version,
  title: given.title,
  description: given.description,
  state: states.find(([state]) => state === given.state)?.[1],
  fromRef: {
    id: toBranchReference(source),
    displayId: source,
    repository: given.fork ? toFork(given.fork.address) : models,
  },
  toRef: { id: toBranchReference(target), displayId: target, repository: models },
  reviewers: given.reviewers.map((user) => ({ user: toUser(user) })),
  createdDate: Date.parse(given.created),
  updatedDate: Date.parse(given.created),
  author: { user: toUser(given.author) },
});

const toComment = ({ id, version, text, created, author }: Entry): PartOf<ServerRecords['RestComment']> => ({
  id,
  version,
  text,
  createdDate: Date.parse(created),
  author: toUser(author),
});

/**
 * `merge` is the hash of the merge commit, and is undefined while the pull request isn't merged.
 * It is used for the entry of the merge alone.
 */
const toActivity = (entry: Entry, merge: string | undefined): PartOf<ServerActivity> => {
  const { id, event, created, author } = entry;
  const base = { id, createdDate: Date.parse(created), user: toUser(author) };
  switch (event) {
    case 'said':
      return { ...base, action: 'COMMENTED', comment: toComment(entry) };
    case 'merged':
      return { ...base, action: 'MERGED', ...(merge && { commit: { id: merge } }) };
    case 'closed':
      return { ...base, action: 'DECLINED' };
    case 'approved':
      return { ...base, action: 'APPROVED' };
    case 'reset':
      return { ...base, action: 'UNAPPROVED' };
    // A request for changes ends here, since the API reports it as a review.
    default:
      return { ...base, action: 'REVIEWED' };
  }
};
