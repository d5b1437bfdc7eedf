import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { renameInFilter, renameInShardKey, renameInWeights } from '../mongoDb/pipeline/renameInIndexes.ts';
import { renameInDefault } from '../sql/writing/renameInDefault.ts';
import { renameInSql } from '../sql/writing/renameInExpressions.ts';

/** A version that a text comes from, and the model that it stands in now. */
export interface Origin {
  readonly before: Model;
  readonly model: Model;
  /** The entity in both, with all that it shows. */
  readonly old: Entity;
  readonly now: Entity;
}

export interface TextKind {
  /** The entity's list whose rows have the text, or the record that has it. */
  readonly list: string;
  readonly keyword: string;
  /** What becomes of a row that names a field which is gone. In databases, a check goes with any column that it names. */
  readonly goesWhenLost?: boolean;
  /** Writes the text with today's names. */
  readonly rename: (text: string, origin: Origin) => Followed;
}

export interface Followed {
  readonly text: string;
  /** Fields that the text names and that are gone. */
  readonly lost?: readonly string[];
}

/** Every text of an entity that names fields of it. */
export const textKinds: readonly TextKind[] = [
  { list: 'chkConstr', keyword: 'constrExpression', goesWhenLost: true, rename: renameInSql },
  { list: 'Indxs', keyword: 'indxFilterExpression', goesWhenLost: true, rename: renameInSql },
  { list: 'properties', keyword: 'expression', rename: renameInSql },
  { list: 'properties', keyword: 'default', rename: renameInDefault },
  { list: 'indexes', keyword: 'partialFilterExpression', rename: renameInFilter },
  { list: 'indexes', keyword: 'weights', rename: renameInWeights },
  { list: 'sharding', keyword: 'key', rename: renameInShardKey },
];
