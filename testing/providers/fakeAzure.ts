/*
 * Answers the REST calls of an Azure DevOps client from local state, so that its provider can be
 * run without the real service. A request is matched to a handler, which turns Azure's words, ids
 * and branch references into the neutral model of proposals, acts on that model or on the Git
 * files, and maps the result back to Azure's shapes. The handlers share one store of proposals and
 * one of files, so a vote, push or merge made through one route shows in later answers of the
 * others. The tables for states and votes are read in both directions, which keeps requests and
 * answers consistent.
 */
import { nobody, noCommit, threadProperties } from '../../main/git/providers/azureDevOps/constants.ts';
import {
  pullRequest,
  repository as repositoryRoute,
  type AzureComment,
  type AzurePullRequest,
  type AzureRoutes,
  type AzureThread,
  type GraphRoutes,
  type ProfileRoutes,
} from '../../main/git/providers/azureDevOps/routes.ts';
import { toBranchReference } from '../../common/git/references.ts';
import { toBranchName } from '../../main/git/providers/branches.ts';
import { startFakeServer, type PartOf } from './fakeServer.ts';
import { findPeople, people, type Entry, type Person, type Proposal, type Thread, type Verdict } from './proposals.ts';

/** Imitates all three hosts of Azure DevOps on one server. */
export const startFakeAzure = (files: Readonly<Record<string, string>>) =>
  startFakeServer<AzureRoutes & GraphRoutes & ProfileRoutes>({
    files,
    api: /^(?=.*\/_apis\/)/,
    clonePath: '/acme/Our%20Shop/_git/Our%20Models',
    forkPath: '/acme/Our%20Shop/_git/Anns%20Models',
    // The Git-backed store is renamed to own because files already names the plain texts that were
    // passed in.
    createRoutes: ({ proposals, files: own, on }) => {
      // Adds the newest source commit to what describe returns. It is looked up anew at each call,
      // so a push to the source branch changes the next answer, and the check before a merge
      // depends on that.
      const toPullRequest = (proposal: Proposal): PartOf<AzurePullRequest> => ({
        ...describe(proposal),
        lastMergeSourceCommit: { commitId: own.findHead(proposal.source) },
      });
      return [
        // A token belongs to this organization, and can't read a profile.
        on('GET /_apis/profile/profiles/me', () => ({ status: 401 })),
        on('GET /_apis/accounts', () => ({ status: 401 })),
        on('GET /{organization}/_apis/ConnectionData', ({ words, person: { id, username, name } }) => ({
          body: {
            authenticatedUser:
              words['organization'] === 'acme'
                ? { id: String(id), providerDisplayName: name, properties: { Account: { $value: username } } }
                : { id: nobody },
          },
        })),
        on('GET /{organization}/_apis/git/repositories', () => ({ body: { value: [models] } })),
        on('POST /{organization}/_apis/graph/subjectquery', ({ body }) => ({
          body: {
            value: people
              .filter(({ username }) => username.includes(body.query ?? ''))
              .map(({ id, username, name }) => ({
                descriptor: `aad.${id}`,
                principalName: username,
                displayName: name,
              })),
          },
        })),
        on('GET /{organization}/_apis/graph/storagekeys/{descriptor}', ({ words }) => ({
          body: { value: words['descriptor']?.replace('aad.', '') },
        })),
        on('GET /{organization}/{project}/_apis/git/policy/configurations', () => ({ body: { value: [] } })),
        on('GET /{organization}/_apis/permissions/{namespace}/{permissions}', () => ({ body: { value: [true] } })),
        on(`GET ${repositoryRoute}`, ({ words }) => ({
          body: words['repository'] === annsFork.name ? annsFork : models,
        })),

        on(`GET ${repositoryRoute}/commits`, ({ query }) => {
          // Azure paths start with a slash and the store's paths don't: "/shop/a.txt" becomes
          // "shop/a.txt". A missing parameter stays undefined instead of turning into an empty
          // path.
          const path = query.get('searchCriteria.itemPath')?.slice(1);
          const commitId = own.findHead(query.get('searchCriteria.itemVersion.version') ?? undefined, path);
          return { body: { value: commitId ? [{ commitId }] : [] } };
        }),
        on(`GET ${repositoryRoute}/items`, ({ query }) => {
          // This route has two modes. With scopePath it lists a folder, and with path it returns
          // one file. The root scope "/" is still truthy and is listed as an empty path, and a
          // scope without entries gives an empty list, not a 404.
          const scope = query.get('scopePath');
          if (scope) {
            const found = own.list(query.get('versionDescriptor.version') ?? undefined, scope.slice(1));
            const value = found.map(({ path, isFolder }) => ({
              path: `/${path}`,
              gitObjectType: isFolder ? ('tree' as const) : ('blob' as const),
            }));
            return { body: { value } };
          }
          const [path = '', version] = [
            query.get('path')?.slice(1),
            query.get('versionDescriptor.version') ?? undefined,
          ];
          // The blob is looked up before the text is read, so a missing file is answered with 404
          // and read is not called for it.
          const objectId = own.findBlob(version, path);
          return objectId ? { body: { objectId, content: own.read(version, path) } } : { status: 404 };
        }),
        on(`GET ${repositoryRoute}/refs`, ({ query }) => {
          const known = own
            .listBranches()
            .map((name) => ({ name: toBranchReference(name), objectId: own.findHead(name) }));
          // The filter is a prefix, not an exact name: "heads/main" matches refs/heads/main but
          // also refs/heads/main-2. A caller that wants one branch must still compare the full
          // name.
          return { body: { value: known.filter(({ name }) => name.startsWith(`refs/${query.get('filter')}`)) } };
        }),
        on(`POST ${repositoryRoute}/refs`, ({ body: [{ name, newObjectId = '' } = {}] }) => {
          // Just the first ref of the request is created, and the answer repeats the commit it was
          // given.
          own.createBranch(toBranchName(name), newObjectId);
          return { body: { value: [{ success: true, newObjectId }] } };
        }),
        on(`POST ${repositoryRoute}/pushes`, ({ body: { refUpdates, commits } }) => {
          // A push may carry several updates, commits and changes, but here the first of each is
          // the whole push. A client that sends more would see the rest ignored.
          const [{ name, oldObjectId } = {}] = refUpdates;
          const [{ comment: message, changes }] = commits as readonly [(typeof commits)[number]];
          const [{ changeType, item, newContent }] = changes as readonly [(typeof changes)[number]];
          const branch = toBranchName(name);
          const path = item.path.slice(1);
          // The push must name the commit it builds on. For a branch that doesn't exist yet this
          // is the noCommit id, so a stale head and a wrongly assumed new branch both end in 409.
          // The check has to run before the commit, which moves the head.
          if (oldObjectId !== (own.findHead(branch) ?? noCommit)) return { status: 409 };
          // An "add" is refused if the path is already taken on that branch. Other change types go
          // straight on and write the new content.
          if (changeType === 'add' && own.findBlob(branch, path))
            return { status: 400, reason: `${path} already exists.` };
          const commitId = own.commit({ branch, path, text: newContent.content ?? '', message });
          return { status: 201, body: { commits: [{ commitId }] } };
        }),

        on(`GET ${repositoryRoute}/pullrequests`, ({ query }) => {
          // Turns an absent search criterion from null into undefined, which is what the lookups
          // below expect.
          const wanted = (name: string) => query.get(`searchCriteria.${name}`) ?? undefined;
          // A status word that isn't in the states table leaves the state undefined, as does a
          // missing one. Branch criteria arrive as full references and are shortened to names
          // before they are compared.
          const found = proposals.list({
            state: states.find(([, word]) => word === wanted('status'))?.[0],
            author: findPeople([wanted('creatorId')])[0],
            reviewer: findPeople([wanted('reviewerId')])[0],
            source: toBranchName(wanted('sourceRefName')),
            target: toBranchName(wanted('targetRefName')),
          });
          // Pages by offset: with $skip 100 and $top 50 the slice runs from 100 to 150. Without
          // $top a page holds up to 101 entries. The count in the answer is the size of this page,
          // not of all matches.
          const start = Number(query.get('$skip') ?? 0);
          const value = found.slice(start, start + Number(query.get('$top') ?? 101)).map(toPullRequest);
          return { body: { value, count: value.length } };
        }),
        on(`POST ${repositoryRoute}/pullrequests`, ({ body, person: author }) => {
          // The mere presence of forkSource makes this a proposal from a fork. Its owner is the
          // person who sends the request, and its address is that of the one fork known here.
          const proposal = proposals.open({
            title: body.title ?? '',
            description: body.description ?? '',
            source: toBranchName(body.sourceRefName),
            target: toBranchName(body.targetRefName),
            author,
            fork: body.forkSource ? { owner: author, address: annsFork.remoteUrl } : undefined,
            reviewers: findPeople(body.reviewers?.map(({ id }) => id)),
          });
          return { status: 201, body: toPullRequest(proposal) };
        }),
        on(`GET ${pullRequest}`, ({ words }) => ({ body: toPullRequest(proposals.find(words['number'])) })),
        on(`PATCH ${pullRequest}`, ({ words, body, person }) => {
          const proposal = proposals.find(words['number']);
          // Absent fields keep their old value, whereas an empty string replaces it, since ?? only
          // skips null and undefined.
          proposal.title = body.title ?? proposal.title;
          proposal.description = body.description ?? proposal.description;
          if (body.status === 'abandoned') proposals.close(proposal, person);
          // This snapshot is taken after a possible close and before a possible merge. An
          // abandoned pull request is thus answered as abandoned, while a completed one is still
          // answered as active and shows its new status only in the next request.
          const before = toPullRequest(proposal);
          if (body.status !== 'completed') return { body: before };
          // A merge must name the newest commit, as the person has seen it.
          if (body.lastMergeSourceCommit?.commitId !== before.lastMergeSourceCommit?.commitId) return { status: 409 };
          // Azure merges shortly after its answer.
          proposals.merge(proposal, person);
          return { body: { ...before, mergeStatus: 'queued' } };
        }),
        on(`POST ${pullRequest}/reviewers`, ({ words, body }) => {
          const proposal = proposals.find(words['number']);
          // The Set compares people by object identity, so someone who is named twice stays a
          // single reviewer as long as findPeople hands out the same objects.
          proposal.reviewers = [...new Set([...proposal.reviewers, ...findPeople(body.map(({ id }) => id))])];
          return {};
        }),
        on(`GET ${pullRequest}/reviewers`, ({ words }) => ({
          body: { value: toPullRequest(proposals.find(words['number'])).reviewers ?? [] },
        })),
        on(`PUT ${pullRequest}/reviewers/{reviewer}`, ({ words, body, person }) => {
          const proposal = proposals.find(words['number']);
          // Whoever votes becomes a reviewer first. Both steps use the person who sends the
          // request, not the reviewer named in the route.
          if (!proposal.reviewers.includes(person)) proposal.reviewers = [...proposal.reviewers, person];
          // Maps the number back to a verdict: 10 gives "approved" and -5 gives
          // "waitingForAuthor". A vote of 0 has no entry, so judge receives undefined.
          proposals.judge(proposal, person, votes.find(([, vote]) => vote === body.vote)?.[0]);
          return {};
        }),
        on(`DELETE ${pullRequest}/reviewers/{reviewer}`, ({ words }) => {
          const proposal = proposals.find(words['number']);
          // The route holds the id as text, while a person's id is a number, so a comparison
          // without the conversion would never match.
          proposal.reviewers = proposal.reviewers.filter(({ id }) => id !== Number(words['reviewer']));
          return {};
        }),

        on(`GET ${pullRequest}/threads`, ({ words }) => ({
          body: { value: proposals.find(words['number']).threads.map(toThread) },
        })),
        on(`POST ${pullRequest}/threads`, ({ words, body, person: author }) => {
          const text = body.comments[0]?.content;
          proposals.addEntry(proposals.find(words['number']), { author, event: 'said', text });
          return {};
        }),
        on(`POST ${pullRequest}/threads/{thread}/comments`, ({ words, body, person: author }) => {
          const threadId = Number(words['thread']);
          // Differs from opening a thread only in the threadId, which ties the reply to an
          // existing thread.
          proposals.addEntry(proposals.find(words['number']), { author, event: 'said', text: body.content, threadId });
          return {};
        }),
        on(`PATCH ${pullRequest}/threads/{thread}/comments/{comment}`, ({ words, body }) => {
          // The entry is found by the comment's id alone and the thread in the route isn't used,
          // so entry ids must be unique across threads.
          const entry = proposals.findEntry(words['comment']);
          entry.text = body.content ?? '';
          return { body: toComment(entry) };
        }),
        on(`DELETE ${pullRequest}/threads/{thread}/comments/{comment}`, ({ words }) => {
          proposals.removeEntry(words['comment']);
          return {};
        }),
      ];
    },
  });

/**
 * The default repository: a request for any name other than that of the fork is answered with it.
 * The path in remoteUrl must stay equal to clonePath above.
 */
const models = {
  id: 'm1',
  name: 'Our Models',
  project: { id: 's1', name: 'Our Shop' },
  defaultBranch: 'refs/heads/main',
  remoteUrl: 'http://dev.azure.com/acme/Our%20Shop/_git/Our%20Models',
};
/**
 * The spread comes first so that the fork's own id, name and address win, while project and
 * default branch are inherited. Its path must match forkPath.
 */
const annsFork = {
  ...models,
  id: 'm2',
  name: 'Anns Models',
  isFork: true,
  parentRepository: { id: models.id, name: models.name, project: models.project },
  remoteUrl: 'http://dev.azure.com/acme/Our%20Shop/_git/Anns%20Models',
};

const states = [
  ['open', 'active'],
  ['closed', 'abandoned'],
  ['merged', 'completed'],
] as const;

/**
 * Read from right to left when a vote arrives, and from left to right when toThread reports it.
 */
const votes: readonly (readonly [Verdict, number])[] = [
  ['approved', 10],
  ['approvedWithSuggestions', 5],
  ['waitingForAuthor', -5],
  ['changesRequested', -10],
];

/**
 * The numeric id becomes text here, and handlers that receive it back have to convert or look it
 * up again.
 */
const toUser = ({ id, username, name }: Person) => ({ id: String(id), uniqueName: username, displayName: name });

/**
 * Needs no access to the files, which is why the source commit is added by toPullRequest.
 * Reviewers are listed without their votes, which appear in the threads instead. A fork without an
 * address keeps forkSource but loses its repository, so the pull request can still be recognized
 * as coming from a fork. Fields spread from an undefined value are left out entirely.
 */
const describe = ({ number, source, target, ...given }: Proposal): PartOf<AzurePullRequest> => ({
  pullRequestId: number,
  title: given.title,
  description: given.description,
  status: states.find(([state]) => state === given.state)?.[1],
  sourceRefName: toBranchReference(source),
  targetRefName: toBranchReference(target),
  createdBy: toUser(given.author),
  creationDate: given.created,
  reviewers: given.reviewers.map(toUser),
  ...(given.fork && {
    forkSource: { name: toBranchReference(source), ...(given.fork.address && { repository: annsFork }) },
  }),
  ...(given.mergeCommit && { lastMergeCommit: { commitId: given.mergeCommit } }),
});

/**
 * The first entry decides the kind of the whole thread, so a thread must have at least one. Spoken
 * entries become ordinary comments, and everything else becomes a system thread that carries its
 * meaning in properties.
 */
const toThread = ({ id, entries }: Thread): PartOf<AzureThread> => {
  const { event, author, created } = entries[0]!;
  const thread = { id, publishedDate: created };
  if (event === 'said') return { ...thread, comments: entries.map(toComment) };
  // Picks the property names and the value for a system thread. For "changesRequested" the result
  // is a VoteUpdate with the value "-10". An event that is neither a state change nor in the votes
  // table gives "0", which stands for no vote.
  const [type, who, what, value] =
    event === 'merged' || event === 'closed'
      ? ([
          'StatusUpdate',
          'CodeReviewStatusUpdatedByIdentity',
          threadProperties.status,
          event === 'merged' ? 'Completed' : 'Abandoned',
        ] as const)
      : ([
          'VoteUpdate',
          'CodeReviewVotedByIdentity',
          threadProperties.vote,
          String(votes.find(([verdict]) => verdict === event)?.[1] ?? 0),
        ] as const);
  // The person is referenced indirectly: the property holds the key "1", which must exist in
  // identities. The only comment has the type "system" and no content, so a reader has to rely on
  // the properties.
  return {
    ...thread,
    comments: [{ id: 1, commentType: 'system' }],
    identities: { '1': toUser(author) },
    properties: { CodeReviewThreadType: { $value: type }, [who]: { $value: '1' }, [what]: { $value: value } },
  };
};

/**
 * The type "text" is what sets these comments apart from the system comment in toThread.
 */
const toComment = ({ id, text: content, author, created }: Entry): PartOf<AzureComment> => ({
  id,
  content,
  commentType: 'text',
  author: toUser(author),
  publishedDate: created,
});
