/*
 * Drives edits of boxes, containers, lines and notes through a store and reads the outcome from
 * its state. Each test creates its own shop store, then dispatches in the order in which a person
 * would work. That order matters: actions such as alignSelectedBoxes take the selection and the
 * diagram in front from the state, so selecting or opening a tab comes first. The sizes that a
 * drawn diagram would measure are handed in by resizeToContent. Exact coordinates, countOverlaps
 * and findFaults then tell whether the layout is as expected and still agrees with the model.
 */
import { expect, test } from 'vitest';
import { changeBoxes } from '../../../diagrams/layout/boxes.ts';
import { setDiagramDisplayOptions } from '../../../diagrams/layout/displayOptions.ts';
import { findUnits } from '../../../diagrams/layout/units.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { indexById } from '../../../model/indexById.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import { getContainerColors } from '../../../diagrams/scene/usualColors.ts';
import { createDiagramViewOfSelection } from '../../../testing/edits/combinedEdits.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { addAnnotation } from '../items/addAnnotation.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { selectBoxes, setSelectedObject } from '../selection/selectObjects.ts';
import { openTab } from '../tabs/tabActions.ts';
import { changeLayout } from '../../store/layout.ts';
import { getDocument } from '../../store/document.ts';
import { documentSaved, isModelChanged } from '../../store/openFile.ts';
import { undo } from '../../store/history.ts';
import { isDialogOpen } from '../../frame/dialogs/dialogs.ts';
import { alignSelectedBoxes, fitBoxesToContent, arrangeDiagram, moveRectangle } from './arrangeBoxes.ts';
import { getBoxSettings } from './boxSettings.ts';
import { collapseEntityRows, expandEntityRows } from './collapseRows.ts';
import { getDiagramSource } from './diagramSource.ts';
import { autoExpandEntities, resizeToContent } from './fitBoxes.ts';
import { reshapeLines } from './lineShapes.ts';
import { moveBoxes, resizeBoxes } from './moveBoxes.ts';
import { contains, getBoundaries } from '../../../diagrams/geometry/rectangles.ts';
import { countOverlaps } from '../../../testing/countOverlaps.ts';
import type { Rectangle } from '../../../model/layout.ts';
import { addContainerFromUi } from '../containers/addContainer.ts';
import { addEntity, addEntityFromUi } from '../entities/addEntity.ts';
import { addViewFromUi } from '../entities/addView.ts';
import { cutItem, deleteItem } from '../items/deleteItems.ts';
import { duplicateSelected, pasteFromClipboard } from '../items/pasteItems.ts';
import { createArrangedDiagramView } from './addDiagramView.ts';
import { addToDiagramView } from './members.ts';

test('what joins another container stands there', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(changeContainer({ ids: ['orders', 'openOrders'], bucketId: 'archive' }));
  const { erd, buckets } = getState().layout;

  // The archive's frame starts at 900, 36 and keeps 64 free to the left and above, so the first
  // box that joins goes to 964, 100. The second keeps its distance of 300 below the first.
  expect(erd).toMatchObject([
    { id: 'customers', x: 100, y: 100 },
    { x: 964, y: 100 },
    { x: 964, y: 400 },
  ]);
  expect(buckets[1]).toMatchObject({ id: 'archive', x: 900, y: 36 });
});

test('a container keeps the place of its last member', () => {
  const { dispatch, getState } = createShopStore();
  const sales = () => getState().layout.buckets.find(({ id }) => id === 'sales');
  dispatch(moveBoxes({ boxes: [{ id: 'orders', x: 700, y: 100 }], containers: [] }));
  // The frame reaches 64 beyond its outermost members: orders is 240 wide and now ends at 700 +
  // 240 = 940, so the frame runs from 36 to 1004, which is 968.
  expect(sales()).toMatchObject({ x: 36, width: 968 });

  dispatch(changeContainer({ ids: ['orders'], bucketId: 'archive' }));
  const archive = getState().layout.buckets[1];
  // This takes the only member out of the archive again. A frame is otherwise derived from its
  // members, so with none left the stored box has to stay exactly as it was.
  dispatch(moveBoxes({ boxes: [{ id: 'orders', x: 400, y: 100 }], containers: [], targetContainerId: 'sales' }));
  expect(getState().layout.buckets[1]).toEqual(archive);
});

test('a frame that follows a dragged box pushes others aside, and the box goes along with its frame', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(changeContainer({ ids: ['openOrders'], bucketId: 'archive' }));
  const find = (id: string) => indexById(getState().layout.erd).get(id)!;
  // Taken before any drag, so that the next check shows openOrders unmoved although orders is
  // dropped elsewhere.
  const { x, y } = find('openOrders');

  // Onto another box of its own container, as the person wants it.
  dispatch(moveBoxes({ boxes: [{ id: 'orders', x: 130, y: 130 }], containers: [] }));
  expect([find('orders'), find('openOrders')]).toMatchObject([
    { x: 130, y: 130 },
    { x, y },
  ]);

  // To reach this place, the frame of sales has to stretch over the archive. The dropped box stays
  // where the person let go of it, and the other container gives way.
  dispatch(moveBoxes({ boxes: [{ id: 'orders', x: x + 100, y: y + 300 }], containers: [] }));
  expect(find('orders')).toMatchObject({ x: x + 100, y: y + 300 });
  // Stored containers may lack a size, which countOverlaps needs. The zeros come before the spread
  // so that a stored width or height replaces them.
  expect(countOverlaps(getState().layout.buckets.map((box) => ({ width: 0, height: 0, ...box })))).toBe(0);

  dispatch(undo);
  // Here the frame of the dragged box itself may have to move. moveBoxes returns how far the box
  // went on with it, so the final place is the drop plus that offset.
  const movedOn = dispatch(moveBoxes({ boxes: [{ id: 'openOrders', x: 100, y: 700 }], containers: [] }));
  expect(find('openOrders')).toMatchObject({ x: 100 + movedOn.x, y: 700 + movedOn.y });
});

test('a box that a person sized stays so until it is fitted again', () => {
  const { dispatch, getState } = createShopStore();
  const sizeOfOrders = () => getState().layout.erd.find(({ id }) => id === 'orders');
  // Both measures differ from the 240 by 100 that the box had, so both stop following the content.
  dispatch(resizeBoxes([{ id: 'orders', x: 500, y: 100, width: 400, height: 300 }]));
  expect(getBoxSettings(getState(), 'orders')).toMatchObject({ autoWidth: false, autoHeight: false });
  // Only boxes with at least one automatic side are put on the waiting list. Orders has none left,
  // so customers alone is waiting.
  dispatch(autoExpandEntities(['orders', 'customers']));
  expect(getState().layout.expandCollections).toEqual(['customers']);

  dispatch(selectBoxes(['orders']));
  dispatch(fitBoxesToContent('selected'));
  // Fitting the selection made both sides automatic again, otherwise getFreeSides would hold back
  // the measured 180 by 90.
  dispatch(resizeToContent([{ id: 'orders', width: 180, height: 90 }]));
  expect(sizeOfOrders()).toMatchObject({ width: 180, height: 90 });

  // Measuring is no step of its own.
  dispatch(undo);
  // resizeToContent joins the last step, so a single undo takes back the measured size together
  // with the fitting that asked for it.
  expect(sizeOfOrders()).toMatchObject({ width: 400, height: 300 });
});

test('pulling along an edge of a box, and not away from it, is no edit', () => {
  const { dispatch, getState } = createShopStore();
  // These are the place and size that the box already has. An undoable step here would make the
  // next undo seem to do nothing.
  dispatch(resizeBoxes([{ id: 'orders', x: 500, y: 100, width: 240, height: 100 }]));
  expect(getState().history.undoable).toEqual([]);
});

test('a box that a person made wider goes on being as high as its content', () => {
  const { dispatch, getState } = createShopStore();
  const orders = { id: 'orders', x: 500, y: 100, width: 400 };
  // The height is the one that the box has, so only the width becomes the person's choice. The
  // measured 180 by 300 below then changes the height alone, which gives 400 by 300.
  dispatch(resizeBoxes([{ ...orders, height: 100 }]));
  dispatch(resizeToContent([{ id: 'orders', width: 180, height: 300 }]));
  expect(indexById(getState().layout.erd).get('orders')).toMatchObject({ width: 400, height: 300 });

  // Now 80 differs from the current 300, so the height is fixed as well and the same measurement
  // changes nothing.
  dispatch(resizeBoxes([{ ...orders, height: 80 }]));
  dispatch(resizeToContent([{ id: 'orders', width: 180, height: 300 }]));
  expect(indexById(getState().layout.erd).get('orders')).toMatchObject({ width: 400, height: 80 });
});

test('boxes that were smaller for a while stand as before, also close together or on top of each other', () => {
  const { dispatch, getState } = createShopStore();
  const ids = ['customers', 'orders', 'openOrders'];
  const setHeights = (height: number) => dispatch(resizeToContent(ids.map((id) => ({ id, width: 200, height }))));
  const getPlaces = () => getState().layout.erd.map(({ x, y }) => [x, y]);
  const moveTo = (places: readonly (readonly [number, number])[]) =>
    dispatch(moveBoxes({ boxes: places.map(([x, y], index) => ({ id: ids[index]!, x, y })), containers: [] }));
  setHeights(300);
  // Customers ends at 100 + 300 = 400, only 5 above orders. OpenOrders starts at 250, 600 and so
  // lies on orders, which reaches to 300 across and 705 down. Boxes that a person placed like this
  // must not be pushed apart later.
  const placed = [
    [100, 100],
    [100, 405],
    [250, 600],
  ] as const;
  moveTo(placed);

  // Shrinking twice matters: the places to return to must outlast several measurements, not just
  // the latest one.
  setHeights(30);
  setHeights(20);
  setHeights(300);
  expect(getPlaces()).toEqual(placed);

  // What a person has put there in the meantime makes way.
  setHeights(20);
  // Orders moves to 200 while customers is only 20 high. When customers is 300 high again it
  // covers 100 to 400, so the old places no longer hold and the boxes have to be separated.
  moveTo([placed[0], [100, 200], placed[2]]);
  setHeights(300);
  expect(countOverlaps(getState().layout.erd)).toBe(0);
});

test('fitting a box that was saved while it waited is no change', () => {
  const { dispatch, getState } = createShopStore();
  // Puts orders on the waiting list before the save, so the saved document itself says that this
  // box is still to be fitted.
  dispatch(autoExpandEntities(['orders']));
  dispatch(documentSaved({ saved: getDocument(getState()) }));
  // asFittingOf finds each of these boxes on the saved waiting list and runs the fitting with
  // keepingSaved. One box that is not on the list, as customers below, is enough to make it an
  // ordinary change.
  dispatch(resizeToContent([{ id: 'orders', width: 180, height: 90 }]));
  expect(isModelChanged(getState())).toBe(false);

  dispatch(resizeToContent([{ id: 'customers', width: 180, height: 90 }]));
  expect(isModelChanged(getState())).toBe(true);
});

test('selected boxes are aligned on the diagram in front, and on no other', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'collection', path: ['customers'] }));
  dispatch(selectBoxes(['customers', 'openOrders']));
  dispatch(alignSelectedBoxes('left'));
  // Customers is the selected object and stands at 100, so openOrders goes from 500 to 100. Orders
  // was not selected and stays at 500.
  expect(getState().layout.erd.map(({ x }) => x)).toEqual([100, 500, 100]);

  dispatch(openTab({ id: 'overview' }));
  dispatch(selectBoxes(['customers', 'openOrders']));
  const before = getState().layout;
  dispatch(alignSelectedBoxes('left'));
  // Compares the array itself, not its content: an edit of the view must not even write the
  // model's own boxes anew.
  expect(getState().layout.erd).toBe(before.erd);
});

test('a line that a person shaped ends at its row again after that was hidden', () => {
  const { dispatch, getState } = createShopStore();
  // Runs from the right edge of customers, 100 + 240 = 340, to the left edge of orders at 500,
  // with a bend at 420.
  const shape = [
    { x: 340, y: 140 },
    { x: 420, y: 140 },
    { x: 420, y: 159 },
    { x: 500, y: 159 },
  ];
  dispatch(reshapeLines([{ relationshipId: 'places', shape, sides: ['right', 'left'], autoPositioning: false }]));
  // Reads the line as the scene draws it. The stored shape may differ from that while a row is
  // hidden.
  const getPath = () => createScene(getDiagramContent(getDiagramSource(getState()))).lines[0]?.path;

  dispatch(resizeToContent([{ id: 'customers', width: 200, height: 32 }]));
  // The box now ends at 100 + 200 = 300 across and 132 down, so the line leaves it at 300, 131,
  // just above its lower edge. The person's bend at 420 stays.
  expect(getPath()?.slice(0, 2)).toEqual([
    { x: 300, y: 131 },
    { x: 420, y: 131 },
  ]);
  dispatch(resizeToContent([{ id: 'customers', width: 240, height: 120 }]));
  // The whole shape is back, which works only if the makeshift path was never stored over it.
  expect(getPath()).toEqual(shape);
});

test('a line that a person shaped follows aligned boxes, and is routed anew where all are arranged', async () => {
  const { dispatch, getState } = createShopStore();
  const getStyle = () => getState().mainModel.relationships?.[0]?.quorvelanStyles;
  const shape = [
    { x: 340, y: 150 },
    { x: 420, y: 150 },
    { x: 420, y: 130 },
    { x: 500, y: 130 },
  ];
  dispatch(reshapeLines([{ relationshipId: 'places', shape, sides: ['right', 'left'], autoPositioning: false }]));
  dispatch(moveBoxes({ boxes: [{ id: 'openOrders', x: 560, y: 400 }], containers: [] }));
  // The selected object is the one to align with. Orders therefore goes from 500 to 560, although
  // it stands further left, and the end of the line goes along while its bend at 420 stays.
  dispatch(setSelectedObject({ category: 'view', path: ['openOrders'] }));
  dispatch(selectBoxes(['openOrders', 'orders']));
  dispatch(alignSelectedBoxes('left'));
  expect(getStyle()).toMatchObject({ shape: [{ x: 340 }, { x: 420 }, { x: 420 }, { x: 560 }], autoPositioning: false });

  // A diagram view has a shape of its own.
  dispatch(
    reshapeLines([{ relationshipId: 'places', shape, sides: ['right', 'left'], autoPositioning: false }], 'overview'),
  );
  expect(getState().layout.diagramViews?.[0]?.relationships).toMatchObject([{ id: 'places', shape }]);

  // Not awaited yet, so that the dialog can be checked while the places are still being sought.
  const arranged = dispatch(arrangeDiagram);
  // An undo meanwhile would take back the edit before.
  expect(isDialogOpen(getState())).toBe(true);
  await arranged;
  // Arranging gives up the person's shape: with new places for all boxes, its bends would no
  // longer fit.
  expect(getStyle()).toMatchObject({ autoPositioning: true });
});

test('rectangles change places; notes between them stay out of it', () => {
  const { dispatch, getState } = createShopStore();
  const back = dispatch(addAnnotation({ type: 'rectangle' }));
  dispatch(addAnnotation({ type: 'annotation' }));
  const front = dispatch(addAnnotation({ type: 'rectangle' }));
  // The order of the symbols is what moveRectangle changes. Leaving out all but these two shows
  // their order however the note between them is placed.
  const rectangles = () =>
    getState().layout.decorativeSymbols.flatMap(({ id }) => (id === back || id === front ? [id] : []));

  // No id is passed: the rectangle added last is still selected, so front is the one that moves.
  // One step takes it past back, without a stop at the note.
  dispatch(moveRectangle('backward'));
  expect(rectangles()).toEqual([front, back]);
  dispatch(moveRectangle('forward'));
  expect(rectangles()).toEqual([back, front]);
});

test('a new rectangle goes around the boxes that are selected together', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['customers', 'orders']));
  dispatch(addAnnotation({ type: 'rectangle' }));
  const { erd, decorativeSymbols } = getState().layout;
  const boxes = erd.filter(({ id }) => id === 'customers' || id === 'orders');
  const rectangle = decorativeSymbols.at(-1)!;

  expect(boxes.map((box) => contains(rectangle, box))).toEqual([true, true]);
  // Containing the boxes is not enough, as a huge rectangle would do that too. The boxes span 640,
  // from 100 to 740, so the rectangle has to be narrower than 740.
  expect(rectangle.width).toBeLessThan(getBoundaries(boxes)!.width + 100);
});

test('all rows of an entity fold and unfold, which is no edit', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'collection', path: ['customers'] }));
  dispatch(collapseEntityRows);
  expect(getState().layout.collapsedNodes).toEqual(['customers.address']);
  dispatch(expandEntityRows);
  expect(getState().layout.collapsedNodes).toEqual([]);
  expect(getState().history.undoable).toEqual([]);
});

test('a box that grows does so on every diagram that shows the same of it', () => {
  const { dispatch, getState } = createShopStore();
  const grow = (height: number, diagramId?: string) => {
    dispatch(resizeToContent([{ id: 'customers', width: 240, height }], diagramId));
    const { erd, diagramViews } = getState().layout;
    return [erd[0]?.height, diagramViews?.[0]?.entities[0]?.height];
  };
  // The first call measures on the model's diagram and the second on the view. Either way both get
  // the height, because findDiagramsAlike finds them showing the same rows.
  expect([grow(200), grow(300, 'overview')]).toEqual([
    [200, 200],
    [300, 300],
  ]);

  // With only primary keys on the model's diagram, the two no longer show the same of customers. A
  // height of 50 measured there would cut off rows in the view, which keeps its 300.
  const displayOptions = { isOnlyPrimaryKeys: true };
  dispatch(changeLayout((layout) => setDiagramDisplayOptions(layout, { options: displayOptions, diagramType: 'erd' })));
  expect(grow(50)).toEqual([50, 300]);
});

test('a diagram of a note shows the container that the note lies in', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'decorativeSymbol', path: ['note'] }));
  const id = dispatch(createDiagramViewOfSelection);
  // Only the note was selected, yet its container comes along in buckets.
  expect(getState().mainModel.diagramViews?.at(-1)).toMatchObject({ id, entities: ['note'], buckets: ['sales'] });
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
});

test('what is added one after the other lies side by side, each in its own frame', () => {
  const { dispatch, getState } = createShopStore();
  const databases = [dispatch(addContainerFromUi()), dispatch(addContainerFromUi())];
  for (const id of databases) {
    dispatch(setSelectedObject({ category: 'bucket', path: [id] }));
    for (let count = 0; count < 3; count += 1) dispatch(addEntityFromUi());
  }
  dispatch(duplicateSelected);
  dispatch(addViewFromUi());
  dispatch(addAnnotation({ type: 'annotation' }));
  // Without a container, this entity must also stay clear of the frames, which is checked
  // separately below.
  const loose = dispatch(addEntity());
  const { mainModel, layout } = getState();
  const frames = layout.buckets as readonly Rectangle[];

  // The first two containers belong to the shop. The second new one has 3 entities and the
  // duplicate of its last, hence 4; the view does not count among collectionIds.
  expect(mainModel.buckets?.slice(2).map(({ collectionIds }) => collectionIds?.length)).toEqual([3, 4]);
  expect(countOverlaps([...layout.erd, ...layout.decorativeSymbols])).toBe(0);
  expect(countOverlaps([...frames, layout.erd.find(({ id }) => id === loose)!])).toBe(0);
});

test('what is pasted into another container stands there', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'collection', path: ['customers'] }));
  dispatch(cutItem());
  dispatch(setSelectedObject({ category: 'bucket', path: ['archive'] }));
  dispatch(pasteFromClipboard());

  // The archive keeps its corner, and its frame leaves 64 on either side of the pasted box: 64 +
  // 240 + 64 = 368.
  expect(getState().layout.buckets[1]).toEqual({ id: 'archive', x: 900, y: 36, width: 368, height: 228 });
});

test('fitting all boxes of a diagram view changes that view alone', () => {
  const { dispatch, getState } = createShopStore();
  const { erd } = getState().layout;
  dispatch(openTab({ id: 'overview' }));
  dispatch(fitBoxesToContent('all'));

  expect(getState().layout.erd).toBe(erd);
  expect(getState().layout.diagramViews?.[0]?.entities).toMatchObject([{ id: 'customers', height: 105 }]);
});

test('what a diagram view shows in addition stands beside the others of its container, whose frame covers no other', () => {
  const { dispatch, getState } = createShopStore();
  // The third entity shares a container with the first but is not selected below, so it joins the
  // view only after that has been laid out.
  const [first, second, third] = ['sales', 'archive', 'sales'].map((bucketId) => dispatch(addEntity({ bucketId })));
  dispatch(selectBoxes([first!, second!]));
  const diagramId = dispatch(createDiagramViewOfSelection);
  dispatch(addToDiagramView(diagramId, { entities: [third!], buckets: [] }));

  const units = findUnits({ ...getDocument(getState()), diagramId }, () => true);
  // Each container counts as one unit with its members in it, so countOverlaps below compares
  // whole frames rather than single boxes.
  expect(units.map(({ id, members }) => [id, members.length])).toEqual([
    ['sales', 2],
    ['archive', 1],
  ]);
  expect(countOverlaps(units)).toBe(0);
});

test('a note that stood in one diagram view alone covers nothing in a new one', async () => {
  const { dispatch, getState } = createShopStore();
  dispatch(addEntity({ bucketId: 'sales' }));
  dispatch(openTab({ id: 'overview' }));
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  const position = { x: 100, y: 100 };
  const note = dispatch(addAnnotation({ type: 'annotation', position }));
  // Adding the note changed the selection, and the new view is made from what is selected.
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  await dispatch(createArrangedDiagramView);

  const boxes = getState().layout.diagramViews?.at(-1)?.entities ?? [];
  expect(boxes.map(({ id }) => id)).toContain(note);
  expect(countOverlaps(boxes)).toBe(0);
});

test("a note that is deleted on the model's diagram stays in the diagram views that show it", () => {
  const { dispatch, getState } = createShopStore();
  dispatch(addToDiagramView('overview', { entities: ['note'], buckets: [] }));
  dispatch(setSelectedObject({ category: 'decorativeSymbol', path: ['note'] }));
  dispatch(deleteItem());
  const { mainModel, layout } = getState();

  expect(layout.decorativeSymbols).toEqual([]);
  // The deletion happened with the model's diagram in front, so only decorativeSymbols loses the
  // note. The view has a box of its own for it.
  expect(layout.diagramViews?.[0]?.entities.map(({ id }) => id)).toEqual(['customers', 'note']);
  expect(findFaults(mainModel, layout)).toEqual([]);
});

test('a container leaves a diagram view with all that is in it, and stays in the model', async () => {
  const { dispatch, getState } = createShopStore();
  dispatch(addToDiagramView('overview', { entities: ['openOrders'], buckets: ['archive'] }));
  dispatch(openTab({ id: 'overview' }));
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  dispatch(deleteItem());
  getState().dialogs[0]?.answer('fromView');
  // The deletion goes on in a promise callback once the dialog is answered. Without this pause the
  // state would be read too early.
  await Promise.resolve();
  const { mainModel, layout } = getState();

  expect(mainModel.buckets).toBe(shopModel.buckets);
  // OpenOrders lies in sales too, so it leaves with customers, although it was added together with
  // the archive.
  expect(mainModel.diagramViews?.[0]).toMatchObject({ entities: [], buckets: ['archive'] });
  expect(findFaults(mainModel, layout)).toEqual([]);
});

test('what a box grows over moves aside: its neighbours in the container, and those of the container', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(resizeToContent([{ id: 'orders', width: 400, height: 500 }]));
  const { erd, buckets } = getState().layout;

  // Orders now ends at 100 + 500 = 600, and openOrders goes 32 below that, to 632.
  expect(erd.map(({ x, y }) => [x, y])).toEqual([
    [100, 100],
    [500, 100],
    [500, 632],
  ]);
  // The frame ends 64 beyond orders, at 500 + 400 + 64 = 964, which makes it 928 wide. The archive
  // follows after a gap of 32, at 996.
  expect(buckets).toMatchObject([
    { x: 36, width: 928 },
    { x: 996, y: 36 },
  ]);
});

test('containers keep their colours when one is deleted, and a new one gets another', () => {
  const { dispatch, getState } = createShopStore();
  const getColors = () =>
    [...getContainerColors(getState().mainModel.buckets ?? []).values()].map((hex) => hex.slice(0, 7));
  dispatch(addContainerFromUi());
  const [, ...others] = getColors();
  dispatch(removeObjects(['sales']));
  expect(getColors()).toEqual(others);

  dispatch(addContainerFromUi());
  // Two old colours and the three current ones make five entries. Exactly 3 different ones means
  // that the new container shares its colour with neither of the others.
  expect(new Set([...others, ...getColors()]).size).toBe(3);
});

test('a rectangle around boxes is around them still when all have been arranged', async () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['customers', 'orders']));
  const id = dispatch(addAnnotation({ type: 'rectangle' }));
  const getGaps = () => {
    const { erd, decorativeSymbols } = getState().layout;
    const area = getBoundaries(erd.filter((box) => box.id === 'customers' || box.id === 'orders'))!;
    const { x, y, width, height } = decorativeSymbols.find((box) => box.id === id)!;
    // Left and top margins, then what the rectangle has in excess of the boxes in width and
    // height. These stay the same when all of it moves together.
    return [area.x - x, area.y - y, width - area.width, height - area.height];
  };
  const before = { erd: getState().layout.erd, gaps: getGaps() };
  await dispatch(arrangeDiagram);

  // Makes sure that arranging moved something, since equal gaps would prove nothing otherwise.
  expect(getState().layout.erd).not.toEqual(before.erd);
  expect(getGaps()).toEqual(before.gaps);

  // Also around one that has grown out of it.
  const grown = new Map([['customers', { height: 300 }]]);
  // Changes the height directly, without the steps of resizeToContent that make room, so the box
  // sticks out of its rectangle.
  dispatch(changeLayout((layout) => changeBoxes(layout, grown)));
  await dispatch(arrangeDiagram);
  // The excess of 32 in width is 16 on either side. In height it is just the 16 above, so the
  // rectangle ends level with the grown box.
  expect(getGaps()).toEqual([16, 16, 32, 16]);
});

test('arranging puts nothing on a rectangle', async () => {
  const { dispatch, getState } = createShopStore();
  // At 150, 150 the rectangle starts on top of customers, so the boxes have to be put elsewhere to
  // pass.
  const id = dispatch(addAnnotation({ type: 'rectangle', position: { x: 150, y: 150 } }));
  await dispatch(arrangeDiagram);
  const { buckets, decorativeSymbols } = getState().layout;

  expect(countOverlaps([...(buckets as readonly Rectangle[]), decorativeSymbols.find((box) => box.id === id)!])).toBe(
    0,
  );
});

test('what is deleted while its new diagram view is arranged is not in that', async () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['customers', 'orders', 'openOrders']));
  // Keeps the promise instead of awaiting it, so that the removal falls between the start of the
  // arranging and the moment its result is applied.
  const created = dispatch(createArrangedDiagramView);
  dispatch(removeObjects(['customers']));
  await created;

  const { mainModel, layout } = getState();
  expect(mainModel.diagramViews?.at(-1)?.entities).toEqual(['orders', 'openOrders']);
  expect(findFaults(mainModel, layout)).toEqual([]);
});
