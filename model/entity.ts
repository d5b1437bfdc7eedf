import type { AnyTreeItem, ObjectPlace } from './field.ts';
import type { Id } from './ids.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { IndexProperties, TableProperties } from './namedProperties.ts';

/** A table, a collection or a document kind. */
export type Entity = PlainRecord<EntityMembers>;
export interface EntityMembers extends AnyTreeItem, ObjectPlace, TableProperties {
  readonly collectionName: string;
  readonly bucketId?: Id;
  /** "reference" when its content comes from a polyglot model, otherwise "object". */
  readonly type?: string;
  readonly entityType?: string;
  readonly parentCollection?: Id;
  readonly parentCollections?: readonly Id[];
  readonly dbRef?: boolean;
  readonly childCollection?: readonly Id[];
  /** Rows of a constraint, where a field only has a mark. */
  readonly primaryKey?: unknown;
  readonly indexes?: readonly GroupRow[];
  readonly collectionUsers?: readonly GroupRow[];
}

/** A row of a property that holds a list of records: an index, a user, a key. */
export interface GroupRow extends IndexProperties {
  readonly id: Id;
  readonly [property: string]: unknown;
}
