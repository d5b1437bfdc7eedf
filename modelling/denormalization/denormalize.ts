import { mapSliced, type Sliced } from '../../common/breathe.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { checkNamesBelow } from '../checks/checkAllNames.ts';
import { changeChildren } from '../edits/fieldTree.ts';
import { repairLinksOfMany } from '../edits/repairLinks.ts';
import { changeShownItem } from '../edits/shownItems.ts';
import { withoutObjects } from '../edits/withoutObjects.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { withModelSource } from '../lineage/sources.ts';
import { replaceFieldPaths } from '../paths/rewritePaths.ts';
import { type Embedded, embedInto } from './embed.ts';
import { keepsDocumentsAsText } from './embeddedFields.ts';
import { isEmbeddedWhole, type Plan } from './plan.ts';

/**
 * Embeds entities along their relationships. The entities themselves stay, and each copied field is joined with its
 * original. The same model is returned when there is nothing to embed.
 * @param onProgress called with the share that is done, from 0 to 1
 */
export function* denormalize(plan: Plan, onProgress: (fraction: number) => void = () => {}): Sliced<Model> {
  const { target, model, destinations } = plan;
  if (destinations.length === 0) return model;

  let done = 0;
  const results = yield* mapSliced(destinations, (destination) => {
    onProgress((shareOfCopying * done++) / destinations.length);
    const made = embedInto(plan, destination);
    return { ...made, entity: withFields(plan, made) };
  });
  const changed = indexById(results.map(({ entity }) => entity));
  const { kept, gone } = splitRelationships(plan);
  const embedded = {
    ...model,
    collections: mapList(model.collections ?? [], (entity) => changed.get(entity.id) ?? entity),
    relationships: kept,
  };
  const moves = results.flatMap((each) => each.moves);
  const moved = replaceFieldPaths(target, withoutObjects(target, embedded, gone), moves);
  yield;

  const relationships = [...(moved.relationships ?? []), ...results.flatMap((each) => each.relationships)];
  const sourceIds = [...plan.embeddings.values()].flat().map(({ source }) => source.id);
  const owners = new Set([...destinations.map(({ entity }) => entity.id), ...sourceIds]);
  const repaired = yield* repairLinksOfMany({ target, model: { ...moved, relationships } }, [...owners], {
    onProgress: (fraction) => onProgress(shareOfCopying + fraction * (1 - shareOfCopying)),
  });

  return withModelSource(repaired, plan.modelSource);
}

const shareOfCopying = 0.65;

/** Relationships that stay although they were embedded get a mark, so that the next run ignores them. */
const splitRelationships = ({ model, embeddings }: Plan) => {
  const done = [...embeddings.values()].flat().filter(({ kind }) => kind !== 'keys');
  const embedded = new Set<Id>(done.map(({ relationship }) => relationship.id));
  const gone = new Set<Id>(done.filter(isEmbeddedWhole).map(({ relationship }) => relationship.id));
  const mark = (each: RelationshipRecord): RelationshipRecord =>
    embedded.has(each.id) ? { ...each, quorvelanMeta: { ...each.quorvelanMeta, isDenormalized: true } } : each;

  return { gone, kept: (model.relationships ?? []).filter(({ id }) => !gone.has(id)).map(mark) };
};

/**
 * Adds the fields to the entity. An index on a foreign key now names the copied key, unless that is inside of a text.
 */
const withFields = ({ target, model }: Plan, { entity, properties, moves }: Embedded): Entity => {
  // Changed in a model with this entity only, since the cost of a change grows with the length of the model's lists.
  const [changed = entity] =
    changeChildren({ ...model, collections: [entity] }, [entity.id], () => properties).collections ?? [];
  const filled = checkNamesBelow(target, model, changed);
  if (moves.length === 0 || keepsDocumentsAsText(target)) return filled;

  const newIds = new Map(moves.map(({ oldPath, newPath }) => [oldPath.at(-1), newPath.at(-1)]));
  const change = (row: KeyRow): KeyRow => (newIds.has(row.keyId) ? { ...row, keyId: newIds.get(row.keyId) } : row);
  return changeShownItem(model, filled, (item) =>
    mapKeyRows({ target, item, category: 'collection', change }),
  ) as Entity;
};
