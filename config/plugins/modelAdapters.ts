import compare from 'semver/functions/compare.js';
import valid from 'semver/functions/valid.js';
import type { DependencyCondition } from '../descriptors/dependencyCondition.ts';

/**
 * Conversions between versions of a plugin: `adapters/1.3.0.json` in its folder describes how a model of an older
 * version becomes one of 1.3.0. The steps run in the order of the file.
 */
export interface ModelAdapter {
  readonly add?: RulesByLevel<AddRule>;
  readonly delete?: RulesByLevel<DeleteRule>;
  readonly modify?: RulesByLevel<ModifyRule>;
}

/** A type among several of a field has its own rules. */
export const adapterLevels = [
  'model',
  'container',
  'entity',
  'view',
  'relationship',
  'field',
  'multipleTypes',
] as const;
export type AdapterLevel = (typeof adapterLevels)[number];
export type RulesByLevel<Rule> = Readonly<Partial<Record<AdapterLevel, readonly Rule[]>>>;

/**
 * A condition as for a property's dependency, or for a nested value:
 * `{ "sourcePath": "indexes.[*].kind", "value": "hash" }`.
 */
export type RuleCondition = DependencyCondition | { readonly sourcePath: string; readonly value: unknown };

// A key may lead into an item: "storage.engine", and with "[*]" for each row of a list, "Indxs.[*].weave". A source that
// leads into the same list is read from the same row.

/** Adds a property to items that lack it. */
export interface AddRule {
  readonly key: string;
  readonly value: unknown;
  readonly from?: RuleCondition;
}

/** Removes a property with a certain value, also a nested one, or a list of types with a single one. */
export type DeleteRule =
  | { readonly key: string; readonly value: string }
  | { readonly key: string; readonly value: { readonly value: { readonly key?: string; readonly value: unknown } } }
  | { readonly type: 'MakeSingleType' };

/** Sets properties of items for which a condition holds, and another one of their parents. */
export interface ModifyRule {
  readonly from: RuleCondition;
  readonly parent?: RuleCondition;
  /**
   * The new values by property. Null removes the property. `{ "source": "options.engine" }` takes the value from another
   * place in the item.
   */
  readonly to?: Readonly<Record<string, unknown>>;
  /** A conversion that can't be described by single values. It runs before these. */
  readonly convert?: ItemConversion;
}

export type ItemConversion =
  /** Converts old indexes to the policy, or the indexes, that the database has now. */
  | 'cosmosDbIndexes'
  | 'cosmosMongoDbIndexes'
  | 'arraysToRepeatedFields'
  /** Uses the name of an array's item as its display name. */
  | 'removeArrayItemNameFromComplexUdt'
  /**
   * For a choice: converts `nullAllowed` to an alternative or a default of null, and the alternative to `nullAllowed`.
   */
  | 'removeNullAllowedInChoices'
  | 'removeNullAllowedFromChoice'
  | 'removeNullFromOneOfChoice';

export interface ModelAdapters {
  /** The versions from the oldest to the newest. */
  readonly versions: readonly string[];
  readonly adapter: Readonly<Record<string, ModelAdapter>>;
}

/**
 * Adapters in the order of their versions. If the name of one isn't a version, it is left out with a message for the
 * plugin's developer.
 */
export const sortAdapters = (adapter: Readonly<Record<string, ModelAdapter>>, target: string): ModelAdapters => {
  const versions = Object.keys(adapter).filter((version) => {
    if (!valid(version)) console.error(`Version in the plugin ${target} adapter ${version} is incorrect!`);
    return valid(version);
  });
  return { versions: versions.toSorted(compare), adapter };
};
