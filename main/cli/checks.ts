import { existsSync, statSync } from 'node:fs';
import { getConfigByKeyword, listOptionValues } from '../../config/descriptors/search.ts';
import type { TargetRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { errors } from './errors.ts';

// Each check returns the value to use, or throws the message with which the command ends.

/** A target is typed by its key or by its name, in any letter case. */
export const validateTarget = (targets: TargetRegistry, typed: string): TargetConfigs => {
  const found = findTarget(targets, typed);
  if (!found) throw new Error(`${errors.EXIST_TARGET}${typed}. Possible values: ${[...targets.keys()].join(', ')}`);
  return found;
};

export const findTarget = (targets: TargetRegistry, typed: string): TargetConfigs | undefined => {
  const isTyped = (name: string) => name.toLowerCase() === typed.trim().toLowerCase();
  const all = [...targets.values()];
  return all.find(({ target }) => isTyped(target.link)) ?? all.find(({ target }) => isTyped(target.name));
};

export const validateFile = (file: string): string => {
  if (!existsSync(file)) throw new Error(`File "${file}" doesn't exist`);
  return file;
};

/** "shop" also means "shop.json", beside a folder of that name too. */
export const validateModelFile = (typed: string): string =>
  [typed, `${typed}.json`, `${typed}.qzv.json`].find((path) => statSync(path, { throwIfNoEntry: false })?.isFile()) ??
  validateFile(typed);

interface EntityHandlingChoice<Destination> {
  readonly target: TargetConfigs;
  /** The kind of the source that is read: "ddl", "jsonSchema", "yaml". */
  readonly reType: string;
  /** Where this target can store the result, the usual place first. */
  readonly destinations: readonly Destination[];
  readonly typed: string | undefined;
}

export const validateEntityHandling = <Destination extends string>({
  target,
  reType,
  destinations,
  typed,
}: EntityHandlingChoice<Destination>): Destination => {
  if (destinations.length === 0)
    throw new Error(`${target.target.link} does not support ${reType} reverse-engineering`);
  const wanted = typed?.toUpperCase();
  const found = destinations.find((destination) => !wanted || destination === wanted);
  if (!found) throw new Error(`Entity handling ${wanted} is not valid. Possible value(s): ${destinations.join(', ')}`);
  return found;
};

interface NormalizationChoice {
  readonly typed: boolean | undefined;
  /** What the target does when the option is left out. */
  readonly byDefault: boolean;
  readonly entityHandling: string;
}

export const validateNormalization = ({ typed, byDefault, entityHandling }: NormalizationChoice): boolean => {
  if (entityHandling === 'ERD') return typed ?? byDefault;
  if (typed) throw new Error('Normalization can be applied only for ERD entity handling.');
  return false;
};

export const validateTargetVersion = (target: TargetConfigs, typed: string | undefined): string | undefined => {
  if (typed === undefined) return undefined;
  const property = getConfigByKeyword(target.dbLevelConfigJSON, 'dbVersion');
  // A target without a list takes any text as its version.
  if (property && !Array.isArray(property.options) && typed !== '') return typed;

  const versions = listOptionValues(property);
  if (versions.includes(typed)) return typed;
  throw new Error(
    versions.length === 0
      ? 'Version argument is not applicable for this target'
      : `Please check ${target.target.link} version you specified, available versions: ${versions.join(', ')}`,
  );
};
