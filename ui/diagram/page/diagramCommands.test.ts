/*
 * Checks when diagram commands are enabled, and that a slow arrangement can't touch a model that
 * has replaced its own. The tests run against a real store with the example shop and ask each
 * command's isEnabled with the current state, as a menu would.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { expandTree } from '../../browser/collapseActions.ts';
import { menuCommands } from '../../browser/menus/menuCommands.ts';
import { editingCommands } from '../../editing/editingCommands.ts';
import { addAnnotation } from '../../editing/items/addAnnotation.ts';
import { setSelectedObject } from '../../editing/selection/selectObjects.ts';
import type { Command } from '../../frame/commands/commands.ts';
import { openTab } from '../../editing/tabs/tabActions.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { diagramCommands } from './diagramCommands.ts';
import { viewRested } from '../../editing/diagramViews/sight.ts';

test('an arrangement that is ready too late leaves the next model alone', async () => {
  const { dispatch, getState } = createShopStore();
  dispatch(viewRested({ view: { x: 0, y: 0, zoom: 1 } }));
  // The sight of the model's diagram is kept under an empty key, because viewRested was given no
  // diagram id.
  const isFitted = () => getState().sight[''] === 'whole';
  // This keeps the reference. The comparisons below are by identity, so they show whether the
  // layout was replaced at all.
  const { layout } = getState();
  // The promise is held and not awaited yet, so that the model can be replaced while the
  // arrangement is under way.
  const arranging = dispatch(diagramCommands.arrange!.run);
  dispatch(modelReplaced({ model: { ...getState().mainModel, id: 'next' } }));
  await arranging;
  expect([getState().layout === layout, isFitted()]).toEqual([true, false]);

  // The same command, now undisturbed, does change the layout and fits the view. Without this
  // half, an arrange that did nothing would pass the test too.
  await dispatch(diagramCommands.arrange!.run);
  expect([getState().layout === layout, isFitted()]).toEqual([false, true]);
});

test('zooming and arranging need a diagram in front', () => {
  const { dispatch, getState } = createShopStore();
  const { zoomIn, fitToPane, arrange } = diagramCommands;
  // A command missing from the registry gives undefined, which fails the comparison instead of
  // throwing.
  const areEnabled = () => [zoomIn, fitToPane, arrange].map((command) => command?.isEnabled?.(getState()));
  expect(areEnabled()).toEqual([true, true, true]);

  dispatch(openTab({ id: 'orders' }));
  // The tab of an entity still has a diagram to zoom, but not one to arrange. The JSON preview
  // below has neither.
  expect(areEnabled()).toEqual([true, true, false]);

  dispatch(openTab({ id: 'orders', page: 'jsonpreview' }));
  expect(areEnabled()).toEqual([false, false, false]);
});

test('a command that would change nothing is dimmed', () => {
  const { dispatch, getState } = createShopStore();
  const { copy, bringForward, sendBackward } = editingCommands;
  const { expandAllCollectionNode, collapseAllCollectionNode } = diagramCommands;
  const { expandAll, collapseAll: collapseRows } = menuCommands;
  const areEnabled = (...commands: readonly (Command | undefined)[]) =>
    commands.map((command) => command?.isEnabled?.(getState()));

  dispatch(setSelectedObject({ category: 'diagramView', path: ['overview'] }));
  expect(areEnabled(copy)).toEqual([false]);

  dispatch(setSelectedObject({ category: 'collection', path: ['customers'] }));
  // Rows start unfolded, so only collapsing has something to do. After it has run, the two
  // commands swap.
  expect(areEnabled(copy, expandAllCollectionNode, collapseAllCollectionNode)).toEqual([true, false, true]);
  dispatch(collapseAllCollectionNode!.run);
  expect(areEnabled(expandAllCollectionNode, collapseAllCollectionNode)).toEqual([true, false]);
  // From here on the commands concern the tree of the browser, which folds independently of the
  // rows in a box.
  dispatch(expandTree);
  expect(areEnabled(expandAll, collapseRows)).toEqual([false, true]);
  dispatch(collapseRows!.run);
  expect(areEnabled(expandAll, collapseRows)).toEqual([true, false]);

  dispatch(addAnnotation({ type: 'rectangle' }));
  // A single rectangle has nothing to pass in either direction. The second one lies on top of it
  // and is selected, so it can only go back.
  expect(areEnabled(bringForward, sendBackward)).toEqual([false, false]);
  dispatch(addAnnotation({ type: 'rectangle' }));
  expect(areEnabled(bringForward, sendBackward)).toEqual([false, true]);
});
