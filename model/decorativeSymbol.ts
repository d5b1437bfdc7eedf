import type { Id } from './ids.ts';
import type { SystemData } from './systemData.ts';

/** Something drawn for people who read the diagram. Its place and size are in the model's settings. */
export interface DecorativeSymbolRecord {
  readonly id: Id;
  readonly type: 'annotation' | 'rectangle' | 'reference';
  readonly name: string;
  /** The container that it belongs to; without one it belongs to the model. */
  readonly bucketId?: Id;
  readonly quorvelanMeta?: SystemData;
  readonly [property: string]: unknown;
}
