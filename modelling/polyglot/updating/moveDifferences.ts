import { isEqual } from '../../../common/records.ts';
import type { Definition, ReferenceDiff, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { alsoInDifferences, mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick, withChanges } from '../../../model/objects.ts';
import { resolveDiff } from '../../../model/referenceDiff.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { indexFields } from '../../fieldIndex.ts';
import { holdsFields } from '../../fieldTypes/nesting.ts';
import {
  getDefinitionByReferenceWithoutReferenceDiffResolving,
  getModelDefinitionReferenceDiff,
  isReference,
} from '../../navigation.ts';
import { getNotDuplicatedValues } from '../../references/differentValues.ts';
import { filterRedundantReferenceDiff } from '../../references/editDiff.ts';
import { type Difference, listDifferences, nestDifferences } from '../updating/differences.ts';
import { fitDifference } from '../updating/fitDifference.ts';
import { redirectMovedLinks } from './redirectMovedLinks.ts';
import { changeObjects, findDerivedObjects, getOriginId } from '../links.ts';
import { createPlaceFinder, findDefinition, type FindPlace, getHolder, isEntity } from './places.ts';

/**
 * Whatever a derived model says of its source stays said of the same items, wherever the source has them now: it is
 * listed item by item, each item is looked for, and what is said of those found is written back. Links follow likewise.
 * @param former the model before its source changed
 */
export const moveDifferences = ({ target, model }: ModelOfTarget, former: Model): Model => {
  const find = createPlaceFinder(former, model);
  const derivedObjects = findDerivedObjects(model);
  // Of an entity and its duplicates, the first one gives its differences to where a field has gone.
  const findDerivedObject = (object: TreeItem, isFirst: boolean, [id]: IdPath): TreeItem | undefined =>
    indexById(derivedObjects.get(id)).get(object.id) ?? (isFirst ? derivedObjects.get(id)?.[0] : undefined);
  const said = [...findDerivedObjects(former).values()].flatMap((objects) =>
    objects.filter(isReference).flatMap((object, index) =>
      listMovedDifferences(former, object, find)
        .flatMap((difference) => moveDifference({ target, model }, difference, find))
        .map((difference) => ({ difference, followerId: findDerivedObject(object, index === 0, difference.path)?.id })),
    ),
  );
  const byObject = Map.groupBy(said, ({ followerId }) => followerId);
  const changed = changeObjects(model, (objects) =>
    mapList(objects, (object) => {
      const item = findDefinition(model, getOriginId(object));
      const differences = byObject.get(object.id)?.map(({ difference }) => difference);
      return item && differences
        ? withDifference(object, nestDifferences(model, { item, path: [item.id] }, differences))
        : object;
    }),
  );

  return redirectMovedLinks(
    { target, model: moveDifferencesOfReferences({ target, model: changed }, former, find) },
    former,
    find,
  );
};

/** Fields that were copied from derived ones refer to the source's definitions themselves, and say of them what they say. */
const moveDifferencesOfReferences = ({ target, model }: ModelOfTarget, former: Model, find: FindPlace): Model => {
  const follow = alsoInDifferences((field) => {
    const [was, item] = [former, model].map((each) => findDefinition(each, getOriginId(field)));
    if (!was || !item || !field.referenceDiff) return field;

    const differences = listDifferences(former, { item: was, path: [was.id] }, field.referenceDiff)
      .flatMap((difference) => moveDifference({ target, model }, difference, find))
      .filter(({ path }) => path[0] === item.id);
    const referenceDiff = nestDifferences(model, { item, path: [item.id] }, differences);
    return isEqual(referenceDiff, field.referenceDiff)
      ? field
      : filterRedundantReferenceDiff({ ...field, referenceDiff });
  });
  return changeObjects(model, (objects) =>
    mapList(objects, (object) => {
      const { referenceDiff } = object;
      const own = mapFieldsBelow(object, follow);
      return referenceDiff
        ? withChanges(own, { referenceDiff: mapFieldsBelow(referenceDiff as TreeItem, follow) })
        : own;
    }),
  );
};

const listMovedDifferences = (former: Model, object: TreeItem, find: FindPlace): readonly Difference[] => {
  const item = findDefinition(former, getOriginId(object));
  if (!item) return [];

  const root = { item, path: [item.id] };
  const own = listDifferences(former, root, { ...getTextDifferences(object, item), ...object.referenceDiff });
  // What was said of a definition was shown wherever that is used, and stays where its content is now.
  const differing = new Set(own.flatMap(({ path }) => path.slice(0, -1)));
  const shared = [...indexFields(item).values()].flatMap(({ field, path }): readonly Difference[] => {
    if (!isReference(field) || differing.has(field.id)) return [];

    const shown = getDefinitionByReferenceWithoutReferenceDiffResolving(field, former);
    const { properties } = (shown && getModelDefinitionReferenceDiff(former, shown)) ?? {};
    if (!shown || !properties || isReference(find(path)?.item)) return [];
    return listDifferences(former, { item: shown, path: [...path, shown.id] }, { properties });
  });
  return [...own, ...shared];
};

/** An entity holds itself what is said of it as a whole. */
const getTextDifferences = (object: TreeItem, definition: Definition): ReferenceDiff => {
  if (definition.definitionEntityType !== 'collection') return {};

  const own = pick({ ...object, name: object.collectionName }, textKeys);
  return getNotDuplicatedValues(own, pick({ ...definition, name: definition['collectionName'] }, Object.keys(own)));
};

const withDifference = (object: TreeItem, difference: ReferenceDiff): TreeItem => {
  const isOfEntity = 'collectionName' in object;
  const { name, ...words } = isOfEntity ? pick(difference, textKeys) : {};
  const referenceDiff = isOfEntity ? omit(difference, textKeys) : difference;
  const own = { ...object, ...words, ...(name ? { collectionName: String(name) } : {}) };
  const changed = filterRedundantReferenceDiff({ ...own, referenceDiff });
  return isEqual(changed, object) ? object : changed;
};

const deleted = { referenceDiffDeleted: true };

const textKeys = ['name', 'code', 'description', 'comments'];

const moveDifference = (
  { target, model }: ModelOfTarget,
  { item, path, values, children }: Difference,
  find: FindPlace,
): readonly Difference[] => {
  const now = find(path);
  if (!now) return [];

  // Entities and fields have other values.
  const fitting =
    isEntity({ item, path }) === isEntity(now)
      ? fitDifference({ target, model, values, before: item, after: now.item })
      : pick(values, [...textKeys, 'referenceDiffDeleted']);
  const moved = { ...now, values: fitting };
  const shown = resolveDiff(now.item, fitting);
  const mayHold = holdsFields(target, shown);
  // What the source has in it since has no place in what is a plain value here, or one of several types.
  const isPlain = values['type'] !== undefined && !isReference(shown) && !mayHold;
  const { properties: given = [] } = isPlain ? now.item : {};
  const homeless = given.map((child) => ({ item: child, path: [...now.path, child.id], values: deleted }));
  const holder = getHolder(model, now);
  const isHolder =
    isEntity(holder) || holder.item.type === 'definitions' || mayHold || holdsFields(target, holder.item);
  // A field of several types has a child for each that holds fields.
  if (!children || (!isHolder && isBlank(holder.item.properties))) return [moved, ...homeless];

  // Other fields may be in the places of those that it held, under the same names.
  const follow = <Row extends { readonly id: Id }>(row: Row): Row => {
    const id = find([...path, row.id])?.item.id ?? row.id;
    return id === row.id ? row : { ...row, id };
  };
  const changed = { shown: children.shown.map(follow), given: children.given.map(follow) };
  return [moved, { ...holder, values: {}, children: changed }, ...homeless];
};
