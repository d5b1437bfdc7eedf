import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { findDerivedObjects, getDefinitionsOf, getLinks, type PolyglotLink } from './links.ts';

/**
 * What comes from a source keeps the ids that it has there, unless the source shares one with the rest of the model: it
 * is a copy of another file, or the model has once made its content its own. Then all that the model doesn't hold yet
 * gets ids that follow from those and the link, the same at every update. Not only the shared ones, since converting
 * makes further ids of those that it finds.
 */
export const avoidTakenIds = (model: Model, { link, source }: { link: PolyglotLink; source: Model }): IdMap => {
  const derive = (id: Id): Id => getAssociatedId(id, link.id ?? '');
  const ids = collectIds(getTopItems(source));
  const held = collectIds(getDefinitionsOf(model, link), new Set(link.leftOutIds));
  // A field that was added here may come back from the source, after the model was merged into that. In another object
  // it is another field.
  const derivedObjects = findDerivedObjects(model);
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
    // A source that was made of this model has such ids among its own. They make way in their turn.
    if (ids.has(idMap[id])) fresh.add(idMap[id]);
  }
  return idMap;
};
