import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { listRestingDifferences } from '../references/restingDifferences.ts';
import { findDerivedObjects, getDefinitionsOf, getLinks, type PolyglotLink } from './links.ts';

/**
 * Finds new ids for objects of a source that share an id with the rest of the model. This happens when the source is a
 * copy of another file, or when the model has made content of the source its own. All objects that the model doesn't
 * have yet then get ids made from their own and the link's, which are the same at every update. It doesn't suffice to
 * renew the shared ids, since converting makes further ids from those that it finds.
 */
export const avoidTakenIds = (model: Model, { link, source }: { link: PolyglotLink; source: Model }): IdMap => {
  const derive = (id: Id): Id => getAssociatedId(id, link.id ?? '');
  const ids = collectIds(getTopItems(source));
  const held = collectIds(getDefinitionsOf(model, link), new Set(link.leftOutIds));
  // A field that was added in the derived model may come back from the source, after the model was merged into that. It
  // is the same field only if it is in the same object.
  const derivedObjects = findDerivedObjects(model);
  for (const objects of derivedObjects.values()) collectIds(objects.map(listRestingDifferences), held);
  if (held.size > 0) {
    for (const object of getTopItems(source)) {
      const own = held.has(object.id) ? object.id : derive(object.id);
      const differing = collectIds(derivedObjects.get(own)?.map(({ referenceDiff }) => referenceDiff));
      if (differing.size > 0) for (const id of collectIds(object)) if (differing.has(id)) held.add(id);
    }
  }
  const fresh = new Set([...ids].filter((id) => !held.has(id)));
  if (fresh.size === 0) return {};

  const taken = collectIds(getTopItems(model), new Set(getLinks(model).flatMap(({ leftOutIds = [] }) => leftOutIds)));
  const isShared = (id: Id): boolean => taken.has(id) || (held.size > 0 && held.has(derive(id)));
  if (![...fresh].some(isShared)) return {};

  const idMap: Record<Id, Id> = {};
  for (const id of fresh) {
    idMap[id] = derive(id);
    // A source that was made from this model may contain such ids itself, which then get new ones, too.
    if (ids.has(idMap[id])) fresh.add(idMap[id]);
  }
  return idMap;
};
