import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { zipSync, type Zippable } from 'fflate';
import { buildTarget } from '../config/plugins/buildTarget.ts';
import { isPluginFile, type PluginConfigTree, readPluginTree } from '../config/plugins/pluginTree.ts';
import type { TargetConfigs } from '../config/target.ts';

export const examplePluginFolder = join(import.meta.dirname, '../examples/plainsql');

/** The files of the example plugin as one record. A test may change them before it builds a target. */
export const examplePluginTree: PluginConfigTree = readPluginTree(
  readdirSync(examplePluginFolder, { recursive: true, encoding: 'utf8' })
    .map((path) => path.replaceAll('\\', '/'))
    .filter(isPluginFile)
    .toSorted()
    .map((path) => ({ path, text: readFileSync(join(examplePluginFolder, path), 'utf8') })),
);

/** A relational target: "PLAINSQL". */
export const exampleTarget: TargetConfigs = buildTarget(examplePluginTree, examplePluginFolder);

interface Differences {
  readonly name?: string;
  readonly version?: string;
  /** The versions of the application with which it is compatible. */
  readonly engines?: string;
  /** The folder in the archive that contains all files, as code hosts create it. */
  readonly inFolder?: string;
  readonly files?: Zippable;
}

/** Creates the archive of the example plugin, as people download it. */
export const zipExamplePlugin = ({
  inFolder = '',
  files = {},
  name,
  version,
  engines,
}: Differences = {}): Uint8Array => {
  const paths = readdirSync(examplePluginFolder, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  const content: Zippable = Object.fromEntries(
    paths.map((entry) => {
      const path = join(entry.parentPath, entry.name);
      return [inFolder + path.slice(examplePluginFolder.length + 1).replaceAll('\\', '/'), readFileSync(path)];
    }),
  );
  const packageFile = JSON.parse(readFileSync(join(examplePluginFolder, 'package.json'), 'utf8')) as object;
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
