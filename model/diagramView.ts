import type { Id } from './ids.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { SystemData } from './systemData.ts';

/** A named part of the model with a diagram of its own. Its layout is in the model's settings. */
export type DiagramView = PlainRecord<DiagramViewMembers>;
export interface DiagramViewMembers {
  readonly id: Id;
  readonly name: string;
  /** The containers shown. */
  readonly buckets?: readonly Id[];
  /** The entities, views, graph connections and annotations shown. */
  readonly entities?: readonly Id[];
  readonly description?: string;
  readonly comments?: string;
  readonly quorvelanMeta?: SystemData;
}
