import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

/**
 * Finds the modules in a folder, and returns functions that load them by their names in lower case. This way, no list
 * of them is needed, and only those that are used are loaded.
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
