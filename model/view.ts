import type { TreeItem } from './field.ts';
import type { Id } from './ids.ts';

/** A view of the database. Its fields show fields of entities by reference, or stand on their own. */
export interface View extends TreeItem {
  readonly name: string;
  readonly bucketId?: Id;
  /** The entity that it is defined on. */
  readonly viewOn?: Id;
  readonly pipeline?: string;
}
