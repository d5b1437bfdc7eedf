import { rowNameEdited } from '../browser/navigationPane.ts';
import { getCanvasInFront } from '../diagram/page/canvasInFront.ts';
import { addAtPoint } from '../editing/items/addAtPoint.ts';
import { pasteLatestCopy } from '../editing/items/pasteItems.ts';
import type { Thunk } from '../store/store.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import type { ShownItem } from '../frame/commands/commands.ts';
import type { OpenContextMenu } from '../frame/menus/contextMenu.ts';

/** Some commands mean the place that was clicked: names are typed there, and new objects stand there. */
export const runWhereOpened = (
  item: ShownItem,
  { category, editedRow, point, isOnTree }: OpenContextMenu,
): ShownItem => {
  if (item.id === 'rename' && editedRow !== undefined) return { ...item, run: editRowName(editedRow) };
  if (item.id === 'rename' && item.run && (point || isOnTree)) return { ...item, run: renameOnDiagram(item.run) };
  if (!point) return item;

  // Copies go into the container of their originals, unless another one was clicked: it needn't reach over to here.
  if (item.id === 'paste' && category !== 'bucket') return item;
  const add = placed[item.id as CommandId];
  return add ? { ...item, run: add(point) } : item;
};

const placed: typeof addAtPoint = { ...addAtPoint, paste: (position) => pasteLatestCopy({ position }) };

const editRowName = (editedRow: string): Thunk =>
  function editRowNameAction(dispatch) {
    dispatch(rowNameEdited(editedRow));
  };

/** What has no name on the diagram, as a line, is renamed in its properties. */
const renameOnDiagram = (renameElsewhere: Thunk<unknown>): Thunk =>
  function renameOnDiagramAction(dispatch, getState) {
    const { path } = getState().selection.selectedObject;
    if (!getCanvasInFront()?.editNameAt(path)) dispatch(renameElsewhere);
  };
