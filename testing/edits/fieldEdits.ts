/*
 * Maps descriptions to edits of the fields, foreign keys and definitions of the example shop. A
 * path lists ids from the outside in: the entity, then each parent field, as in ['customers',
 * 'address', 'city']; the path of a definition starts with the id of the model instead. Most
 * entries are a single action with fixed arguments, made when the module loads. Those that need a
 * certain state first are thunks that create it with one dispatch and make the edit proper with
 * the next.
 */
import type { Thunk } from '../../ui/store/store.ts';
import { shopModel } from '../exampleShop.ts';
import { addCompositeParentFields } from '../../ui/editing/relationships/ends.ts';
import {
  addChoice,
  addConditional,
  addDbRef,
  addField,
  appendPatternField,
  insertField,
} from '../../ui/editing/fields/addFields.ts';
import { addReferencedFieldsToView } from '../../ui/editing/fields/addFieldsToView.ts';
import { addReference, replaceByDefinition } from '../../ui/editing/fields/addReferences.ts';
import { convertToDefinition } from '../../ui/editing/fields/convertToDefinition.ts';
import { changeFieldBusinessName } from '../../ui/editing/fields/fieldNames.ts';
import { findChild } from '../../modelling/edits/fieldTree.ts';
import { addFieldToMultiple, changeTypeOfField, moveMultipleType } from '../../ui/editing/fields/fieldType.ts';
import {
  changeForeignEntityOfField,
  changeForeignOfField,
  removeForeignOfField,
} from '../../ui/editing/fields/foreignKeys.ts';
import { cutPasteDroppedFields, moveDownField } from '../../ui/editing/fields/moveFields.ts';
import { copyPasteDroppedFields, pasteFields } from '../../ui/editing/fields/pasteFields.ts';
import { convertToPatternField } from '../../ui/editing/fields/patternFields.ts';
import { removeFields } from '../../ui/editing/fields/removeFields.ts';
import { resetField } from '../../ui/editing/fields/resetField.ts';

const customerId = ['customers', 'customerId'];
/**
 * Serves both as a field to change and as a parent: 'city' lies in it, and 'customerId' is dropped
 * into it. So it must be able to hold fields in the example.
 */
const address = ['customers', 'address'];
/**
 * The child end in these edits: the entries that change or remove a foreign key all act on this
 * field. Without its last step the path is ['orders'], which is where the field from elsewhere is
 * pasted.
 */
const buyer = ['orders', 'buyer'];
/**
 * Spread into the actions that need a reference, while its `refIdPath` also serves alone as the
 * path of the definition itself when that is removed or renamed. `as const` keeps `refType` the
 * literal 'model' and not just a string.
 */
const money = { refIdPath: [shopModel.id, 'definitions', 'money'], refType: 'model' } as const;

/** One edit of fields of every kind, for the table in `exampleEdits.ts`. */
export const fieldEdits: Readonly<Record<string, Thunk<unknown>>> = {
  'add a field': addField({ path: address }),
  'insert an array': insertField({ path: customerId, fieldType: 'array' }),
  'append a pattern field': appendPatternField({ path: [...address, 'city'] }),
  'add a choice': addChoice({ path: address, typeOfChoice: 'oneOf' }),
  'add a reference to another collection': addDbRef({ path: ['orders'] }),
  'add a condition': addConditional({ path: ['orders'] }),
  'add a reference to a definition': addReference({ path: ['orders'], ...money }),
  'make a field a reference': replaceByDefinition({ path: address, ...money }),
  'make a field a definition': convertToDefinition({ path: buyer }),
  'make the parent field of a relationship a part of a definition': (dispatch) => {
    // Has to come first: it makes 'city' the field that 'buyer' refers to, so that the conversion
    // of 'address' moves a field on which a relationship depends. Without it, this would only
    // convert a field with children.
    dispatch(changeForeignOfField({ path: buyer, value: [...address, 'city'] }));
    dispatch(convertToDefinition({ path: address }));
  },
  'show fields in a view': addReferencedFieldsToView({
    path: ['openOrders'],
    placing: 'add',
    fields: [buyer, address],
  }),
  'rename a field': changeFieldBusinessName({ path: buyer, value: 'orderId' }),
  'change the type of a field': changeTypeOfField({ path: address, value: 'string' }),
  'give a field a second type': addFieldToMultiple({ path: address, value: 'string' }),
  'put the second type of a field first': (dispatch, getState) => {
    // Gives 'address' a second type, since there must be two before they can change places.
    dispatch(addFieldToMultiple({ path: address, value: 'string' }));
    // Read after the first dispatch, because the id of the added type is only known from the
    // store. The fallbacks satisfy the types if the field or its list is absent.
    const { multipleTypes = [] } = findChild(getState().mainModel, address) ?? {};
    // The type at index 1 moves by -1, to index 0, and so becomes the first.
    dispatch(moveMultipleType({ path: address, additionalId: multipleTypes[1]?.id ?? '', distance: -1 }));
  },
  'make a field a pattern': convertToPatternField({ path: buyer }),
  'refer to another entity': changeForeignEntityOfField({ path: buyer, value: 'orders' }),
  'refer to another field': changeForeignOfField({ path: buyer, value: address }),
  'refer to no field': removeForeignOfField({ path: buyer }),
  'move a field down': moveDownField({ path: customerId }),
  'move a parent field into another one': cutPasteDroppedFields({ paths: [customerId], targetPath: address }),
  'move a child field to another entity': cutPasteDroppedFields({
    paths: [buyer],
    targetPath: ['customers'],
    targetIndex: 0,
    losses: 'known',
  }),
  'move a parent field to another entity': cutPasteDroppedFields({
    paths: [customerId],
    targetPath: ['orders'],
    losses: 'known',
  }),
  'copy fields with their relationship': copyPasteDroppedFields({ paths: [customerId, buyer], targetPath: ['orders'] }),
  'copy one of the parent fields of a relationship': (dispatch) => {
    // Adds 'city' to the parent fields of 'places'. `paths` is a list of paths, hence the double
    // brackets around a single one.
    dispatch(addCompositeParentFields({ relationshipId: 'places', paths: [[...address, 'city']] }));
    // Copies 'customerId' and 'buyer' but leaves out 'city', so the copies hold only a part of
    // what the relationship now joins.
    dispatch(copyPasteDroppedFields({ paths: [customerId, buyer], targetPath: ['orders'] }));
  },
  'reset a reference': (dispatch) => {
    // Turns 'address' into a reference, so that the reset meets one. The entry 'reset a field'
    // resets the same field without this step.
    dispatch(replaceByDefinition({ path: address, ...money }));
    dispatch(resetField({ path: address }));
  },
  'bring a field from elsewhere': pasteFields({
    path: buyer.slice(0, -1),
    fields: [{ value: { id: 'far', type: 'string', name: 'buyer' }, originalPath: ['far'] }],
  }),
  'reset a field': resetField({ path: address }),
  'remove a definition that is used': removeFields({ paths: [money.refIdPath] }),
  'rename a definition that is used': changeFieldBusinessName({ path: money.refIdPath, value: 'cash' }),
  'remove a parent field': removeFields({ paths: [customerId] }),
  'remove a child field and others': removeFields({ paths: [buyer, address, [...address, 'city']] }),
};
