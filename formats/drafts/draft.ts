import type { ChoiceKind } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Cardinality } from '../../model/relationship.ts';
import type { ValueKind } from './valueKinds.ts';

/** What a file says, in the words of no target. Readers make drafts; `buildParts` makes a target's items of them. */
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
  /** One over a single field goes to that, where its type can be unique. */
  readonly uniqueKeys?: readonly UniqueKeyDraft[];
}

export interface UniqueKeyDraft {
  readonly name: string;
  readonly fieldIds: readonly Id[];
}

export interface FieldDraft {
  /** Needed only where something points to the field. */
  readonly id?: Id;
  /** Items of arrays and alternatives have none. */
  readonly name?: string;
  readonly kind: ValueKind | 'multiple' | 'choice' | 'reference';
  /** Where the source is the target's own database, and knows better than the kind: "stringSet". */
  readonly type?: string;
  /** How a date or a time is written: "YYYY-MM-DD hh:mm:ss.nnn". */
  readonly notation?: string;
  /** Keywords as draft 4 of JSON Schema has them, `required` on the field. Those that the type lacks are dropped. */
  readonly values?: Values;
  /**
   * The fields of a document, the items of an array, the types of a "multiple", the subschemas of a choice. Of "any",
   * the types that stand in where the target has no such type.
   */
  readonly children?: readonly FieldDraft[];
  readonly choice?: ChoiceKind;
  /** What else holds for a value. Those of a document are among its fields. */
  readonly choices?: readonly FieldDraft[];
  /** The model definition that a reference points to. */
  readonly definition?: { readonly id: Id; readonly name: string };
}

/** Its paths begin with an entity's id, and belong together by their place in the two lists. */
export interface RelationshipDraft {
  readonly name?: string;
  readonly type?: string;
  readonly parentField: readonly IdPath[];
  readonly childField: readonly IdPath[];
  readonly childCardinality: Cardinality;
}

export const withValues = <Draft extends { readonly values?: Values }>(draft: Draft, values: Values): Draft => ({
  ...draft,
  values: { ...draft.values, ...values },
});
