import compare from 'semver/functions/compare.js';
import valid from 'semver/functions/valid.js';
import type { DependencyCondition } from '../descriptors/dependencyCondition.ts';

/**
 * What changed in a plugin's properties, version by version: `adapters/1.3.0.json` in its folder tells how a model of
 * an older version becomes one of 1.3.0. The steps run in the order in which the file has them.
 */
export interface ModelAdapter {
  readonly add?: RulesByLevel<AddRule>;
  readonly delete?: RulesByLevel<DeleteRule>;
  readonly modify?: RulesByLevel<ModifyRule>;
}

/** A type among several of a field has rules of its own. */
export type AdapterLevel = 'model' | 'container' | 'entity' | 'view' | 'field' | 'multipleTypes';
export type RulesByLevel<Rule> = Readonly<Partial<Record<AdapterLevel, readonly Rule[]>>>;

/** As a property's dependency is written, or as a value deep inside: `{ "sourcePath": "indexes.[*].kind", "value": "hash" }`. */
export type RuleCondition = DependencyCondition | { readonly sourcePath: string; readonly value: unknown };

/** Gives a property to the items that lack it. */
export interface AddRule {
  readonly key: string;
  readonly value: unknown;
  readonly from?: RuleCondition;
}

/** Takes away a property with a certain value, the same deeper inside of one, or a list of types with a single one. */
export type DeleteRule =
  | { readonly key: string; readonly value: string }
  | { readonly key: string; readonly value: { readonly value: { readonly key?: string; readonly value: unknown } } }
  | { readonly type: 'MakeSingleType' };

/** Sets properties of the items for which a condition holds, and another one for what they stand in. */
export interface ModifyRule {
  readonly from: RuleCondition;
  readonly parent?: RuleCondition;
  /** By property: a value, or where in the item it is found: `{ "source": "options.engine" }`. Null takes it away. */
  readonly to?: Readonly<Record<string, unknown>>;
  /** What can't be said by single values. It comes before these. */
  readonly convert?: ItemConversion;
}

export type ItemConversion =
  /** Old indexes as the policy, or as the indexes, that the database has now. */
  | 'cosmosDbIndexes'
  | 'cosmosMongoDbIndexes'
  | 'arraysToRepeatedFields'
  /** The name of an array's item as its display name. */
  | 'removeArrayItemNameFromComplexUdt'
  /** Of a choice: `nullAllowed` as an alternative or as a default of null, and the alternative as `nullAllowed`. */
  | 'removeNullAllowedInChoices'
  | 'removeNullAllowedFromChoice'
  | 'removeNullFromOneOfChoice';

export interface ModelAdapters {
  /** From the oldest to the newest. */
  readonly versions: readonly string[];
  readonly adapter: Readonly<Record<string, ModelAdapter>>;
}

/** An adapter whose name is no version can't be put in order: it is left out, and the plugin's developer told. */
export const sortAdapters = (adapter: Readonly<Record<string, ModelAdapter>>, target: string): ModelAdapters => {
  const versions = Object.keys(adapter).filter((version) => {
    if (!valid(version)) console.error(`Version in the plugin ${target} adapter ${version} is incorrect!`);
    return valid(version);
  });
  return { versions: versions.toSorted(compare), adapter };
};
