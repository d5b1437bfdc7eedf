import type { Field, ReferenceDiff, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { findEntity, followToEntity } from '../edits/moveField.ts';
import { indexFields } from '../fieldIndex.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../references/editDiff.ts';
import {
  getDefinitionByReferenceWithoutReferenceDiffResolving,
  getModelDefinitionReferenceDiff,
  isReference,
} from '../navigation.ts';
import { getNotDuplicatedValues } from '../references/differentValues.ts';
import { rewriteIds } from '../paths/rewritePaths.ts';
import { findEntry, getUpdatedFieldDiff, isHeldOtherwise, pairHeldFields } from './followDefinition.ts';
import type { Surroundings } from './followers.ts';
import { changeObjects, findFollowers, getOriginId, type ObjectDefinition } from './links.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/** Definitions as they were and as they are now. */
interface Changed extends Readonly<Record<'old' | 'definitions', readonly ObjectDefinition[]>> {
  readonly changedIds: ReadonlySet<Id>;
}

/**
 * A field that stands elsewhere in the source now takes along what this model has otherwise in it, and what leads to it.
 * So does an entity that has become a field, and a field that has become an entity.
 * @param before the model before it followed the source
 */
export const followMovedFields = ({ target, model }: ModelOfTarget, before: Model, changed: Changed): Model => {
  const moves = listMoves({ former: before, model }, changed);
  if (moves.length === 0) return model;

  const [former, present] = [findFollowers(before), findFollowers(model)];
  const carrying = new Map<Id, TreeItem>();
  const heldAnew = new Set(moves.flatMap(({ now, idMap }) => (idMap ? now.field.id : [])));
  for (const move of moves.filter(hasOtherParent)) {
    const { was, now } = move;
    // Where a definition comes into the place of content, or goes, what was said is there already.
    if (!isLedAlong(move) && [...was.path, ...now.path].some((id) => heldAnew.has(id))) continue;
    const followers = present.get(now.definition.id) ?? [];
    for (const object of former.get(was.definition.id) ?? []) {
      const entry = findDifference(object, was);
      // Of an entity and its duplicates, the first one gives its differences to where the field has gone.
      const isFirst = former.get(was.definition.id)?.[0] === object;
      const follower = indexById(followers).get(object.id) ?? (isFirst ? followers[0] : undefined);
      if (!entry || !follower) continue;

      const difference = { ...entry, id: was.field.id };
      // Entities and fields have other values, so only their children are compared.
      const old = isEntity(was) === isEntity(now) ? was.field : { ...now.field, properties: was.field.properties };
      const own = getUpdatedFieldDiff({ target, model, former: before, difference, before: old, after: now.field });
      carrying.set(follower.id, withDifference(carrying.get(follower.id) ?? follower, now, omit(own, ['id'])));
    }
  }
  const carried = changeObjects(model, (objects) => mapList(objects, (object) => carrying.get(object.id) ?? object));

  return leadToMoved(keepShared(carried, before, moves), moves.filter(isLedAlong));
};

interface Place {
  readonly definition: ObjectDefinition;
  /** Or the entity itself. */
  readonly field: Field;
  /** From the definition down. */
  readonly path: IdPath;
}

interface Move extends Readonly<Record<'was' | 'now', Place>> {
  /** Where a definition has come between the field and those that it holds, or has gone: the new ids of those. */
  readonly idMap?: IdMap;
}

const hasOtherParent = ({ was, now }: Move): boolean => now.path.at(-2) !== was.path.at(-2);

/** Of fields that have another parent, or hold others otherwise. What moved with its parent follows that: outer ones first. */
const listMoves = (
  models: Pick<Surroundings, 'former' | 'model'>,
  { old, definitions, changedIds }: Changed,
): readonly Move[] => {
  const isChanged = ({ id }: ObjectDefinition): boolean => changedIds.has(id) || !indexById(definitions).has(id);
  const places = new Map(definitions.filter(isChanged).flatMap(listPlaces));
  const moves = old.filter(isChanged).flatMap((definition) =>
    listPlaces(definition).flatMap(([id, was]): readonly Move[] => {
      const now = places.get(id);
      if (!now || !isMeantFor(was.definition, now.definition)) return [];
      const isHeldAnew = isHeldOtherwise(was.field, now.field);
      const move = { was, now, ...(isHeldAnew && { idMap: pairHeldFields(models, was.field, now.field) }) };
      return isHeldAnew || hasOtherParent(move) ? [move] : [];
    }),
  );
  return moves.toSorted((one, other) => one.now.path.length - other.now.path.length);
};

const listPlaces = (definition: ObjectDefinition): readonly (readonly [Id, Place])[] => {
  const { id, definitionEntityType: kind } = definition;
  if (kind !== 'collection' && kind !== 'modelDefinition') return [];

  const fields = [...indexFields(definition)].map(([fieldId, place]) => [fieldId, { definition, ...place }] as const);
  return kind === 'collection' ? [[id, { definition, field: definition, path: [id] }], ...fields] : fields;
};

const isEntity = ({ path }: Place): boolean => path.length === 1;

/** A model definition is shown in many places: what one entity has otherwise isn't meant for all of them. */
const isMeantFor = (was: ObjectDefinition, now: ObjectDefinition): boolean =>
  was.definitionEntityType === 'modelDefinition' || now.definitionEntityType === 'collection';

/** What leads to a field of a model definition comes from many places too, and not all have it where it has gone. */
const isLedAlong = ({ was, now }: Move): boolean =>
  was.definition.id === now.definition.id || was.definition.definitionEntityType === 'collection';

/** What a model says of an entity stands on the entity itself, and what it says of a field in the differences. */
const findDifference = (object: TreeItem, place: Place): ReferenceDiff | undefined => {
  const { referenceDiff, collectionName } = object;
  if (!isEntity(place)) return findEntry(referenceDiff, place.path.slice(1));

  const own = pick({ ...object, name: collectionName }, wordKeys);
  const ofDefinition = pick({ ...place.definition, name: place.definition['collectionName'] }, Object.keys(own));
  return { ...getNotDuplicatedValues(own, ofDefinition), ...pick(referenceDiff ?? {}, ['properties']) };
};

const withDifference = (follower: TreeItem, place: Place, difference: ReferenceDiff): TreeItem => {
  const ofEntity = isEntity(place) ? pick(difference, wordKeys) : {};
  const inside = isEntity(place) ? pick(difference, ['properties']) : difference;
  const referenceDiff = updateReferenceDiffByPath({
    difference: follower.referenceDiff ?? {},
    path: place.path.slice(1),
    definition: place.definition,
    update: (given) => ({ ...given, ...inside }),
  });
  const { name, ...words } = ofEntity;
  return filterRedundantReferenceDiff({
    ...follower,
    ...words,
    ...(name ? { collectionName: name } : {}),
    referenceDiff,
  });
};

const wordKeys = ['name', 'code', 'description', 'comments'];

/** The way to a field passes through the definition that holds it. */
const leadBelow = ({ was, now, idMap }: Move, below: IdPath): IdPath => {
  if (!idMap || below.length === 0) return below;

  const inside = isReference(was.field) && below[0] === was.field.ref ? below.slice(1) : below;
  return [...(isReference(now.field) && now.field.ref ? [now.field.ref] : []), ...rewriteIds(inside, idMap)];
};

/** What this model says of a definition was shown wherever that is used, and stays where its content is now. */
const keepShared = (model: Model, before: Model, moves: readonly Move[]): Model => {
  const shared = moves.flatMap((move) => {
    const difference = findSharedDifference(before, move);
    return difference ? { ...move, difference } : [];
  });
  if (shared.length === 0) return model;

  const former = findFollowers(before);
  const byDefinition = Map.groupBy(shared, ({ now }) => now.definition.id);
  const keep = (object: TreeItem): TreeItem =>
    (byDefinition.get(getOriginId(object) ?? '') ?? []).reduce((changed, { was, now, difference }) => {
      const earlier = indexById(former.get(was.definition.id)).get(object.id);
      // Differences of its own were shown in the place of these.
      const hasOwn = !earlier || findDifference(earlier, was)?.['referenceDiff'] !== undefined;
      return hasOwn ? changed : withDifference(changed, now, difference);
    }, object);
  return changeObjects(model, (objects) => mapList(objects, keep));
};

const findSharedDifference = (before: Model, { was, now, idMap }: Move): ReferenceDiff | undefined => {
  const definition =
    idMap && isReference(was.field) && !isReference(now.field)
      ? getDefinitionByReferenceWithoutReferenceDiffResolving(was.field, before)
      : undefined;
  const shared = definition && getModelDefinitionReferenceDiff(before, definition);
  return shared?.properties && replaceIdsByMap(idMap ?? {}, pick(shared, ['properties']));
};

const leadToMoved = (model: Model, moves: readonly Move[]): Model => {
  const byPlace = new Map(moves.map((move) => [move.was.path.join(), move]));
  const holders = new Set(moves.map(({ was }) => was.definition.id));
  const followers = findFollowers(model);
  const lead = (path: IdPath): IdPath => {
    const at = path.findIndex((id) => holders.has(id));
    if (at < 0) return path;
    for (let end = path.length; end > at; end -= 1) {
      const move = byPlace.get(path.slice(at, end).join());
      // An entity takes its fields along. What leads to it as a whole, or to its definitions, would lead nowhere.
      const isWhole = end === path.length || path[0] === model.id;
      if (!move || (isWhole && [move.was, move.now].some(isEntity))) continue;
      const { was, now } = move;
      const follower = followers.get(now.definition.id)?.[0]?.id;
      const above = was.definition.id === now.definition.id || !follower ? path.slice(0, at) : [follower];
      return [...above, ...now.path, ...lead(leadBelow(move, path.slice(end)))];
    }
    const below = path.slice(at + 1);
    const led = lead(below);
    return led === below ? path : [...path.slice(0, at + 1), ...led];
  };
  const nowIn = new Map(
    moves
      .filter(({ was }) => isEntity(was))
      .flatMap(({ was, now }) => {
        const follower = followers.get(now.definition.id)?.[0];
        return (followers.get(was.definition.id) ?? []).map(({ id }) => [id, follower?.id ?? id]);
      }),
  );
  const follow = (object: TreeItem): TreeItem => {
    const { viewOn } = object;
    const led = mapIdPaths(object, lead);
    if (typeof viewOn !== 'string' || (led === object && !nowIn.has(viewOn))) return led;

    const columns = (led.properties ?? []).flatMap(({ refIdPath }) => (refIdPath ? [refIdPath] : []));
    return { ...led, viewOn: findEntity(columns, nowIn.get(viewOn) ?? viewOn) };
  };
  const led = changeObjects(model, (objects) => mapList(objects, follow));
  const leftEntities = moves.filter(({ was, now }) => was.definition.id !== now.definition.id);

  return leftEntities.reduce((followed, { now }) => {
    const follower = followers.get(now.definition.id)?.[0];
    return follower ? followToEntity(followed, [follower.id, ...now.path]) : followed;
  }, led);
};
