import type { SecureContextOptions } from 'node:tls';
import { Agent, type Dispatcher, errors, ProxyAgent } from 'undici';
import type { ServiceContext } from '../../formats/databases/service.ts';
import { trustSystemCertificates } from '../http/systemCertificates.ts';
import { createConnectionFailure, getConnectTime, getMessage } from './serviceFailures.ts';

export interface ServerRequest {
  readonly method?: string;
  /**
   * The path with its query, if it replaces that of the address: in an address "a/../b" means "b", but S3 may have a
   * file with that name.
   */
  readonly path?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Uint8Array | undefined;
}

export interface ServerAnswer {
  readonly statusCode: number;
  readonly headers: Dispatcher.ResponseData['headers'];
  readonly body: Uint8Array;
}

/**
 * Returns responses of any status. If there is no complete response within the session's time limit, it fails with a
 * sentence.
 */
export type SendRequest = (address: string, request?: ServerRequest) => Promise<ServerAnswer>;

/** In milliseconds. An address that never answers is probably wrong, however long a query may take. */
const timeForFirstAnswer = 30_000;

/** Creates a function for HTTP requests of a service, through the person's proxy. */
export const createServerRequests = async (
  { findProxy, settings }: ServiceContext,
  certificates?: SecureContextOptions,
) => {
  trustSystemCertificates();
  const timeout = settings.queryRequestTimeout;
  const tls = { timeout: getConnectTime(timeout), ...certificates };
  const dispatchers = new Map<string, Promise<Dispatcher>>();
  /** The open dispatchers, each with its proxy. */
  const opened = new Map<Dispatcher, string | undefined>();
  /** Addresses that have answered before. */
  const known = new Set<string>();
  const createDispatcher = async (origin: string, wasRefused: boolean): Promise<Dispatcher> => {
    const proxy = await findProxy(origin, wasRefused);
    if (wasRefused && !proxy) throw createConnectionFailure('The proxy wants a login, and has none that it accepts.');

    const dispatcher = proxy
      ? new ProxyAgent({ uri: proxy, requestTls: tls, connectTimeout: tls.timeout })
      : new Agent({ connect: tls });
    opened.set(dispatcher, proxy && new URL(proxy).host);
    return dispatcher;
  };

  const send: SendRequest = async (address, sent = {}) => {
    const { origin, host, pathname, search } = new URL(address);
    const opening = dispatchers.get(origin) ?? createDispatcher(origin, false);
    dispatchers.set(origin, opening);
    const dispatcher = await opening;
    const headersTimeout = known.has(origin) ? timeout : Math.min(timeout, timeForFirstAnswer);
    const signal = AbortSignal.timeout(timeout);
    try {
      const { statusCode, headers, body } = await dispatcher.request({
        method: 'GET',
        path: pathname + search,
        ...sent,
        origin,
        headersTimeout,
        signal,
      });
      known.add(origin);
      return { statusCode, headers, body: await body.bytes() };
    } catch (error) {
      if (signal.aborted || error instanceof errors.HeadersTimeoutError) {
        const seconds = (signal.aborted ? timeout : headersTimeout) / 1000;
        throw createConnectionFailure(`${host} gave no answer for ${seconds} seconds.`);
      }
      const way = opened.get(dispatcher) ? ` through the proxy ${opened.get(dispatcher)}` : '';
      if (!getMessage(error).includes('(407)'))
        throw createConnectionFailure(`${host} can’t be reached${way}: ${getMessage(error)}`);

      // Many requests may be refused at once, but the person is only asked for the first.
      if (dispatchers.get(origin) === opening) dispatchers.set(origin, createDispatcher(origin, true));
      return send(address, sent);
    }
  };
  const close = async (): Promise<void> =>
    void (await Promise.allSettled([...opened.keys()].map((dispatcher) => dispatcher.destroy())));
  return { send, close };
};
