import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { objectCategories, type ItemCategory } from '../../../model/itemKinds.ts';
import type { Model } from '../../../model/model.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { isThere } from '../../../modelling/navigation.ts';
import { findSuperclassOfLine } from '../../../modelling/pane/diagramRelationships.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { Thunk } from '../../store/store.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { selectionChanged, selectionReset, type SelectionState } from '../../store/selection.ts';

/** Selects one thing and nothing else. What is to be named is new, and no person has pointed at it yet. */
export const setSelectedObject = ({
  category,
  path,
  objectBrowser,
  focusNameField,
  isOffered = focusNameField,
}: SelectionState['selectedObject'] & Pick<SelectionState, 'focusNameField' | 'isOffered'>): Thunk =>
  function setSelectedObjectAction(dispatch) {
    dispatch(
      selectionChanged({
        selectedObject: { category, path, ...(objectBrowser && { objectBrowser }) },
        selectedObjects: [],
        ...(focusNameField && { focusNameField }),
        ...(isOffered && { isOffered }),
      }),
    );
  };

/** Selects several things. The properties pane goes on showing what it shows, if that is one of them. */
export const setSelectedObjects = ({
  selectedObjects,
  lastSelectedElement,
}: Pick<SelectionState, 'selectedObjects' | 'lastSelectedElement'>): Thunk =>
  function setSelectedObjectsAction(dispatch, getState) {
    const [first] = selectedObjects;
    if (!first) {
      dispatch(selectionReset());
      return;
    }

    const { selectedObject } = getState().selection;
    const isShown = selectedObjects.some(({ path }) => isSamePath(path, selectedObject.path));
    dispatch(
      selectionChanged({
        selectedObject: isShown ? selectedObject : first,
        selectedObjects: selectedObjects.length > 1 ? selectedObjects : [],
        ...(lastSelectedElement && { lastSelectedElement }),
      }),
    );
  };

/** Selects what was pasted, and brings it into sight: among many boxes, the next free place may be far away. */
export const selectAndSeek = (items: readonly SelectedItem[]): Thunk =>
  function selectAndSeekAction(dispatch) {
    const [first] = items;
    if (!first) return;
    const selectedObject = { category: first.category, path: first.path, isSought: true };
    dispatch(selectionChanged({ selectedObject, selectedObjects: items.length > 1 ? items : [], isOffered: true }));
  };

/** Selects boxes of a diagram by their ids: entities, views, graph connections and annotations. */
export const selectBoxes = (ids: readonly Id[]): Thunk =>
  function selectBoxesAction(dispatch, getState) {
    const { mainModel } = getState();
    const selectedObjects = ids.map((id) => ({ category: getBoxCategory(mainModel, id), path: [id] }));
    dispatch(setSelectedObjects({ selectedObjects }));
  };

/** A graph connection has the id of its relationship; as a box, it is the connection. */
const getBoxCategory = (model: Model, id: Id): ItemCategory =>
  indexById(model.graphConnections).has(id) ? 'graphConnection' : getItemCategory(model, [id]);

/** What commands work on: all that is selected together, or the one thing that is. */
export const getSelectedItems = ({ selectedObject, selectedObjects }: SelectionState): readonly SelectedItem[] =>
  selectedObjects.length > 0 ? selectedObjects : [selectedObject];

/** The selected boxes of the diagram. */
export const getSelectedBoxIds = (state: SelectionState): readonly Id[] =>
  getSelectedItems(state).flatMap(({ category, path: [id] }) => (id && isBox(category) ? [id] : []));

/** Whether a frame on a diagram can select both: tables, views and notes together. */
export const areBoxes = (...items: readonly SelectedItem[]): boolean =>
  items.every(({ category, path }) => path.length === 1 && isBox(category));

const isBox = (category: ItemCategory): boolean => objectCategories.has(category) || category === 'graphConnection';

const diagramSelections = new WeakMap<SelectionState, DiagramSelection>();

/** The selection as diagrams show it. */
export const getDiagramSelection = (state: SelectionState): DiagramSelection => {
  const known = diagramSelections.get(state);
  if (known) return known;

  const items = getSelectedItems(state).filter(({ path }) => path.length > 0);
  const isRelationship = ({ category }: SelectedItem): boolean => category === 'relationship';
  const idsOf = (list: readonly SelectedItem[]): readonly Id[] => [...new Set(list.map(({ path: [id = ''] }) => id))];
  const fieldPaths = items.flatMap(({ path }) => (path.length > 1 ? [path] : []));
  const result: DiagramSelection = {
    itemIds: idsOf(items.filter((item) => !isRelationship(item))),
    relationshipIds: idsOf(items.filter(isRelationship)),
    ...(fieldPaths.length > 0 && { fieldPaths }),
    ...(state.isOffered && items.length === 1 && { isOffered: true }),
  };
  diagramSelections.set(state, result);
  return result;
};

/** Whether the item is still there: a command may have removed it. */
export const isItemThere = (model: Model, { category, path }: SelectedItem): boolean => {
  const [id = ''] = path;
  if (category === 'model') return true;
  if (category === 'relationship')
    return indexById(model.relationships).has(id) || findSuperclassOfLine(model, id) !== undefined;
  if (category === 'diagramView') return indexById(model.diagramViews).has(id);

  // What a derived model has removed is in the definition still, and an old path ends at the reference.
  return isThere(model, path);
};
