/*
 * Pairs a readable description with a thunk that makes one edit, bound to fixed ids of the example
 * model such as 'customers', 'sales' and 'overview'. The entries for fields and relationships are
 * spread in first, so an entry here with the same description would replace theirs. Thunks from
 * action creators are made when the module loads, while anything that needs the store reads it at
 * dispatch. Edits that work on the selection go through `withSelected`, which selects the items
 * and then runs the edit. Where an entry has several steps, each acts on the state that the step
 * before it left.
 */
import type { Id } from '../../model/ids.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { addContainer } from '../../ui/editing/containers/addContainer.ts';
import { changeContainer } from '../../ui/editing/containers/changeContainer.ts';
import { addToDiagramView } from '../../ui/editing/diagramViews/members.ts';
import { reshapeLines } from '../../ui/editing/diagramViews/lineShapes.ts';
import { moveBoxes, resizeBoxes } from '../../ui/editing/diagramViews/moveBoxes.ts';
import { addEntity } from '../../ui/editing/entities/addEntity.ts';
import { addViewFromUi } from '../../ui/editing/entities/addView.ts';
import { createDiagramViewOfSelection, removeContainerAndEntities } from './combinedEdits.ts';
import { fieldEdits } from './fieldEdits.ts';
import { addAnnotation } from '../../ui/editing/items/addAnnotation.ts';
import { cutItem, deleteItem } from '../../ui/editing/items/deleteItems.ts';
import { duplicateSelected, pasteFromClipboard } from '../../ui/editing/items/pasteItems.ts';
import { removeFromDiagramView, removeObjects } from '../../ui/editing/items/removeObjects.ts';
import { renameItem } from '../../ui/editing/names/renameItem.ts';
import { relationshipEdits } from './relationshipEdits.ts';
import { setSelectedObjects } from '../../ui/editing/selection/selectObjects.ts';
import { openTab } from '../../ui/editing/tabs/tabActions.ts';

/**
 * One edit of every kind, for the model of `exampleShop.ts`. Each is done, undone and done again, and must leave a
 * model in which everything that points to something finds it. A new operation needs an edit here.
 */
export const edits: Readonly<Record<string, Thunk<unknown>>> = {
  ...fieldEdits,
  ...relationshipEdits,
  'add an entity': addEntity(),
  'add an entity to a container and a diagram view': addEntity({ bucketId: 'sales', diagramId: 'overview' }),
  'add a container': addContainer(),
  'add a container in a diagram view': addContainer({ insertSiblingId: 'archive', diagramId: 'overview' }),
  'move entities and a view to another container': changeContainer({
    ids: ['orders', 'openOrders'],
    bucketId: 'archive',
  }),
  'take an entity out of its container': changeContainer({ ids: ['customers'], bucketId: undefined }),
  'add a view': addViewFromUi(),
  'add a note': addAnnotation({ type: 'annotation' }),
  'add a rectangle to a diagram view': withSelected(['overview'], (dispatch) => {
    // `addAnnotation` below gets no diagram id, so the selection and this open tab are all that
    // point it to 'overview'. The tab therefore has to be opened first.
    dispatch(openTab({ id: 'overview' }));
    dispatch(addAnnotation({ type: 'rectangle' }));
  }),
  'make a diagram view of a container': withSelected(['sales'], createDiagramViewOfSelection),
  'duplicate a container with what is in it': withSelected(['sales'], duplicateSelected),
  'duplicate entities that are joined': withSelected(['customers', 'orders'], duplicateSelected),
  'cut an entity and paste it': withSelected(['customers'], (dispatch) => {
    // Neither step names an entity: the cut takes the selected 'customers', and the paste takes
    // what the cut has left on the clipboard. Swapped, the paste would find nothing of this edit.
    dispatch(cutItem());
    dispatch(pasteFromClipboard());
  }),
  'delete what is selected': withSelected(['orders'], deleteItem()),
  'rename an entity': renameItem({
    category: 'collection',
    id: 'orders',
    fieldKeyword: 'collectionName',
    value: 'customers',
  }),
  'rename a container': renameItem({ category: 'bucket', id: 'sales', fieldKeyword: 'name', value: 'shop' }),
  'remove an entity that others refer to': removeObjects(['customers']),
  'remove a container': removeObjects(['sales']),
  'remove a container and what is in it': removeContainerAndEntities('sales'),
  'remove a view and an annotation': removeObjects(['openOrders', 'note']),
  'remove a relationship': removeObjects(['places']),
  'remove a diagram view': removeObjects(['overview']),
  'show another entity in a diagram view': addToDiagramView('overview', { entities: ['orders'], buckets: [] }),
  'move a box': moveBoxes({ boxes: [{ id: 'orders', x: 700, y: 300 }], containers: [] }),
  'drop a box in another container': moveBoxes({
    boxes: [{ id: 'orders', x: 1000, y: 100 }],
    containers: [],
    targetContainerId: 'archive',
  }),
  'shape a line': reshapeLines([
    {
      relationshipId: 'places',
      shape: [
        { x: 340, y: 150 },
        { x: 500, y: 150 },
      ],
      sides: ['right', 'left'],
      autoPositioning: false,
    },
  ]),
  'resize a box of a diagram view': resizeBoxes(
    [{ id: 'customers', x: 100, y: 100, width: 300, height: 200 }],
    'overview',
  ),
  'remove a diagram view with a rectangle of its own': (dispatch) => {
    // As above, the open tab tells where the rectangle goes, but here nothing is selected
    // beforehand.
    dispatch(openTab({ id: 'overview' }));
    dispatch(addAnnotation({ type: 'rectangle' }));
    // Names the diagram view alone. The rectangle has to be dealt with by the removal itself, as
    // its id isn't known here.
    dispatch(removeObjects(['overview']));
  },
  'move an entity that a diagram view shows to another container': (dispatch) => {
    // 'customers' changes container twice, and 'orders' joins the view in between, so the view is
    // edited while 'customers' is in 'archive'. In the end 'customers' is in 'sales'.
    dispatch(changeContainer({ ids: ['customers'], bucketId: 'archive' }));
    dispatch(addToDiagramView('overview', { entities: ['orders'], buckets: [] }));
    dispatch(changeContainer({ ids: ['customers'], bucketId: 'sales' }));
  },
  'take an entity out of a diagram view': removeFromDiagramView(['customers'], 'overview'),
};

/**
 * Has to stay a function declaration: it is hoisted, so the table above can call it while the
 * module loads. A `const` would not be initialized by then.
 */
function withSelected(ids: readonly Id[], edit: Thunk<unknown>): Thunk {
  return function withSelectedAction(dispatch, getState, services) {
    const { mainModel } = getState();
    // Each id becomes a path of one step, so ['customers', 'orders'] selects two items with the
    // paths ['customers'] and ['orders']. A field, which needs a longer path, can't be selected in
    // this way.
    dispatch(
      setSelectedObjects({
        selectedObjects: ids.map((id) => ({ category: getItemCategory(mainModel, [id]), path: [id] })),
      }),
    );
    // Runs only after the selection is in the store, since the edit reads it from there. Its
    // result is dropped.
    edit(dispatch, getState, services);
  };
}
