import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { download } from '../http/download.ts';
import type { HttpClient } from '../http/httpClient.ts';

// A window gets a logo as an address that holds the picture: it reads no folder, and asks no server by itself.
// Most plugins have none.

const logoFile = 'logo.png';
const largestLogo = 500_000;

export const readLogo = (folder: string): string | undefined => {
  const path = join(folder, logoFile);
  try {
    const file = statSync(path);
    return file.isFile() && file.size <= largestLogo ? toAddress(readFileSync(path)) : undefined;
  } catch {
    return undefined;
  }
};

/** The list of plugins waits for it, so it hasn't long. */
export const fetchLogo = (http: Pick<HttpClient, 'open'>, folder: string): Promise<string | undefined> =>
  download({ http, address: `${folder}/${logoFile}`, limit: largestLogo, timeout: 5000 }).then(
    toAddress,
    () => undefined,
  );

const toAddress = (picture: Buffer): string => `data:image/png;base64,${picture.toString('base64')}`;
