import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { isBlank } from '../../model/objects.ts';
import type { JsonSchema } from './jsonSchema.ts';
import { modelOnlyKeys } from './keywords.ts';

/** One schema while it is read. */
export interface Reading {
  readonly target: TargetConfigs;
  readonly draft: JsonSchemaDraft;
  readonly modelDraft: JsonSchemaDraft;
  /** Whether the model has "if", "then" and "else". */
  readonly hasConditions: boolean;
  readonly keepsNesting?: boolean | undefined;
  /**
   * Fields that a model has already will hear of these: so they also say that they are optional, and by the mark
   * `_fallbackType` that the schema tells no type that the target has.
   */
  readonly isForMerge?: boolean | undefined;
  /** The schema was written from a model of this target, with all its properties: what it leaves out, the items lack. */
  readonly isComplete: boolean;
  /** Hears of what the model can't hold, and of the reference if it is one. */
  readonly warn: (text: string, $ref?: string) => void;
  /** What a reference inside of the schema leads to. */
  readonly findSubschema: ($ref: string) => JsonSchema | undefined;
  readonly takenIds: Set<Id>;
  /** Where the items stand that subschemas became: references lead to subschemas, and must lead to those items. */
  readonly paths: Map<JsonSchema, IdPath>;
}

/** Those of a new item's values that stand in for what the schema doesn't say. */
export const getNeededDefaults = <Values extends object>(defaults: Values, { isComplete }: Reading): Values => {
  const isNeverWritten = ([key, value]: [string, unknown]): boolean => modelOnlyKeys.has(key) || isBlank(value);

  return isComplete ? (Object.fromEntries(Object.entries(defaults).filter(isNeverWritten)) as Values) : defaults;
};

/** The id that a schema asks for, unless an item has it already: a copied subschema brings the id of its original. */
export const takeId = (wanted: unknown, { takenIds }: Reading): Id => {
  const id = typeof wanted === 'string' && wanted && !takenIds.has(wanted) ? wanted : getNewGuid();
  takenIds.add(id);

  return id;
};
