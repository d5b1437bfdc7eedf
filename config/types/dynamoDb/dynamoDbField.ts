import { omit } from '../../../model/objects.ts';
import { allOf, isOff } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { sharedField } from '../../levels/fields/sharedField.ts';

const attributeName = { regex: '^.{1,255}$' };

const attributeType = omit(sharedField.childType, ['typeable', 'valueType']);

/** Properties that are specific to attributes of DynamoDB. */
export const dynamoDbField = {
  name: { ...sharedField.name, dependency: isOff('arrayItem'), validation: attributeName },
  code: {
    ...sharedField.code,
    dependency: allOf(isOff('arrayItem'), isOff('isPatternField'), isOff('containerLevelKey')),
    // An attribute may have no technical name.
    validation: { regex: '^.{0,255}$' },
  },
  type: { ...attributeType, fieldKeyword: 'type' },
  childType: attributeType,
  /** The values in a set are always unique. */
  uniqueItems: {
    fieldName: 'PROPERTIES_PANE___UNIQUE_ITEMS',
    fieldKeyword: 'uniqueItems',
    fieldType: 'checkbox',
    changeAction: 'changeFieldProperty',
    disabled: true,
  },
  compositeAttribute: {
    fieldName: 'PROPERTIES_PANE___COMPOSITE_ATTRIBUTE',
    fieldTooltip: 'PROPERTIES_PANE___COMPOSITE_ATTRIBUTE',
    fieldKeyword: 'compositeAttributes',
    fieldType: 'multiselect',
    changeAction: 'changeCompositeAttributesToField',
    addAction: 'addCompositeAttributesToField',
    removeAction: 'removeCompositesAttributeToField',
    moveAction: 'moveAttributeGroupItem',
    addDefault: true,
    options: [],
    data: 'compositeAttributes',
    arrayItem: false,
    filter: { field: 'type', list: ['document', 'array'] },
  },
  // The table determines which attributes are its keys, so they can't be changed here.
  partitionKey: { ...sharedField.partitionKey, disabled: true, enableForReference: true },
  sortKey: { ...sharedField.sortKey, disabled: true, enableForReference: true },
  /** Lets a string contain JSON, so that it has its own fields. */
  subtype: {
    fieldName: 'JSON Types',
    fieldKeyword: 'subtype',
    fieldType: 'select',
    changeAction: 'changeSubtype',
    withEmptyOption: true,
    options: [
      { name: 'object', value: 'object' },
      { name: 'array', value: 'array' },
    ],
    dependency: allOf(isOff('sortKey'), isOff('partitionKey')),
  },
} satisfies Readonly<Record<string, PropertyDescriptor>>;
