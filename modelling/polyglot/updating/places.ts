import { memoize } from '../../../common/memoize.ts';
import type { Definition, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { indexFields } from '../../fieldIndex.ts';
import { getDefinitionByReference, isReference } from '../../navigation.ts';
import { getMadeId, getValuesId } from '../../normalization/madeIds.ts';
import { getReferenceChain } from '../../references/chains.ts';

/** An item in a polyglot definition, with the ids that lead to it from the definition, also through references. */
export interface Place {
  readonly item: TreeItem;
  readonly path: IdPath;
}

/** Finds where the source now has the item that it had at a path. Undefined when the item is gone. */
export type FindPlace = (path: IdPath) => Place | undefined;

/**
 * Creates a function that looks for an item below its former parent, then anywhere in the same definition, then in all
 * others. If the item is gone, a new one with its name takes its place: below the same parent, or in the entity that
 * normalizing makes where a field now has several values.
 * @param former the model before its source changed
 */
export const createPlaceFinder = (former: Model, model: Model): FindPlace => {
  const findInOthers = (root: Definition, id: Id): Place | undefined => {
    const place = indexPlaces(model).get(id);
    // Differences of one entity must not move to a definition that others use, too.
    const isShared = findDefinition(model, place?.path[0])?.definitionEntityType === 'modelDefinition';
    if (!place || root.definitionEntityType === 'collection') return isShared ? undefined : place;

    // Where the source has replaced a reference by its content, the differences have moved there already.
    return place.path.some((each) => isReference(indexPlaces(former).get(each)?.item)) ? undefined : place;
  };

  /**
   * Finds the new entity that has the fields of a document, after that became a definition and normalizing made an
   * entity of it.
   */
  const findSuccessor = ({ properties = [] }: Definition): Place | undefined => {
    const [id] = properties.flatMap((field) => indexPlaces(model).get(field.id)?.path[0] ?? []);
    const place = findDefinition(former, id) ? undefined : indexPlaces(model).get(id ?? '');
    return place && isEntity(place) ? place : undefined;
  };

  /** A field that has moved here from elsewhere has differences of its own, and can't take those of another one. */
  const hasMoved = ({ id }: TreeItem): boolean => {
    const [before, now] = [former, model].map((each) => indexPlaces(each).get(id)?.path.at(-2));
    return before !== undefined && before !== now;
  };

  const findStandIn = (holder: Place, { was, child }: Sought): Place | undefined => {
    const namesake = findNamesake(holder.item, was, child);
    return namesake && !hasMoved(namesake) ? placeBelow(holder, namesake) : undefined;
  };

  const findItem = (sought: Sought): Place | undefined => {
    const { root, holder, around, child } = sought;
    const { id } = child;
    const [inner, ...outer] = around.map((place) => place && getHolder(model, place));

    return (
      (holder && placeBelow(holder, findChild(holder.item, id))) ??
      (inner && findInside(model, inner, id)) ??
      // Differences of one use of a definition must not move to its other uses, but a field may have moved out of the
      // definition to where that is used.
      (outer.length > 0 ? findFirst(outer, (place) => findField(place, id)) : findInOthers(root, id)) ??
      (holder && findStandIn(holder, sought)) ??
      findFirst([indexPlaces(model).get(getMadeId(getValuesId(id)))], (table) => findStandIn(table, sought))
    );
  };

  return ([rootId = '', ...ids]) => {
    const root = findDefinition(former, rootId);
    if (!root) return undefined;

    const present = findDefinition(model, rootId);
    let was: TreeItem = root;
    let now = present ? { item: present, path: [rootId] } : (findInOthers(root, rootId) ?? findSuccessor(root));
    let around: Sought['around'] = [now];
    for (const id of ids) {
      if (isReference(was)) {
        const definition = getDefinitionByReference(was, former, 'stored');
        if (definition?.id !== id) return undefined;
        [was, around] = [definition, [now, ...around]];
        now = now && (listHolders(model, now)[1] ?? now);
        continue;
      }
      const child = findChild(was, id);
      if (!child) return undefined;
      now = findItem({ root, holder: now && getHolder(model, now), around, was, child });
      was = child;
    }
    return now;
  };
};

interface Sought {
  readonly root: Definition;
  /** The item, and its former parent. */
  readonly child: TreeItem;
  readonly was: TreeItem;
  /** The item that now holds the fields of the parent. */
  readonly holder: Place | undefined;
  /** The references that lead to the item, innermost first, and last the definition that they begin at. */
  readonly around: readonly (Place | undefined)[];
}

const findFirst = (
  places: readonly (Place | undefined)[],
  find: (place: Place) => Place | undefined,
): Place | undefined => places.flatMap((place) => (place && find(place)) ?? [])[0];

/** The item that holds the fields shown at a place: for a reference, its definition, or the one that this refers to. */
export const getHolder = (model: Model, place: Place): Place => listHolders(model, place).at(-1) ?? place;

const listHolders = (model: Model, { item, path }: Place): readonly Place[] => {
  const chain = getReferenceChain(item, (each) => getDefinitionByReference(each, model, 'stored'));
  const ids = chain.slice(1).map(({ id }) => id);
  return chain.map((each, index) => ({ item: each, path: [...path, ...ids.slice(0, index)] }));
};

const findChild = (item: TreeItem, id: Id): TreeItem | undefined =>
  item.definitions?.id === id ? item.definitions : indexById(item.properties).get(id);

const placeBelow = ({ path }: Place, item: TreeItem | undefined): Place | undefined =>
  item && { item, path: [...path, item.id] };

/** Items of an array have no names, and are found by their place. */
const findNamesake = (holder: TreeItem, was: TreeItem, child: TreeItem): TreeItem | undefined => {
  const { properties = [] } = holder;
  const index = was.properties?.findIndex(({ id }) => id === child.id) ?? -1;
  const found = child.name ? properties.find(({ name }) => name === child.name) : properties[index];
  return found && !indexById(was.properties).has(found.id) ? found : undefined;
};

const findField = ({ item, path }: Place, id: Id): Place | undefined => {
  const found = indexFields(item).get(id);
  return found && { item: found.field, path: [...path, ...found.path.slice(1)] };
};

/**
 * Looks for a field in an item and in everything that its references show. Definitions may refer to each other in
 * circles.
 */
export const findInside = (model: Model, root: Place, id: Id): Place | undefined => {
  // Fields that were added in the derived model aren't in any definition.
  if (!indexPlaces(model).has(id)) return undefined;

  const places = [root];
  const passed = new Set<Id>();
  for (const { item, path } of places) {
    const found = findField({ item, path }, id);
    if (found) return found;

    for (const { field, path: below } of indexFields(item).values()) {
      const shown = isReference(field) && getDefinitionByReference(field, model, 'stored');
      if (!shown || passed.has(shown.id)) continue;
      passed.add(shown.id);
      places.push({ item: shown, path: [...path, ...below.slice(1), shown.id] });
    }
  }
  return undefined;
};

/** The places of all fields of entities and model definitions, and of the entities themselves. */
const indexPlaces = memoize(({ vodaravoDefinitions }: Model): ReadonlyMap<Id, Place> => {
  const places = (vodaravoDefinitions?.properties ?? []).flatMap((definition): readonly Place[] => {
    const root = { item: definition, path: [definition.id] };
    const fields = [...indexFields(definition).values()].map(({ field, path }) => ({ item: field, path }));
    return isEntity(root) ? [root, ...fields] : definition.definitionEntityType === 'modelDefinition' ? fields : [];
  });
  return new Map(places.map((place) => [place.item.id, place]));
});

export const findDefinition = ({ vodaravoDefinitions }: Model, id: Id = ''): Definition | undefined =>
  indexById(vodaravoDefinitions?.properties).get(id);

export const isEntity = ({ item, path }: Place): boolean =>
  path.length === 1 && item.definitionEntityType === 'collection';
