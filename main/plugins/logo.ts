import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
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
export const fetchLogo = async (http: Pick<HttpClient, 'open'>, folder: string): Promise<string | undefined> => {
  try {
    const { body } = await http.open(`${folder}/${logoFile}`, { timeout: 5000 });
    let picture = Buffer.alloc(0);
    for await (const piece of body ?? []) {
      picture = Buffer.concat([picture, piece]);
      if (picture.length > largestLogo) return undefined;
    }
    return toAddress(picture);
  } catch {
    return undefined;
  }
};

const toAddress = (picture: Buffer): string => `data:image/png;base64,${picture.toString('base64')}`;
