import { STATUS_CODES } from 'node:http';
import { setTimeout } from 'node:timers/promises';
import { isAddress } from '../../common/address.ts';
import { createTextHider } from '../../common/log/hideTexts.ts';
import { tryParseJson } from '../../common/parseJson.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import type { SendRequest, ServerAnswer, ServerRequest } from '../databases/serverRequests.ts';

export interface RegistryAnswer extends Pick<ServerAnswer, 'headers'> {
  readonly text: string;
  /** Nothing if the text isn't JSON. */
  readonly json: unknown;
}

interface RegistryAddress {
  /** The address as the person typed it. */
  readonly path: string | undefined;
  readonly send: SendRequest;
  readonly getAuthorization?: () => Promise<string | undefined> | string | undefined;
}

/** Sends requests below one address. A refusal becomes an error with the server's reason and `status`. */
export const createRegistryRequests = ({ path = '', send, getAuthorization }: RegistryAddress) => {
  const base = toBaseAddress(path);

  return async (below: string, { headers, ...more }: ServerRequest = {}): Promise<RegistryAnswer> => {
    const authorization = await getAuthorization?.();
    const answer = await sendPatiently(send, `${base}/${below}`, {
      ...more,
      headers: { 'content-type': 'application/json', ...(authorization && { authorization }), ...headers },
    });
    const text = new TextDecoder().decode(answer.body);
    const json = tryParseJson(text);
    if (answer.statusCode < 300) return { headers: answer.headers, text, json };

    const status = `${answer.statusCode} ${STATUS_CODES[answer.statusCode] ?? ''}`.trim();
    const said = describeRedirect(answer, base) ?? getErrorMessage(json);
    // The session hides passwords from messages, but doesn't know the token that was issued for one, nor its form in a
    // header.
    const reason = createTextHider(authorization?.split(' ').slice(-1) ?? [])(said);
    throw Object.assign(new Error(reason ? `${reason} (${status})` : status), { status: answer.statusCode, reason });
  };
};

/** Servers in the cloud limit the number of requests per second, and a person may choose hundreds of subjects. */
const sendPatiently = async (send: SendRequest, address: string, request: ServerRequest): Promise<ServerAnswer> => {
  for (let attempt = 1; ; attempt++) {
    const answer = await send(address, request);
    const seconds = Number(answer.headers['retry-after']);
    const isBusy = answer.statusCode === 429 || (answer.statusCode === 503 && seconds > 0);
    if (!isBusy || attempt > 5) return answer;
    await setTimeout(Math.min(seconds || attempt, 10) * 1000);
  }
};

export const toBaseAddress = (path: string): string => {
  const url = URL.parse(isAddress(path) ? path : `https://${path}`);
  if (!url) throw new Error('The address of the server is missing, or is no address.');
  return url.origin + url.pathname.replace(/\/+$/, '');
};

/** Describes a redirect to another server, to which the login isn't sent: mostly from http to https. */
const describeRedirect = ({ statusCode, headers }: ServerAnswer, base: string): string | undefined => {
  const next = statusCode < 400 ? URL.parse(String(headers['location']), base)?.origin : undefined;
  return next && next !== new URL(base).origin ? `The server sends this on to ${next}. Try that address.` : undefined;
};

const getErrorMessage = (body: unknown): string | undefined => {
  if (!isRecord(body)) return undefined;
  const { error, message, reason, userMessage, description = body['error_description'] } = body;
  const inner = isRecord(error) ? error : { error };
  return [inner['message'], message, reason, userMessage, description, inner['error']].map(textOf).find(Boolean);
};

export const getStatus = (error: unknown): unknown => (error as { readonly status?: unknown }).status;

/** A wrong address may lead to a web page with the status "OK". */
export const noRegistry = 'The server answers, but not as a schema registry. Check the address.';

export const toList = (value: unknown): readonly string[] => {
  if (!Array.isArray(value)) throw new Error(noRegistry);
  return value.map(String);
};

export const encodePath = (path: string): string => path.split('/').map(encodeURIComponent).join('/');
