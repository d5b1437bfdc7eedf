/*
 * Answers the REST calls of a Bitbucket Cloud client from a local Git repository and an in-memory
 * list of proposals. Handlers pick their criteria out of Bitbucket's query expressions, change or
 * read the shared stores, and convert the result with the mapping functions at the end. Comments,
 * approvals and state changes all end up as entries in a proposal's threads, from which the
 * activity list is rebuilt on request. Reads that need real history, such as the commits of a pull
 * request, run Git directly.
 */
import {
  pullRequest,
  pullRequests,
  repository,
  type CloudActivity,
  type CloudComment,
  type CloudPullRequest,
  type CloudRoutes,
} from '../../main/git/providers/bitbucketCloud/routes.ts';
import { startFakeServer, type PartOf } from './fakeServer.ts';
import { findPeople, people, type Entry, type Person, type Proposal } from './proposals.ts';

export const startFakeBitbucketCloud = (files: Readonly<Record<string, string>>) =>
  startFakeServer<CloudRoutes>({
    files,
    api: /^\/2\.0/,
    clonePath: '/shop/models.git',
    // Here own is the repository on which Git commands run, and files is the store that hides the
    // outer parameter of the same name.
    createRoutes: ({ repository: own, proposals, files, on }) => {
      // The key must equal the placeholder in the imported pullRequest route, since the matched
      // words are stored under that name.
      const find = ({ pull_request_id: number }: Readonly<Record<string, string>>) => proposals.find(number);
      return [
        on('GET /user', ({ person }) => ({ body: toUser(person) })),
        // Only administrators may search members, and only by their e-mail addresses.
        on('GET /workspaces/{workspace}/members', ({ query }) =>
          query.has('q') ? { status: 403 } : { body: { values: people.map((user) => ({ user: toUser(user) })) } },
        ),
        on('GET /user/workspaces', ({ query }) =>
          query.has('q') || query.has('sort')
            ? { status: 400 }
            : { body: { values: [{ workspace: { slug: 'shop', name: 'Our Shop' } }] } },
        ),
        ...removed.map((route) => [route, () => ({ status: 410, body: removal })] as const),
        on('GET /repositories/{workspace}', () => ({ body: { values: [models] } })),
        on(`GET ${repository}`, ({ words }) => ({ body: words['workspace'] === 'ann' ? annsFork : models })),
        on(`GET ${repository}/refs/branches`, ({ query }) => {
          // Takes the name from an expression such as name="main". Without a query the match is
          // null, the empty array steps in and wanted stays undefined, so all branches are listed.
          // Otherwise the name must match exactly.
          const [, wanted] = /name="(.*)"/.exec(query.get('q') ?? '') ?? [];
          const names = files.listBranches().filter((name) => wanted === undefined || name === wanted);
          const values = names.map((name) => ({
            name,
            target: { hash: files.findHead(name) },
            default_merge_strategy: 'merge_commit' as const,
            merge_strategies: ['merge_commit', 'squash'] as const,
          }));
          return { body: { values } };
        }),
        on(`POST ${repository}/refs/branches`, ({ body: { name, target } }) => {
          files.createBranch(name, target.hash);
          return { status: 201, body: { name } };
        }),
        on(`GET ${repository}/default-reviewers`, () => ({ body: { values: people.map(toUser) } })),

        on(`HEAD ${repository}`, () => ({})),
        on(`GET ${repository}/commits`, ({ query }) => {
          // The order of these names is the order of findHead's arguments: branch, path, and the
          // commit to start after. Absent parameters become undefined instead of null.
          const [branch, path, since] = ['include', 'path', 'exclude'].map((name) => query.get(name) ?? undefined);
          const hash = files.findHead(branch, path, since);
          // At most the newest matching commit is returned, and none gives an empty list rather
          // than an error.
          return { body: { values: hash ? [{ hash }] : [] } };
        }),
        on(`HEAD ${repository}/src/{commit}/{path}`, ({ words: { commit, path = '' } }) => ({
          status: files.findBlob(commit, path) ? 200 : 404,
        })),
        on(`GET ${repository}/src/{commit}/{path}`, ({ words: { commit, path = '' } }) => {
          // One route serves folders and files. Git stores no empty folders, so a path without
          // entries is taken for a file and answered as raw text instead of JSON.
          const folder = files.list(commit, path);
          if (folder.length === 0) return { text: files.read(commit, path) };
          const values = folder.map((entry) => ({
            path: entry.path,
            type: entry.isFolder ? 'commit_directory' : 'commit_file',
          }));
          return { body: { values } };
        }),
        // Any file is overwritten, but only on top of the branch's last commit.
        on(`POST ${repository}/src`, ({ body: { branch, message, parents, ...written } }) => {
          // The parent is optional: without it the commit goes on top of whatever the branch
          // holds, and with it a head that has moved on gives 409.
          if (parents && parents !== files.findHead(branch)) return { status: 409 };
          // Besides the known fields, the form uses the file's path as the key and its text as the
          // value. What is left after destructuring is therefore the written file, and just the
          // first one is taken. A key "/a.txt" is committed as "a.txt".
          const [[path, text] = ['', '']] = Object.entries(written);
          const commit = files.commit({ branch, path: path.slice(1), text, message });
          // The new commit's hash is handed over only as the last segment of the location header,
          // as there is no body.
          return { status: 201, headers: { location: `https://api.bitbucket.org/2.0/any/commit/${commit}` } };
        }),

        on(`GET ${pullRequests}`, ({ query }) => {
          const terms = query.get('q') ?? '';
          // Extracts one quoted value from a combined expression: state="OPEN" AND
          // source.branch.name="x" gives "OPEN" for the key state. The class [^"]* stops at the
          // first closing quote, where a greedy dot would run on into the next term. An absent key
          // gives undefined.
          const findTerm = (key: string) => new RegExp(`${key}="([^"]*)"`).exec(terms)?.[1];
          const found = proposals.list({
            state: states.find(([, word]) => word === findTerm('state'))?.[0],
            author: findPeople([findTerm('author.uuid')])[0],
            reviewer: findPeople([findTerm('reviewers.uuid')])[0],
            source: findTerm('source.branch.name'),
            target: findTerm('destination.branch.name'),
          });
          return { body: { values: found.map(toPullRequest), size: found.length } };
        }),
        on(`POST ${pullRequests}`, ({ body, person: author }) => {
          // A proposal counts as coming from the fork only if the source names the fork's full
          // name. A source without a repository is taken as a branch of the main one.
          const proposal = proposals.open({
            title: body.title ?? '',
            description: body.description ?? '',
            source: body.source?.branch?.name ?? '',
            target: body.destination?.branch?.name ?? '',
            author,
            fork: body.source?.repository?.full_name === annsFork.full_name ? { owner: author, address } : undefined,
          });
          return { status: 201, body: toPullRequest(proposal) };
        }),
        on(`GET ${pullRequest}`, ({ words }) => ({ body: toPullRequest(find(words)) })),
        // Members that are missing in the request are removed.
        on(`PUT ${pullRequest}`, ({ words, body }) => {
          const proposal = find(words);
          const reviewers = findPeople(body.reviewers?.map(({ uuid }) => uuid));
          // An update needs a title and must not list the author as a reviewer. Both are checked
          // before the first assignment, so a refused request leaves the proposal unchanged.
          if (!body.title || reviewers.includes(proposal.author)) return { status: 400 };
          proposal.title = body.title;
          // The request replaces the whole state, so a missing description clears the old one.
          proposal.description = body.description ?? '';
          proposal.reviewers = reviewers;
          return { body: toPullRequest(proposal) };
        }),
        on(`POST ${pullRequest}/decline`, ({ words, person }) => {
          proposals.close(find(words), person);
          return { body: toPullRequest(find(words)) };
        }),
        on(`POST ${pullRequest}/merge`, ({ words, body, person }) => {
          const proposal = find(words);
          proposals.merge(proposal, person);
          // The source branch may only go after the merge, which still needs it. Its commits stay
          // reachable through the merge commit, and the commits route below relies on that.
          if (body.close_source_branch) own.git('update-ref', '-d', `refs/heads/${proposal.source}`);
          return { body: toPullRequest(proposal) };
        }),
        on(`POST ${pullRequest}/approve`, ({ words, person }) => {
          proposals.judge(find(words), person, 'approved');
          return {};
        }),

        on(`GET ${pullRequest}/commits`, ({ words }) => {
          const { source, target, mergeCommit } = find(words);
          // An unmerged proposal whose source branch is gone has no range to show, and git log
          // would fail on the unknown name.
          if (!mergeCommit && !files.findHead(source)) return { status: 404 };
          // Before a merge the range holds the commits on source that target lacks. Afterwards it
          // runs from the first parent of the merge commit (the old target) to the second (the
          // merged source), so it works even if the branch was deleted. Splitting empty output
          // yields one empty string, which the filter drops.
          const log = own
            .git(
              'log',
              '--format=%H %aI %an',
              mergeCommit ? `${mergeCommit}^1..${mergeCommit}^2` : `${target}..${source}`,
            )
            .split('\n')
            .filter(Boolean);
          return {
            body: {
              values: log.map((line) => {
                // The hash and the strict ISO date contain no spaces, so they can be split off
                // safely in front of the name.
                const [hash, date, name] = line.split(' ');
                return { hash, date, message: '', author: { raw: `${name} <>` } };
              }),
            },
          };
        }),
        on(`GET ${pullRequest}/activity`, ({ words }) => ({
          body: { values: listActivities(find(words)) },
        })),
        on(`POST ${pullRequest}/comments`, ({ words, body, person: author }) => {
          const entry = proposals.addEntry(find(words), { author, event: 'said', text: body.content?.raw });
          // The answer contains the entry's id, which the routes for editing and deleting expect
          // as comment_id.
          return { status: 201, body: toComment(entry) };
        }),
        on(`PUT ${pullRequest}/comments/{comment_id}`, ({ words, body }) => {
          const entry = proposals.findEntry(words['comment_id']);
          entry.text = body.content?.raw ?? '';
          return { body: toComment(entry) };
        }),
        on(`DELETE ${pullRequest}/comments/{comment_id}`, ({ words }) => {
          proposals.removeEntry(words['comment_id']);
          return { status: 204 };
        }),
      ];
    },
  });

/** These routes were removed in April 2026. */
const removed = [
  'GET /workspaces',
  'GET /repositories',
  'GET /user/permissions/workspaces',
  'GET /user/permissions/repositories',
];
/**
 * Shared by all removed routes, which answer with 410 and this body.
 */
const removal = { type: 'error', error: { message: 'CHANGE-2770 - Functionality has been deprecated' } };

/**
 * Must be declared before annsFork, which reads it while the module loads. New proposals from the
 * fork get the same address.
 */
const address = 'http://bitbucket.org/ann/models.git';
const models = {
  full_name: 'shop/models',
  mainbranch: { name: 'main' },
  links: { clone: [{ name: 'https', href: 'http://bitbucket.org/shop/models.git' }] },
};
/**
 * Served for the workspace "ann", whatever repository name is asked for. The parent is what marks
 * it as a fork.
 */
const annsFork = {
  full_name: 'ann/models',
  mainbranch: { name: 'main' },
  links: { clone: [{ name: 'https', href: address }] },
  parent: models,
};

/**
 * Translates the state filter of a search into the neutral state, and the state of a proposal back
 * into Bitbucket's word.
 */
const states = [
  ['open', 'OPEN'],
  ['closed', 'DECLINED'],
  ['merged', 'MERGED'],
] as const;

/**
 * The uuid is simply the numeric id as text, and it comes back in this form in reviewer lists and
 * search terms.
 */
const toUser = ({ id, username, name }: Person) => ({ uuid: String(id), nickname: username, display_name: name });

/**
 * The source has three cases: a fork with an address names the fork, a fork without one has no
 * repository at all, and a proposal without a fork names the main repository. Participants come
 * from the recorded verdicts, so someone who approved without being a reviewer is listed too, with
 * the role PARTICIPANT.
 */
const toPullRequest = ({ number: id, source, target, ...given }: Proposal): PartOf<CloudPullRequest> => ({
  id,
  title: given.title,
  summary: { raw: given.description },
  state: states.find(([state]) => state === given.state)?.[1],
  author: toUser(given.author),
  // A deleted fork has no name.
  source: {
    branch: { name: source },
    ...(given.fork?.address ? { repository: annsFork } : !given.fork && { repository: models }),
  },
  destination: { branch: { name: target }, repository: models },
  reviewers: given.reviewers.map(toUser),
  participants: [...given.verdicts.keys()].map((person) => ({
    user: toUser(person),
    role: given.reviewers.includes(person) ? 'REVIEWER' : 'PARTICIPANT',
    state: 'approved',
  })),
  created_on: given.created,
  updated_on: given.created,
  ...(given.mergeCommit && { merge_commit: { hash: given.mergeCommit } }),
});

const toComment = ({ id, text, created, author }: Entry): PartOf<CloudComment> => ({
  id,
  content: { raw: text },
  created_on: created,
  user: toUser(author),
});

/** Lists the activities, the newest first. An update contains the whole pull request in its state at that time. */
const listActivities = ({ title, author: opener, created, threads }: Proposal): readonly PartOf<CloudActivity>[] => {
  // The kind of activity shows in which key is present: comment, approval or update. Whatever is
  // neither said nor approved is treated as a state change, and all but "merged" become DECLINED,
  // so a new kind of event needs its own branch before the last line.
  const toActivity = (entry: Entry): PartOf<CloudActivity> => {
    const { event, created: date, author } = entry;
    if (event === 'said') return { comment: toComment(entry) };
    if (event === 'approved') return { approval: { date, user: toUser(author) } };
    return { update: { date, author: toUser(author), title, state: event === 'merged' ? 'MERGED' : 'DECLINED' } };
  };
  // Nothing is sorted by date: the newest-first order comes from reversing the threads and their
  // entries as stored. The opening isn't an entry, so it is added by hand at the end, as the
  // oldest activity.
  return [
    ...threads.flatMap(({ entries }) => entries.map(toActivity)).toReversed(),
    { update: { date: created, author: toUser(opener), title, state: 'OPEN' } },
  ];
};
