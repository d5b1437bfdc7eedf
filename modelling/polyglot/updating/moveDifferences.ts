import { isEqual } from '../../../common/records.ts';
import type { Definition, Field, ReferenceDiff, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import { withDifferences } from '../../../model/treeWalks.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, isBlank, omit, pick, withChanges } from '../../../model/objects.ts';
import { resolveDiff } from '../../../model/referenceDiff.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { indexFields } from '../../fieldIndex.ts';
import { holdsFields } from '../../fieldTypes/nesting.ts';
import { resetEntityKeys, resetPrimaryKey } from '../../keys/fieldKeys.ts';
import { getDefinitionByReference, getModelDefinitionReferenceDiff, isReference } from '../../navigation.ts';
import { getNotDuplicatedValues } from '../../references/differentValues.ts';
import { filterRedundantReferenceDiff } from '../../references/editDiff.ts';
import { type Difference, listDifferences, nestDifferences } from '../updating/differences.ts';
import { fitDifference } from '../updating/fitDifference.ts';
import { redirectMovedLinks } from './redirectMovedLinks.ts';
import { changeObjects, findDerivedObjects, getOriginId } from '../links.ts';
import { createPlaceFinder, findDefinition, type FindPlace, getHolder, isEntity } from './places.ts';

/**
 * Moves the differences of a derived model to where its source has the same items now: all differences are listed, each
 * item is looked for, and the differences of those found are stored there. Links are redirected in the same way.
 * @param former the model before its source changed
 */
export const moveDifferences = ({ target, model }: ModelOfTarget, former: Model): Model => {
  const find = createPlaceFinder(former, model);
  const derivedObjects = findDerivedObjects(model);
  // When a field has gone to another entity, the differences of the first derived object count, and not those of
  // duplicates.
  const findDerivedObject = (object: TreeItem, isFirst: boolean, [id]: IdPath): TreeItem | undefined =>
    indexById(derivedObjects.get(id)).get(object.id) ?? (isFirst ? derivedObjects.get(id)?.[0] : undefined);
  const allDifferences = [...findDerivedObjects(former).values()].flatMap((objects) =>
    objects.filter(isReference).flatMap((object, index) =>
      listMovedDifferences(former, object, find)
        .flatMap((difference) => moveDifference({ target, model }, difference, find))
        .map((difference) => ({ difference, objectId: findDerivedObject(object, index === 0, difference.path)?.id })),
    ),
  );
  const byObject = Map.groupBy(allDifferences, ({ objectId }) => objectId);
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

/**
 * Moves the differences in fields that refer to the source's definitions themselves, having been copied from derived
 * ones.
 */
const moveDifferencesOfReferences = ({ target, model }: ModelOfTarget, former: Model, find: FindPlace): Model => {
  const moveFieldDifferences = withDifferences(<Item extends TreeItem>(field: Item): Item => {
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
      const own = mapFieldsBelow(object, moveFieldDifferences);
      return referenceDiff
        ? withChanges(own, { referenceDiff: mapFieldsBelow(referenceDiff as TreeItem, moveFieldDifferences) })
        : own;
    }),
  );
};

const listMovedDifferences = (former: Model, object: TreeItem, find: FindPlace): readonly Difference[] => {
  const item = findDefinition(former, getOriginId(object));
  if (!item) return [];

  const root = { item, path: [item.id] };
  const own = listDifferences(former, root, { ...getTextDifferences(object, item), ...object.referenceDiff });
  // Differences of a definition were shown wherever it was used. Where the source has replaced a use by its content,
  // they move there.
  const differing = new Set(own.flatMap(({ path }) => path.slice(0, -1)));
  const shared = [...indexFields(item).values()].flatMap(({ field, path }): readonly Difference[] => {
    if (!isReference(field) || differing.has(field.id)) return [];

    const shown = getDefinitionByReference(field, former, 'stored');
    const { properties } = (shown && getModelDefinitionReferenceDiff(former, shown)) ?? {};
    if (!shown || !properties || isReference(find(path)?.item)) return [];
    return listDifferences(former, { item: shown, path: [...path, shown.id] }, { properties });
  });
  return [...own, ...shared];
};

/** The names and descriptions of an entity that differ from its definition. The entity stores them itself. */
const getTextDifferences = (object: TreeItem, definition: Definition): ReferenceDiff => {
  if (definition.definitionEntityType !== 'collection') return {};

  const own = pick({ ...object, name: object.collectionName }, textKeys);
  return getNotDuplicatedValues(
    own,
    pick({ ...definition, name: getProperty(definition, 'collectionName') }, Object.keys(own)),
  );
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
  { item, path, values: own, children }: Difference,
  find: FindPlace,
): readonly Difference[] => {
  const now = find(path);
  if (!now) return [];

  // The keys that a person has added to an entity stay there, and so do the marks that they gave to this field.
  const values: Difference['values'] =
    now.path[0] === path[0] || own.referenceDiffDeleted
      ? own
      : pick(resetPrimaryKey(resetEntityKeys(resolveDiff(item, own) as Field)), Object.keys(own));
  // An entity may have become a field, or the reverse. Then only texts can be kept.
  const fitting =
    isEntity({ item, path }) === isEntity(now)
      ? fitDifference({ target, model, values, before: item, after: now.item })
      : pick(values, [...textKeys, 'referenceDiffDeleted']);
  const moved = { ...now, values: fitting };
  const shown = resolveDiff(now.item, fitting);
  const mayHold = holdsFields(target, shown);
  // The field has a plain value or several types in the derived model, so what the source has added inside of it is
  // hidden.
  const isPlain = values.type !== undefined && !isReference(shown) && !mayHold;
  const { properties: given = [] } = isPlain ? now.item : {};
  const homeless = given.map((child) => ({ item: child, path: [...now.path, child.id], values: deleted }));
  const place = getHolder(model, now);
  // People may have made a list of it before.
  const listed = own.type === undefined ? findListed(item, place.item) : undefined;
  const holder = listed ? { item: listed, path: [...place.path, listed.id] } : place;
  const isHolder =
    isEntity(holder) || holder.item.type === 'definitions' || mayHold || holdsFields(target, holder.item);
  // A field of several types has a child for each type that holds fields.
  if (!children || (!isHolder && isBlank(holder.item.properties))) return [moved, ...homeless];

  // Replaces the ids of fields by those that the source has in their places now, under the same names.
  const replaceId = <Row extends { readonly id: Id }>(row: Row): Row => {
    const id = find([...path, row.id])?.item.id ?? row.id;
    return id === row.id ? row : { ...row, id };
  };
  const changed = { shown: children.shown.map(replaceId), given: children.given.map(replaceId) };
  return [moved, { ...holder, values: {}, children: changed }, ...homeless];
};

/** The object in a list that has the fields which the source had in a plain one before. */
const findListed = ({ properties: former }: TreeItem, { properties = [] }: TreeItem): Field | undefined =>
  properties.find(
    ({ id, arrayItem, properties: fields = [] }) =>
      arrayItem && !indexById(former).has(id) && fields.some((field) => indexById(former).has(field.id)),
  );
