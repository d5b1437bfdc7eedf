import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import { omit } from '../../../model/objects.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';

/**
 * Takes subclasses out of their superclass, by the lines that are drawn between them. Such a line has the ids of both
 * for its id, the subclass first. The one that all subclasses share has that of the superclass twice.
 */
export const removeSubclassRelationships = ({ ids }: { readonly ids: readonly Id[] }): Thunk =>
  function removeSubclassRelationshipsAction(dispatch, getState) {
    const { collections = [] } = getState().mainModel;
    const named = new Set(ids);
    const ofSuperclasses = collections
      .filter(({ id }) => named.has(`${id}${id}`))
      .flatMap(({ id, childCollection = [] }) => childCollection.map((child) => `${child}${id}`));
    const removed = new Set([...named, ...ofSuperclasses]);

    dispatch(modelPropertiesChanged({ collections: mapList(collections, (entity) => unlink(entity, removed)) }));
  };

const unlink = (entity: Entity, removed: ReadonlySet<string>): Entity => {
  const { id, childCollection = [], parentCollection, parentCollections = [] } = entity;
  const children = childCollection.filter((child) => !removed.has(`${child}${id}`));
  const parents = new Set([parentCollection, ...parentCollections].filter((parent): parent is Id => Boolean(parent)));
  const left = [...parents].filter((parent) => !removed.has(`${id}${parent}`));
  if (children.length === childCollection.length && left.length === parents.size) return entity;

  return {
    ...omit(entity, ['parentCollection', 'parentCollections']),
    ...(entity.childCollection && { childCollection: children }),
    ...(left[0] && { parentCollection: left[0] }),
    ...(left.length > 0 && entity.parentCollections && { parentCollections: left }),
  };
};
