import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { download } from '../http/download.ts';
import type { HttpClient } from '../http/httpClient.ts';

// Returns a logo as a data address, since windows can't read folders and don't send requests themselves. Most plugins
// have no logo.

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

/** The list of plugins waits for the logos, so the time is short. */
export const fetchLogo = (http: Pick<HttpClient, 'open'>, folder: string): Promise<string | undefined> =>
  download({ http, address: `${folder}/${logoFile}`, limit: largestLogo, timeout: 5000 }).then(
    toAddress,
    () => undefined,
  );

const toAddress = (picture: Buffer): string => `data:image/png;base64,${picture.toString('base64')}`;
