import type { Field, ReferenceDiff, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { followToEntity } from '../edits/moveField.ts';
import { indexFields } from '../fieldIndex.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../references/editDiff.ts';
import { getUpdatedFieldDiff } from './followDefinition.ts';
import { changeObjects, findFollowers, type ObjectDefinition } from './links.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/** Definitions as they were and as they are now. */
type Changed = Readonly<Record<'old' | 'definitions', readonly ObjectDefinition[]>>;

/**
 * A field that stands elsewhere in the source now takes along what this model has otherwise in it, and what leads to it.
 * @param before the model before it followed the source
 */
export const followMovedFields = ({ target, model }: ModelOfTarget, before: Model, changed: Changed): Model => {
  const moves = listMoves(changed);
  if (moves.length === 0) return model;

  const [former, present] = [findFollowers(before), findFollowers(model)];
  const carrying = new Map<Id, TreeItem>();
  for (const { was, now } of moves) {
    const followers = present.get(now.definition.id) ?? [];
    for (const object of former.get(was.definition.id) ?? []) {
      const entry = findEntry(object.referenceDiff, was.path.slice(1));
      // Of an entity and its duplicates, the first one gives its differences to where the field has gone.
      const isFirst = former.get(was.definition.id)?.[0] === object;
      const follower = indexById(followers).get(object.id) ?? (isFirst ? followers[0] : undefined);
      if (!entry || !follower) continue;

      const difference = { ...entry, id: was.field.id };
      const own = getUpdatedFieldDiff({ target, model, difference, before: was.field, after: now.field });
      const holder = carrying.get(follower.id) ?? follower;
      const referenceDiff = updateReferenceDiffByPath({
        difference: holder.referenceDiff ?? {},
        path: now.path.slice(1),
        definition: now.definition,
        update: (given) => ({ ...given, ...omit(own, ['id']) }),
      });
      carrying.set(follower.id, filterRedundantReferenceDiff({ ...holder, referenceDiff }));
    }
  }
  const carried = changeObjects(model, (objects) => mapList(objects, (object) => carrying.get(object.id) ?? object));

  return leadToMoved(carried, moves);
};

interface Place {
  readonly definition: ObjectDefinition;
  readonly field: Field;
  /** From the definition down. */
  readonly path: IdPath;
}

type Move = Readonly<Record<'was' | 'now', Place>>;

/** Those that have another parent. What moved with its parent follows that, so the outer ones come first. */
const listMoves = ({ old, definitions }: Changed): readonly Move[] => {
  const places = new Map(definitions.flatMap(listPlaces));
  const moves = old.flatMap((definition) =>
    listPlaces(definition).flatMap(([id, was]): readonly Move[] => {
      const now = places.get(id);
      const isMoved = now !== undefined && now.path.at(-2) !== was.path.at(-2);
      return isMoved && isWithinReach(was.definition, now.definition) ? [{ was, now }] : [];
    }),
  );
  return moves.toSorted((one, other) => one.now.path.length - other.now.path.length);
};

const listPlaces = (definition: ObjectDefinition): readonly (readonly [Id, Place])[] =>
  definition.definitionEntityType === 'collection' || definition.definitionEntityType === 'modelDefinition'
    ? [...indexFields(definition)].map(([id, { field, path }]) => [id, { definition, field, path }])
    : [];

/** A model definition is shown in many places: what one entity has otherwise isn't meant for all of them. */
const isWithinReach = (was: ObjectDefinition, now: ObjectDefinition): boolean =>
  was.id === now.id || [was, now].every(({ definitionEntityType }) => definitionEntityType === 'collection');

/** What was deleted here with its parent stays deleted. */
const findEntry = (difference: ReferenceDiff | undefined, path: IdPath) =>
  path.reduce<ReferenceDiff | undefined>((entry, id) => {
    if (entry?.referenceDiffDeleted) return { referenceDiffDeleted: true };
    return entry?.definitions?.id === id ? entry.definitions : indexById(entry?.properties).get(id);
  }, difference);

const leadToMoved = (model: Model, moves: readonly Move[]): Model => {
  const byPlace = new Map(moves.map((move) => [move.was.path.join(), move]));
  const holders = new Set(moves.map(({ was }) => was.definition.id));
  const followers = findFollowers(model);
  const lead = (path: IdPath): IdPath => {
    const at = path.findIndex((id) => holders.has(id));
    if (at < 0) return path;
    for (let end = path.length; end > at + 1; end -= 1) {
      const move = byPlace.get(path.slice(at, end).join());
      if (!move) continue;
      const { was, now } = move;
      const follower = followers.get(now.definition.id)?.[0]?.id;
      const above = was.definition.id === now.definition.id || !follower ? path.slice(0, at) : [follower];
      return [...above, ...now.path, ...path.slice(end)];
    }
    return path;
  };
  const led = changeObjects(model, (objects) => mapList(objects, (object) => mapIdPaths(object, lead)));
  const leftEntities = moves.filter(({ was, now }) => was.definition.id !== now.definition.id);

  return leftEntities.reduce((followed, { now }) => {
    const follower = followers.get(now.definition.id)?.[0];
    return follower ? followToEntity(followed, [follower.id, ...now.path]) : followed;
  }, led);
};
