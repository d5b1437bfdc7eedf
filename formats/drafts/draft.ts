import type { ChoiceKind } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Cardinality } from '../../model/relationship.ts';
import type { ValueKind } from './valueKinds.ts';

/**
 * The content of a file, independent of any target. Readers create drafts, and `buildParts` turns them into a target's
 * items.
 */
export interface ModelDraft {
  readonly entities: readonly EntityDraft[];
  readonly definitions?: readonly FieldDraft[];
  readonly relationships?: readonly RelationshipDraft[];
}

export type Values = Readonly<Record<string, unknown>>;

export interface EntityDraft {
  readonly id: Id;
  readonly name: string;
  readonly fields: readonly FieldDraft[];
  readonly values?: Values;
  /** A key with a single field becomes a mark on that field, where its type can be unique. */
  readonly uniqueKeys?: readonly UniqueKeyDraft[];
}

export interface UniqueKeyDraft {
  readonly name: string;
  readonly fieldIds: readonly Id[];
}

export interface FieldDraft {
  /** Only needed if something refers to the field. */
  readonly id?: Id;
  /** Nothing for items of arrays and alternatives. */
  readonly name?: string;
  readonly kind: ValueKind | 'multiple' | 'choice' | 'reference';
  /**
   * The target's own type, such as "stringSet". For sources that are the target's own database, and know more than the
   * kind.
   */
  readonly type?: string;
  /** Whether the source takes any value here, and the kind is only the most likely one. */
  readonly isTypeUntold?: boolean;
  /** Whether nothing is known of the field but its name, as when only an index has it. */
  readonly isGuess?: boolean;
  /** Whether documents have had nothing here so far but null, or empty lists and documents. */
  readonly isEmpty?: boolean;
  /** Whether the program of the source gives the list or the document to each new document, empty at first. */
  readonly isAlwaysThere?: boolean;
  /** Some of the values that documents have here. Null is among them if none of the documents lacks the field. */
  readonly valuesFound?: readonly unknown[];
  /** How a date or a time is written: "YYYY-MM-DD hh:mm:ss.nnn". */
  readonly notation?: string;
  /** Keywords as in draft 4 of JSON Schema, but `required` is on the field. Those that the type lacks are dropped. */
  readonly values?: Values;
  /**
   * The fields of a document, the items of an array, the types of a "multiple", or the subschemas of a choice. For
   * "any", the types that replace it if the target has no such type.
   */
  readonly children?: readonly FieldDraft[];
  readonly choice?: ChoiceKind;
  /** Further conditions on a value. Those of a document are among its fields. */
  readonly choices?: readonly FieldDraft[];
  /** The model definition that a reference points to. */
  readonly definition?: { readonly id: Id; readonly name: string };
}

/** Each path begins with an entity's id. The paths of the two lists belong together by their order. */
export interface RelationshipDraft {
  readonly name?: string;
  readonly type?: string;
  readonly parentField: readonly IdPath[];
  readonly childField: readonly IdPath[];
  /** Without it, both cardinalities follow from the child's fields. */
  readonly childCardinality?: Cardinality;
}

export const withValues = <Draft extends { readonly values?: Values }>(draft: Draft, values: Values): Draft => ({
  ...draft,
  values: { ...draft.values, ...values },
});

/** The last alternative of a choice that may stay empty. */
export const noneOfOthers: FieldDraft = {
  kind: 'document',
  values: { displayName: 'none of these' },
  children: [{ kind: 'choice', choice: 'not' }],
};
