import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../navigation.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from './referenceKinds.ts';

/** How much the properties of an item may differ from its polyglot definition. */
export interface EditableState {
  readonly isEditableReference: boolean;
  /** Whether the item is shown through a reference whose type may differ, too. */
  readonly isEditableReferenceDifReference?: boolean;
  /** Whether the item is itself a reference inside of a polyglot entity. */
  readonly isRootReferenceInVodaravoEntity?: boolean;
  readonly refIdPath?: readonly string[];
  readonly refType?: string;
}

/** The state of an item that is, or is inside of, a polyglot reference. */
export const getEditableState = (model: Model, item: TreeItem, isInsidePolyglotEntity: boolean): EditableState => {
  const { refIdPath, refType } = item;
  const isPolyglot = isReferenceToPolyglot(item) && !isCrossTargetReference(item, model);

  return {
    isEditableReference: isPolyglot || isInsidePolyglotEntity,
    isEditableReferenceDifReference: isInsidePolyglotEntity,
    isRootReferenceInVodaravoEntity: isReference(item) && isInsidePolyglotEntity,
    ...(refIdPath && { refIdPath, refType }),
  };
};

/** Whether a property may differ from that of the polyglot definition. */
export const isActiveForPolyglot = (state: EditableState, descriptor: PropertyDescriptor): boolean => {
  const { isEditableReference, isEditableReferenceDifReference, isRootReferenceInVodaravoEntity } = state;
  if (!isEditableReference) return false;
  if (state.refIdPath && state.refType !== 'vodaravo' && !isRootReferenceInVodaravoEntity) return false;

  const { changeAction = '', addAction = '', removeAction = '', fieldType } = descriptor;
  const isListed = changeActions.has(changeAction) || rowActions.has(addAction) || rowActions.has(removeAction);
  const changesType = changeAction === 'changeTypeOfField' || fieldType === 'dynamic';
  const isAllowed = isListed || (Boolean(isEditableReferenceDifReference) && changesType);

  return isAllowed && (!isRootReferenceInVodaravoEntity || isOfReference(descriptor));
};

/** Whether a reference has the property itself, beside those of its definition. What people have added counts as that. */
export const isOfReference = ({ enableForReference = false, isCustom = false }: PropertyDescriptor): boolean =>
  enableForReference || isCustom;

const changeActions: ReadonlySet<string> = new Set([
  'changeFieldProperty',
  'changeSchemaId',
  'setRequiredOfField',
  'changePrimaryKeyOfField',
  'changeForeignOfField',
  'removeForeignOfField',
  'changeForeignCollectionOfField',
  'setTypeOfRelationshipForField',
  'changeDefaultValueOfField',
  'changeSampleOfField',
  'changeDefaultDateValueToNowOfField',
  'changeCustomFieldProperty',
  'addEnumProperty',
  'removeEnumProperty',
  'moveEnumProperty',
  'setChildCardinalityOfRelationship',
  'renameRelationship',
  'changeAttributeBlockProperty',
  'changeFieldBusinessName',
  'changeFieldTechnicalName',
  'changeTypeOfChoice',
  'changeFieldStyle',
  'renameField',
]);

const rowActions: ReadonlySet<string> = new Set([
  'addAttributeBlockItem',
  'addAttributeGroupItem',
  'removeAttributeBlockItem',
  'removeAttributeGroupItem',
]);
