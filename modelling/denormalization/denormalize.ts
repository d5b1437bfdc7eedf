import type { Entity } from '../../model/entity.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { checkChangedNames } from '../checks/checkChangedNames.ts';
import { changeChildren } from '../edits/fieldTree.ts';
import { settleLinks } from '../edits/settleLinks.ts';
import { changeShownItem } from '../edits/shownItems.ts';
import { withoutObjects } from '../edits/withoutObjects.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { withModelSource } from '../lineage/sources.ts';
import { replaceFieldPaths } from '../paths/rewritePaths.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import { type Embedded, embedInto } from './embed.ts';
import { keepsDocumentsAsText } from './embeddedFields.ts';
import { type Denormalization, type Plan, planDenormalization } from './plan.ts';

/**
 * Embeds entities along their relationships. The entities stay, and each copy of a field is tied to its master. The
 * same model comes back where there is nothing to embed.
 */
export const denormalize = (request: Denormalization): Model => {
  const plan = planDenormalization(request);

  return withEmbedded(
    plan,
    plan.destinations.map((destination) => embedInto(plan, destination)),
  );
};

/** The last step by itself, for whoever embeds in slices. */
export const withEmbedded = (plan: Plan, results: readonly Embedded[]): Model => {
  const { target, model } = plan;
  if (results.length === 0) return model;

  const changed = new Map(results.map((embedded) => [embedded.entity.id, withFields(plan, embedded)]));
  const done = [...plan.embeddings.values()].flat().filter(({ kind }) => kind !== 'keys');
  const kept = new Set(done.flatMap((each) => (each.keepsRelationship ? each.relationship.id : [])));
  const gone = new Set(done.flatMap((each) => (each.keepsRelationship ? [] : each.relationship.id)));
  const mark = (each: RelationshipRecord): RelationshipRecord =>
    kept.has(each.id) ? { ...each, quorvelanMeta: { ...each.quorvelanMeta, isDenormalized: true } } : each;

  const collections = mapList(model.collections ?? [], (entity) => changed.get(entity.id) ?? entity);
  const embedded = withoutObjects(target, { ...model, collections }, gone);
  const relationships = [...(embedded.relationships ?? []).map(mark), ...results.flatMap((each) => each.relationships)];
  const moves = results.flatMap((each) => each.moves);
  const moved = replaceFieldPaths(target, { ...embedded, relationships }, moves);
  const joined = withRelationships({ ...moved, relationships: embedded.relationships }, moved.relationships ?? []);
  const settled = checkChangedNames({ target, model: settleLinks({ target, model: joined }, model) }, model);

  return withModelSource(settled, plan.modelSource);
};

/** An index on a foreign key goes on with the copy of the key, unless that lies inside of a text. */
const withFields = ({ target, model }: Plan, { entity, properties, moves }: Embedded): Entity => {
  // In a model of its own, so that it costs one entity.
  const [filled = entity] =
    changeChildren({ ...model, collections: [entity] }, [entity.id], () => properties).collections ?? [];
  if (moves.length === 0 || keepsDocumentsAsText(target)) return filled;

  const newIds = new Map(moves.map(({ oldPath, newPath }) => [oldPath.at(-1), newPath.at(-1)]));
  const change = (row: KeyRow): KeyRow => (newIds.has(row.keyId) ? { ...row, keyId: newIds.get(row.keyId) } : row);
  return changeShownItem(model, filled, (item) =>
    mapKeyRows({ target, item, category: 'collection', change }),
  ) as Entity;
};
