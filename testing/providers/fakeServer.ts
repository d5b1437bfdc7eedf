import { createServer } from 'node:http';
import type { Route } from '../../main/git/providers/routes.ts';
import { createTestRepository, type TestRepository } from '../gitRepository.ts';
import { serveRepository } from '../servers/gitServer.ts';
import { readBody } from '../servers/exchanges.ts';
import { listen } from '../servers/listen.ts';
import { createFakeFiles, type FakeFiles } from './fakeFiles.ts';
import { createProposals, people, type Person, type Proposals } from './proposals.ts';

/** An answer that replaces the normal one. */
export interface Refusal {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: object;
}

interface Asked<Body> {
  readonly words: Readonly<Record<string, string>>;
  readonly query: URLSearchParams;
  readonly body: Body;
  readonly person: Person;
  /** The address of this server. */
  readonly origin: string;
}

interface Answer<Body> {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: Body;
  /** The text of a file, instead of data. */
  readonly text?: string | undefined;
  /** The reason of a refusal, instead of data. */
  readonly reason?: string;
}

type Known<Of, Member extends keyof Route> = Of extends Route ? Of[Member] : never;
/** The fields of a form, in which files are replaced by their texts. */
type BodyOf<Of> = Of extends { readonly form: infer Form }
  ? { readonly [Field in keyof Form]: string }
  : NonNullable<Known<Of, 'body'>>;

export type PartOf<Value> = Value extends readonly (infer Item)[]
  ? readonly PartOf<Item>[]
  : Value extends object
    ? { readonly [Key in keyof Value]?: PartOf<Value[Key]> }
    : Value;

type FakeRoute = readonly [name: string, answer: (asked: Asked<never>) => Answer<unknown> | Promise<Answer<unknown>>];
interface Fake<Described> {
  readonly files: Readonly<Record<string, string>>;
  /** Matches the paths of the API. All others belong to git. */
  readonly api: RegExp;
  /** The path of the repository for git: "/shop/models.git". */
  readonly clonePath: string;
  /** The path of Ann's fork, which has the same branches. */
  readonly forkPath?: string;
  readonly createRoutes: (world: World<Described>) => readonly FakeRoute[];
}

interface World<Described> {
  readonly repository: TestRepository;
  readonly proposals: Proposals;
  readonly files: FakeFiles;
  /**
   * Adds a route. Its types come from the provider's published description, so unknown routes and wrong answers don't
   * compile.
   */
  readonly on: <Name extends keyof Described & string>(
    name: Name,
    answer: (asked: Asked<BodyOf<Described[Name]>>) => AnswerOf<Described[Name]> | Promise<AnswerOf<Described[Name]>>,
  ) => FakeRoute;
}

type AnswerOf<Of> = Answer<PartOf<Known<Of, 'answer'>>>;

/**
 * Imitates a hosting provider with a real repository, its pull requests, and access by git. Unknown requests get 404.
 * Any token or password that ends in "-ann" is Ann's, and one in "-bob" is Bob's.
 */
export const startFakeServer = async <Described>(fake: Fake<Described>) => {
  const { files, api, clonePath, forkPath = clonePath.replace('/shop/', '/ann/'), createRoutes } = fake;
  const repository = createTestRepository({ isBare: true, files });
  const proposals = createProposals(repository);
  const routes = createRoutes({
    repository,
    proposals,
    files: createFakeFiles(repository),
    on: (...route) => route,
  });
  const asked: string[] = [];
  /** Called for each request to the API, before its normal answer. */
  let interfere: (line: string) => Refusal | Promise<unknown> | undefined = () => undefined;

  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '', 'http://any');
    const person = findPerson(request.headers.authorization);
    if ([clonePath, forkPath].some((path) => url.pathname.startsWith(`${path}/`))) {
      if (!person) return void response.writeHead(401, { 'www-authenticate': 'Basic realm="git"' }).end();
      return void serveRepository(repository.folder, request, response);
    }
    const line = `${request.method} ${url.pathname.replace(api, '')}`;
    const body = ((await readBody(request)) ?? {}) as never;
    if (!api.test(url.pathname)) return void response.writeHead(404).end('{}');
    asked.push(line);
    const refusal = await interfere(line);
    if (isRefusal(refusal)) {
      return void response.writeHead(refusal.status, refusal.headers).end(JSON.stringify(refusal.body ?? {}));
    }
    if (!person) return void response.writeHead(401).end('{"message":"401 Unauthorized"}');

    for (const [name, answer] of routes) {
      const words = matchRoute(name, line);
      if (!words) continue;
      const answering = async () => answer({ words, query: url.searchParams, body, person, origin });
      const { status = 200, headers = {}, reason, text, ...given } = await answering().catch(toFailure);
      const written = reason === undefined ? given.body : { message: reason };
      return void response
        .writeHead(status, headers)
        .end(text ?? (written === undefined ? '' : JSON.stringify(written)));
    }
    response.writeHead(404).end('{"message":"404 Not Found"}');
  });

  const running = await listen(server);
  const origin = `http://${running.host}:${running.port}`;
  return {
    ...running,
    repository,
    proposals,
    origin,
    /** Returns the address for a clone, with a login in it. */
    getAddress: (username = 'ann', site = origin) =>
      `${site.replace('//', `//${username}:secret-${username}@`)}${clonePath}`,
    asked,
    interfere: (given: typeof interfere) => void (interfere = given),
    [Symbol.asyncDispose]: async () => {
      await running[Symbol.asyncDispose]();
      repository[Symbol.dispose]();
    },
  };
};

export type FakeServer = Awaited<ReturnType<typeof startFakeServer>>;

/** Returns an error in a route as the answer, so that the author of the test sees it. */
const toFailure = ({ message }: Error): Answer<unknown> => ({ status: 500, reason: message });

const isRefusal = (given: unknown): given is Refusal =>
  typeof given === 'object' && given !== null && 'status' in given;

const findPerson = (authorization = ''): Person | undefined => {
  const [, kind, given = ''] = /^(\w+) (.*)$/.exec(authorization) ?? [];
  const secret = kind === 'Basic' ? atob(given).replace(/^[^:]*:/, '') : given;
  return people.find(({ username }) => secret.endsWith(`-${username}`));
};

/**
 * Returns the parameters in the path if the request matches the route. Names of branches and files may contain slashes.
 */
const matchRoute = (name: string, line: string): Readonly<Record<string, string>> | undefined => {
  const pattern = name.replaceAll(
    /\{(\w+)\}/g,
    (_, word) => `(?<${word}>${['ref', 'path'].includes(word) ? '.*' : '[^/]+'})`,
  );
  const found = new RegExp(`^${pattern}$`).exec(line);
  return found
    ? Object.fromEntries(Object.entries(found.groups ?? {}).map(([word, step]) => [word, decodeURIComponent(step)]))
    : undefined;
};
