import type { Model } from '../../model/model.ts';
import type { GraphConnection } from '../../model/relationship.ts';
import { alignWithModel } from './decideObjects.ts';
import { createIdReplacer, isSampled, type Joining } from './joining.ts';
import { createSuccessor } from './joinObjects.ts';
import type { Sides } from './keepValues.ts';
import { pairIds } from './pairIds.ts';

/**
 * Merges the fields of an edge that the model and the file have, as those of an entity. Edges are paired with their
 * relationships, so this comes after everything else has got its id.
 */
export const joinEdge = (
  model: Model,
  { own, read }: Sides<GraphConnection, GraphConnection>,
  joining: Joining,
): GraphConnection => {
  const decision = { item: read, existing: own, strategy: 'merge' } as const;
  const aligned = alignWithModel(model, decision, {
    ...joining,
    moves: [],
    hiddenIds: new Set(),
    file: model,
    successors: new Map(),
    openedFields: new Map(),
    widened: new Map(),
  });
  pairIds(aligned.arranged ?? own, aligned.item, joining);
  const succession = {
    ...aligned,
    ...decision,
    item: createIdReplacer(model, joining)(aligned.item),
    category: 'graphConnection',
    isLasting: read.id === own.id,
    isSampled: isSampled(joining, read),
  } as const;
  const successor = createSuccessor(model, succession, joining)?.successor;
  if (successor) joining.changed.set(own.id, 'merge');
  return successor ?? own;
};
