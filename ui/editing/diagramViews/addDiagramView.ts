import { getText } from '../../../config/texts/getText.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { getCheckedName } from '../../../modelling/names/uniqueNames.ts';
import { changeLayout } from '../../store/layout.ts';
import { diagramViewsAdded } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getSelectedItems, setSelectedObject } from '../selection/selectObjects.ts';
import { openTab } from '../tabs/tabActions.ts';
import { getMembersOfSelection, setDiagramViewMembers } from './members.ts';

/** Makes a diagram of what is selected, and opens it. It begins as a copy of that part of the model's diagram. */
export const createDiagramViewOfSelection: Thunk<Id> = function createDiagramViewOfSelectionAction(dispatch, getState) {
  const { mainModel, selection } = getState();
  const { diagramViews = [] } = mainModel;
  const text = getText(getTarget(getState()), 'NEW___DIAGRAM_VIEW');
  const name = getCheckedName({ name: text, fieldKeyword: 'name', siblings: diagramViews });

  const id = getNewGuid();
  dispatch(diagramViewsAdded({ items: [{ id, name, description: '', comments: '', entities: [], buckets: [] }] }));
  dispatch(
    changeLayout((layout) => ({
      ...layout,
      diagramViews: [...(layout.diagramViews ?? []), { id, entities: [], buckets: [] }],
    })),
  );
  dispatch(setDiagramViewMembers(id, getMembersOfSelection(mainModel, getSelectedItems(selection))));
  dispatch(openTab({ id }));
  dispatch(setSelectedObject({ category: 'diagramView', path: [id], focusNameField: true }));
  return id;
};
