import { assertNever } from '../../common/assertNever.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { canBeNameless, getOfferedNames, isCalledByRole, readTypedName } from '../../modelling/names/ownNames.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { renameFields } from '../editing/fields/fieldNames.ts';
import { changeItemProperties } from '../editing/items/changeItemProperty.ts';
import { renameItems } from '../editing/names/renameItem.ts';
import { renameModel } from '../editing/names/renameModel.ts';
import { renameRelationships } from '../editing/relationships/names.ts';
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
    if (mode === 'one') dispatch(setSelectedObject({ ...selected, objectBrowser: true, isOffered: true }));
    else if (mode === 'toggle') dispatch(setSelectedObjects(handleCtrlSelection(selection, selected)));
    else {
      const shown = listRows(getShownRows(state)).flatMap((row) => row.selection ?? []);
      dispatch(setSelectedObjects(handleShiftSelection(selection, selected, shown)));
    }
  };

/** Selects a field with all that stand beside it, as far as the tree shows them. */
export const selectSiblings = (path: IdPath): Thunk =>
  function selectSiblingsAction(dispatch, getState) {
    const parentPath = path.slice(0, -1);
    const selectedObjects = listRows(getShownRows(getState())).flatMap(({ path: each, selection }) =>
      selection && isSamePath(each.slice(0, -1), parentPath) ? selection : [],
    );
    dispatch(setSelectedObjects({ selectedObjects }));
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
export const renameRow = (selected: SelectedItem, value: string): Thunk => renameRows([{ selected, value }]);

export interface RowName {
  readonly selected: SelectedItem;
  readonly value: string;
}

/** All of a kind get their names at once: each edit costs a look at the whole model. Returns those that could be given. */
export const renameRows = <Name extends RowName>(names: readonly Name[]): Thunk<readonly Name[]> =>
  function renameRowsAction(dispatch, getState) {
    const state = getState();
    const isTechnical = state.options.namingConvention.displayName === 'technical';
    dispatch(rowNameEdited(undefined));
    // Names that come from replacing haven't passed an input, which would have refused some.
    const allowed = names
      .map((name) => ({ ...name, value: readTypedName(name.value) }))
      .filter(
        ({ selected, value }) =>
          (value !== '' || canBeNameless(selected.category, undefined)) &&
          (getNameChoices(state, selected)?.includes(value) ?? true) &&
          canBeRenamed(state, selected),
      );
    for (const [category, alike] of Map.groupBy(allowed, ({ selected }) => selected.category)) {
      dispatch(renameAlike(category, alike, isTechnical));
    }
    return allowed;
  };

const renameAlike = (category: SelectedItem['category'], alike: readonly RowName[], isTechnical: boolean): Thunk => {
  const names = new Map(alike.map(({ selected: { path }, value }) => [path[0] ?? '', value]));
  const fieldKeyword = isTechnical ? 'code' : 'name';
  switch (category) {
    case 'model':
      return renameModel({ fieldKeyword: isTechnical ? 'code' : 'modelName', value: alike[0]?.value ?? '' });
    case 'bucket':
    case 'view':
      return renameItems({ category, fieldKeyword, names });
    case 'collection':
    case 'nestedCollection':
      return renameItems({ category: 'collection', fieldKeyword: isTechnical ? 'code' : 'collectionName', names });
    case 'relationship':
    case 'graphConnection':
      return renameRelationships(names, fieldKeyword);
    case 'field':
    case 'patternField':
    case 'reference':
    case 'referenceRoot':
      return renameFields(
        alike.map(({ selected: { path }, value }) => ({ path, value })),
        fieldKeyword,
      );
    case 'diagramView':
    case 'decorativeSymbol':
      return changeItemProperties(alike.map((each) => ({ ...each, fieldKeyword: 'name' })));
    case 'definitions':
      return () => {};
    default:
      return assertNever(category);
  }
};
