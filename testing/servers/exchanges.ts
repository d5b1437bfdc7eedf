import { createServer, type IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { parseJsonText } from '../../common/parseJson.ts';
import type { PathWords, Route } from '../../main/git/providers/routes.ts';
import { listen, type TestServer } from './listen.ts';

/** A request that a client must send, and its answer. */
export interface Exchange {
  readonly asked: Asked;
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly answer: unknown;
}

interface Asked {
  /** "GET /projects?page=2" */
  readonly line: string;
  readonly body?: unknown;
}

type Known<Of, Member extends keyof Route> = Of extends Route ? Of[Member] : never;

type PartOf<Value> = Value extends readonly (infer Item)[]
  ? readonly PartOf<Item>[]
  : Value extends object
    ? { readonly [Key in keyof Value]?: PartOf<Value[Key]> }
    : Value;

type PathWord = string | number | readonly string[];

interface Given<Name extends string, Of> {
  /** Parameters in the path. A list represents several parts. */
  readonly path?: Partial<Record<PathWords<Name>, PathWord>>;
  readonly query?: Known<Of, 'query'>;
  readonly body?: Known<Of, 'body'>;
  /** The fields of a form, in which files are replaced by their texts. */
  readonly form?: { readonly [Field in keyof Known<Of, 'form'>]: string };
  /** The part of the answer that the client reads. */
  readonly answer?: PartOf<Known<Of, 'answer'>>;
  /**
   * Answers that aren't described: the text of a file, the reason of a refusal, or a function of the request's body.
   */
  readonly raw?: string | object | ((body: unknown) => Promise<object>);
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
}

/**
 * Creates exchanges with types from the provider's own description, so unknown requests and wrong answers don't
 * compile.
 *
 * @param words those of a path that are the same each time
 */
export const exchangesOf =
  <Routes>(words: Readonly<Record<string, string>>) =>
  <Name extends keyof Routes & string>(name: Name, given: Given<Name, Routes[Name]> = {}): Exchange => {
    const known: Readonly<Record<string, PathWord | undefined>> = { ...words, ...given.path };
    const path = name.replace(/\{(\w+)\}/g, (_, word: string) =>
      [known[word] ?? word].flat().map(encodeURIComponent).join('/'),
    );
    return {
      asked: {
        line: path + describeQuery(Object.entries(given.query ?? {})),
        ...(given.body !== undefined && { body: given.body }),
        ...(given.form !== undefined && { body: given.form }),
      },
      status: given.status ?? 200,
      headers: given.headers ?? {},
      answer: given.raw ?? given.answer,
    };
  };

const describeQuery = (entries: readonly (readonly [string, unknown])[]): string => {
  const words = entries.map(([key, value]) => `${key}=${String(value)}`).toSorted();
  return words.length > 0 ? `?${words.join('&')}` : '';
};

/** Returns the data of a request, or the fields of a form with the texts of its files. */
export const readBody = async (request: IncomingMessage): Promise<unknown> => {
  const type = request.headers['content-type'] ?? '';
  const content = await buffer(request);
  if (!type.startsWith('multipart/')) return parseJsonText(content.toString()) || undefined;
  const form = await new Response(new Uint8Array(content), { headers: { 'content-type': type } }).formData();
  const fields = [...form].map(async ([name, value]) => [name, typeof value === 'string' ? value : await value.text()]);
  return Object.fromEntries(await Promise.all(fields));
};

export interface ExchangeServer extends TestServer {
  readonly expected: readonly Asked[];
  /** The requests in the order of the exchanges. A missing one is undefined, and unexpected ones come last. */
  readonly asked: readonly (Asked | undefined)[];
  /** All "Authorization" headers of the requests. */
  readonly credentials: ReadonlySet<string>;
}

/**
 * Starts a server that answers each of the exchanges once. Simultaneous requests may arrive in any order.
 *
 * @param pathBefore stands before the path of every exchange
 */
export const playExchanges = async (exchanges: readonly Exchange[], pathBefore = ''): Promise<ExchangeServer> => {
  const expected = exchanges.map(({ asked }) => asked);
  const asked: (Asked | undefined)[] = exchanges.map(() => undefined);
  const credentials = new Set<string>();

  const findWaiting = (line: string): number => {
    const isWaiting = ({ line: wanted }: Asked, index: number) => !asked[index] && wanted === line;
    const hasPath = ({ line: wanted }: Asked, index: number) =>
      !asked[index] && wanted.replace(/\?.*/, '') === line.replace(/\?.*/, '');
    const exact = expected.findIndex(isWaiting);
    return exact >= 0 ? exact : expected.findIndex(hasPath);
  };
  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '', 'http://any');
    const path = url.pathname.startsWith(pathBefore) ? url.pathname.slice(pathBefore.length) : url.pathname;
    const line = `${request.method} ${path}${describeQuery([...url.searchParams])}`;
    const body = await readBody(request);
    credentials.add(request.headers.authorization ?? '');

    const index = findWaiting(line);
    const { status, headers, answer } = exchanges[index] ?? { status: 500, headers: {}, answer: undefined };
    const isLive = typeof answer === 'function';
    asked[index >= 0 ? index : asked.length] = { line, ...(body !== undefined && !isLive && { body }) };
    const given: unknown = isLive ? await answer(body) : answer;
    response.writeHead(status, headers).end(typeof given === 'string' ? given : JSON.stringify(given));
  });
  return { ...(await listen(server)), expected, asked, credentials };
};
