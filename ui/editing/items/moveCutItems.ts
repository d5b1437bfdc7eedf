import { createContainerFinder } from '../../../diagrams/layout/containers.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { fieldCategories, objectCategories } from '../../../model/itemKinds.ts';
import type { Point } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getParentPath } from '../../../modelling/edits/fieldTree.ts';
import { canMoveInto } from '../../../modelling/edits/placeRules.ts';
import { withNested } from '../../../modelling/entities/membership.ts';
import { isThere } from '../../../modelling/navigation.ts';
import { startFrom } from '../../store/followNamesAfterEdit.ts';
import { findStateBeforeCut } from '../../store/history.ts';
import { layoutChanged } from '../../store/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { findSelectedContainer } from '../containers/selectedContainer.ts';
import { addToDiagramView, findObjects, getMembersOfSelection } from '../diagramViews/members.ts';
import { moveBoxesToFreePlaces } from '../diagramViews/moveBoxesToFreePlaces.ts';
import { dropFieldsInto } from '../fields/pasteFields.ts';
import { selectFields } from '../fields/selectFields.ts';
import { selectAndSeek } from '../selection/selectObjects.ts';
import type { Cut } from './clipboard.ts';
import { findCopiedFields, findPastePlace } from './pastePlace.ts';
import { removeFromDiagramView } from './removeObjects.ts';

interface CutItems {
  /** When they are pasted. */
  readonly state: WindowState;
  readonly items: readonly SelectedItem[];
  /** The model as it was before the items were cut. */
  readonly model: Model;
  readonly cut: Cut;
  /** Where on the diagram in front the boxes go, if a person has pointed there. */
  readonly position: Point | undefined;
}

/**
 * Cut items that are pasted before anything else has changed are moved: the cut is undone, so that all references to
 * them exist again, and the move updates those. Returns nothing where a copy has to be pasted instead.
 */
export const findMoveOfCut = (state: WindowState, position?: Point): Thunk | undefined => {
  const { items, cut } = state.clipboard;
  const [first] = items;
  const before = cut && findStateBeforeCut(state.history, cut);
  if (!first || !before) return undefined;

  const { model, layout } = before;

  const findMove = fieldCategories.has(first.category) ? findMoveOfFields : findMoveOfObjects;
  const move = findMove({ state, items, model, cut, position });
  if (!move) return undefined;
  return function moveCutAction(dispatch) {
    dispatch(startFrom(model));
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
    dispatch(move);
  };
};

const findMoveOfFields = ({ state, items, model, cut }: CutItems): Thunk | undefined => {
  const target = getTarget(state);
  const fields = findCopiedFields(model, items);
  const paths = fields.map(({ originalPath }) => originalPath);
  // If the selection is the same as before, the person wants the fields back where they were.
  if (state.selection === cut.selection) return selectFields(paths);

  const place = findPastePlace({ target, model, fields, source: model, selected: state.selection.selectedObject });
  if (!place) return undefined;

  const parentPath = getParentPath(model, place.path);
  // Some that were cut are still there, only empty, and some have to become another type in their new parent.
  const canMove = (path: IdPath): boolean =>
    !isThere(state.mainModel, path) && canMoveInto({ target, model, parentPath }, path);
  if (!paths.every(canMove)) return undefined;

  const dropped = { paths, targetPath: place.path, targetIndex: place.position };
  // A question would stand between the way back and the move, which are one step.
  return dropFieldsInto({ ...dropped, isCopy: false, losses: 'tell' });
};

const findMoveOfObjects = ({ state, items, model, cut, position }: CutItems): Thunk | undefined => {
  // Notes go from one diagram to another, and nothing refers to them.
  if (items.every(({ category }) => category === 'decorativeSymbol')) return undefined;

  const bucketId = findSelectedContainer(state);
  const findContainer = createContainerFinder(model);
  const cutIds = items.flatMap((item) => item.path);
  const staying = new Set([bucketId, ...cutIds]);
  const objects = items.filter((item) => objectCategories.has(item.category)).flatMap((item) => item.path);
  const ids = bucketId ? objects.filter((id) => !staying.has(findContainer(id))) : [];
  const isTorn = ids.some((id) => {
    const { parentCollection } = indexById(model.collections).get(id) ?? {};
    return parentCollection && !staying.has(parentCollection);
  });
  // A nested entity can't leave its parent, but a copy of it can.
  if (isTorn) return undefined;

  return function moveCutObjectsAction(dispatch, getState) {
    if (ids.length > 0) dispatch(changeContainer({ ids, bucketId }));
    const { diagramId } = getShownDiagram(getState());
    const boxes = [...withNested(model, [...cutIds, ...findObjects(model, cutIds)])];
    if (diagramId) {
      dispatch(addToDiagramView(diagramId, getMembersOfSelection(getState().mainModel, items)));
      if (cut.diagramId && cut.diagramId !== diagramId) dispatch(removeFromDiagramView(boxes, cut.diagramId));
    }
    if (position) dispatch(moveBoxesToFreePlaces({ ids: boxes, diagramId, near: position }));
    dispatch(selectAndSeek(items));
  };
};
