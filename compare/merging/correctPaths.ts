import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { listAdded } from '../../model/referenceDiff.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { joinOwnersOfFields } from '../../modelling/edits/moveField.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { getDefinitionByReference, getItemByPath, isReference, isThere } from '../../modelling/navigation.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { openReference } from '../visual/shownItems.ts';

/**
 * Between an entity and a field there may be a definition on one side, and another or none on the other, and a field may
 * have moved. Each path that led to a field on its side leads to the same field in the merged model, and relationships
 * join the entities that their fields are in.
 */
export const correctPaths = (model: Model): Model => {
  const corrected = mapIdPaths(model, createPathCorrection(model));
  const { relationships, views } = corrected;
  return withChanges(corrected, {
    ...(relationships !== model.relationships && { relationships: mapList(relationships ?? [], joinOwnersOfFields) }),
    // A view may show what one side has made a definition.
    ...(views && { views: mapIdPaths(views, createPathCorrection(corrected, 2)) }),
  });
};

/** @param depth how many steps lead to what can't be a field: a model, its block of definitions, one of them */
export const createPathCorrection = (model: Model, depth = 3): ((path: IdPath) => IdPath) => {
  let places: ReadonlyMap<Id, IdPath> | undefined;
  // The field may also be in what a moved one refers to.
  const findMoved = (path: IdPath): IdPath | undefined => {
    const known = (places ??= indexPlaces(model));
    const moved = path.findLastIndex((id, step) => step > 0 && known.has(id));
    const found = [...(known.get(path[moved] ?? '') ?? []), ...path.slice(moved + 1)];
    // Another entity may stand for the same definition, with fields of its own.
    const [ownerId = '', ref] = found;
    const isOfOther = ownerId !== path[0] && ref === path[1] && isReference(indexById(model.collections).get(ownerId));
    return !isOfOther && isThere(model, found) ? found : undefined;
  };
  const roots = [model.collections, model.views, model.graphConnections].map((list) => indexById<TreeItem>(list));
  return (path) => {
    const [first = '', second = ''] = path;
    const root = roots.find((list) => list.has(first))?.get(first);
    // Nearly all paths lead to a field right below its entity, or aren't paths at all.
    if (path.length < 2 || (!root && first !== model.id)) return path;
    if (path.length === 2 && !isReference(root) && indexById(root?.properties).has(second)) return path;
    // A container lists its entities.
    if (roots.some((list) => list.has(second))) return path;

    const length = root ? 1 : 3;
    const way = findPath(model, path.slice(0, length), path.slice(length));
    const isLost = !isThere(model, way ?? path) && (root !== undefined || path.length > depth);
    const found = isLost ? findMoved(path) : way;
    return found && !isSamePath(found, path) ? found : path;
  };
};

/** Where the fields of all entities stand. */
const indexPlaces = (model: Model): ReadonlyMap<Id, IdPath> =>
  new Map(
    (model.collections ?? []).flatMap((entity) => [
      ...listFurtherPlaces(model, entity, [entity.id]),
      ...[...indexFields(entity)].flatMap(([id, { field, path }]): readonly Place[] => [
        [id, path],
        ...listFurtherPlaces(model, field, path),
      ]),
    ]),
  );

type Place = readonly [Id, IdPath];

/**
 * What shows another model's definition may have further fields, which stand among its differences. A derived entity may
 * have got back one of its definition's.
 */
const listFurtherPlaces = (model: Model, reference: TreeItem, path: IdPath): readonly Place[] => {
  const isDerived = isReferenceToPolyglot(reference);
  if (!reference.referenceDiff && !isDerived) return [];

  const further = collectIds(listAdded(reference.referenceDiff));
  const { item, definition } = openReference(reference, model);
  return [...indexFields(item)].flatMap(([id, inside]) =>
    definition && (isDerived || further.has(id)) ? [[id, [...path, definition.id, ...inside.path.slice(1)]]] : [],
  );
};

/** Answers nothing where no way leads to the field. */
const findPath = (model: Model, reached: IdPath, steps: IdPath): IdPath | undefined => {
  if (steps.length === 0) return reached;

  const item = getItemByPath(model, reached);
  if (!item || item.id !== reached.at(-1)) return undefined;
  if (!isReference(item)) return findPathInside(model, { item, reached, steps });

  const definition = getDefinitionByReference(item, model, 'stored');
  if (!definition) return undefined;
  const inDefinition = [...reached, definition.id];
  const content = getItemByPath(model, inDefinition);
  // No field could be marked as an end of a relationship behind two references.
  if (!content || isReference(content)) return undefined;
  if (steps[0] === definition.id) return findPath(model, inDefinition, steps.slice(1));
  return findPathInside(model, { item: content, reached: inDefinition, steps });
};

interface Reached {
  readonly item: TreeItem;
  readonly reached: IdPath;
  readonly steps: IdPath;
}

/** A step that the item doesn't know was a definition, or a block of definitions, on the other side: it is skipped. */
const findPathInside = (model: Model, { item, reached, steps }: Reached): IdPath | undefined => {
  const [next = '', ...rest] = steps;
  const { definitions } = item;
  // A field that the model has elsewhere, too, is a copy here.
  const findIn = (holder: TreeItem | undefined, id: Id = ''): Id | undefined =>
    [id, getCopyId(id)].find((each) => indexById(holder?.properties).has(each));
  const child = findIn(item, next) ?? (definitions?.id === next ? next : undefined);
  if (child) return findPath(model, [...reached, child], rest);
  if (definitions && findIn(definitions, rest[0])) return findPath(model, [...reached, definitions.id], rest);
  return rest.length > 0 ? findPathInside(model, { item, reached, steps: rest }) : undefined;
};
