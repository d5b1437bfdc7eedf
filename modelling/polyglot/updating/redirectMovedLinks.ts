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
import { changeObjects, findDerivedObjects, getOriginId } from '../links.ts';
import { mapIdPaths } from '../mapIdPaths.ts';
import { findDefinition, type FindPlace, findInside, getHolder, isEntity } from '../updating/places.ts';

/**
 * Redirects relationships, keys and columns of views to where the source has moved their fields.
 * @param former the model before its source changed
 */
export const redirectMovedLinks = ({ target, model }: ModelOfTarget, former: Model, find: FindPlace): Model => {
  const derivedObjects = findDerivedObjects(model);
  const findDerivedId = (definitionId: Id | undefined): Id | undefined => derivedObjects.get(definitionId)?.[0]?.id;
  const findNewPath = (path: IdPath): IdPath => {
    const at = path.findIndex((id) => findDefinition(former, id));
    return at < 0
      ? path
      : (replaceLongestPart(path, at) ?? [...path.slice(0, at + 1), ...findNewPath(path.slice(at + 1))]);
  };
  /**
   * Replaces the longest part of the path that the source had. The rest are fields that were added in the derived
   * model.
   */
  const replaceLongestPart = (path: IdPath, at: number): IdPath | undefined => {
    const end = path.findLastIndex((_id, index) => index >= at && find(path.slice(at, index + 1))) + 1;
    const now = end > 0 ? find(path.slice(at, end)) : undefined;
    const below = path.slice(end);
    // Links to a whole entity name the derived object, whose id hasn't changed.
    if (!now || (isEntity(now) && below.length === 0)) return undefined;

    const isElsewhere = now.path[0] !== path[at];
    // A field of a definition may be used in many places, and not all of them have it where it was moved to.
    if (isElsewhere && findDefinition(former, path[at])?.definitionEntityType === 'modelDefinition') return path;
    const above = isElsewhere ? [findDerivedId(now.path[0]) ?? ''] : path.slice(0, at);
    return [...above, ...(below.length > 0 ? getHolder(model, now) : now).path, ...findNewPath(below)];
  };

  const inOtherEntities = new Map<string, IdPath>();
  const redirectPath = (path: IdPath): IdPath => {
    const redirected = findNewPath(path);
    // The source's own links are up to date.
    if (isSamePath(redirected, path) || isThere(model, path)) return path;

    if (redirected[0] !== path[0]) inOtherEntities.set(redirected.join(), redirected);
    return redirected;
  };
  const redirectObject = (object: TreeItem): TreeItem => {
    const { viewOn } = object;
    const redirected = mapIdPaths(redirectKeys({ target, former, find }, object), redirectPath);
    if (typeof viewOn !== 'string') return redirected;

    const originId = getOriginId(indexById(model.collections).get(viewOn) ?? { id: '' }) ?? '';
    const now = find([originId])?.path[0] ?? originId;
    if (redirected === object && now === originId) return redirected;
    const columns = (redirected.properties ?? []).flatMap(({ refIdPath }) => (refIdPath ? [refIdPath] : []));
    return { ...redirected, viewOn: findEntity(columns, now === originId ? viewOn : findDerivedId(now)) };
  };
  const redirected = changeObjects(model, (objects) => mapList(objects, redirectObject));
  return [...inOtherEntities.values()].reduce(updateJoinedEntities, redirected);
};

interface Redirecting {
  readonly target: TargetConfigs;
  /** The model before its source changed. */
  readonly former: Model;
  readonly find: FindPlace;
}

/** Replaces the fields in keys and indexes that a derived entity has added. */
const redirectKeys = ({ target, former, find }: Redirecting, object: TreeItem): TreeItem => {
  const definition = findDefinition(former, getOriginId(object));
  if (definition?.definitionEntityType !== 'collection' || !object.referenceDiff) return object;

  const change = (row: KeyRow): KeyRow => {
    // Keys name fields by their ids alone, also those that a reference shows.
    const place = findInside(former, { item: definition, path: [definition.id] }, row.keyId ?? '');
    const keyId = place && find(place.path)?.item.id;
    return keyId && keyId !== row.keyId ? { ...row, keyId } : row;
  };
  const item = { ...object.referenceDiff, id: object.id } as TreeItem;
  const redirected = mapKeyRows({ target, item, category: 'collection', change });
  return redirected === item ? object : { ...object, referenceDiff: omit(redirected, ['id']) };
};
