import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** In a plugin's folder, and in its repository. */
export const logoFile = 'logo.png';

const largestLogo = 500_000;

/** The logo of an installed plugin as an address that holds it: a window can't read the folder. */
export const readLogo = (folder: string): string | undefined => {
  const path = join(folder, logoFile);
  try {
    const file = statSync(path);
    return file.isFile() && file.size <= largestLogo
      ? `data:image/png;base64,${readFileSync(path, 'base64')}`
      : undefined;
  } catch {
    // Most plugins have none.
    return undefined;
  }
};
