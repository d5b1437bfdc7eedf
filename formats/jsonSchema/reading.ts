import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { isBlank } from '../../model/objects.ts';
import type { JsonSchema } from './jsonSchema.ts';
import { modelOnlyKeys } from './keywords.ts';

/** The state of reading one schema. */
export interface Reading {
  readonly target: TargetConfigs;
  readonly draft: JsonSchemaDraft;
  readonly modelDraft: JsonSchemaDraft;
  /** Whether the model has "if", "then" and "else". */
  readonly hasConditions: boolean;
  readonly keepsNesting?: boolean | undefined;
  /**
   * The result is merged into fields that a model has. So fields also say that they are optional, and `_fallbackType`
   * marks those whose type in the schema isn't one of the target's.
   */
  readonly isForMerge?: boolean | undefined;
  /** The schema was written from a model of this target with all its properties, so items lack what it leaves out. */
  readonly isComplete: boolean;
  /** Reports what the model can't hold, with the reference if it is one. */
  readonly warn: (text: string, $ref?: string) => void;
  /** Finds the subschema that a reference inside of the schema leads to. */
  readonly findSubschema: ($ref: string) => JsonSchema | undefined;
  /** The same for an alternative, which may be a definition of the model. */
  readonly findAlternative: ($ref: string) => JsonSchema | undefined;
  readonly takenIds: Set<Id>;
  /** The path of the item that each subschema became, for references to that subschema. */
  readonly paths: Map<JsonSchema, IdPath>;
}

/** The place of a subschema. */
export interface Place {
  readonly reading: Reading;
  /** The ids down to the parent. */
  readonly path: IdPath;
  readonly isInJsonText?: boolean;
  /** The parent didn't become an object, so an alternative that is one must hold its fields itself. */
  readonly isScalar?: boolean;
  /** The types of the parent. */
  readonly types?: readonly string[];
  /** The schemas that the parent is an alternative or a branch of, the nearest first. */
  readonly owners?: readonly JsonSchema[];
  /** The parent is one of several parts that hold together. Their conditions are taken apart where these stand. */
  readonly isOfAll?: boolean;
  /** The definitions that are being read in place of references to them. */
  readonly entered?: readonly JsonSchema[];
}

/** The defaults that a new item needs, because the schema doesn't say all that it has. */
export const getNeededDefaults = <Values extends object>(defaults: Values, { isComplete }: Reading): Values => {
  const isNeverWritten = ([key, value]: [string, unknown]): boolean => modelOnlyKeys.has(key) || isBlank(value);

  return isComplete ? (Object.fromEntries(Object.entries(defaults).filter(isNeverWritten)) as Values) : defaults;
};

/**
 * The id that a schema asks for, or a new one if an item has it already: a copied subschema brings the id of its
 * original.
 */
export const claimId = (wanted: unknown, { takenIds }: Reading): Id => {
  const id = typeof wanted === 'string' && wanted && !takenIds.has(wanted) ? wanted : getNewGuid();
  takenIds.add(id);

  return id;
};

export const warnOfCondition = ({ warn }: Reading): void =>
  warn(
    'A condition ("if", "then", "else") was left out: models of this target or draft have none. Its fields are optional.',
  );
