/*
 * Checks how nested entities are drawn, styled, deleted, hidden and put into diagram views. Each
 * test opens a fresh store for one of two test targets, dispatches the same actions as the window
 * does, and then reads either the state or a scene that is built from it. Scenes are computed on
 * request, so they have to be fetched again after a change.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import { emptyLayout } from '../../../model/layout.ts';
import { getEmptyModel } from '../../../modelling/items/newEntities.ts';
import { classesTarget, resourcesTarget } from '../../../testing/nestingPlugins.ts';
import { addContainer } from '../../editing/containers/addContainer.ts';
import { changeContainer } from '../../editing/containers/changeContainer.ts';
import { createArrangedDiagramView } from '../../editing/diagramViews/addDiagramView.ts';
import { changeNestedLayout } from '../../editing/diagramViews/arrangeNested.ts';
import { hideContainers } from '../../editing/diagramViews/hiddenContainers.ts';
import { updateDiagramViewData } from '../../editing/diagramViews/updateDiagramView.ts';
import { addEntity } from '../../editing/entities/addEntity.ts';
import { addChildEntity } from '../../editing/entities/changeNesting.ts';
import { deleteItem } from '../../editing/items/deleteItems.ts';
import { changeSubclassRelationshipBlockProperty } from '../../editing/relationships/lineStyle.ts';
import { selectAllBoxes } from '../../editing/selection/selectAll.ts';
import { getSelectedBoxIds, selectBoxes, setSelectedObject } from '../../editing/selection/selectObjects.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { createContentSelector } from './diagramContent.ts';

/** "b" and "c" lie in "a"; "x" stands alone. */
const open = (target: TargetConfigs) => {
  const targets = setConfigsByTarget(builtInRegistry, target);
  const preloadedState = { targets, mainModel: getEmptyModel(target), layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
  // The entities come first, because nesting refers to them by id.
  for (const id of ['a', 'b', 'c', 'x']) dispatch(addEntity({ id }));
  for (const childId of ['b', 'c']) dispatch(addChildEntity({ parentId: 'a', childId }));
  // Without an id this builds the scene of the model's own diagram, from the state at the time of
  // the call.
  const getScene = (diagramId?: string) => createScene(createContentSelector(diagramId)(getState()));
  return { dispatch, getState, getScene };
};

// A line is named after the child and its parent, so "ba" runs from "b" to "a". In the stacked
// layout only the first child has a line.
test.each([
  ['horizontal', ['ba bottom top', 'ca bottom top']],
  ['vertical', ['ba right left', 'ca right left']],
  ['stacked', ['ba bottom top']],
] as const)('the lines of a %s tree join facing sides', (layout, expected) => {
  const { dispatch, getScene } = open(resourcesTarget);
  dispatch(changeNestedLayout(layout));
  // Start is the side of the child and end that of the parent: in the horizontal layout the bottom
  // of "a" faces the tops of "b" and "c".
  expect(getScene().lines.map(({ id, start, end }) => `${id} ${start.side} ${end.side}`)).toEqual(expected);
});

test('the lines to subclasses fork from one stem', () => {
  const { boxes, lines } = open(classesTarget).getScene();
  const [{ x, y, width, height }] = boxes as [(typeof boxes)[number]];
  // Points are measured from the middle of the bottom edge of the first box, which is the parent,
  // so the expected numbers don't depend on where the tree stands.
  const paths = lines.map(({ path }) => path.map((point) => [point.x - x - width / 2, point.y - y - height]).join(' '));
  // The children stand 30 apart, so their centres are width + 30 from each other and half of that
  // from the parent's centre. A width of 200 would give 115.
  const side = (width + 30) / 2;
  // The stem goes down 46 from the parent. Both branches start there, go down to 70, turn
  // sideways, and reach their boxes at 100.
  expect(paths).toEqual([`0,46 0,70 -${side},70 -${side},100`, `0,46 0,70 ${side},70 ${side},100`, '0,0 0,46']);
});

// "aa" is the stem that the subclasses share. Deleting one branch leaves the other and the stem,
// while deleting the stem takes all the lines away.
test.each([
  ['ba', ['ca', 'aa']],
  ['aa', []],
])('deleting the line %s unties classes and keeps them', (id, left) => {
  const { dispatch, getState, getScene } = open(classesTarget);
  dispatch(setSelectedObject({ category: 'relationship', path: [id] }));
  dispatch(deleteItem());

  expect(getScene().lines.map((line) => line.id)).toEqual(left);
  // All four entities are still drawn, so only the nesting is gone.
  expect(getScene().boxes).toHaveLength(4);
  expect(getState().selection.selectedObject.category).toBe('model');
});

test('a line to a subclass has a style of its own, and else that of the stem', () => {
  const { dispatch, getScene } = open(classesTarget);
  // This sets the thickness for the stem, and both branches take it over below.
  dispatch(changeSubclassRelationshipBlockProperty('a', { fieldKeyword: 'thickness', value: 4 }));
  dispatch(setSelectedObject({ category: 'relationship', path: ['ba'] }));
  // With the line "ba" selected, the same call on the same parent changes that branch alone.
  dispatch(changeSubclassRelationshipBlockProperty('a', { fieldKeyword: 'color', value: 'red' }));

  // A line without a colour of its own is written as "usual", which makes the missing value
  // visible in the comparison.
  const looks = getScene().lines.map(({ id, thickness, color = 'usual' }) => `${id} ${thickness} ${color}`);
  expect(looks).toEqual(['ba 4 red', 'ca 4 usual', 'aa 4 usual']);
});

test('a diagram view of a nested entity has its parent, is made in one step, and can get other members', async () => {
  const { dispatch, getState, getScene } = open(classesTarget);
  dispatch(selectBoxes(['b']));
  // The count is taken after the selection, so it measures the creation of the view alone.
  const steps = getState().history.undoable.length;
  await dispatch(createArrangedDiagramView);
  const { id } = getState().mainModel.diagramViews![0]!;
  // The selected entity comes first and the parent that was brought along second.
  const [child, parent] = getScene(id).boxes;

  expect([child?.id, parent?.id, child?.x]).toEqual(['b', 'a', parent?.x]);
  // The view is created, filled and arranged, yet a single undo takes it back.
  expect(getState().history.undoable).toHaveLength(steps + 1);

  await dispatch(updateDiagramViewData(id, { name: 'Two', ids: new Set(['a', 'x']) }));
  expect(getState().mainModel.diagramViews).toMatchObject([{ name: 'Two', entities: ['a', 'x'] }]);
  // The entity "a" stays in both sets of members and keeps its position. No line is left, since
  // neither of its children is a member now.
  expect(getScene(id)).toMatchObject({ boxes: [{ id: 'a', x: parent?.x }, { id: 'x' }], lines: [] });
});

test('what lies in a hidden container is neither drawn nor selected with all', () => {
  const { dispatch, getState, getScene } = open(classesTarget);
  dispatch(addContainer());
  const bucketId = getState().mainModel.buckets![0]!.id;
  // Only "a" is put into the container, yet "b" and "c" disappear with it below, because they are
  // nested in it.
  dispatch(changeContainer({ ids: ['a'], bucketId }));
  dispatch(hideContainers([bucketId], undefined));
  dispatch(selectAllBoxes);

  expect(getScene()).toMatchObject({ containers: [], lines: [], boxes: [{ id: 'x' }] });
  // Selecting all has to agree with what is drawn, or later commands would act on boxes that
  // nobody can see.
  expect(getSelectedBoxIds(getState().selection)).toEqual(['x']);
});
