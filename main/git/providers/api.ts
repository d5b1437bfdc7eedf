/*
 * Turns route names such as "GET /{organization}/_apis/ConnectionData" into HTTP requests to one
 * server. createApi binds an address and headers, and returns a function that also carries
 * getText. A call fills in the path and the query, joins the connection's headers with those of
 * the request, and picks the method of the HTTP client from the first word of the name. The route
 * types exist only while compiling. getText goes through download instead, with limits of its own
 * for time and size.
 */
import { download, type DownloadOptions } from '../../http/download.ts';
import type { HttpAnswer, HttpClient, HttpOptions } from '../../http/httpClient.ts';
import type { PathWords, Route } from './routes.ts';
import { createPageError, isWebPage } from './webPage.ts';

/**
 * Sends requests to a provider. All parts of a path are encoded, so that names of files or branches can't change it.
 */
export interface Api<Routes> {
  <Name extends keyof Routes & string>(
    name: Name,
    ...words: WordsOf<Name, Routes[Name]>
  ): Promise<HttpAnswer<AnswerOf<Routes[Name]>>>;
  /** Returns the text of a file, even if it is JSON. */
  getText<Name extends keyof Routes & `GET ${string}`>(
    name: Name,
    ...words: WordsOf<Name, Routes[Name]>
  ): Promise<string>;
}

type AnswerOf<Known> = Known extends Route ? Known['answer'] : never;

/**
 * Where PathWords gives never, the request can be left out. Otherwise it is required, with a value
 * for each word, so a forgotten one doesn't compile.
 */
type WordsOf<Name extends string, Known> = [PathWords<Name>] extends [never]
  ? [words?: RequestOf<Known>]
  : [words: RequestOf<Known> & { readonly path: Readonly<Record<PathWords<Name>, PathWord>> }];

/** A part of a path. A list represents several parts. */
type PathWord = string | number | readonly string[];

interface RequestOf<Known> extends Pick<HttpOptions, 'headers' | 'timeout'> {
  /** Parameters that are undefined aren't sent. */
  readonly query?: Known extends { query?: infer Query } ? Query : never;
  readonly body?: Known extends { body?: infer Body } ? Body : never;
  readonly form?: Known extends { form?: infer Form } ? Form : never;
}

export interface ApiOptions extends Pick<HttpOptions, 'certificateAuthority' | 'timeout'> {
  readonly http: HttpClient;
  /** The server's address, without a slash at the end. */
  readonly address: string;
  readonly headers: Readonly<Record<string, string>>;
}

interface AnyRequest extends Pick<HttpOptions, 'headers' | 'timeout'> {
  readonly path?: Readonly<Record<string, PathWord>>;
  readonly query?: object;
  readonly body?: object;
  readonly form?: object;
}

export const createApi = <Routes>({ http, address, ...connection }: ApiOptions): Api<Routes> => {
  const toAddress = (route: string, { path = {}, query = {} }: AnyRequest) =>
    address + route.replace(/\{(\w+)\}/g, (_, word: string) => encodePath(path[word])) + toQuery(query);
  // The request's headers win over the connection's, but only if both are spelled alike, since the
  // keys of an object differ by case. The time limit is the request's, else the connection's, else
  // `longest`.
  const toOptions = ({ headers, timeout = connection.timeout }: AnyRequest, longest = usualTimeout) => ({
    ...connection,
    headers: { ...connection.headers, ...headers },
    timeout: timeout ?? longest,
  });

  const send = (name: string, request: AnyRequest): Promise<HttpAnswer<unknown>> => {
    const [method = '', route = ''] = name.split(' ');
    const body = request.form ? toFormData(request.form) : request.body;
    const target = toAddress(route, request);
    const options = toOptions(request);
    switch (method) {
      case 'GET':
        return http.get(target, options);
      case 'HEAD':
        return http.head(target, options);
      case 'POST':
        return http.post(target, body, options);
      case 'PUT':
        return http.put(target, body, options);
      case 'PATCH':
        return http.patch(target, body, options);
      case 'DELETE':
        return http.remove(target, body, options);
      default:
        throw new Error(`No provider answers to "${name}"`);
    }
  };
  const ask = async (name: string, request: AnyRequest = {}) => {
    const answer = await send(name, request);
    // A page in place of data counts as a failure, even if the request itself succeeded. getText
    // has no such check, since a file may well be HTML.
    if (isWebPage(answer.body)) throw createPageError(address);
    return answer;
  };
  const getText = (name: string, request: AnyRequest = {}) =>
    readFileText({ http, address: toAddress(name.replace('GET ', ''), request), ...toOptions(request, fileTimeout) });
  return Object.assign(ask, { getText }) as unknown as Api<Routes>;
};

/**
 * An empty name keeps its colon: a token alone is encoded as ":token".
 */
export const toBasicLogin = (name = '', secret = ''): string =>
  `Basic ${Buffer.from(`${name}:${secret}`).toString('base64')}`;

type LinkedFile = Pick<DownloadOptions, 'http' | 'address' | 'headers' | 'certificateAuthority' | 'timeout'>;

/**
 * The limit comes after the spread, so a caller can change the time but not the size. Bytes that
 * aren't valid UTF-8 become replacement characters instead of an error.
 */
export const readFileText = async (file: LinkedFile): Promise<string> =>
  new TextDecoder().decode(await download({ timeout: fileTimeout, ...file, limit: largestFile }));

/** Milliseconds. */
const usualTimeout = 30_000;
const fileTimeout = 300_000;
/** In bytes. */
const largestFile = 512 * 1024 * 1024;

/**
 * The list ['src', 'a b.ts'] becomes "src/a%20b.ts", while the single text 'src/a' stays one step,
 * "src%2Fa".
 */
const encodePath = (word: PathWord | undefined): string => {
  const steps = (typeof word === 'object' ? word : [String(word ?? '')]).map(encodeURIComponent);
  // Such a path leads to another resource, even if it is encoded.
  if (steps.some((step) => /(^|%2F)\.\.?(%2F|$)/.test(step))) throw new Error(`"${steps.join('/')}" names nothing.`);
  return steps.join('/');
};

const toFormData = (fields: object): FormData => {
  const form = new FormData();
  // FormData would turn undefined into the text "undefined".
  for (const [name, value] of Object.entries(fields)) if (value !== undefined) form.append(name, value);
  return form;
};

const toQuery = (query: object): string => {
  // Only undefined and null are dropped, while false and 0 are sent as texts: { $top: 26, x:
  // undefined } gives "?%24top=26".
  const given = Object.entries(query).flatMap(([name, value]) =>
    value === undefined || value === null ? [] : [[name, String(value)]],
  );
  const text = String(new URLSearchParams(Object.fromEntries(given)));
  return text && `?${text}`;
};
