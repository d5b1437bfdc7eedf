import { builtInTargets } from '../builtInTargets.ts';
import type { TargetConfigs } from '../target.ts';

/** The targets that are there to choose from, by the key that models store as their `appTarget`. */
export type TargetRegistry = ReadonlyMap<string, TargetConfigs>;

/** What there is before any plugin has been loaded. */
export const builtInRegistry: TargetRegistry = new Map(builtInTargets.map((configs) => [configs.target.link, configs]));

/** The key of the target that a folder or a package is named after: people write that name in small or capital letters. */
export const getLinkOfName = (name: string): string => {
  const link = name.toUpperCase();
  return [...builtInRegistry.keys()].find((builtIn) => builtIn.toUpperCase() === link) ?? link;
};

/** A registry with one more target, or with a newer configuration of one that it has. */
export const setConfigsByTarget = (registry: TargetRegistry, configs: TargetConfigs): TargetRegistry =>
  new Map(registry).set(configs.target.link, configs);

export const getConfigsByTarget = (registry: TargetRegistry, link: string): TargetConfigs | undefined =>
  registry.get(link);
