import type { Response } from 'undici';
import { parseJsonText } from '../../common/parseJson.ts';

/** The error of a request that the server answered with a status other than success. */
export interface HttpResponseError extends Error {
  readonly status: number;
  readonly statusText: string;
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  /** The server's explanation: JSON data, or a text. */
  readonly body: unknown;
}

export const isResponseError = (error: unknown): error is HttpResponseError =>
  error instanceof Error && 'status' in error && 'statusText' in error;

export const createResponseError = async (response: Response): Promise<HttpResponseError> => {
  const { status, statusText, url, headers } = response;
  const text = await readBeginning(response).catch(() => '');
  const message = `Invalid response with code ${status} returned.\nURL: ${url}\nBody: \n ${text.slice(0, 2500)}...`;
  return Object.assign(new Error(message), {
    status,
    statusText,
    url,
    headers: Object.fromEntries(headers),
    body: parseBody(text),
  });
};

/** The largest explanation in bytes, since a foreign server could send an endless one. */
const longestExplanation = 1 << 20;

const readBeginning = async ({ body }: Response): Promise<string> => {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of (body ?? []) as AsyncIterable<Uint8Array>) {
    pieces.push(piece);
    size += piece.length;
    if (size > longestExplanation) break;
  }
  return new TextDecoder().decode(Buffer.concat(pieces));
};

/** The largest answer in bytes, after it was unpacked: a few bytes of a compressed one can become endless. */
const longestAnswer = 256 << 20;

export const readText = async ({ body, url }: Response): Promise<string> => {
  const decoder = new TextDecoder();
  let text = '';
  let size = 0;
  for await (const piece of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += piece.length;
    if (size > longestAnswer) throw new Error(`The answer is too large.\nURL: ${url}`);
    text += decoder.decode(piece, { stream: true });
  }
  return text + decoder.decode();
};

export const parseBody = (text: string): unknown => (text === '' ? undefined : parseJsonText(text));
