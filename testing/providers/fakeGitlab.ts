/*
 * Answers the REST calls of a GitLab client from a git repository and from merge requests kept as
 * `proposals`. People and projects are identified by numbers here, and a fork is recognised by its
 * project. The threads of a proposal are split over two lists: `findState` sends closing and
 * merging to the state events, and the rest becomes discussions through `toDiscussion` and
 * `toNote`. Longer lists are cut by `cutPage`, which also tells the client in headers whether
 * there is more.
 */
import type { GitlabMergeRequest, GitlabNote, GitlabRoutes } from '../../main/git/providers/gitlab/api.ts';
import { startFakeServer, type PartOf } from './fakeServer.ts';
import { findPeople, people, type Entry, type Person, type Proposal, type Thread } from './proposals.ts';

export const startFakeGitlab = (files: Readonly<Record<string, string>>) =>
  startFakeServer<GitlabRoutes>({
    files,
    api: /^\/api\/v4/,
    clonePath: '/shop/shop.git',
    createRoutes: ({ proposals, files: own, on }) => [
      on('GET /user', ({ person }) => ({ body: toUser(person) })),
      on('GET /personal_access_tokens/self', () => ({ body: { scopes: ['api'] } })),
      on('GET /version', () => ({ body: { version: '17.0.0' } })),
      on('GET /projects/{id}', ({ words: { id }, origin }) => {
        // These members are the same for the project and its fork, and are spread into both
        // answers.
        const project = { default_branch: 'main', merge_method: 'merge', squash_option: 'default_off' };
        // A project can be named by its path or its number. The word from the path is text, so
        // `forkId` is converted before the comparison. An id that isn't that of the fork gets the
        // project itself.
        if (id !== 'ann/shop' && id !== String(forkId)) return { body: { id: ownId, ...project } };
        const parent = { id: ownId, path_with_namespace: 'shop/shop', http_url_to_repo: `${origin}/shop/shop.git` };
        return {
          body: {
            id: forkId,
            ...project,
            namespace: { full_path: 'ann' },
            http_url_to_repo: `${origin}/ann/shop.git`,
            ssh_url_to_repo: '',
            forked_from_project: { ...parent, ssh_url_to_repo: '', default_branch: 'main' },
          },
        };
      }),
      on('GET /projects/{id}/users', ({ query }) => ({
        body: people.filter(({ username }) => username.includes(query.get('search') ?? '')).map(toUser),
      })),
      on('GET /projects/{id}/members/all/{user_id}', () => ({ body: { access_level: 40 } })),

      on('GET /projects', () => ({
        body: [{ path: 'shop', namespace: { full_path: 'shop' }, default_branch: 'main' }],
      })),
      on('GET /projects/{id}/repository/branches', () => ({ body: own.listBranches().map((name) => ({ name })) })),
      on('POST /projects/{id}/repository/branches', ({ body: { branch: name, ref } }) => {
        // The name has to be new, or git fails. `ref` is returned as the id of the commit, so the
        // client should send a hash.
        own.createBranch(name, ref);
        return { status: 201, body: { name, commit: { id: ref } } };
      }),
      on('GET /projects/{id}/repository/commits', ({ query }) => {
        // Returns at most one commit, the head of the branch, or of "main" without "ref_name". An
        // unknown branch gives an empty list.
        const id = own.findHead(query.get('ref_name') ?? undefined);
        return { body: id ? [{ id }] : [] };
      }),
      on('GET /projects/{id}/repository/tree', ({ query }) => {
        // A missing path lists the root. The entries are cut before they are mapped, and the
        // headers count the entries of the whole folder.
        const { list, headers } = cutPage(own.list(query.get('ref') ?? undefined, query.get('path') ?? ''), query);
        return {
          headers,
          body: list.map(({ path, name, isFolder }) => ({ path, name, type: isFolder ? 'tree' : 'blob' })),
        };
      }),
      on('HEAD /projects/{id}', () => ({})),
      on('HEAD /projects/{id}/repository/files/{file_path}', ({ words, query }) => {
        // The answer has no body, so the client learns from a header which commit last changed the
        // file.
        const commit = own.findHead(query.get('ref') ?? undefined, words['file_path']);
        return commit ? { headers: { 'x-gitlab-last-commit-id': commit } } : { status: 404 };
      }),
      on('GET /projects/{id}/repository/files/{file_path}', ({ words: { file_path: path = '' }, query }) => {
        const ref = query.get('ref') ?? undefined;
        const content = own.read(ref, path);
        const commit = own.findHead(ref, path);
        if (content === undefined) return { status: 404 };
        const encoded = Buffer.from(content).toString('base64');
        // The two commits differ as soon as another file has changed later: `commit_id` is the
        // head of the branch, and `last_commit_id` the latest commit that changed this file. The
        // client sends the second one back when it writes.
        return { body: { content: encoded, encoding: 'base64', commit_id: own.findHead(ref), last_commit_id: commit } };
      }),
      on('POST /projects/{id}/repository/commits', ({ body }) => {
        // Applies the first action of a commit and ignores further ones. `noChange` gives the
        // destructuring something to read if the list is empty.
        const [{ action, file_path: path, content: text, last_commit_id: seen } = noChange] = body.actions;
        const latest = own.findHead(body.branch, path);
        // Creating doesn't replace a file that is already on the branch.
        if (action === 'create' && own.findBlob(body.branch, path)) return { status: 400 };
        // If the client read the file at commit A and B has changed it since, the request is
        // refused before anything is written. A request without a commit skips this check.
        if (seen && seen !== latest)
          return {
            status: 400,
            reason: 'You are attempting to update a file that has changed since you started editing it.',
          };
        return {
          status: 201,
          body: { id: own.commit({ branch: body.branch, path, text, message: body.commit_message }) },
        };
      }),

      on('GET /projects/{id}/merge_requests', ({ query }) => {
        // Returns the person for a parameter that holds an id. The three filters for people share
        // it, as they differ in the name of the parameter alone.
        const personIn = (name: string) => findPeople([query.get(name) ?? undefined])[0];
        // The state is translated through `states`, so "opened" becomes "open". A word without a
        // row, such as "all", gives undefined.
        const found = proposals.list({
          state: states.find(([, word]) => word === query.get('state'))?.[0],
          author: personIn('author_id'),
          reviewer: personIn('reviewer_id'),
          assignee: personIn('assignee_id'),
          source: query.get('source_branch') ?? undefined,
          target: query.get('target_branch') ?? undefined,
        });
        // The order has to be settled before the list is cut. Of three merge requests with two on
        // a page, the first page of "asc" has to hold the last two found in reverse, which can't
        // be had by reversing a finished page.
        const { list, headers } = cutPage(query.get('sort') === 'asc' ? found.toReversed() : found, query);
        return { headers, body: list.map(toMergeRequest) };
      }),
      on('POST /projects/{id}/merge_requests', ({ words: { id }, body, person: author, origin }) => {
        // The project in the path is that of the source branch, so a request to "ann/shop" opens a
        // merge request from the fork.
        const proposal = proposals.open({
          title: body.title ?? '',
          description: body.description ?? '',
          source: body.source_branch ?? '',
          target: body.target_branch ?? '',
          author,
          fork: id === 'ann/shop' ? { owner: author, address: `${origin}/ann/shop.git` } : undefined,
          reviewers: findPeople(body.reviewer_ids),
          assignees: findPeople(body.assignee_ids),
        });
        return { status: 201, body: toMergeRequest(proposal) };
      }),
      on('GET /projects/{id}/merge_requests/{iid}', ({ words }) => ({
        body: toMergeRequest(proposals.find(words['iid'])),
      })),
      on('PUT /projects/{id}/merge_requests/{iid}', ({ words, body, person }) => {
        const proposal = proposals.find(words['iid']);
        proposal.title = body.title ?? proposal.title;
        proposal.description = body.description ?? proposal.description;
        // A missing list keeps the reviewers, but an empty one is truthy and removes them all. The
        // same goes for the assignees.
        if (body.reviewer_ids) proposal.reviewers = findPeople(body.reviewer_ids);
        if (body.assignee_ids) proposal.assignees = findPeople(body.assignee_ids);
        // Comes last, so a request can change the text and close the merge request at once.
        if (body.state_event === 'close') proposals.close(proposal, person);
        return { body: toMergeRequest(proposal) };
      }),
      on('PUT /projects/{id}/merge_requests/{iid}/merge', ({ words, person }) => {
        const proposal = proposals.find(words['iid']);
        proposals.merge(proposal, person);
        return { body: toMergeRequest(proposal) };
      }),
      on('GET /projects/{id}/merge_requests/{iid}/approvals', ({ words, person }) => {
        const { author, verdicts } = proposals.find(words['iid']);
        // Whether somebody can approve depends on being the author alone, and not on an earlier
        // verdict.
        return { body: { user_has_approved: verdicts.has(person), user_can_approve: author !== person } };
      }),
      on('POST /projects/{id}/merge_requests/{iid}/approve', ({ words, person }) => {
        proposals.judge(proposals.find(words['iid']), person, 'approved');
        return { status: 201, body: {} };
      }),
      on('POST /projects/{id}/merge_requests/{iid}/unapprove', ({ words, person }) => {
        // Undefined as a verdict takes the person's earlier one back.
        proposals.judge(proposals.find(words['iid']), person, undefined);
        return { status: 201, body: {} };
      }),

      on('GET /projects/{id}/merge_requests/{iid}/discussions', ({ words, query }) => {
        // Threads with a change of state are removed before the cut. Otherwise pages would have
        // gaps, and the totals in the headers would count threads that the client doesn't get.
        const { list, headers } = cutPage(
          proposals.find(words['iid']).threads.filter(({ entries }) => !entries.some(findState)),
          query,
        );
        return { headers, body: list.map(toDiscussion) };
      }),
      on('GET /projects/{id}/merge_requests/{iid}/resource_state_events', ({ words }) => ({
        body: proposals
          .find(words['iid'])
          .threads.flatMap(({ entries }) => entries)
          .flatMap((entry) => {
            // Entries that don't change the state give an empty array, which `flatMap` drops. This
            // is the counterpart to the filter of the discussions, so an event doesn't appear in
            // both lists.
            const state = findState(entry);
            const { id, created, author } = entry;
            return state ? [{ id, state, created_at: created, user: toUser(author) }] : [];
          }),
      })),
      on('POST /projects/{id}/merge_requests/{iid}/discussions', ({ words, body, person: author }) => {
        const entry = proposals.addEntry(proposals.find(words['iid']), { author, event: 'said', text: body.body });
        // The new thread is described by its first entry, whose id is also used as that of the
        // discussion. Replies depend on this, as they send it back as the id of the thread.
        return { status: 201, body: toDiscussion({ id: entry.id, entries: [entry] }) };
      }),
      on(
        'POST /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes',
        ({ words, body, person: author }) => {
          // Ids of discussions are text in the API but numbers in `proposals`, so `toDiscussion`
          // and this line convert in opposite directions.
          const reply = { author, event: 'said', text: body.body, threadId: Number(words['discussion_id']) } as const;
          return { status: 201, body: toNote(proposals.addEntry(proposals.find(words['iid']), reply)) };
        },
      ),
      on('PUT /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}', ({ words, body }) => {
        // The id of the note is enough to find it, and the discussion in the path isn't read.
        // There is no version to compare, so the last change wins.
        const entry = proposals.findEntry(words['note_id']);
        entry.text = body.body;
        return { body: toNote(entry) };
      }),
      on('DELETE /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}', ({ words }) => {
        proposals.removeEntry(words['note_id']);
        return { status: 204 };
      }),
    ],
  });

const ownId = 1;
/**
 * Has to differ from `ownId`, because a client recognises a merge request from a fork by a source
 * project that isn't the target.
 */
const forkId = 2;

const noChange = { action: 'create', file_path: '', content: '', last_commit_id: undefined } as const;

const states = [
  ['open', 'opened'],
  ['closed', 'closed'],
  ['merged', 'merged'],
] as const;

/**
 * Includes the id, since clients name reviewers and assignees by it when they write or filter.
 */
const toUser = ({ id, username, name }: Person) => ({ id, username, name, avatar_url: '' });

/**
 * The source project has three cases: 1 without a fork, 2 for a fork with an address, and no
 * member at all for a fork without one, since spreading undefined adds nothing. The date of the
 * update is that of the creation.
 */
const toMergeRequest = ({ number: iid, state, source, target, ...given }: Proposal): PartOf<GitlabMergeRequest> => ({
  iid,
  web_url: `https://gitlab.example/shop/shop/-/merge_requests/${iid}`,
  title: given.title,
  description: given.description,
  state: state === 'open' ? 'opened' : state,
  source_branch: source,
  target_branch: target,
  // A deleted fork has no id.
  ...(given.fork ? given.fork.address && { source_project_id: forkId } : { source_project_id: ownId }),
  target_project_id: ownId,
  author: toUser(given.author),
  reviewers: given.reviewers.map(toUser),
  assignees: given.assignees.map(toUser),
  created_at: given.created,
  updated_at: given.created,
  ...(given.mergeCommit && { merge_commit_sha: given.mergeCommit }),
});

const toDiscussion = ({ id, entries }: Thread) => ({ id: String(id), notes: entries.map(toNote) });

/** Changes of state have a list of their own. */
const findState = ({ event }: Entry) => (event === 'closed' || event === 'merged' ? event : undefined);

/** Other events are described in sentences. */
const toNote = ({ id, event, text, author, created }: Entry): PartOf<GitlabNote> => ({
  id,
  body: event === 'said' ? text : (sentences[event] ?? event),
  author: toUser(author),
  system: event !== 'said',
  created_at: created,
});

/**
 * `toNote` falls back to the name of the event if there is no sentence for it. Comments don't need
 * one, because their own text is used.
 */
const sentences: Readonly<Partial<Record<Entry['event'], string>>> = {
  approved: 'approved this merge request',
  reset: 'unapproved this merge request',
  changesRequested: 'requested changes',
};

/**
 * Cuts one page out of a list, with 20 entries and page 1 as defaults. With 45 entries there are 3
 * pages: page 2 holds the entries 20 to 39 and names 3 as the next, while page 3 holds the last 5
 * and has an empty "x-next-page". An empty list has 0 pages and no next one.
 */
const cutPage = <Each>(all: readonly Each[], query: URLSearchParams) => {
  const size = Number(query.get('per_page') ?? 20);
  const page = Number(query.get('page') ?? 1);
  const pages = Math.ceil(all.length / size);
  return {
    list: all.slice(size * (page - 1), size * page),
    headers: {
      'x-total': String(all.length),
      'x-total-pages': String(pages),
      'x-next-page': page < pages ? String(page + 1) : '',
    },
  };
};
