import { assertNever } from '../../common/assertNever.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getOfferedNames, isCalledByRole } from '../../modelling/names/ownNames.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { changeFieldBusinessName, changeFieldTechnicalName } from '../editing/fields/fieldNames.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { renameItem } from '../editing/names/renameItem.ts';
import { renameModel } from '../editing/names/renameModel.ts';
import { changeRelationshipTechnicalName, renameRelationship } from '../editing/relationships/names.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { setSelectedObject, setSelectedObjects } from '../editing/selection/selectObjects.ts';
import { handleCtrlSelection, handleShiftSelection } from '../editing/selection/severalObjects.ts';
import { isOnlyShown } from '../frame/readOnlyMode.ts';
import { modelPageShown, topTabShown } from '../store/centralPane.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { rowNameEdited } from './navigationPane.ts';
import { listRows } from './rows/rowList.ts';
import { getShownRows } from './shownRows.ts';

/** How a row joins the selection: alone, with Ctrl, or with Shift. */
export type SelectionMode = 'one' | 'toggle' | 'range';

export const selectRow = (selected: SelectedItem, mode: SelectionMode = 'one'): Thunk =>
  function selectRowAction(dispatch, getState) {
    const state = getState();
    const { selection } = state;
    if (mode === 'one') dispatch(setSelectedObject({ ...selected, objectBrowser: true }));
    else if (mode === 'toggle') dispatch(setSelectedObjects(handleCtrlSelection(selection, selected)));
    else {
      const shown = listRows(getShownRows(state)).flatMap((row) => row.selection ?? []);
      dispatch(setSelectedObjects(handleShiftSelection(selection, selected, shown)));
    }
  };

/** A page of the window, of the object with this id or of the model. */
export interface RowPage {
  readonly id?: Id;
  readonly page: string;
}

/** Some rows stand for a page: a click on them shows it. */
export const getPageOfRow = (
  { mainModel, centralPane }: WindowState,
  { category, path }: SelectedItem,
): RowPage | undefined => {
  const [id = ''] = path;
  if (category === 'model') return { page: 'diagram' };
  if (category === 'diagramView') return { id, page: centralPane.bottomTabs.objects[id] ?? 'diagram' };
  if (category !== 'definitions') return undefined;

  return id === mainModel.id ? { page: 'modeldefinitions' } : { id, page: 'internaldefinitions' };
};

/** What a double click shows: the object in a tab of its own. */
export const getTabOfRow = (
  { mainModel, centralPane }: WindowState,
  { path: [id = ''] }: SelectedItem,
): RowPage | undefined => {
  const { collections, views, graphConnections } = mainModel;
  const hasTab = [collections, views, graphConnections].some((list) => indexById<{ readonly id: Id }>(list).has(id));

  return hasTab ? { id, page: centralPane.bottomTabs.objects[id] ?? 'schema' } : undefined;
};

export const showPage = ({ id, page }: RowPage): Thunk =>
  function showPageAction(dispatch) {
    dispatch(id === undefined ? modelPageShown(page) : topTabShown({ id, page }));
  };

export const canBeRenamed = (state: WindowState, selected: SelectedItem | undefined): boolean =>
  selected !== undefined &&
  !isOnlyShown(state) &&
  selected.category !== 'definitions' &&
  !isCalledByRole(getItemByPath(state.mainModel, getReferenceRootPath(state.mainModel, selected.path)));

/** What a person chooses from in place of typing, where the shown name is one of a list. */
export const getNameChoices = (state: WindowState, { path }: SelectedItem): readonly string[] | undefined => {
  const entity = path.length === 1 ? indexById(state.mainModel.collections).get(path[0] ?? '') : undefined;
  const isTechnical = state.options.namingConvention.displayName === 'technical';

  return entity && !isTechnical ? getOfferedNames(getTarget(state), entity) : undefined;
};

/** Gives an object the name that was typed into its row: the one of its two names that the window shows. */
export const renameRow = ({ category, path }: SelectedItem, value: string): Thunk =>
  function renameRowAction(dispatch, getState) {
    const isTechnical = getState().options.namingConvention.displayName === 'technical';
    const [id = ''] = path;
    dispatch(rowNameEdited(undefined));
    // Replacing what was found comes here without an input that would have refused it.
    const isOffered = getNameChoices(getState(), { category, path })?.includes(value) ?? true;
    if (!isOffered || !canBeRenamed(getState(), { category, path })) return undefined;

    switch (category) {
      case 'model':
        return dispatch(renameModel({ fieldKeyword: isTechnical ? 'code' : 'modelName', value }));
      case 'bucket':
      case 'view':
        return dispatch(renameItem({ category, id, fieldKeyword: isTechnical ? 'code' : 'name', value }));
      case 'collection':
      case 'nestedCollection':
        return dispatch(
          renameItem({ category: 'collection', id, fieldKeyword: isTechnical ? 'code' : 'collectionName', value }),
        );
      case 'relationship':
      case 'graphConnection':
        return dispatch(
          (isTechnical ? changeRelationshipTechnicalName : renameRelationship)({ relationshipId: id, value }),
        );
      case 'field':
      case 'patternField':
      case 'reference':
      case 'referenceRoot':
        return dispatch((isTechnical ? changeFieldTechnicalName : changeFieldBusinessName)({ path, value }));
      case 'diagramView':
      case 'decorativeSymbol':
        return dispatch(changeItemProperty({ selected: { category, path }, fieldKeyword: 'name', value }));
      case 'definitions':
        return undefined;
      default:
        return assertNever(category);
    }
  };
