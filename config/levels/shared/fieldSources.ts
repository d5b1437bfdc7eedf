/*
 * Describes how a field records where its data comes from, and offers a way to lock properties.
 * The Lineage tab holds a description, a transformation and a group of sources, whose rows are
 * built with sourceProperty. The first input of a row selects from the names of the model's
 * sources, and the others are free text for container, entity and attribute. By contrast,
 * disableField works on any descriptor: it returns a copy, goes down through nested structures,
 * and drops disabledOnCondition so that the fixed disabled flag alone decides.
 */
import { omit } from '../../../model/objects.ts';
import type { FieldConfigTab } from '../../descriptors/fieldLevelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/**
 * A text input within a row of sources. The parentType has to equal the keyword of the enclosing
 * group, "sources", because the change concerns a group's item and not the field itself. A row
 * that needs another kind of input overrides fieldType after the spread, as the source name does;
 * placed before it, the override would be lost.
 */
const sourceProperty = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'text',
  shouldValidate: false,
  changeAction: 'changeAttributeGroupProperty',
  parentType: 'sources',
});

/** The origin of a field's data: a description, a transformation, and some of the model's sources. */
export const fieldSourceProperties: readonly PropertyDescriptor[] = [
  {
    fieldName: 'PROPERTIES_PANE___DESCRIPTION',
    propertyNameFull: 'LINEAGE___DESCRIPTION_EXCEL_NAME',
    fieldKeyword: 'lineageDescription',
    fieldType: 'details',
    fieldTooltip: 'LINEAGE___DESCRIPTION_TOOLTIP',
    shouldValidate: false,
    changeAction: 'changeFieldProperty',
    template: 'textarea',
    markdown: true,
  },
  {
    fieldName: 'LINEAGE___TRANSFORMATION',
    fieldKeyword: 'lineageTransformation',
    fieldType: 'details',
    fieldTooltip: 'LINEAGE___DESCRIPTION_TOOLTIP',
    shouldValidate: false,
    changeAction: 'changeFieldProperty',
    template: 'textarea',
    markdown: false,
  },
  {
    fieldName: 'LINEAGE___SOURCES',
    fieldKeyword: 'sources',
    fieldType: 'groupSourceInput',
    fieldTooltip: 'LINEAGE___MAIN_HEADER_TOOLTIP',
    shouldValidate: false,
    addAction: 'addFieldSourceManually',
    removeAction: 'removeAttributeGroupItem',
    moveAction: 'moveAttributeGroupItem',
    isReversed: true,
    enableForReference: true,
    structure: [
      {
        ...sourceProperty('lineageSourceGUID', 'LINEAGE___SOURCE_NAME'),
        fieldType: 'selecthashed',
        fieldTooltip: { general: 'LINEAGE___SOURCE_NAME_TOOLTIP', delete: 'LINEAGE___ITEM_NAME' },
        propertySource: { level: 'model', source: 'sources.*.sourceName' },
        isReversed: true,
      },
      sourceProperty('lineageSourceContainerBusName', 'LINEAGE___BUCKET_BUSINESS_NAME'),
      sourceProperty('lineageSourceContainerTechName', 'LINEAGE___BUCKET_TECHNICAL_NAME'),
      sourceProperty('lineageSrcEntityBusName', 'LINEAGE___ENTITY_BUSINESS_NAME'),
      sourceProperty('lineageSrcEntityTechName', 'LINEAGE___ENTITY_TECHNICAL_NAME'),
      sourceProperty('lineageSourceAttrBusName', 'LINEAGE___ATTRIBUTE_BUSINESS_NAME'),
      sourceProperty('lineageSourceAttrTechName', 'LINEAGE___ATTRIBUTE_TECHNICAL_NAME'),
    ],
  },
];

/** The Lineage tab of fields, the same for every type. */
export const fieldLineageTab: FieldConfigTab = {
  tabName: 'PROPERTIES_PANE___LINEAGE',
  system: true,
  structure: fieldSourceProperties,
};

/** Makes a property read-only, with everything nested in it. */
export const disableField = (descriptor: PropertyDescriptor): PropertyDescriptor => ({
  ...omit(descriptor, ['disabledOnCondition']),
  disabled: true,
  ...(descriptor.structure && { structure: descriptor.structure.map(disableField) }),
});
