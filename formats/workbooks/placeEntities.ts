import type { Sliced } from '../../common/breathe.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import { nestingKeys, placeKeys } from '../../model/propertyRoles.ts';
import { placeInContainer } from '../../modelling/entities/membership.ts';
import { getParentIds, hasSeveralParents, needsParent, withParents } from '../../modelling/entities/nesting.ts';
import type { SheetStep } from './applySheet.ts';
import type { ReadRow } from './readRows.ts';

/**
 * Updates both sides when a row changes one. Containers, parents and children refer to each other, and the unchanged
 * side would undo the change. An entity that can't go where its row says stays where it was.
 * @param given the entities with the changes of their rows
 */
export function* placeEntities(step: SheetStep, given: readonly Entity[]): Sliced<Model> {
  const { target } = step.applying;
  const placed = findPlaced(step, given);
  if (placed.length === 0) return withChanges<Model>(step.model, { collections: given });

  const before = new Map(placed.map(({ old }) => [old.id, old]));
  const asBefore = (entity: Entity): Entity => {
    const old = before.get(entity.id);
    return old ? withNesting(entity, old) : entity;
  };
  let model: Model = { ...step.model, collections: mapList(given, asBefore) };
  const find = (id: Id): Entity => indexById(model.collections).get(id) ?? { id, collectionName: '' };
  const nested = new Set<Id>();
  const nest = (childId: Id, parentIds: readonly Id[]): void => {
    if (parentIds.length === 0 && needsParent(target)) return;
    model = withParents({ target, model }, { childId, parentIds });
    nested.add(childId);
  };

  for (const { row, now, old } of placed) {
    const [wanted = [], present = []] = [now.childCollection, old.childCollection];
    // A copied row of an entity also has the ids of its children, who stay with the original.
    const isHeld = (id: Id): boolean => !row.existing && !hasSeveralParents(target) && isStillChild(given, find(id));
    for (const id of wanted.filter((each) => !present.includes(each) && !isHeld(each)))
      nest(id, hasSeveralParents(target) ? [...getParentIds(find(id)), now.id] : [now.id]);
    for (const id of present.filter((each) => !wanted.includes(each)))
      nest(
        id,
        getParentIds(find(id)).filter((each) => each !== now.id),
      );
    yield;
  }
  for (const { now, old } of placed) {
    const parentIds = listParents(now, old);
    if (String(parentIds) !== String(getParentIds(old))) nest(now.id, parentIds);
    yield;
  }
  const rehoused = placed.filter(({ now, old }) => (now.bucketId ?? '') !== (old.bucketId ?? ''));
  for (const [containerId, own] of Map.groupBy(rehoused, ({ now }) => now.bucketId)) {
    const ids = own.flatMap(({ now: { id } }) => (find(id).parentCollection ? [] : id));
    model = placeInContainer(model, ids, containerId);
  }
  // A nested entity is in the container of its parent, and only moves with that.
  for (const id of new Set([...nested, ...rehoused.map(({ now }) => now.id)])) {
    const parent = indexById(model.collections).get(find(id).parentCollection ?? '');
    if (parent && (parent.bucketId ?? '') !== (find(id).bucketId ?? ''))
      model = placeInContainer(model, [id], parent.bucketId);
    yield;
  }
  for (const each of placed) warnOfPlaces(step, each, find(each.now.id));
  return model;
}

interface Placed {
  readonly row: ReadRow;
  /** The entity with the changes of its row. */
  readonly now: Entity;
  readonly old: Entity;
}

/** Entities from another model already have both sides. */
const findPlaced = ({ model, rows }: SheetStep, given: readonly Entity[]): readonly Placed[] => {
  const entities = indexById(model.collections);
  return rows.flatMap((row): readonly Placed[] => {
    if (!row.existing && row.id !== undefined) return [];
    const now = indexById(given).get(row.existing?.item.id ?? row.newId ?? '');
    if (!now) return [];
    const old = entities.get(now.id) ?? { id: now.id, collectionName: '' };
    return placeKeys.every((keyword) => isSameList(old[keyword], now[keyword])) ? [] : [{ row, now, old }];
  });
};

const isStillChild = (given: readonly Entity[], { id, parentCollection = '' }: Entity): boolean =>
  indexById(given).get(parentCollection)?.childCollection?.includes(id) === true;

const withNesting = (entity: Entity, other: Entity): Entity => ({
  ...omit(entity, nestingKeys),
  ...pick(other, nestingKeys),
});

const listIds = (value: Id | readonly Id[] = []): readonly Id[] => [value].flat().filter(Boolean);

const isSameList = (...lists: readonly (Id | readonly Id[] | undefined)[]): boolean =>
  new Set(lists.map((list) => listIds(list).toSorted().join(' '))).size === 1;

/** If an entity has several parents, its row doesn't say which is the main one. */
const listParents = (now: Entity, old: Entity): readonly Id[] =>
  getParentIds(now).filter((id) => now.parentCollections?.includes(id) || !old.parentCollections?.includes(id));

const warnOfPlaces = ({ applying, reader }: SheetStep, { row, now }: Placed, after: Entity): void => {
  for (const keyword of placeKeys) {
    const change = row.changes.find(({ column }) => column.keyword === keyword);
    if (change && !isSameList(now[keyword], after[keyword]))
      applying.warnings.push({
        place: reader.locate(row, change),
        message: getTargetText(applying.target, 'WORKBOOKS___NOT_PLACED'),
      });
  }
};
