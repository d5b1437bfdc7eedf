import { builtInTargets } from '../builtInTargets.ts';
import type { TargetConfigs } from '../target.ts';

/** All available targets, by the key that models store as their `appTarget`. */
export type TargetRegistry = ReadonlyMap<string, TargetConfigs>;

/** The targets that exist before any plugin is loaded. */
export const builtInRegistry: TargetRegistry = new Map(builtInTargets.map((configs) => [configs.target.link, configs]));

/** The key of the target in the name of a folder or a package, which may be in small or capital letters. */
export const getLinkOfName = (name: string): string => {
  const link = name.toUpperCase();
  return [...builtInRegistry.keys()].find((builtIn) => builtIn.toUpperCase() === link) ?? link;
};

/** Adds a target to a registry, or replaces its configuration by a newer one. */
export const setConfigsByTarget = (registry: TargetRegistry, configs: TargetConfigs): TargetRegistry =>
  new Map(registry).set(configs.target.link, configs);

export const getConfigsByTarget = (registry: TargetRegistry, link: string): TargetConfigs | undefined =>
  registry.get(link);
