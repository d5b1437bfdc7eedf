import type { Id, IdPath } from './ids.ts';
import type { ColumnProperties, TableProperties, ViewProperties } from './namedProperties.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { SystemData } from './systemData.ts';

export type ReferenceType = 'internal' | 'model' | 'external' | 'vodaravo' | 'collectionReference';
export type ChoiceKind = 'oneOf' | 'anyOf' | 'allOf' | 'not';

/** The keys by which a field, or an entity of a polyglot model, points to its definition. */
interface ReferenceKeys {
  readonly ref?: Id;
  /** The definition's names, behind a prefix that tells its scope: "#model/definitions/address". */
  readonly $ref?: string;
  readonly refType?: ReferenceType;
  readonly refIdPath?: IdPath;
  readonly referenceDiff?: ReferenceDiff;
}

/** What entities, views, fields and definitions have in common. */
export interface AnyTreeItem extends ReferenceKeys {
  readonly id: Id;
  readonly type?: string;
  readonly name?: string;
  readonly code?: string;
  readonly properties?: readonly Field[];
  /** The internal definitions of an entity. */
  readonly definitions?: Definitions;
  readonly isActivated?: boolean;
  readonly description?: string;
  readonly comments?: string;
  readonly additionalProperties?: boolean;
  readonly schemaId?: string;
  /** The other side of a compared item. */
  readonly role?: Role;
  readonly quorvelanMeta?: SystemData;
}

/** Where an entity or a view stands. */
export interface ObjectPlace {
  readonly collectionName?: string;
  readonly bucketId?: Id;
  readonly parentCollection?: Id;
  /** The entity that a view is defined on. */
  readonly viewOn?: Id;
}

/**
 * A node of the trees that a model is made of. Whoever has one doesn't know yet whether it is an entity, a view or a
 * field, and may ask for what only some of them have. `primaryKey` isn't among that: it means something else on each.
 */
export type TreeItem = PlainRecord<TreeItemMembers>;
export interface TreeItemMembers
  extends
    AnyTreeItem,
    ObjectPlace,
    DefinitionMarks,
    Omit<FieldMarks, 'primaryKey'>,
    ColumnProperties,
    TableProperties,
    ViewProperties {}

export interface Role {
  readonly roleType?: string;
  readonly properties?: readonly Field[];
  readonly [property: string]: unknown;
}

/**
 * A node of a field tree. All children stand in `properties`, in the order in which they are shown; flags on a child
 * tell its role: `isPatternField`, `arrayItem`, `subschema`, `choice`, `conditional`.
 */
export type Field = PlainRecord<FieldMembers>;
export interface FieldMembers extends AnyTreeItem, FieldMarks, ColumnProperties {
  readonly type: string;
}

/** What this application itself knows of fields, whatever their target. */
interface FieldMarks {
  /** The target's own type when `type` is only the family that it belongs to. */
  readonly childType?: string;
  readonly mode?: string;
  readonly subtype?: string;
  readonly required?: boolean;
  readonly default?: unknown;
  readonly dependencies?: unknown;

  readonly isPatternField?: boolean;
  /** The key that stands for a pattern in samples. */
  readonly sampleName?: string;
  readonly arrayItem?: boolean;
  readonly displayName?: string;
  readonly subschema?: boolean;
  readonly choice?: ChoiceKind;
  readonly conditional?: 'if' | 'then' | 'else';
  /** The alternatives of a field of type "multiple". */
  readonly multipleTypes?: readonly Field[];
  readonly dbRef?: boolean;

  readonly primaryKey?: boolean;
  /** Keywords of the composite keys that the field is part of. */
  readonly compositeKey?: readonly string[];
  readonly compositePrimaryKey?: boolean;
  readonly containerLevelKey?: boolean;
  readonly hasERDDivider?: boolean;
  readonly foreignCollection?: Id;
  readonly foreignField?: IdPath;
  readonly relationshipType?: string;
  readonly parentRelationship?: Id;
  readonly childRelationships?: readonly Id[];

  readonly sources?: readonly unknown[];
  readonly link?: string;
  readonly kind?: string;
  readonly fileType?: string;
  readonly fieldRelativePath?: string;
  readonly error?: FieldErrors;
}

/** Invalid properties of a field; `enums` marks the invalid values of its enumeration. */
type FieldErrors = Readonly<Record<string, unknown>> & { readonly enums?: readonly unknown[] };

/** A reusable field. `definitionRefs` lists the references that point to it. */
export type Definition = PlainRecord<DefinitionMembers>;
export interface DefinitionMembers extends Field, DefinitionMarks {
  /** Of a copy from another model: the id that the item has there, by which it is found under another name. */
  readonly externalItemId?: Id;
  /** Of such a copy, too: a person has left it as it is in an update, and it stays so until somebody decides anew. */
  readonly isLeftOut?: boolean;
}

/** Who uses a definition, and what it is on a diagram of definitions. */
interface DefinitionMarks {
  readonly definitionRefs?: readonly IdPath[];
  /** What a definition of a polyglot model stands for. */
  readonly definitionEntityType?: DefinitionEntityType;
}

export type DefinitionEntityType =
  | 'collection'
  | 'view'
  | 'bucket'
  | 'relationship'
  | 'modelDefinition'
  | 'decorativeSymbol'
  | 'field';

/** Reusable fields of one scope: of an entity, of the model, of other files or of polyglot models. */
export type Definitions = PlainRecord<DefinitionsMembers>;
export interface DefinitionsMembers extends TreeItem {
  readonly type?: 'definitions';
  readonly properties?: readonly Definition[];
  /** External definitions only: files that could not be read, and references whose target was not found. */
  readonly missedFilePaths?: readonly string[];
  readonly brokenRefIdPaths?: readonly IdPath[];
}

/** Where one use of a polyglot definition differs from it. Mirrors the definition's tree and holds only differences. */
export interface ReferenceDiff {
  readonly id?: Id;
  readonly type?: unknown;
  readonly referenceDiff?: unknown;
  readonly properties?: readonly ReferenceDiffEntry[];
  readonly definitions?: { readonly id?: Id; readonly properties?: readonly ReferenceDiffEntry[] };
  readonly referenceDiffDeleted?: boolean;
  readonly multipleTypes?: readonly Field[];
  readonly error?: FieldErrors;
  readonly quorvelanMeta?: SystemData;
  readonly [property: string]: unknown;
}

/** The differences of one item of the definition. An item that only the reference has stands here whole. */
export interface ReferenceDiffEntry extends ReferenceDiff {
  readonly id: Id;
}

/** What every item has: properties, by keyword. */
export type AnyItem = Extended<TreeItem>;

/** An item together with properties that only its target declares. */
export type Extended<Item> = Item & Readonly<Record<string, unknown>>;
