import { toNetworkError } from '../../workers/http/networkError.ts';
import type { HttpClient, HttpOptions } from './httpClient.ts';

export interface Progress {
  readonly received: number;
  /** Undefined if the server doesn't send the size. */
  readonly total?: number;
}

export interface DownloadOptions extends HttpOptions {
  readonly http: Pick<HttpClient, 'open'>;
  readonly address: string;
  /** The largest size in bytes, since a server could send data without end. */
  readonly limit: number;
  readonly onProgress?: (progress: Progress) => void;
}

/** Downloads a file into memory, so that a failure leaves no files behind. */
export const download = async ({ http, address, limit, onProgress, ...options }: DownloadOptions): Promise<Buffer> => {
  const { headers, body } = await http.open(address, options);
  // Compressed data is counted after it was unpacked, but the length in the header is the compressed one.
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
