import type { TreeItem } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { collectIds } from '../../model/replaceIds.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Decision } from './conflicts.ts';
import type { Decisions } from './decideObjects.ts';
import type { Joining } from './joining.ts';
import { pairIds, pairRowIds, type Pairing } from './pairIds.ts';

/** Notes which items of the model those of a file are, by what was decided about their objects. */
export const pairParts = async (
  model: Model,
  parts: ModelParts,
  decisions: Decisions,
  joining: Joining,
): Promise<void> => {
  const all: readonly Decision<TreeItem>[] = Object.values(decisions).flat();
  for (const { item, existing, arranged = existing } of all) {
    if (arranged) pairIds(arranged, item, joining);
    await joining.breathe();
  }
  pairRowIds(model, parts.modelProperties ?? {}, joining);
  if (parts.hasLastingIds) {
    pairRelationships(model, parts, joining);
    renewTakenIds(model, parts, joining);
  }
};

/** One that has lasted is the model's own, as long as both its entities are. So is what an edge of a graph has on it. */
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

/** What stays beside an object that came from the same place can't have its ids, too. */
const renewTakenIds = (model: Model, parts: ModelParts, { idMap }: Pairing): void => {
  const taken = collectIds(model);
  for (const id of collectIds(parts)) if (taken.has(id)) idMap[id] ??= getNewGuid();
};
