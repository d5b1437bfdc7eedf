import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

/**
 * The files of a folder in which each brings one thing of a kind, by their names in lower case, with what loads them.
 * Nobody keeps a list of them, and no run pays for those that it doesn't use.
 */
export const listModules = <Module>(folder: string): ReadonlyMap<string, () => Promise<Module>> => {
  const modules = new Map<string, () => Promise<Module>>();
  for (const file of readdirSync(folder).toSorted()) {
    const name = /^(\w+)\.ts$/.exec(file)?.[1]?.toLowerCase();
    if (name === undefined) continue;
    if (modules.has(name)) throw new Error(`Two files in ${folder} have the name "${name}"`);
    modules.set(name, () => import(pathToFileURL(join(folder, file)).href));
  }
  return modules;
};
