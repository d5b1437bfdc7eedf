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
  /** In bytes. A server may send without end. */
  readonly limit: number;
  readonly onProgress?: (progress: Progress) => void;
}

/** Into memory: so however it ends, it leaves nothing behind. */
export const download = async ({ http, address, limit, onProgress, ...options }: DownloadOptions): Promise<Buffer> => {
  const { headers, body } = await http.open(address, options);
  // What arrives compressed is counted as it is unpacked, and the length says nothing about that.
  const total = headers.has('content-encoding') ? 0 : Number(headers.get('content-length'));
  const pieces: Uint8Array[] = [];
  let received = 0;
  try {
    for await (const piece of body ?? []) {
      pieces.push(piece);
      received += piece.length;
      if (Math.max(received, total) > limit) throw new Error(`The download is too large.\nURL: ${address}`);
      onProgress?.({ received, ...(total > 0 && { total }) });
    }
  } catch (error) {
    throw toNetworkError(error, address);
  }
  return Buffer.concat(pieces);
};
