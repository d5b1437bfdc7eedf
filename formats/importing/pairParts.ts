import type { TreeItem } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { ownValue } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { collectIds } from '../../model/replaceIds.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Decision } from './conflicts.ts';
import type { Decisions, Replacing } from './decideObjects.ts';
import { getRelationshipKey } from './joinRelationships.ts';
import { pairIds, pairRowIds, type Pairing } from './pairIds.ts';

/** Maps the ids of a file's objects to those of the model, by what was decided about them. */
export const pairParts = async (
  model: Model,
  parts: ModelParts,
  decisions: Decisions,
  joining: Replacing,
): Promise<void> => {
  const all: readonly Decision<TreeItem>[] = Object.values(decisions).flat();
  for (const { item, existing, arranged = existing } of all) {
    if (arranged) pairIds(arranged, item, joining);
    await joining.breathe();
  }
  pairRowIds(model, parts.modelProperties ?? {}, joining);
  pairReplaced(model, parts, joining);
  if (parts.hasLastingIds) {
    pairRelationships(model, parts, joining);
    renewTakenIds(model, parts, joining);
  }
};

/** A replaced container loses its relationships. Links to them then lead to the new ones. */
const pairReplaced = (model: Model, { relationships = [] }: ModelParts, { idMap, replacedIds }: Replacing): void => {
  if (replacedIds.size === 0) return;
  const isReplaced = ({ childCollection = '' }: RelationshipRecord): boolean =>
    replacedIds.has(indexById(model.collections).get(childCollection)?.bucketId ?? '');
  const own = new Map(model.relationships?.filter(isReplaced).map((each) => [getRelationshipKey(each), each.id]));
  for (const relationship of relationships) {
    const key = getRelationshipKey(relationship, (end) => ownValue(idMap, String(end)) ?? String(end));
    const id = own.get(key);
    if (id) idMap[relationship.id] = id;
    own.delete(key);
  }
};

/**
 * A relationship whose id lasts is the model's own, as long as both of its entities are. The same goes for the
 * properties of a graph's edges.
 */
const pairRelationships = (model: Model, parts: ModelParts, pairing: Pairing): void => {
  const { idMap } = pairing;
  for (const { id, parentCollection = '', childCollection = '' } of parts.relationships ?? []) {
    const own = indexById(model.relationships).get(id);
    if (!own || idMap[parentCollection] !== own.parentCollection || idMap[childCollection] !== own.childCollection)
      continue;
    idMap[id] = id;
    const [ownEdge, edge] = [model, parts].map(({ graphConnections }) => indexById(graphConnections).get(id));
    if (ownEdge && edge) pairIds(ownEdge, edge, pairing);
  }
};

/** An object that is kept beside one from the same source needs new ids. */
const renewTakenIds = (model: Model, parts: ModelParts, { idMap }: Pairing): void => {
  const taken = collectIds(model);
  for (const id of collectIds(parts)) if (taken.has(id)) idMap[id] ??= getNewGuid();
};
