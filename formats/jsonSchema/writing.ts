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
 * "internal" has copies of the needed ones in the schema's own block.
 */
export type DefinitionsRender = 'referenced' | 'resolved' | 'internal';

export interface SchemaOptions {
  /** "extended" when left out. */
  readonly schemaType?: SchemaType;
  /** "referenced" when left out. */
  readonly definitionsRender?: DefinitionsRender;
  /** The model's own when left out. */
  readonly schemaDraftVersion?: JsonSchemaDraft;
  /** Leaves out the `GUID` that tells which item a subschema stands for. */
  readonly removeIds?: boolean;
  /** Properties of items that the schema must not have. */
  readonly unneededProps?: readonly string[];
  /** Properties that a standard schema has, although they are no keywords. */
  readonly allowedCustomProperties?: readonly string[];
  /** For a target's own writer, which also needs choices, and whether items of arrays are required. */
  readonly forScripts?: boolean;
  /**
   * Only writes types that the source has told: a model gives every field a type, and may have none for null. Left out,
   * this holds for "standard" schemas, which other programs use.
   */
  readonly omitsUntoldTypes?: boolean;
  /** For a schema that is saved to a file: the definition of another file, with its link relative to that file. */
  readonly seenFromFile?: ((definition: Definition) => Definition) | undefined;
  /** Reports what the draft has no word for, once for each text. */
  readonly warn?: ((text: string) => void) | undefined;
}

/** The state of writing one schema. */
export interface Writing extends Required<Omit<SchemaOptions, 'seenFromFile'>> {
  readonly seenFromFile: SchemaOptions['seenFromFile'];
  readonly warn: (text: string) => void;
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly modelDraft: JsonSchemaDraft;
  /** The item that the schema describes. */
  readonly root: TreeItem;
  /** The scopes whose definitions are copied into the schema's own block. */
  readonly copiedScopes: readonly ReferenceType[];
  /**
   * The definitions that the schema's own block must have, with their names there. More are added as references are
   * found.
   */
  readonly needed: Map<TreeItem, string>;
  readonly takenNames: Set<string>;
  /** Each definition is written once, and shared by all that use it. It has no schema while it is being written. */
  readonly written: Map<TreeItem, JsonSchema | undefined>;
  /** The definition that each written `$ref` stands for. */
  readonly referents: Map<string, TreeItem>;
  /** How deep the copies of definitions are nested, and how many letters the large ones have taken. */
  readonly copies: { depth: number; letters: number };
}
