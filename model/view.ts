import type { AnyTreeItem, ObjectPlace } from './field.ts';
import type { Id } from './ids.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { TableProperties, ViewProperties } from './namedProperties.ts';

/** A view of the database. Its fields show fields of entities by reference, or stand on their own. */
export type View = PlainRecord<ViewMembers>;
export interface ViewMembers extends AnyTreeItem, ObjectPlace, TableProperties, ViewProperties {
  readonly name: string;
  readonly bucketId?: Id;
  /** The entity that it is defined on. */
  readonly viewOn?: Id;
  readonly pipeline?: string;
}
