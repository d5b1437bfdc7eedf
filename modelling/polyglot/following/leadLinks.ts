import type { TargetConfigs } from '../../../config/target.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { findEntity, updateJoinedEntities } from '../../edits/moveField.ts';
import { isSamePath } from '../../itemPaths.ts';
import { type KeyRow, mapKeyRows } from '../../keys/keyLinks.ts';
import { isThere } from '../../navigation.ts';
import { changeObjects, findFollowers, getOriginId } from '../links.ts';
import { mapIdPaths } from '../mapIdPaths.ts';
import { findDefinition, type FindPlace, findInside, getHolder, isEntity } from './places.ts';

/**
 * Relationships, keys and columns of views that led to fields which the source has moved lead to where those are now.
 * @param former the model before its source changed
 */
export const leadLinks = ({ target, model }: ModelOfTarget, former: Model, find: FindPlace): Model => {
  const followers = findFollowers(model);
  const findFollower = (definitionId: Id | undefined): Id | undefined => followers.get(definitionId)?.[0]?.id;
  const lead = (path: IdPath): IdPath => {
    const at = path.findIndex((id) => findDefinition(former, id));
    return at < 0 ? path : (leadFrom(path, at) ?? [...path.slice(0, at + 1), ...lead(path.slice(at + 1))]);
  };
  /** Leads the longest part that the source had. What the model has added there follows. */
  const leadFrom = (path: IdPath, at: number): IdPath | undefined => {
    const end = path.findLastIndex((_id, index) => index >= at && find(path.slice(at, index + 1))) + 1;
    const now = end > 0 ? find(path.slice(at, end)) : undefined;
    const below = path.slice(end);
    // What leads to an entity as a whole names the object that stands for it.
    if (!now || (isEntity(now) && below.length === 0)) return undefined;

    const isElsewhere = now.path[0] !== path[at];
    // What leads to a field of a definition comes from many places, and not all have it where it has gone.
    if (isElsewhere && findDefinition(former, path[at])?.definitionEntityType === 'modelDefinition') return path;
    const above = isElsewhere ? [findFollower(now.path[0]) ?? ''] : path.slice(0, at);
    return [...above, ...(below.length > 0 ? getHolder(model, now) : now).path, ...lead(below)];
  };

  const inOtherEntities = new Map<string, IdPath>();
  const leadOn = (path: IdPath): IdPath => {
    const led = lead(path);
    // The source's own links have come with it.
    if (isSamePath(led, path) || isThere(model, path)) return path;

    if (led[0] !== path[0]) inOtherEntities.set(led.join(), led);
    return led;
  };
  const follow = (object: TreeItem): TreeItem => {
    const { viewOn } = object;
    const led = mapIdPaths(leadKeys({ target, former, find }, object), leadOn);
    if (typeof viewOn !== 'string') return led;

    const originId = getOriginId(indexById(model.collections).get(viewOn) ?? { id: '' }) ?? '';
    const now = find([originId])?.path[0] ?? originId;
    if (led === object && now === originId) return led;
    const columns = (led.properties ?? []).flatMap(({ refIdPath }) => (refIdPath ? [refIdPath] : []));
    return { ...led, viewOn: findEntity(columns, now === originId ? viewOn : findFollower(now)) };
  };
  const led = changeObjects(model, (objects) => mapList(objects, follow));
  return [...inOtherEntities.values()].reduce(updateJoinedEntities, led);
};

interface Leading {
  readonly target: TargetConfigs;
  /** The model before its source changed. */
  readonly former: Model;
  readonly find: FindPlace;
}

/** Keys and indexes that a derived entity has of its own name the fields that the source has now. */
const leadKeys = ({ target, former, find }: Leading, object: TreeItem): TreeItem => {
  const definition = findDefinition(former, getOriginId(object));
  if (definition?.definitionEntityType !== 'collection' || !object.referenceDiff) return object;

  const change = (row: KeyRow): KeyRow => {
    // Keys name fields by their ids alone, also those that a reference shows.
    const place = findInside(former, { item: definition, path: [definition.id] }, row.keyId ?? '');
    const keyId = place && find(place.path)?.item.id;
    return keyId && keyId !== row.keyId ? { ...row, keyId } : row;
  };
  const item = { ...object.referenceDiff, id: object.id } as TreeItem;
  const led = mapKeyRows({ target, item, category: 'collection', change });
  return led === item ? object : { ...object, referenceDiff: omit(led, ['id']) };
};
