import { omit } from '../../../model/objects.ts';
import { allOf, isOff } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { sharedField } from '../../levels/fields/sharedField.ts';

const attributeName = { regex: '^.{1,255}$' };

const attributeType = omit(sharedField.childType, ['typeable', 'valueType']);

/** What only attributes of DynamoDB have, or have in another way. */
export const dynamoDbField = {
  name: { ...sharedField.name, dependency: isOff('arrayItem'), validation: attributeName },
  code: {
    ...sharedField.code,
    dependency: allOf(isOff('arrayItem'), isOff('isPatternField'), isOff('containerLevelKey')),
    // Not every attribute has a technical name of its own.
    validation: { regex: '^.{0,255}$' },
  },
  type: { ...attributeType, fieldKeyword: 'type' },
  childType: attributeType,
  /** A set never holds a value twice. */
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
  // The table says which attributes are its keys. Here they are only shown.
  partitionKey: { ...sharedField.partitionKey, disabled: true, enableForReference: true },
  sortKey: { ...sharedField.sortKey, disabled: true, enableForReference: true },
  /** Makes a string hold JSON, so that it has fields of its own. */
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
