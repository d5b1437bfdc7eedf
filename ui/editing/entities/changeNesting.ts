/*
 * Keeps parents, children, containers and boxes in step when entities are nested. The exported
 * actions work out a list of parents for a child and hand it to setParents, which updates the
 * model, moves the child to its main parent's container and arranges the trees. Working from the
 * parent's side means adding or removing children one by one and then settling their order.
 * Entities are looked up again after dispatches, because earlier objects show the state before
 * them.
 */
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { withNested } from '../../../modelling/entities/membership.ts';
import { getParentIds, needsParent, withParents } from '../../../modelling/entities/nesting.ts';
import { entityReplaced, modelReplaced } from '../../store/mainModel.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { rearrangeTrees } from '../diagramViews/arrangeNested.ts';
import { addToDiagramView } from '../diagramViews/members.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { addEntity } from './addEntity.ts';

interface NestingChange<Value> {
  readonly id: Id;
  readonly value: Value;
}

/** Gives an entity another main parent, or none. It goes into that one's container, with all that is nested in it. */
export const changeMainParent = ({ id, value }: NestingChange<Id | ''>): Thunk =>
  function changeMainParentAction(dispatch, getState) {
    const child = findEntity(getState(), id);
    if (!child) return;

    // Only the main parent is exchanged, in its place. With parents a and b, a being the main one,
    // the value c gives c, b. A child without parents has nothing to exchange, so the value alone
    // becomes the list.
    const parentIds = getParentIds(child).map((each) => (each === child.parentCollection ? value : each));
    dispatch(setParents(child, parentIds.length > 0 ? parentIds : [value]));
  };

/** Adds, replaces, moves or removes one of several parents. The last one stays. */
export const changeEntityParents = ({ id, value }: NestingChange<readonly Id[]>): Thunk =>
  function changeEntityParentsAction(dispatch, getState) {
    const child = findEntity(getState(), id);
    // A list that is empty or holds only empty ids is ignored, which is what keeps the last
    // parent.
    if (child && value.some(Boolean)) dispatch(setParents(child, value));
  };

/** Adds, replaces, moves or removes one of the children. */
export const changeEntityChildren = ({ id, value }: NestingChange<readonly Id[]>): Thunk =>
  function changeEntityChildrenAction(dispatch, getState) {
    // Both loops compare with the children from before the change, so the additions do not affect
    // what is removed.
    const present = findEntity(getState(), id)?.childCollection ?? [];
    for (const childId of value.filter((each) => !present.includes(each)))
      dispatch(addChildEntity({ parentId: id, childId }));
    for (const childId of present.filter((each) => !value.includes(each)))
      dispatch(removeChildEntity({ parentId: id, childId }));

    const parent = findEntity(getState(), id);
    const children = parent?.childCollection ?? [];
    // Ids that did not become children are dropped from the order. The lists are then compared as
    // text: c,b against b,c differs and is stored, while an equal order causes no dispatch.
    const ordered = value.filter((each) => children.includes(each));
    if (parent && String(ordered) !== String(children)) {
      dispatch(entityReplaced({ ...parent, childCollection: ordered }));
      dispatch(rearrangeTrees([id]));
    }
  };

interface Nesting {
  readonly parentId: Id;
  readonly childId: Id;
}

/** Nests an entity in another one: a new one, when none is named. Its id comes back. */
export const addChildEntity = ({ parentId, childId }: Omit<Nesting, 'childId'> & Partial<Nesting>): Thunk<Id> =>
  function addChildEntityAction(dispatch, getState) {
    const { bucketId, childCollection: siblings = [] } = findEntity(getState(), parentId) ?? {};
    // A new child starts in the parent's container, so setParents has no need to move it there.
    const id = childId ?? dispatch(addEntity({ bucketId, isNested: true }));
    const child = findEntity(getState(), id);
    if (!child) return id;

    // A diagram view that leaves out some of the children does so on purpose.
    const { diagramId } = getShownDiagram(getState());
    for (const view of getState().mainModel.diagramViews ?? []) {
      const shown = new Set(view.entities);
      // The diagram in front gains the child whenever it shows the parent. Other views must show
      // all the siblings too, which holds for a parent without children so far. The siblings were
      // read before the nesting, so the child is not among them.
      if (shown.has(parentId) && (view.id === diagramId || siblings.every((sibling) => shown.has(sibling))))
        dispatch(addToDiagramView(view.id, { entities: [id], buckets: [] }));
    }
    dispatch(setParents(child, [...getParentIds(child), parentId]));
    return id;
  };

const removeChildEntity = ({ parentId, childId }: Nesting): Thunk =>
  function removeChildEntityAction(dispatch, getState) {
    const child = findEntity(getState(), childId);
    if (!child) return;

    const others = getParentIds(child).filter((id) => id !== parentId);
    dispatch(setParents(child, others));
    // A child goes only when its last parent is gone and the target demands one. With parents a
    // and b, removing a leaves b, and the child stays.
    if (others.length === 0 && needsParent(getTarget(getState()))) dispatch(removeObjects([childId]));
  };

const setParents = (child: Entity, parentIds: readonly Id[]): Thunk =>
  function setParentsAction(dispatch, getState) {
    const { mainModel } = getState();
    const model = withParents({ target: getTarget(getState()), model: mainModel }, { childId: child.id, parentIds });
    // The same model object coming back means that nothing changed, so no replacement is stored
    // and no box moves.
    if (model === mainModel) return;
    dispatch(modelReplaced({ model }));

    const parent = findEntity(getState(), findEntity(getState(), child.id)?.parentCollection ?? '');
    // The child is the object from before the change, so this compares its old container with that
    // of the new main parent. No container and an empty id count as equal, and without a parent
    // the child stays where it is.
    if (parent && (parent.bucketId ?? '') !== (child.bucketId ?? ''))
      dispatch(changeContainer({ ids: [child.id], bucketId: parent.bucketId }));
    // These parents also come from the old child, so the trees that it left are arranged along
    // with its own.
    dispatch(rearrangeTrees([child.id, ...getParentIds(child)], [...withNested(model, [child.id])]));
  };

const findEntity = ({ mainModel }: WindowState, id: Id): Entity | undefined => indexById(mainModel.collections).get(id);
