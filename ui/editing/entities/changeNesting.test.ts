/*
 * Checks nesting through a real window store, under targets that differ in how many parents a
 * child may have and whether it can exist without one. Each test opens a fresh store with the same
 * four entities and then looks at the model, the boxes or the dialogs. Both ends of a relation are
 * compared where it matters, the parents kept by the child and the children kept by the parent.
 */
import { expect, test } from 'vitest';
import { polyglotTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { intersects } from '../../../diagrams/geometry/rectangles.ts';
import { indexById } from '../../../model/indexById.ts';
import { emptyLayout } from '../../../model/layout.ts';
import { getEmptyModel } from '../../../modelling/items/newEntities.ts';
import { classesTarget, nestedTarget, resourcesTarget } from '../../../testing/nestingPlugins.ts';
import { diagramViewsAdded } from '../../store/mainModel.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { addContainer } from '../containers/addContainer.ts';
import { deleteItem } from '../items/deleteItems.ts';
import { duplicateSelected } from '../items/pasteItems.ts';
import { renameItem } from '../names/renameItem.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { addEntity } from './addEntity.ts';
import { addChildEntity, changeEntityChildren, changeEntityParents, changeMainParent } from './changeNesting.ts';

/**
 * Opens a store for a target with a, b, c and x, in that order and without parents. The ids are
 * fixed so that tests can name them, and find reads the current state on each call.
 */
const open = (target: TargetConfigs) => {
  const targets = setConfigsByTarget(builtInRegistry, target);
  const preloadedState = { targets, mainModel: getEmptyModel(target), layout: emptyLayout };
  // The services are an empty object, which is enough as long as a test does not reach for one of
  // them.
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
  for (const id of ['a', 'b', 'c', 'x']) dispatch(addEntity({ id }));
  return { dispatch, getState, find: (id: string) => indexById(getState().mainModel.collections).get(id) };
};

test('an entity follows its parent into a container, with what is nested in it, and stays there without the parent', () => {
  const { dispatch, getState, find } = open(nestedTarget);
  dispatch(addContainer());
  const bucketId = getState().mainModel.buckets![0]!.id;
  dispatch(addEntity({ id: 'inside', bucketId }));
  dispatch(addChildEntity({ parentId: 'a', childId: 'b' }));
  dispatch(addChildEntity({ parentId: 'b', childId: 'c' }));

  // Only b is given a new parent, yet c must follow into the container, because it is nested in b.
  dispatch(changeMainParent({ id: 'b', value: 'inside' }));
  expect(['a', 'inside', 'b', 'c'].map(find)).toMatchObject([
    { childCollection: [] },
    { childCollection: ['b'] },
    { parentCollection: 'inside', bucketId },
    { parentCollection: 'b', bucketId },
  ]);

  // An empty value takes the parent away. The container stays, since there is no parent left to
  // follow.
  dispatch(changeMainParent({ id: 'b', value: '' }));
  expect([find('b')?.parentCollection, find('b')?.bucketId]).toEqual([undefined, bucketId]);
});

// Each step is a list of parents written as a string, so ab means a and b. The entity x starts
// with a alone as its parent, and the steps replace the whole list in turn.
test.each([
  { name: 'the main parent is removed', steps: ['ab', 'b'], main: 'b', parents: 'b' },
  { name: 'it is removed from behind', steps: ['ba', 'b'], main: 'b', parents: 'b' },
  { name: 'it is replaced', steps: ['ab', 'cb'], main: 'c', parents: 'cb' },
  { name: 'it is replaced behind', steps: ['ba', 'bc'], main: 'c', parents: 'bc' },
  { name: 'another one is replaced', steps: ['ab', 'ac'], main: 'a', parents: 'ac' },
  { name: 'they are moved', steps: ['ab', 'ba'], main: 'a', parents: 'ba' },
  { name: 'the last one is removed', steps: [''], main: 'a', parents: 'a' },
])('of several parents, $main is the main one after $name', ({ steps, main, parents }) => {
  const { dispatch, find } = open(classesTarget);
  dispatch(addChildEntity({ parentId: 'a', childId: 'x' }));
  // For the steps ba and b, the main parent is still a after the first, as moving does not change
  // it. The second drops a, and b takes over. An empty step is an empty list, which is ignored, so
  // a stays.
  for (const step of steps) dispatch(changeEntityParents({ id: 'x', value: [...step] }));

  expect(find('x')).toMatchObject({ parentCollection: main, parentCollections: [...parents] });
  // The parents must agree with the child: each listed one has x exactly once, and the others have
  // no children.
  for (const id of 'abc') expect(find(id)?.childCollection ?? []).toEqual(parents.includes(id) ? ['x'] : []);
});

// The others are further parents of x, besides a. They decide whether it still has one after a
// lets go of it.
test.each([
  { name: 'stands on its own', target: nestedTarget, others: [], stays: true },
  { name: 'stands on its own in a polyglot model', target: polyglotTarget, others: [], stays: true },
  { name: 'goes where it is virtual', target: resourcesTarget, others: [], stays: false },
  { name: 'goes with its last superclass', target: classesTarget, others: [], stays: false },
  { name: 'stays with another superclass', target: classesTarget, others: ['b'], stays: true },
])('a child that is removed $name', ({ target, others, stays }) => {
  const { dispatch, find } = open(target);
  dispatch(changeEntityParents({ id: 'x', value: ['a', ...others] }));
  // An empty list removes every child of a. Whether x is then deleted depends on its remaining
  // parents and on the target.
  dispatch(changeEntityChildren({ id: 'a', value: [] }));

  // The first of the others is also the expected main parent. It is undefined when there are none,
  // which fits both an x that stands alone and one that is gone.
  expect([find('a')?.childCollection, find('x')?.id, find('x')?.parentCollection]).toEqual([
    [],
    stays ? 'x' : undefined,
    others[0],
  ]);
});

test('the boxes of children stand in the order of the list', () => {
  const { dispatch, getState } = open(nestedTarget);
  // Reads the order from the positions, left to right and then top to bottom, for the boxes of b
  // and c only.
  const getOrder = () => {
    const boxes = getState().layout.erd.filter(({ id }) => 'bc'.includes(id));
    return boxes.toSorted((left, right) => left.x - right.x || left.y - right.y).map(({ id }) => id);
  };
  dispatch(changeEntityChildren({ id: 'a', value: ['b', 'c'] }));
  expect(getOrder()).toEqual(['b', 'c']);
  // The children are the same as before, so nothing is added or removed and only the order
  // changes.
  dispatch(changeEntityChildren({ id: 'a', value: ['c', 'b'] }));
  expect(getOrder()).toEqual(['c', 'b']);
});

// Runs once outside any container and once inside one.
test.each([undefined, 'home'])('a tree that grows in container %s covers no other box', (bucketId) => {
  const { dispatch, getState } = open(classesTarget);
  if (bucketId) dispatch(addContainer({ id: bucketId }));
  for (const id of 'pqrstu') dispatch(addEntity({ id, bucketId }));

  for (const parentId of 'qpqppua') {
    // The inner call makes a child and returns its id, which becomes the parent in the outer call.
    // Each round thus adds two levels, and repeated letters such as p let one tree grow several
    // times between its neighbours.
    dispatch(addChildEntity({ parentId: dispatch(addChildEntity({ parentId })) }));
    const { erd } = getState().layout;
    // Checked after every round, so a failure shows at the step that caused the overlap.
    expect(erd.filter((box) => erd.some((other) => other !== box && intersects(box, other)))).toEqual([]);
  }
});

test('a new child is made as the target makes children, and joins the diagram views that show all its siblings', () => {
  const { dispatch, getState, find } = open(resourcesTarget);
  dispatch(changeEntityChildren({ id: 'a', value: ['b', 'c'] }));
  // The new child has b and c as siblings. The view abc shows the parent and both of them, so it
  // gains the child. The view ab lacks c, and bc lacks the parent, so these two stay as they are.
  dispatch(diagramViewsAdded({ items: ['abc', 'ab', 'bc'].map((id) => ({ id, name: id, entities: [...id] })) }));
  const id = dispatch(addChildEntity({ parentId: 'a' }));

  expect(find(id)).toMatchObject({ collectionName: 'New child', entityType: 'child', properties: [] });
  expect(getState().mainModel.diagramViews?.map(({ entities }) => entities?.includes(id))).toEqual([
    true,
    false,
    false,
  ]);
});

test('a copy has copies of its children, and the parents of the original', () => {
  const { dispatch, getState, find } = open(classesTarget);
  dispatch(changeEntityParents({ id: 'x', value: ['a', 'b'] }));
  dispatch(addChildEntity({ parentId: 'x', childId: 'c' }));
  dispatch(setSelectedObject({ category: 'collection', path: ['x'] }));
  dispatch(duplicateSelected);

  // The first four places belong to the entities from open, so the copies start at index 4, the
  // child before its parent.
  const [child, copy] = getState().mainModel.collections!.slice(4);
  expect(copy).toMatchObject({ parentCollections: ['a', 'b'], childCollection: [child!.id] });
  // The copied child must point to the copy and not to x, while b lists the original and the copy
  // side by side.
  expect([child?.parentCollection, find('b')?.childCollection]).toEqual([copy!.id, ['x', copy!.id]]);
});

test('an entity asks before it takes along what is nested in it, and leaves what has another parent', async () => {
  const { dispatch, getState, find } = open(classesTarget);
  dispatch(addChildEntity({ parentId: 'a', childId: 'b' }));
  dispatch(addChildEntity({ parentId: 'a', childId: 'x' }));
  // With c as a second parent, x can outlive a, whereas b has no other parent.
  dispatch(changeEntityParents({ id: 'x', value: ['a', 'c'] }));
  dispatch(renameItem({ category: 'collection', id: 'b', fieldKeyword: 'collectionName', value: 'Below' }));
  dispatch(setSelectedObject({ category: 'collection', path: ['a'] }));
  dispatch(deleteItem());

  const [question] = getState().dialogs;
  // The pattern ends after Below, so x must not be named among the entities that would go too.
  expect(question?.request).toMatchObject({ message: expect.stringMatching(/nested there: Below$/) });
  expect(find('a')).toBeDefined();
  question?.answer('remove');
  // The removal follows the answer asynchronously, so the state is polled instead of read at once.
  await expect.poll(() => find('a')).toBeUndefined();
  expect([find('b'), find('x')?.id]).toEqual([undefined, 'x']);
});
