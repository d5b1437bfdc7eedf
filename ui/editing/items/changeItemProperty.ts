import { getPropertyConfig } from '../../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { Values } from '../../../modelling/items/defaults.ts';
import { getBlockItem } from '../../../modelling/items/newRelationships.ts';
import { getDependencyContext } from '../../../modelling/dependencyContext.ts';
import type { Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import type { PropertyErrors } from '../../../model/systemData.ts';
import { type KeyChange, markKeyFieldsInModel } from '../../../modelling/keys/markKeyFields.ts';
import { withSpelledDefault } from '../../../formats/sql/spellDefault.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Dispatch, Thunk } from '../../store/store.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { findRefusal } from '../entities/refuseEditOfView.ts';
import { fitShowingEntities } from '../fields/fitShowingEntities.ts';
import { cleanItemDependencies } from '../../../modelling/edits/cleanDependencies.ts';
import type { AnyItem } from '../../../model/field.ts';
import { changeFieldItems, changeItem } from '../../../modelling/edits/itemAccess.ts';
import { followKeyTypes } from '../../../modelling/relationships/followKeys.ts';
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
export const changeItemProperty = (change: PropertyChange): Thunk => changeItemProperties([change]);

export const changeItemProperties = (changes: readonly PropertyChange[]): Thunk =>
  function changeItemPropertiesAction(dispatch, getState) {
    const edits = changes.map(({ selected, error, ...property }) => ({
      selected,
      change: (item: AnyItem, context: EditContext) => {
        const set = setProperty(item, property);
        const isDefault = property.fieldKeyword === 'default' && isField(context.selected.category);
        const changed = isDefault ? withSpelledDefault(getTarget(getState()), set) : set;
        return context.clean(error ? mergeErrors(changed, context.selected.category, error) : changed);
      },
    }));
    editItems({ dispatch, getState }, edits);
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
      const { owner, path } = findDescribed(item, place);
      const row = getBlockItem({
        target,
        category,
        fieldKeyword: parentFieldKeyword,
        path,
        entity: owner,
        data,
        ...(id && { id }),
      });
      const descriptors = getConfigStructureByItemAndCategory({ target, item: owner, category });
      const isBlock = getPropertyConfig(descriptors, [...path, parentFieldKeyword])?.fieldType === 'block';

      return isBlock
        ? setProperty(item, { ...place, fieldKeyword: parentFieldKeyword, value: row })
        : addGroupItem(item, parentFieldKeyword, row, place);
    });
  };

/** Each of a field's several types has the properties of that type, groups and blocks among them. */
const findDescribed = (
  item: AnyItem,
  { propertyPath, parentObject }: PropertyPlace,
): { readonly owner: AnyItem; readonly path: readonly string[] } => {
  const path = propertyPath?.map(({ key }) => key) ?? (parentObject ? [parentObject] : []);
  const { multipleTypes = [] } = item;
  const type = path[0] === 'multipleTypes' && multipleTypes.find(({ id }) => id === propertyPath?.[0]?.id);
  return type ? { owner: type, path: path.slice(1) } : { owner: item, path };
};

/** Removes a row of a group of an item, or a block. Properties that had chosen that row lose their value. */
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

/** Moves a row of a group, or an entry of a list. */
export const moveItemRow = ({
  selected,
  ...change
}: Parameters<typeof moveGroupItem>[1] & { readonly selected?: SelectedItem }): Thunk =>
  function moveItemRowAction(dispatch, getState) {
    editItem({ dispatch, getState, selected }, (item) => moveGroupItem(item, change));
  };

interface Store {
  readonly dispatch: Dispatch;
  readonly getState: () => WindowState;
}

interface Edit {
  /** The selected item when left out. */
  readonly selected: SelectedItem | undefined;
  readonly change: (item: AnyItem, context: EditContext) => AnyItem;
}

interface EditContext {
  readonly selected: SelectedItem;
  readonly clean: (changed: AnyItem) => AnyItem;
}

const editItem = ({ selected, ...store }: Store & Pick<Edit, 'selected'>, change: Edit['change']): void =>
  editItems(store, [{ selected, change }]);

/** Puts the items that come back in the place of the old ones. */
const editItems = ({ dispatch, getState }: Store, edits: readonly Edit[]): void => {
  const { mainModel: before, selection } = getState();
  const target = getTarget(getState());
  const all = edits.map(({ selected = selection.selectedObject, change }) => ({ selected, change }));
  const fields = all.filter(({ selected }) => isField(selected.category));
  const others = all.filter(({ selected }) => !isField(selected.category));

  const changedFields = changeFieldItems(
    before,
    fields.map(({ selected, change }) => ({
      path: selected.path,
      change: (item) => change(item, createContext({ target, model: before }, selected, item)),
    })),
  );
  const { model: withFields, paths } = followKeyTypes({ target, model: changedFields }, before);
  // Names inside a reference are checked as soon as it has a difference of its own.
  let model = withFields === before ? before : checkChangedNames({ target, model: withFields }, before);
  // A type, a length or a mark may stand in the row of a field.
  const shownPaths = model === before ? [] : [...fields.map(({ selected }) => selected.path), ...paths];
  for (const { selected, change } of others) {
    const changed = changeOwner({ target, model }, selected, change);
    if (changed.isMarked) shownPaths.push(selected.path);
    ({ model } = changed);
  }
  // A key of several columns stands in a list of its table.
  if (others.length > 0) ({ model } = followKeyTypes({ target, model }, before));
  if (model === before) return;
  const refusal = fields.length > 0 && dispatch(findRefusal(model));
  if (refusal) return dispatch(refusal);

  dispatch(modelReplaced({ model }));
  if (shownPaths.length > 0) dispatch(fitShowingEntities(shownPaths));
};

const createContext = ({ target, model }: ModelOfTarget, selected: SelectedItem, oldItem: AnyItem): EditContext => ({
  selected,
  clean: (item) => {
    const descriptors = getConfigStructureByItemAndCategory({ target, item, category: selected.category });
    const context = getDependencyContext({ target, model, path: selected.path });
    return cleanItemDependencies({ item, oldItem, descriptors, context });
  },
});

/** Whatever has fields may have keys, and a change of its keys changes the marks of those fields. */
const changeOwner = (
  { target, model }: ModelOfTarget,
  selected: SelectedItem,
  change: Edit['change'],
): { readonly model: Model; readonly isMarked: boolean } => {
  let keyChange: KeyChange | undefined;
  const changed = changeItem(model, selected, (before) => {
    const after = change(before, createContext({ target, model }, selected, before));
    if (keyOwners.has(selected.category)) keyChange = { target, category: selected.category, before, after };
    return after;
  });
  const marked = changed !== model && keyChange ? markKeyFieldsInModel(changed, keyChange) : changed;
  return { model: marked, isMarked: marked !== changed };
};

const keyOwners: ReadonlySet<ItemCategory> = new Set(['collection', 'nestedCollection', 'view', 'bucket']);
