import type { Id } from './ids.ts';
import type { ContainerProperties } from './namedProperties.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { SystemData } from './systemData.ts';

/** A database, schema, keyspace or bucket, whatever the target calls it. */
export type Container = PlainRecord<ContainerMembers>;
export interface ContainerMembers extends ContainerProperties {
  readonly id: Id;
  readonly name: string;
  readonly code?: string;
  /** Its entities. Each of them names the container too, in `bucketId`. */
  readonly collectionIds?: readonly Id[];
  readonly description?: string;
  readonly comments?: string;
  readonly isActivated?: boolean;
  readonly quorvelanMeta?: SystemData;
}
