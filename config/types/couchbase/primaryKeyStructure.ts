import { equals, isOneOf } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

const segmentProperty = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldTooltip: '',
  fieldKeyword,
  fieldType: 'text',
  changeAction: 'changeAttributeGroupProperty',
  parentType: 'primaryKeyStructure',
});

/** The segments of a document's key: for example "order::" and the order's number. */
export const primaryKeyStructure: PropertyDescriptor = {
  fieldName: 'PROPERTIES_PANE___PK_STRUCTURE',
  fieldTooltip: 'TOOLTIPS___PK_STRUCTURE',
  fieldKeyword: 'primaryKeyStructure',
  fieldType: 'group',
  changeAction: 'changeAttributeBlockProperty',
  addAction: 'addAttributeGroupItem',
  removeAction: 'removeAttributeGroupItem',
  moveAction: 'moveAttributeGroupItem',
  groupControl: true,
  templateOptions: { hasToggler: true },
  erdIndexAbbr: 'K',
  erdIndexSimple: true,
  dependency: equals('primaryKey', true),
  structure: [
    {
      ...segmentProperty('segmentType', 'PROPERTIES_PANE___SEGMENT_TYPE'),
      fieldTooltip: 'TOOLTIPS___SEGMENT_TYPE',
      fieldType: 'select',
      options: ['constant', 'separator', 'field', 'pattern'],
    },
    {
      ...segmentProperty('segmentMeaning', 'PROPERTIES_PANE___MEANING'),
      fieldTooltip: 'TOOLTIPS___SEGMENT_MEANING',
      dependency: isOneOf('segmentType', ['constant', 'pattern']),
    },
    {
      ...segmentProperty('segmentKey', 'PROPERTIES_PANE___KEYS'),
      fieldType: 'tagInput',
      template: 'collectiontree',
      changeAction: 'addFieldGroupKeyProperty',
      removeAction: 'removeFieldGroupKeyProperty',
      moveIndexSideEffectsAction: 'moveAttributeGroupItem',
      disabledItemStrategy: [{ type: 'allowTypes', parameters: ['string', 'number'] }, { type: 'primaryKey' }],
      dependency: equals('segmentType', 'field'),
    },
    {
      ...segmentProperty('segmentValue', 'PROPERTIES_PANE___VALUE'),
      fieldTooltip: 'TOOLTIPS___SEGMENT_VALUE',
      dependency: isOneOf('segmentType', ['constant', 'separator']),
    },
    {
      ...segmentProperty('segmentRegex', 'PROPERTIES_PANE___REGEX'),
      dependency: equals('segmentType', 'pattern'),
    },
    {
      ...segmentProperty('segmentSample', 'PROPERTIES_PANE___SAMPLE'),
      dependency: equals('segmentType', 'pattern'),
    },
  ],
};
