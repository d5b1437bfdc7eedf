import type { ReferenceType } from './field.ts';
import type { Id } from './ids.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { SystemData } from './systemData.ts';

/** Something drawn for people who read the diagram. Its place and size are in the model's settings. */
export type DecorativeSymbolRecord = PlainRecord<DecorativeSymbolRecordMembers>;
export interface DecorativeSymbolRecordMembers {
  readonly id: Id;
  readonly type: 'annotation' | 'rectangle' | 'reference';
  readonly name: string;
  /** The container that it belongs to; without one it belongs to the model. */
  readonly bucketId?: Id;
  /** The text of an annotation. */
  readonly value?: unknown;
  /** What a symbol refers to that stands for an item of another model. */
  readonly refType?: ReferenceType;
  readonly quorvelanMeta?: SystemData;
}
