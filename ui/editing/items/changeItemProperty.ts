import { getPropertyConfig } from '../../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { Values } from '../../../modelling/items/defaults.ts';
import { getBlockItem } from '../../../modelling/items/newRelationships.ts';
import { getDependencyContext } from '../../../modelling/dependencyContext.ts';
import type { Id } from '../../../model/ids.ts';
import type { PropertyErrors } from '../../../model/systemData.ts';
import { type KeyChange, markKeyFieldsInModel } from '../../../modelling/keys/markKeyFields.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Dispatch, Thunk } from '../../store/store.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { fitShowingEntities } from '../fields/fitShowingEntities.ts';
import { cleanItemDependencies } from '../../../modelling/edits/cleanDependencies.ts';
import type { AnyItem } from '../../../model/field.ts';
import { changeItem } from '../../../modelling/edits/itemAccess.ts';
import { checkChangedNames } from '../../../modelling/checks/checkChangedNames.ts';
import { isField, mergeErrors } from '../../../modelling/checks/itemErrors.ts';
import {
  addGroupItem,
  moveGroupItem,
  removeGroupItem,
  setProperty,
  type PropertyPlace,
  type PropertyValue,
} from '../../../modelling/edits/propertyChange.ts';
import {
  isPropertySource,
  removePropertySourceLinkedGroupProperties,
} from '../../../modelling/pane/propertySources.ts';

/** What an input of the properties pane reports. */
export interface PropertyChange extends PropertyValue {
  /** The item that has the property: the selected one when left out. */
  readonly selected?: SelectedItem;
  /** What is wrong with the value, by keyword; `false` where something was wrong before. */
  readonly error?: PropertyErrors | undefined;
}

/** Sets a property of any item, and drops the values that only made sense with the old one. */
export const changeItemProperty = ({ selected, error, ...property }: PropertyChange): Thunk =>
  function changeItemPropertyAction(dispatch, getState) {
    editItem({ dispatch, getState, selected }, (item, context) => {
      const changed = setProperty(item, property);
      return context.clean(error ? mergeErrors(changed, context.selected.category, error) : changed);
    });
  };

export interface GroupChange extends PropertyPlace {
  readonly selected?: SelectedItem;
  /** The property that holds the rows, or the block. */
  readonly parentFieldKeyword: string;
}

/** Adds a row to a group of an item, or the block itself, with what the target presets. */
export const addItemRow = ({
  selected,
  parentFieldKeyword,
  additionalData,
  ...place
}: GroupChange & { readonly additionalData?: Values & { readonly id?: Id } }): Thunk =>
  function addItemRowAction(dispatch, getState) {
    editItem({ dispatch, getState, selected }, (item, { selected: { category } }) => {
      const { id, ...data } = additionalData ?? {};
      const target = getTarget(getState());
      const path = place.propertyPath?.map(({ key }) => key) ?? (place.parentObject ? [place.parentObject] : []);
      const row = getBlockItem({
        target,
        category,
        fieldKeyword: parentFieldKeyword,
        path,
        entity: item,
        data,
        ...(id && { id }),
      });
      const descriptors = getConfigStructureByItemAndCategory({ target, item, category });
      const isBlock = getPropertyConfig(descriptors, [...path, parentFieldKeyword])?.fieldType === 'block';

      return isBlock
        ? setProperty(item, { ...place, fieldKeyword: parentFieldKeyword, value: row })
        : addGroupItem(item, parentFieldKeyword, row, place);
    });
  };

/** Removes a row of a group of an item, or a block. What had chosen that row has no value any more. */
export const removeItemRow = ({
  selected,
  parentFieldKeyword,
  id,
  ...place
}: GroupChange & { readonly id: Id }): Thunk =>
  function removeItemRowAction(dispatch, getState) {
    editItem({ dispatch, getState, selected }, (item, { clean }) =>
      clean(removeGroupItem(item, parentFieldKeyword, id, place)),
    );
    const target = getTarget(getState());
    if (isPropertySource(target, parentFieldKeyword))
      dispatch(modelReplaced({ model: removePropertySourceLinkedGroupProperties(target, getState().mainModel, id) }));
  };

/** Moves a row of a group, or an entry of a list, by one place. */
export const moveItemRow = ({
  selected,
  ...change
}: Parameters<typeof moveGroupItem>[1] & { readonly selected?: SelectedItem }): Thunk =>
  function moveItemRowAction(dispatch, getState) {
    editItem({ dispatch, getState, selected }, (item) => moveGroupItem(item, change));
  };

interface Edit {
  readonly dispatch: Dispatch;
  readonly getState: () => WindowState;
  readonly selected: SelectedItem | undefined;
}

interface EditContext {
  readonly selected: SelectedItem;
  readonly clean: (changed: AnyItem) => AnyItem;
}

/** Puts the item that comes back in the place of the old one. */
const editItem = (
  { dispatch, getState, selected = getState().selection.selectedObject }: Edit,
  change: (item: AnyItem, context: EditContext) => AnyItem,
): void => {
  const { mainModel: model } = getState();
  const target = getTarget(getState());
  const context = getDependencyContext({ target, model, path: selected.path });

  let keyChange: KeyChange | undefined;
  const changed = changeItem(model, selected, (oldItem) => {
    const clean = (item: AnyItem): AnyItem => {
      const descriptors = getConfigStructureByItemAndCategory({ target, item, category: selected.category });
      return cleanItemDependencies({ item, oldItem, descriptors, context });
    };
    const after = change(oldItem, { selected, clean });
    if (keyOwners.has(selected.category)) keyChange = { target, category: selected.category, before: oldItem, after };
    return after;
  });
  if (changed === model) return;

  const marked = keyChange ? markKeyFieldsInModel(changed, keyChange) : changed;
  // The first difference of a reference lets the names in it be judged.
  const judged = isField(selected.category) ? checkChangedNames({ target, model: marked }, model) : marked;
  dispatch(modelReplaced({ model: judged }));
  // A type, a length or a mark may stand in the row of a field.
  if (isField(selected.category) || marked !== changed) dispatch(fitShowingEntities([selected.path]));
};

const keyOwners: ReadonlySet<ItemCategory> = new Set(['collection', 'nestedCollection', 'view', 'bucket']);
