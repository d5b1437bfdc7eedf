/*
 * Serves a small GitLab over HTTP, backed by a real bare repository. Requests below `/shop/` go to
 * git, and those below `/api/v4/` are matched with a table of handlers. Merge requests,
 * discussions and approvals live in memory inside `createRoutes`, whereas branches and commits are
 * in the repository, so a merge through the API is visible to the next fetch. Each API request is
 * recorded first, then offered to `interfere`, then checked for a known person, and only then
 * answered.
 */
import { createServer } from 'node:http';
import { basename, dirname } from 'node:path';
import { text } from 'node:stream/consumers';
import { parseJsonText } from '../../common/parseJson.ts';
import type {
  GitlabDiscussion,
  GitlabMergeRequest,
  GitlabNote,
  GitlabRoutes,
} from '../../main/git/providers/gitlab/api.ts';
import type { Route } from '../../main/git/providers/routes.ts';
import { createTestRepository, type TestRepository } from '../gitRepository.ts';
import { serveRepositories } from '../servers/gitServer.ts';
import { listen } from '../servers/listen.ts';

const ann = { id: 11, username: 'ann', name: 'Ann Miller', avatar_url: '' };
const bob = { id: 12, username: 'bob', name: 'Bob Stone', avatar_url: '' };
/**
 * `toPeople` and the user search filter this list, so their results have its order.
 */
const people = [ann, bob];
type Person = typeof ann;

/** What a request is answered with in the place of its answer: a refusal, or the end of the connection. */
export interface Refusal {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
}

/**
 * A GitLab that remembers: git, and merge requests over it, of one real repository. Its routes and answers have the types
 * of the published description; what it doesn't know gets 404. Ann's token is "glpat-ann", Bob's "glpat-bob".
 */
export const startLivingGitlab = async (files: Readonly<Record<string, string>>) => {
  const repository = createTestRepository({ isBare: true, files });
  // Git's HTTP backend leaves pushing off for callers whom the web server hasn't authenticated.
  // This setting turns it on for the repository.
  repository.git('config', 'http.receivepack', 'true');
  const routes = createRoutes(repository);
  const asked: string[] = [];
  /** Asked of each request of the API, before its answer. */
  let interfere: (line: string) => Refusal | Promise<unknown> | undefined = () => undefined;

  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '', 'http://any');
    const person = findPerson(request.headers.authorization);
    if (!/^\/(shop|api\/v4)\//.test(url.pathname)) return void response.writeHead(404).end('{}');
    if (!url.pathname.startsWith('/api/v4/')) {
      // Git usually asks without credentials first, even if its address contains a login. The
      // `www-authenticate` header makes it ask again with them.
      if (!person) return void response.writeHead(401, { 'www-authenticate': 'Basic realm="git"' }).end();
      // The server of repositories gets the parent folder as its root, so the path must start with
      // the name of the repository's folder: `/shop/x/info/refs` becomes `/x/info/refs`.
      request.url = request.url?.replace(/^\/shop/, '');
      return void serveRepositories(dirname(repository.folder), request, response);
    }
    // The query is left out, so a route matches whatever its filters. The path stays
    // percent-encoded, which keeps `shop%2Fmodels` a single segment.
    const line = `${request.method} ${url.pathname.slice('/api/v4'.length)}`;
    const body = (parseJsonText(await text(request)) ?? {}) as never;
    // Recorded before any refusal, so `asked` also contains the requests that fail.
    asked.push(line);
    // Awaiting lets a test hold a request back until its promise settles. A promise that resolves
    // to a refusal counts as one too.
    const refusal = await interfere(line);
    if (isRefusal(refusal)) return void response.writeHead(refusal.status, refusal.headers).end('{}');
    // Comes after `interfere`, which can thus answer even a request without a valid token.
    if (!person) return void response.writeHead(401).end('{"message":"401 Unauthorized"}');

    for (const [name, answer] of Object.entries(routes)) {
      const words = matchRoute(name, line);
      if (!words) continue;
      const { status = 200, headers = {}, body: given } = answer({ words, query: url.searchParams, body, person });
      // Without a body the response stays empty, as a 204 requires; `JSON.stringify(undefined)`
      // would not give a string to send.
      return void response.writeHead(status, headers).end(given === undefined ? '' : JSON.stringify(given));
    }
    response.writeHead(404).end('{"message":"404 Not Found"}');
  });

  const running = await listen(server);
  const origin = `http://${running.host}:${running.port}`;
  return {
    ...running,
    repository,
    origin,
    /** For whoever clones it, with a login in it. */
    getAddress: (username = 'ann') => {
      const { host } = new URL(origin);
      return `http://${username}:glpat-${username}@${host}/shop/${basename(repository.folder)}`;
    },
    asked,
    // Replaces the function for requests that reach it from now on; the previous one is forgotten.
    interfere: (given: typeof interfere) => void (interfere = given),
    // The server stops before its repository is disposed of, so that no request is served from a
    // repository that is gone.
    [Symbol.asyncDispose]: async () => {
      await running[Symbol.asyncDispose]();
      repository[Symbol.dispose]();
    },
  };
};

const isRefusal = (given: unknown): given is Refusal =>
  typeof given === 'object' && given !== null && 'status' in given;

/**
 * Git sends Basic credentials and the API a bearer token; both end up as the bare token. For
 * Basic, everything up to the first colon is dropped, so the token alone decides who it is and the
 * user name doesn't count. A missing header finds nobody.
 */
const findPerson = (authorization = ''): Person | undefined => {
  const [, kind, given = ''] = /^(\w+) (.*)$/.exec(authorization) ?? [];
  const token = kind === 'Basic' ? atob(given).replace(/^[^:]*:/, '') : given;
  return people.find(({ username }) => token === `glpat-${username}`);
};

/** The words of the path, where the line is one of the route. */
const matchRoute = (name: string, line: string): Readonly<Record<string, string>> | undefined => {
  // Each placeholder becomes a named group that stops at a slash: `/projects/{id}/users` matches
  // `/projects/1/users` with `id` as '1', but no deeper path.
  const pattern = name.replaceAll(/\{(\w+)\}/g, '(?<$1>[^/]+)');
  // A pattern without placeholders has no `groups` even when it matches, so `GET /user` needs the
  // comparison to yield an empty object instead of "no match".
  return new RegExp(`^${pattern}$`).exec(line)?.groups ?? (name === line ? {} : undefined);
};

interface Asked<Body> {
  readonly words: Readonly<Record<string, string>>;
  readonly query: URLSearchParams;
  readonly body: Body;
  readonly person: Person;
}

interface Answer<Body> {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: Body;
}

type Known<Of, Member extends keyof Route> = Of extends Route ? Of[Member] : never;
/**
 * Makes every level optional, so that a handler can answer with just the fields it needs, while
 * those it gives are still checked. Arrays are handled first because they are objects too, and
 * would otherwise be mapped key by key.
 */
type PartOf<Value> = Value extends readonly (infer Item)[]
  ? readonly PartOf<Item>[]
  : Value extends object
    ? { readonly [Key in keyof Value]?: PartOf<Value[Key]> }
    : Value;
/**
 * Keys are optional, so the table may cover a part of the API, but a name that `GitlabRoutes`
 * doesn't have is a type error.
 */
type Routes = {
  readonly [Name in keyof GitlabRoutes]?: (
    asked: Asked<Known<GitlabRoutes[Name], 'body'>>,
  ) => Answer<PartOf<Known<GitlabRoutes[Name], 'answer'>>>;
};

/**
 * Drops `readonly` from the fields, since the handlers change a kept merge request in place.
 */
type MergeRequest = { -readonly [Key in keyof GitlabMergeRequest]?: PartOf<GitlabMergeRequest[Key]> };
/**
 * `notes` is replaced by a mutable array, because replies are pushed to it and deletions splice
 * it.
 */
type Discussion = Omit<PartOf<GitlabDiscussion>, 'notes'> & { notes: PartOf<GitlabNote>[] };

interface Kept {
  readonly request: MergeRequest;
  readonly discussions: Discussion[];
  /**
   * Ids of people. As a set, it keeps one approval of a person who approves twice.
   */
  readonly approvals: Set<number>;
}

const createRoutes = (
  repository: TestRepository,
): Readonly<Record<string, (asked: Asked<never>) => Answer<unknown>>> => {
  // A merge request's `iid` is its position plus one, and `find` relies on that. Entries may be
  // added at the end but not removed or reordered.
  const all: Kept[] = [];
  // Notes of all merge requests share this counter, so their ids are unique across them. The first
  // is 101, in discussion `d101`.
  let [lastId, time] = [100, Date.parse('2026-03-31T09:00:00Z')];
  // Each call moves the clock on by a minute, so no two times are equal and their order is that of
  // the calls. The first is 09:01.
  const now = () => new Date((time += 60_000)).toISOString();
  const find = ({ iid }: Readonly<Record<string, string>>): Kept => {
    const found = all[Number(iid) - 1];
    if (!found) throw new Error(`There is no merge request ${iid}`);
    return found;
  };
  const say = ({ discussions }: Kept, author: Person, body: string, system = false): Discussion => {
    const note = { id: (lastId += 1), body, author, system, created_at: now() };
    const discussion = { id: `d${note.id}`, notes: [note] };
    discussions.push(discussion);
    return discussion;
  };
  // Unknown ids are dropped, and the order is that of `people`: `[12, 11]` gives Ann, then Bob. No
  // ids give an empty list.
  const toPeople = (ids: readonly number[] | undefined) => people.filter(({ id }) => ids?.includes(id));
  const findNote = (asked: Pick<Asked<unknown>, 'words'>) => {
    const discussion = find(asked.words).discussions.find(({ id }) => id === asked.words['discussion_id']);
    const index = discussion?.notes.findIndex(({ id }) => id === Number(asked.words['note_id'])) ?? -1;
    return { discussion, index };
  };
  const merge = ({ source_branch: source = '', target_branch: target = '', title = '' }: MergeRequest): string => {
    // The first line of the output is the id of the merged tree; messages may follow it. Nothing
    // here needs a working tree, which a bare repository doesn't have.
    const [tree = ''] = repository.git('merge-tree', '--write-tree', target, source).split('\n');
    // The target is the first parent, so the history of the branch continues along it.
    const commit = repository.git('commit-tree', tree, '-p', target, '-p', source, '-m', `Merge: ${title}`);
    repository.git('update-ref', `refs/heads/${target}`, commit);
    return commit;
  };

  const routes: Routes = {
    'GET /user': ({ person }) => ({ body: person }),
    'GET /personal_access_tokens/self': () => ({ body: { scopes: ['api'] } }),
    'GET /version': () => ({ body: { version: '17.0.0' } }),
    'GET /projects/{id}': () => ({
      body: { default_branch: 'main', merge_method: 'merge', squash_option: 'default_off' },
    }),
    'GET /projects/{id}/users': ({ query }) => ({
      body: people.filter(({ username }) => username.includes(query.get('search') ?? '')),
    }),
    'GET /projects/{id}/members/all/{user_id}': () => ({ body: { access_level: 40 } }),
    'GET /projects/{id}/merge_requests': ({ query }) => {
      const [state, author, reviewer, assignee] = ['state', 'author_id', 'reviewer_id', 'assignee_id'].map((name) =>
        query.get(name),
      );
      // A filter that is absent or empty lets everything through. Ids arrive as text and are
      // compared as numbers.
      const isWanted = (given: MergeRequest) =>
        (!state || given.state === state) &&
        (!author || given.author?.id === Number(author)) &&
        (!reviewer || given.reviewers?.some(({ id }) => id === Number(reviewer))) &&
        (!assignee || given.assignees?.some(({ id }) => id === Number(assignee))) &&
        (!query.get('source_branch') || given.source_branch === query.get('source_branch')) &&
        (!query.get('target_branch') || given.target_branch === query.get('target_branch'));
      const found = all.map(({ request }) => request).filter(isWanted);
      const [size, page] = [Number(query.get('per_page') ?? 20), Number(query.get('page') ?? 1)];
      const ordered = query.get('sort') === 'asc' ? found : found.toReversed();
      // The total counts all matches, not just this page. With 3 matches and 2 per page, page 1
      // names '2' as the next since 3 > 2, and page 2 names none since 3 > 4 is false.
      return {
        headers: { 'x-total': String(found.length), 'x-next-page': found.length > size * page ? String(page + 1) : '' },
        body: ordered.slice(size * (page - 1), size * page),
      };
    },
    'POST /projects/{id}/merge_requests': ({ body, person }) => {
      const iid = all.length + 1;
      const request: MergeRequest = {
        iid,
        web_url: `https://gitlab.example/shop/shop/-/merge_requests/${iid}`,
        title: body.title,
        description: body.description ?? '',
        state: 'opened',
        source_branch: body.source_branch,
        target_branch: body.target_branch,
        source_project_id: 1,
        target_project_id: 1,
        author: person,
        reviewers: toPeople(body.reviewer_ids),
        assignees: toPeople(body.assignee_ids),
        created_at: now(),
        updated_at: now(),
      };
      all.push({ request, discussions: [], approvals: new Set() });
      return { status: 201, body: request };
    },
    'GET /projects/{id}/merge_requests/{iid}': ({ words }) => ({ body: find(words).request }),
    'PUT /projects/{id}/merge_requests/{iid}': ({ words, body, person }) => {
      const kept = find(words);
      const { request } = kept;
      // An absent field stays as it is, but an empty description does replace the old one. An
      // empty list of reviewers also counts as given, and removes them all.
      if (body.title !== undefined) request.title = body.title;
      if (body.description !== undefined) request.description = body.description;
      if (body.reviewer_ids) request.reviewers = toPeople(body.reviewer_ids);
      if (body.assignee_ids) request.assignees = toPeople(body.assignee_ids);
      if (body.state_event === 'close') {
        request.state = 'closed';
        say(kept, person, 'closed', true);
      }
      return { body: request };
    },
    'PUT /projects/{id}/merge_requests/{iid}/merge': ({ words, person }) => {
      const kept = find(words);
      // `merge` runs before anything is assigned, so if it throws, the merge request stays as it
      // was.
      Object.assign(kept.request, { state: 'merged', merge_commit_sha: merge(kept.request) });
      say(kept, person, 'merged', true);
      return { body: kept.request };
    },
    'GET /projects/{id}/merge_requests/{iid}/approvals': ({ words, person }) => {
      const { request, approvals } = find(words);
      return {
        body: { user_has_approved: approvals.has(person.id), user_can_approve: request.author?.id !== person.id },
      };
    },
    'POST /projects/{id}/merge_requests/{iid}/approve': ({ words, person }) => {
      const kept = find(words);
      kept.approvals.add(person.id);
      say(kept, person, 'approved this merge request', true);
      return { status: 201, body: {} };
    },
    'POST /projects/{id}/merge_requests/{iid}/unapprove': ({ words, person }) => {
      const kept = find(words);
      kept.approvals.delete(person.id);
      say(kept, person, 'unapproved this merge request', true);
      return { status: 201, body: {} };
    },
    'GET /projects/{id}/merge_requests/{iid}/discussions': ({ words, query }) => {
      const { discussions } = find(words);
      const [size, page] = [Number(query.get('per_page') ?? 20), Number(query.get('page') ?? 1)];
      // Rounded up to include a last page that isn't full: 5 discussions at 2 per page make 3
      // pages.
      const pages = Math.ceil(discussions.length / size);
      return {
        headers: { 'x-next-page': page < pages ? String(page + 1) : '', 'x-total-pages': String(pages) },
        body: discussions.slice(size * (page - 1), size * page),
      };
    },
    'POST /projects/{id}/merge_requests/{iid}/discussions': ({ words, body, person }) => ({
      status: 201,
      body: say(find(words), person, body.body),
    }),
    'POST /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes': ({ words, body, person }) => {
      const note = { id: (lastId += 1), body: body.body, author: person, system: false, created_at: now() };
      findNote({ words }).discussion?.notes.push(note);
      return { status: 201, body: note };
    },
    'PUT /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}': ({ words, body }) => {
      const { discussion, index } = findNote({ words });
      const note = { ...discussion?.notes[index], body: body.body };
      discussion?.notes.splice(index, 1, note);
      return { body: note };
    },
    'DELETE /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}': ({ words }) => {
      const { discussion, index } = findNote({ words });
      discussion?.notes.splice(index, 1);
      // A discussion goes with its last note, so that none is listed without notes.
      if (discussion?.notes.length === 0) {
        const { discussions } = find(words);
        discussions.splice(discussions.indexOf(discussion), 1);
      }
      return { status: 204 };
    },
  };
  return routes as never;
};
