/*
 * Offers a command that opens a dialog for a diagram view and stores what the dialog returns. The
 * same lookup decides whether the command is offered and which view it edits.
 */
import type { DiagramView } from '../../../model/diagramView.ts';
import { indexById } from '../../../model/indexById.ts';
import { updateDiagramViewData, type DiagramViewData } from '../../editing/diagramViews/updateDiagramView.ts';
import type { EditingCommand } from '../../frame/commands/toCommands.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';

export const diagramViewDialog = defineDialog<DiagramView, DiagramViewData>('editDiagramView');

/** The selected diagram view, or else the one in front. */
const findView = (state: WindowState): DiagramView | undefined => {
  const views = indexById(state.mainModel.diagramViews);
  // The selected path may start with the id of something else, such as an entity. That id finds no
  // view, and the shown diagram is tried next.
  return views.get(state.selection.selectedObject.path[0] ?? '') ?? views.get(getShownDiagram(state).diagramId ?? '');
};

export const editDiagramView: EditingCommand = {
  text: 'CONTEXT_MENU___EDIT_DIAGRAM_MEMBERSHIP',
  offeredWhen: (_context, state) => findView(state) !== undefined,
  run: async function editDiagramViewAction(dispatch, getState) {
    const view = findView(getState());
    const data = view && (await dispatch(openDialog(diagramViewDialog, view)));
    // A dialog that ends without data leaves the view unchanged.
    if (view && data) await dispatch(updateDiagramViewData(view.id, data));
  },
};
