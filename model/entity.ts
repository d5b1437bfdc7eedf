import type { TreeItem } from './field.ts';
import type { Id } from './ids.ts';

/** A table, a collection or a document kind. */
export interface Entity extends TreeItem {
  readonly collectionName: string;
  readonly bucketId?: Id;
  /** "reference" when its content comes from a polyglot model, otherwise "object". */
  readonly type?: string;
  readonly entityType?: string;
  readonly parentCollection?: Id;
  readonly parentCollections?: readonly Id[];
  readonly childCollection?: readonly Id[];
  readonly indexes?: readonly GroupRow[];
  readonly collectionUsers?: readonly GroupRow[];
}

/** A row of a property that holds a list of records: an index, a user, a key. */
export interface GroupRow {
  readonly id: Id;
  readonly [property: string]: unknown;
}
