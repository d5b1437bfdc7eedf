import { checkStrictlyFeatureByPath } from '../../../config/features/features.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { arrangeNested } from '../diagramViews/arrangeNested.ts';
import { removeSubclassRelationships } from '../relationships/subclasses.ts';

interface NestingChange {
  readonly id: Id;
  /** What the entity says of its nesting: `parentCollection`, `parentCollections` or `childCollection`. */
  readonly fieldKeyword: string;
  readonly value: unknown;
}

/** Nests an entity in others, or others in it. Both ends know of it, so both change. */
export const changeNesting = ({ id, fieldKeyword, value }: NestingChange): Thunk =>
  function changeNestingAction(dispatch, getState) {
    const getEntities = () => indexById(getState().mainModel.collections);
    const present = toIds(getEntities().get(id)?.[fieldKeyword]);
    const wanted = toIds(value);
    const toNesting = (otherId: Id): Nesting =>
      fieldKeyword === 'childCollection' ? { childId: otherId, parentId: id } : { childId: id, parentId: otherId };
    const ended = present.filter((other) => !wanted.includes(other));
    const begun = wanted.filter((other) => !present.includes(other)).map(toNesting);

    const lines = ended.map(toNesting).map(({ childId, parentId }) => `${childId}${parentId}`);
    dispatch(removeSubclassRelationships({ ids: lines }));
    const hasSeveralParents = Boolean(
      checkStrictlyFeatureByPath(getTarget(getState()), 'nestedCollections.hasMultipleParents'),
    );
    const { collections = [] } = getState().mainModel;
    const nest = (entity: Entity): Entity =>
      begun.reduce((changed, nesting) => addNesting(changed, nesting, hasSeveralParents), entity);
    dispatch(modelPropertiesChanged({ collections: mapList(collections, nest) }));

    for (const { childId, parentId } of begun) {
      const [child, parent] = [getEntities().get(childId), getEntities().get(parentId)];
      const isApart = (child?.bucketId ?? '') !== (parent?.bucketId ?? '');
      if (child && parent && isApart) dispatch(changeContainer({ ids: [childId], bucketId: parent.bucketId }));
    }
    dispatch(arrangeNested([id, ...ended]));
  };

interface Nesting {
  readonly childId: Id;
  readonly parentId: Id;
}

const toIds = (value: unknown): readonly Id[] =>
  [value].flat().filter((id): id is Id => typeof id === 'string' && id !== '');

const addNesting = (entity: Entity, { childId, parentId }: Nesting, hasSeveralParents: boolean): Entity => {
  if (entity.id === parentId) return { ...entity, childCollection: [...(entity.childCollection ?? []), childId] };
  if (entity.id !== childId) return entity;

  const { parentCollection, parentCollections = [] } = entity;
  return {
    ...entity,
    parentCollection: parentCollection || parentId,
    ...(hasSeveralParents && { parentCollections: [...parentCollections, parentId] }),
  };
};
