import { getCACertificates } from 'node:tls';
import {
  Agent,
  fetch,
  FormData as OwnFormData,
  ProxyAgent,
  type Dispatcher,
  type RequestInit,
  type Response,
} from 'undici';
import type { ProxySetting } from '../../common/channels/proxy.ts';
import { getText } from '../../config/texts/getText.ts';
import { toNetworkError } from '../../workers/http/networkError.ts';
import { trustSystemCertificates } from '../../workers/http/systemCertificates.ts';
import type { Settings } from '../settings/settings.ts';
import type { Windows } from '../window/windows.ts';
import { findProxy } from './findProxy.ts';
import { createProxyLogins, type Credentials, type ProxyLogins } from './proxyLogins.ts';
import { createRequestRedirects, type RequestRedirects } from './redirects.ts';
import { createResponseError, readText, isResponseError, parseBody } from './responses.ts';

/** All requests of windows, plugins and services go through this client, and so through the person's proxy. */
export interface HttpClient {
  get<Body = unknown>(address: string, options?: HttpOptions): Promise<HttpAnswer<Body>>;
  head(address: string, options?: HttpOptions): Promise<HttpAnswer<undefined>>;
  post<Body = unknown>(address: string, body?: HttpBody, options?: HttpOptions): Promise<HttpAnswer<Body>>;
  put<Body = unknown>(address: string, body?: HttpBody, options?: HttpOptions): Promise<HttpAnswer<Body>>;
  patch<Body = unknown>(address: string, body?: HttpBody, options?: HttpOptions): Promise<HttpAnswer<Body>>;
  remove<Body = unknown>(address: string, body?: HttpBody, options?: HttpOptions): Promise<HttpAnswer<Body>>;
  /** Returns large answers as a stream. Like the other methods, it rejects when the status isn't a success. */
  open(address: string, options?: HttpOptions): Promise<Response>;
  findProxy(address: string): Promise<string | undefined>;
  readonly logins: ProxyLogins;
  readonly redirects: RequestRedirects;
}

export interface HttpOptions {
  readonly headers?: Readonly<Record<string, string>>;
  /** Milliseconds until the answer must be complete. */
  readonly timeout?: number;
  readonly signal?: AbortSignal;
  /** Redirects aren't followed, but fail like any other status that isn't a success. */
  readonly redirect?: 'manual';
  /** In PEM form: the certificate authority of a server inside a company, trusted beside those of the system. */
  readonly certificateAuthority?: string;
}

/** Records and lists are sent as JSON; texts, bytes and forms as they are. */
type HttpBody = string | Uint8Array<ArrayBuffer> | URLSearchParams | FormData | object;

export interface HttpAnswer<Body> {
  /** The parsed JSON, or the text if it isn't JSON. */
  readonly body: Body;
  readonly headers: Pick<Headers, 'get'>;
}

interface ClientSources {
  readonly settings: Pick<Settings, 'get' | 'getSecret' | 'setSecret'>;
  readonly windows: Pick<Windows, 'find'>;
}

export const createHttpClient = ({ settings, windows }: ClientSources): HttpClient => {
  const logins = createProxyLogins({ settings, windows });
  const redirects = createRequestRedirects();
  const getSetting = () => (settings.get('proxy') ?? { type: 'system' }) as ProxySetting;

  const send = async (address: string, request: RequestInit, options: HttpOptions): Promise<Response> => {
    const target = redirects.apply(address);
    const proxy = await findProxy(getSetting(), target);
    let login = proxy === undefined ? undefined : logins.find(proxy);
    for (;;) {
      const dispatcher = getDispatcher({ proxy, login, certificateAuthority: options.certificateAuthority });
      try {
        const response = await fetch(target, { ...request, signal: getLimit(options), dispatcher });
        if (!response.ok) throw await createResponseError(response);
        return response;
      } catch (error) {
        if (!proxy || isResponseError(error)) throw toNetworkError(error, target);
        const failure = toNetworkError(error, target);
        if (unreachable.has(Reflect.get(failure, 'code'))) throw createProxyError(proxy, failure);
        if (!isLoginWanted(error)) throw failure;
        login = await logins.ask(proxy, login);
        if (!login) throw createLoginError(proxy);
      }
    }
  };

  const open = (address: string, options: HttpOptions = {}, method = 'GET', body?: HttpBody): Promise<Response> => {
    const { content, headers } = toContent(body);
    const request: RequestInit = {
      method,
      redirect: options.redirect ?? 'follow',
      headers: { ...headers, ...options.headers },
      ...(content !== undefined && { body: content }),
    };
    return send(address, request, options);
  };

  const withBody =
    (method: string) =>
    async <Body>(address: string, body?: HttpBody, options?: HttpOptions): Promise<HttpAnswer<Body>> => {
      const response = await open(address, options, method, body);
      const text = await readText(response).catch((error: unknown) => {
        throw toNetworkError(error, address);
      });
      return { body: parseBody(text) as Body, headers: response.headers };
    };
  const withoutBody = (method: string) => {
    const ask = withBody(method);
    return <Body>(address: string, options?: HttpOptions) => ask<Body>(address, undefined, options);
  };

  return {
    get: withoutBody('GET'),
    head: withoutBody('HEAD'),
    post: withBody('POST'),
    put: withBody('PUT'),
    patch: withBody('PATCH'),
    remove: withBody('DELETE'),
    open: (address, options) => open(address, options),
    findProxy: (address) => findProxy(getSetting(), address),
    logins,
    redirects,
  };
};

/** Each attempt gets the full time, since a person may look for a password longer than any server takes to answer. */
const getLimit = ({ signal, timeout }: HttpOptions): AbortSignal =>
  AbortSignal.any([...(signal ? [signal] : []), ...(timeout === undefined ? [] : [AbortSignal.timeout(timeout)])]);

const toContent = (
  body: HttpBody | undefined,
): { content?: NonNullable<RequestInit['body']>; headers?: Record<string, string> } => {
  if (body === undefined) return {};
  if (body instanceof FormData) return { content: toOwnForm(body) };
  const isReady = typeof body === 'string' || [Uint8Array, URLSearchParams].some((kind) => body instanceof kind);
  if (isReady) return { content: body as NonNullable<RequestInit['body']> };
  return { content: JSON.stringify(body), headers: { 'content-type': 'application/json' } };
};

/** The library only accepts its own class for forms. */
const toOwnForm = (given: FormData): OwnFormData => {
  const form = new OwnFormData();
  for (const [name, value] of given) {
    if (typeof value === 'string') form.append(name, value);
    else form.append(name, value, value.name);
  }
  return form;
};

interface DispatcherSettings {
  readonly proxy: string | undefined;
  readonly login: Credentials | undefined;
  readonly certificateAuthority: string | undefined;
}

/** One dispatcher for each way to a server, so that connections are used again. */
const getDispatcher = ({ proxy, login, certificateAuthority: ca }: DispatcherSettings): Dispatcher => {
  const key = JSON.stringify([proxy, login?.username, login?.password, ca]);
  const known = dispatchers.get(key);
  if (known) return known;

  trustSystemCertificates();
  const tls = ca === undefined ? {} : { ca: [...getCACertificates('default'), ca] };
  const token = login && `Basic ${Buffer.from(`${login.username}:${login.password}`).toString('base64')}`;
  const made = proxy
    ? new ProxyAgent({ uri: proxy, requestTls: tls, ...(token && { token }) })
    : new Agent({ connect: tls });
  dispatchers.set(key, made);
  return made;
};
const dispatchers = new Map<string, Dispatcher>();

/** The library only reports this in the message, which differs between http and https. */
const isLoginWanted = (error: unknown): boolean =>
  error instanceof Error && (/\(407\)/.test(error.message) || isLoginWanted(error.cause));

/** With a proxy, only the proxy itself is called. An unreachable server is reported by the proxy's answer. */
const unreachable: ReadonlySet<unknown> = new Set([
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'UND_ERR_CONNECT_TIMEOUT',
]);

const createProxyError = (proxy: string, cause: Error): Error => {
  const { hostname: host, port } = new URL(proxy);
  const message = getText('MODAL_WINDOW___PROXY_CONNECTION_ERROR_MESSAGE', { host, port });
  return Object.assign(new Error(message, { cause }), { code: Reflect.get(cause, 'code') as string });
};

const createLoginError = (proxy: string): Error => {
  const { hostname: host, port } = new URL(proxy);
  const message = getText('MODAL_WINDOW___PROXY_AUTHENTICATION_REQUIRED_MESSAGE', { host, port });
  return Object.assign(new Error(message), { code: 'PROXY_LOGIN' });
};
