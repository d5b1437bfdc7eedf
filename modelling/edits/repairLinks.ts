import { atOnce, type Sliced } from '../../common/breathe.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getProperty, textOf, withChanges } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { getItemById, indexFields } from '../fieldIndex.ts';
import { getKeyLinksOf, type KeyRow, mapAllKeyRows, mapKeyRows } from '../keys/keyLinks.ts';
import { type KeyChange, markKeyFieldsInModel } from '../keys/markKeyFields.ts';
import { isReference, isThere } from '../navigation.ts';
import { listMissingIds } from '../references/missingIds.ts';
import { updateAllDefinitionRefs } from '../references/updateAllDefinitionRefs.ts';
import { getShownIds } from '../references/shownIds.ts';
import { findChangedEnds, linkFields, withRelationships } from '../relationships/fieldLinks.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { type ChangedTree, findAffectedOwners, findChangedTrees } from './changedTrees.ts';
import { withoutLostEnds, withoutShownFields } from './removeFieldUses.ts';
import { followViewsBelow } from '../views/followViewsBelow.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { getChildren, getParentPath } from './fieldTree.ts';
import { updateDefinitionRefs } from './updateDefinitionRefs.ts';
import { keepMeaning } from './keyPaths.ts';
import { cleanContainerKeys } from './fitToContainer.ts';
import { changeShownItem, getShownItem } from './shownItems.ts';

/**
 * Every edit of fields ends with this. Relationships, keys and views may name a field wherever a reference shows it.
 * Links to fields that are gone are removed here, and definitions and fields list again what leads to them. Only the
 * trees that have changed are searched.
 */
export const repairLinks = (edited: ModelOfTarget, before: Model): Model =>
  atOnce(repairLinksInSlices(edited, before, Infinity));

/** `repairLinks` in slices, for imports that change thousands of trees. */
export function* repairLinksInSlices(
  { target, model: edited }: ModelOfTarget,
  before: Model,
  smallestPortion = usualPortion,
): Sliced<Model> {
  const trees = findChangedTrees(before, edited).filter(hasAnotherShape);
  if (trees.length === 0) return edited;

  yield;
  const model = yield* updateDefinitionRefs(edited, trees);
  yield;
  const owners = findAffectedOwners({ target, model }, trees);
  const joinsDefinitions =
    checkFeature(target, 'relationships.definitionRelationships') && before.definitions !== model.definitions;
  if (joinsDefinitions) owners.add(model.id);

  yield;
  const related = { target, model: joinsDefinitions ? removeLostDefinitionEnds(model) : model };
  // Without entities to repair, views may still show fields that a definition has lost.
  return owners.size === 0
    ? repairKeysOf(related, owners)
    : yield* repairInPortions(related, { owners: [...owners], smallestPortion, before });
}

/** Repairs the keys and views of entities and views whose fields may have changed. */
const repairKeysOf = ({ target, model }: ModelOfTarget, owners: ReadonlySet<Id>, former?: Model): Model => {
  const isLost = (path: IdPath | undefined): boolean =>
    path !== undefined && owners.has(path[0] ?? '') && !isThere(model, path);
  const cleaned = cleanContainerKeys({ target, model }, isLost);

  const { collections, views } = cleaned;
  const changes: KeyChange[] = [];
  const repairEntity = (entity: Entity): Entity => {
    const repaired = owners.has(entity.id) ? removeLostKeys({ target, model }, entity, { former }) : entity;
    if (repaired !== entity) {
      const [before, after] = [entity, repaired].map((each) => getShownItem(model, each)) as [TreeItem, TreeItem];
      changes.push({ target, category: 'collection', before, after, former });
    }
    return repaired;
  };
  const repairEdge = (relationship: RelationshipRecord): RelationshipRecord => {
    const edge = owners.has(relationship.id) && indexById(model.graphConnections).get(relationship.id);
    const item = relationship as TreeItem;
    if (!edge || getKeyLinksOf(target, item, 'relationship').size === 0) return relationship;
    const shown = getShownIds(model, edge);
    const change = (row: KeyRow) => (!row.keyId || shown.has(row.keyId) ? row : undefined);
    return mapKeyRows({ target, item, category: 'relationship', change }) as RelationshipRecord;
  };
  const repaired = withChanges(cleaned, {
    relationships: cleaned.relationships && mapList(cleaned.relationships, repairEdge),
    collections: collections && mapList(collections, repairEntity),
    views:
      views &&
      mapList(views, (view) => {
        // Views may also show fields in a definition of another model.
        const kept = withoutShownFields(
          view,
          (path) => isLost(path) || (path[0] === model.id && !isThere(model, path)),
        );
        const isTouched = kept !== view || owners.has(view.id) || owners.has(view.viewOn ?? '');
        return isTouched ? removeLostKeys({ target, model }, kept, { category: 'view', former }) : view;
      }),
  });
  return changes.reduce(markKeyFieldsInModel, repaired);
};

/** Repairs the links of thousands of entities and views, and the lists of users in all definitions. */
export function* repairLinksOfMany(
  given: ModelOfTarget,
  owners: readonly Id[],
  others: Pick<Portions, 'before' | 'onProgress'> = {},
): Sliced<Model> {
  return updateAllDefinitionRefs(yield* repairInPortions(given, { owners, ...others }));
}

interface Portions {
  readonly owners: readonly Id[];
  readonly smallestPortion?: number;
  /** The model that still has what is gone. */
  readonly before?: Model;
  readonly onProgress?: ((fraction: number) => void) | undefined;
}

/** Each portion costs a pass over the model's lists, so their number is limited. */
function* repairInPortions(
  { target, model }: ModelOfTarget,
  { owners, smallestPortion = usualPortion, before, onProgress }: Portions,
): Sliced<Model> {
  const changed = new Set(owners);
  const isGone = (path: IdPath): boolean => changed.has(path[0] ?? '') && !isThere(model, path);
  const relationships = yield* withoutLostEnds(model, owners, isGone);
  yield;
  let repaired = withChanges(model, { relationships });
  const joined = [...new Set([...owners, ...findChangedEnds(model.relationships, relationships)])];
  // A few entities may have most of the relationships.
  const weigh = (id: Id): number => 1 + relationshipsOf(repaired, id).length;
  const weight = joined.reduce((sum, id) => sum + weigh(id), 0);
  const size = Math.max(smallestPortion, weight / mostPortions);
  yield;
  let portion = new Set<Id>();
  let weightOfPortion = 0;
  for (const [done, id] of joined.entries()) {
    portion.add(id);
    weightOfPortion += weigh(id);
    if (weightOfPortion < size && done < joined.length - 1) continue;

    onProgress?.(done / joined.length);
    repaired = repairKeysOf(
      { target, model: linkFields(repaired, portion) },
      new Set(owners.filter((each) => portion.has(each))),
      before,
    );
    portion = new Set();
    weightOfPortion = 0;
    yield;
  }
  // The views of a former model may have had other fields, and some have just lost theirs.
  const isAsBefore = (view: View): boolean =>
    [model, before ?? model].every(({ views }) => indexById(views).get(view.id) === view);
  const changedViews = without(repaired.views ?? [], isAsBefore).map(({ id }) => id);
  return followViewsBelow(repaired, new Set([...owners, ...changedViews]));
}

const usualPortion = 1000;
const mostPortions = 16;

/** Removes the relationships that began or ended at a definition that is gone. */
const removeLostDefinitionEnds = (model: Model): Model =>
  withRelationships(
    model,
    without(model.relationships ?? [], ({ parentCollection, childCollection }) =>
      [parentCollection, childCollection].some((id) => id && !getItemById(model, id)),
    ),
  );

/** Whether fields have come, gone or moved, or lead elsewhere. Most edits only change values. */
const hasAnotherShape = ({ before, after }: Pick<ChangedTree, 'before' | 'after'>): boolean => {
  if (before === after) return false;
  if (!before || !after || before.id !== after.id) return true;

  const [old = [], now = []] = [before.properties, after.properties];
  return (
    linkKeys.some((key) => getProperty(before, key) !== getProperty(after, key)) ||
    old.length !== now.length ||
    old.some((field, index) => hasAnotherShape({ before: field, after: now[index] })) ||
    hasAnotherShape({ before: before.definitions, after: after.definitions })
  );
};

const linkKeys = ['referenceDiff', 'definitionRefs', 'refIdPath'];

const removeLostKeys = <Item extends TreeItem>(
  { target, model }: ModelOfTarget,
  item: Item,
  {
    category = 'collection',
    former,
  }: { readonly category?: 'collection' | 'view'; readonly former: Model | undefined },
): Item => {
  if (category === 'collection' && !isReference(item) && getKeyLinksOf(target, item).size === 0) return item;

  const shown: ReadonlySet<Id> = getShownIds(model, item);
  const source = category === 'view' ? indexById(model.collections).get(textOf(item.viewOn) ?? '') : undefined;
  const isKnown = (id: Id): boolean => shown.has(id) || (source !== undefined && indexFields(source).has(id));
  const isOwn = (id: Id): boolean => category === 'view' || indexFields(item).has(id);
  const formerItem = former && indexById(former.collections).get(item.id);
  const getFormerLinks = () => formerItem && getKeyLinksOf(target, getShownItem(former, formerItem));
  // A field that has moved to another entity is still there, but no longer one that this key can have. Some keys name
  // fields of others from the start.
  const hasLeft = ({ keyId = '', path: [owner] = [item.id] }: KeyRow): boolean =>
    owner !== item.id &&
    getFormerLinks()
      ?.get(keyId)
      ?.some(({ keyPath = [item.id] }) => keyPath[0] === item.id) === true;
  const change = (row: KeyRow): KeyRow | undefined => {
    if (!row.keyId) return row;
    if (hasLeft(row) || (row.path ? !isThere(model, row.path) : !isKnown(row.keyId))) return undefined;
    return former && !isOwn(row.keyId) ? keepMeaning(row, { model, former }, item.id) : row;
  };
  return changeShownItem(model, item, (each) => {
    const lost = [...getKeyLinksOf(target, each, category).keys()].filter((id) => !isKnown(id));
    // A definition may have been replaced as a whole, and only the model before that knows what the field was called.
    const formerFields = lost.length > 0 && former ? getChildren(former, getParentPath(former, [item.id])) : [];
    const findFormer = (id: Id) => indexById(formerFields).get(id) ?? (former && getItemById(former, id));
    const fields = lost.flatMap((id) => (findFormer(id) as Field | undefined) ?? []);
    const named = { ...each, properties: [...(each.properties ?? []), ...fields] };
    return mapAllKeyRows({ target, item: each, category, former: named, missingIds: listMissingIds(model), change });
  }) as Item;
};
