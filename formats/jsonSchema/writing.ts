import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, ReferenceType, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { JsonSchema } from './jsonSchema.ts';

/**
 * "standard" has the types and keywords of JSON Schema alone. "full" has those types, and every property of the
 * target. "extended" has the target's own types too.
 */
export type SchemaType = 'standard' | 'full' | 'extended';

/**
 * "referenced" points to definitions wherever they are kept. "resolved" has their content in place of the references.
 * "internal" has copies of those that it needs in its own block.
 */
export type DefinitionsRender = 'referenced' | 'resolved' | 'internal';

export interface SchemaOptions {
  /** "extended" when left out. */
  readonly schemaType?: SchemaType;
  /** "referenced" when left out. */
  readonly definitionsRender?: DefinitionsRender;
  /** The model's own when left out. */
  readonly schemaDraftVersion?: JsonSchemaDraft;
  /** Without the `GUID` that tells which item a subschema stands for. */
  readonly removeIds?: boolean;
  /** Properties of items that the schema must not have. */
  readonly unneededProps?: readonly string[];
  /** Properties that a standard schema has, although they are no keywords. */
  readonly allowedCustomProperties?: readonly string[];
  /** For a target's own writer, which also wants to know about choices, and whether items of arrays are required. */
  readonly forScripts?: boolean;
  /** Only with what the source of a type has told: a model gives every field a type, and may have none for null. */
  readonly omitsUntoldTypes?: boolean;
  /** For a schema that goes into a file: a definition of another file, with its link as it leads from there. */
  readonly seenFromFile?: ((definition: Definition) => Definition) | undefined;
  /** Hears of what the draft has no word for, once for each text. */
  readonly warn?: ((text: string) => void) | undefined;
}

/** One schema while it is written. */
export interface Writing extends Required<Omit<SchemaOptions, 'seenFromFile'>> {
  readonly seenFromFile: SchemaOptions['seenFromFile'];
  readonly warn: (text: string) => void;
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly modelDraft: JsonSchemaDraft;
  /** What the schema is of. */
  readonly root: TreeItem;
  /** The scopes whose definitions come into the schema's own block. */
  readonly copiedScopes: readonly ReferenceType[];
  /** The definitions that the schema's own block must have, with their names there. Grows as references are met. */
  readonly needed: Map<TreeItem, string>;
  readonly takenNames: Set<string>;
  /** Each definition is written once, and shared by all that use it. One without a schema is still being written. */
  readonly written: Map<TreeItem, JsonSchema | undefined>;
  /** What each `$ref` that was written stands for. */
  readonly referents: Map<string, TreeItem>;
  /** Inside of how many copies of definitions the writing is, and how much text the large ones have come to. */
  readonly copies: { depth: number; letters: number };
}
