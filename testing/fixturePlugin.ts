import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { zipSync, type Zippable } from 'fflate';

export const fixtureFolder = join(import.meta.dirname, '../config/plugins/fixture');

interface Differences {
  readonly name?: string;
  readonly version?: string;
  /** The versions of the application that it is for. */
  readonly engines?: string;
  /** Code hosts put all files of an archive into one folder. */
  readonly inFolder?: string;
  readonly files?: Zippable;
}

/** The archive of a small relational plugin, as people download it. */
export const zipFixturePlugin = ({
  inFolder = '',
  files = {},
  name,
  version,
  engines,
}: Differences = {}): Uint8Array => {
  const paths = readdirSync(fixtureFolder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  const content: Zippable = Object.fromEntries(
    paths.map((entry) => {
      const path = join(entry.parentPath, entry.name);
      return [inFolder + path.slice(fixtureFolder.length + 1).replaceAll('\\', '/'), readFileSync(path)];
    }),
  );
  const packageFile = JSON.parse(readFileSync(join(fixtureFolder, 'package.json'), 'utf8')) as object;
  const changed = {
    ...packageFile,
    ...(name && { name }),
    ...(version && { version }),
    ...(engines && { engines: { quorvelan: engines } }),
  };
  return zipSync({
    ...content,
    [`${inFolder}package.json`]: new TextEncoder().encode(JSON.stringify(changed)),
    ...files,
  });
};
