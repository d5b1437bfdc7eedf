import { randomUUID } from 'node:crypto';
import { createWriteStream, existsSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Response } from 'undici';
import { toNetworkError } from '../../workers/http/networkError.ts';
import type { HttpClient, HttpOptions } from './httpClient.ts';

export interface Progress {
  readonly received: number;
  /** Absent where the server doesn't tell it. */
  readonly total?: number;
}

export interface DownloadOptions extends HttpOptions {
  readonly http: Pick<HttpClient, 'open'>;
  readonly address: string;
  readonly folder: string;
  readonly onProgress?: (progress: Progress) => void;
}

/** Saves a file under the name that the server gives it, and tells the path. What breaks off leaves nothing behind. */
export const download = async ({ http, address, folder, onProgress, ...options }: DownloadOptions): Promise<string> => {
  const response = await http.open(address, options);
  const unfinished = join(folder, `.${randomUUID()}.download`);
  try {
    if (response.body) {
      await pipeline(Readable.fromWeb(response.body), countBytes(response, onProgress), createWriteStream(unfinished));
    }
    const path = findFreePath(folder, getFileName(response));
    await rename(unfinished, path);
    return path;
  } catch (error) {
    await rm(unfinished, { force: true });
    throw toNetworkError(error, address);
  }
};

const countBytes = (response: Response, onProgress: DownloadOptions['onProgress']) => {
  // What arrives compressed is counted as it is unpacked, and the length says nothing about that.
  const length = response.headers.has('content-encoding') ? undefined : response.headers.get('content-length');
  const total = length ? { total: Number(length) } : {};
  let received = 0;
  return async function* count(chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      received += chunk.length;
      onProgress?.({ received, ...total });
      yield chunk;
    }
  };
};

/** The server's word for it is only a name, never a path. */
const getFileName = ({ headers, url }: Response): string => {
  const disposition = headers.get('content-disposition') ?? '';
  const [, encoded] = /filename\*=UTF-8''([^;]+)/i.exec(disposition) ?? [];
  const [, quoted] = /filename="?([^";]+)/i.exec(disposition) ?? [];
  const name = encoded ? decode(encoded) : (quoted ?? decode(new URL(url).pathname));
  return (
    basename(name.replaceAll('\\', '/'))
      .replace(/^\.+/, '')
      .replace(/[<>:"|?*\p{Cc}]/gu, '_') || 'download'
  );
};

/** "100%.zip" is a name, too. */
const decode = (name: string): string => {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
};

const findFreePath = (folder: string, fileName: string): string => {
  const { name, ext } = parse(fileName);
  let path = join(folder, fileName);
  for (let number = 2; existsSync(path); number++) path = join(folder, `${name} (${number})${ext}`);
  return path;
};
