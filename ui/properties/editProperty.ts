/*
 * Turns edits made in the properties pane into thunks that change the model. Each gets an owner,
 * which says what is selected, where inside it the property lies and what its values were, and a
 * descriptor, whose action names decide how the change is made. Lists with actions of their own,
 * such as sources and relationships, are handled first, and the other rows go to the general row
 * actions. A changed property is followed by any copying of fields and last by a check of the
 * field, which reads the state anew and so judges the finished edit.
 */
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { textOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { PropertyErrors } from '../../model/systemData.ts';
import { isNameKey, placeKeys } from '../../model/propertyRoles.ts';
import { markItem } from '../../modelling/checks/markItem.ts';
import { getDependencyContext } from '../../modelling/dependencyContext.ts';
import { getIndex } from '../../modelling/entities/indexes.ts';
import { getItemById } from '../../modelling/fieldIndex.ts';
import { getChangeAction } from '../editing/changeActions.ts';
import { pasteFields } from '../editing/fields/pasteFields.ts';
import { addItemRow, moveItemRow, removeItemRow } from '../editing/items/changeItemProperty.ts';
import { changeItem } from '../../modelling/edits/itemAccess.ts';
import { addFieldSource, addModelSource, removeModelSource } from '../editing/items/sources.ts';
import { addRelationship } from '../editing/relationships/addRelationship.ts';
import { removeStyleInView } from '../editing/relationships/lineStyle.ts';
import { removeRelationship } from '../editing/relationships/removeRelationship.ts';
import { rowRemovals } from '../editing/rowRemovals.ts';
import { listEntries } from '../frame/hook.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { getShownDiagram } from '../store/openTabs.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { getPlaceKey, getPropertyPath, isRelationshipList, type Owner, readValue } from './owner.ts';
import { checkValue, type PropertyQuestion } from './problems.ts';
import { tryChoice } from './tryChoice.ts';

export interface PropertyEdit {
  /**
   * Has to be current: the value before the change is read from it and not from the store.
   */
  readonly owner: Owner;
  readonly descriptor: PropertyDescriptor;
  readonly value: unknown;
  /** The diagram view whose settings the pane shows. */
  readonly diagramId?: Id | undefined;
}

/** Gives a property another value, through the action that its descriptor names. Without one it can't be changed. */
export const changeProperty = ({ owner, descriptor, value, diagramId }: PropertyEdit): Thunk =>
  function changePropertyAction(dispatch, getState) {
    const { changeAction, fieldKeyword = '' } = descriptor;
    if (!changeAction) return;

    const { selected } = owner;
    const propertyPath = getPropertyPath(owner, descriptor);
    const question = { target: getTarget(getState()), model: getState().mainModel, owner, descriptor, value };
    // Only builds the change. It is dispatched further down, either directly or through
    // `tryChoice`.
    const change = getChangeAction(changeAction)({
      selected,
      fieldKeyword,
      value,
      propertyPath,
      diagramId,
      // Only items store what is wrong with them. What is wrong in their rows is found when the rows are shown.
      ...(propertyPath.length === 0 && selected.category !== 'field' && { error: readMarks(question) }),
    });
    // What moves or renames an object takes nothing from it.
    const isMove = selected.category !== 'relationship' && (placeKeys as readonly string[]).includes(fieldKeyword);
    if (isMove || isNameKey(fieldKeyword)) dispatch(change);
    else {
      const place = getPlaceKey({ ...owner, path: propertyPath }, fieldKeyword);
      // `from` comes from the owner's snapshot, so it is still the old value here.
      dispatch(tryChoice({ selected, place, from: readValue(owner, descriptor), to: value }, change));
    }
    if (descriptor.sideEffectActions?.onSelect?.action === 'copySelectedItemChildAttributes') {
      dispatch(copyFieldsOf(textOrEmpty(value), selected));
    }
    dispatch(checkField(selected));
  };

/** Choosing an item that this one is like copies the fields of that, too. */
const copyFieldsOf = (id: Id, { path }: SelectedItem): Thunk =>
  function copyFieldsAction(dispatch, getState) {
    const { properties = [] } = getItemById(getState().mainModel, id) ?? {};
    // Only the top fields are listed, each with the path it came from. An unknown id or an item
    // without fields gives an empty list, and nothing is pasted.
    const fields = properties.map((value) => ({ value, originalPath: [id, value.id] }));
    if (fields.length > 0) dispatch(pasteFields({ fields, path }));
  };

/** From now on, computes the item's other name from the one that the descriptor edits; or ends that. */
export const coupleName = ({
  owner,
  descriptor,
  isCoupled,
}: Omit<PropertyEdit, 'value'> & { readonly isCoupled: boolean }): Thunk =>
  function coupleNameAction(dispatch) {
    const { onCoupleAction, fieldKeyword = '' } = descriptor;
    if (!onCoupleAction) return;
    dispatch(
      getChangeAction(onCoupleAction)({
        selected: owner.selected,
        fieldKeyword,
        value: isCoupled ? fieldKeyword : '',
      }),
    );
  };

interface RowEdit {
  readonly owner: Owner;
  /** The descriptor of the group or block. */
  readonly descriptor: PropertyDescriptor;
}

/** Adds a row to a group, or creates a block. */
export const addRow = ({
  owner,
  descriptor: { fieldKeyword = '', addAction },
  id,
}: RowEdit & { readonly id: Id }): Thunk =>
  function addRowAction(dispatch, getState) {
    if (addAction === 'addModelSourceManually') return dispatch(addModelSource({ id }));
    if (addAction === 'addFieldSourceManually') return dispatch(addFieldSource({ selected: owner.selected, id }));
    if (isRelationshipList(owner, fieldKeyword)) {
      dispatch(addRelationship({ relationship: { id } }));
      return;
    }
    const { selected, values, path: propertyPath } = owner;
    const isIndex = fieldKeyword === 'indexes' && selected.category === 'collection';
    // An index needs more than an id: it is made from the target and the collection's present
    // values, which give it a name such as New Index. Other rows start with their id alone.
    const additionalData = isIndex ? getIndex({ target: getTarget(getState()), entity: values as Entity, id }) : { id };
    dispatch(addItemRow({ selected, parentFieldKeyword: fieldKeyword, propertyPath, additionalData }));
  };

export const removeRow = ({
  owner,
  descriptor: { fieldKeyword = '', removeAction },
  id,
}: RowEdit & { readonly id: Id }): Thunk =>
  function removeRowAction(dispatch, getState) {
    if (removeAction === 'removeModelSource') {
      void dispatch(removeModelSource({ id }));
      return;
    }
    // Removals that features bring along are found by name and come before the general ones. They
    // get the id of the row and nothing else.
    const ofFeature = listEntries(rowRemovals).find(({ name }) => name === removeAction);
    if (ofFeature) {
      void dispatch(ofFeature.remove(id));
      return;
    }
    const { selected, path: propertyPath } = owner;
    const { diagramId } = getShownDiagram(getState());
    // With a diagram view in front, the style is removed for that view, and the id of the row
    // isn't used. Without one, the row is removed like others.
    if (diagramId && fieldKeyword === 'quorvelanStyles' && selected.category === 'relationship') {
      dispatch(removeStyleInView(selected.path[0] ?? '', diagramId));
      return;
    }
    dispatch(
      isRelationshipList(owner, fieldKeyword)
        ? removeRelationship({ relationshipId: id })
        : removeItemRow({ selected, parentFieldKeyword: fieldKeyword, propertyPath, id }),
    );
  };

export type Direction = 'up' | 'down';

export const moveRow = ({
  owner,
  descriptor: { fieldKeyword = '' },
  itemIndex,
  direction,
}: RowEdit & { readonly itemIndex: number; readonly direction: Direction }): Thunk =>
  function moveRowAction(dispatch, getState) {
    // Not held within the list: the first row moved up gives -1, and the last one moved down gives
    // the length.
    const newIndex = direction === 'up' ? itemIndex - 1 : itemIndex + 1;
    const row = { propertyPath: owner.path, fieldKeyword };
    if (!isRelationshipList(owner, fieldKeyword)) {
      dispatch(moveItemRow({ ...row, selected: owner.selected, itemIndex, newIndex }));
      return;
    }
    // With a diagram view in front, the model has more relationships than are listed.
    const listed = owner.values[fieldKeyword] as readonly RelationshipRecord[];
    const { relationships = [] } = getState().mainModel;
    // Translates a position in the list into one in the model by way of the id. With A, x, B in
    // the model and A, B listed, position 1 becomes 2. A position outside the list has no id to
    // find and gives -1, which leaves the order as it is.
    const findPlace = (index: number): number => relationships.findIndex(({ id }) => id === listed[index]?.id);
    dispatch(
      moveItemRow({
        ...row,
        selected: { category: 'model', path: [] },
        itemIndex: findPlace(itemIndex),
        newIndex: findPlace(newIndex),
      }),
    );
  };

/** Marks at once what is wrong in a field after an edit. */
export const checkField = (selected: SelectedItem): Thunk =>
  function checkFieldAction(dispatch, getState) {
    const { mainModel: model } = getState();
    if (selected.category !== 'field') return;

    const target = getTarget(getState());
    // Made from the model after the edit, since a change to one property can make another one
    // wrong, as a new minimum length does with a default.
    const context = getDependencyContext({ target, model, path: selected.path });
    const judged = changeItem(model, selected, (item) => markItem({ target, item, category: 'field', context }));
    // When the same model comes back there is nothing to store, and no replacement is dispatched.
    if (judged !== model) dispatch(modelReplaced({ model: judged }));
  };

const readMarks = (question: PropertyQuestion): PropertyErrors => {
  const { fieldKeyword = '' } = question.descriptor;
  const { [fieldKeyword]: own, enums, exampleItems } = checkValue(question);
  // A mark can be a list with one entry for each value. A list such as [false, false] is truthy by
  // itself, so its entries are looked at: that one counts as fine, [false, true] as wrong.
  const isWrong = (mark: unknown): boolean => (Array.isArray(mark) ? mark.some(Boolean) : Boolean(mark));
  // Folds the marks into one under the edited keyword. It is there even when nothing is wrong, as
  // false.
  return { [fieldKeyword]: [own, enums, exampleItems].some(isWrong) };
};
