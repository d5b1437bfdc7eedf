import { equals, exists, inDrafts, noneOf } from '../../descriptors/conditions.ts';
import { commonProperties } from '../shared/commonProperties.ts';
import { withChangeAction } from '../shared/withChangeAction.ts';

/** The description of a field, its default and its sample data. */
export const documentationFields = withChangeAction('changeFieldProperty', {
  description: { ...commonProperties.description, valueType: 'string' },
  comments: { ...commonProperties.comments, valueType: 'string' },
  referenceDescription: {
    fieldName: 'PROPERTIES_PANE___REF_DESCRIPTION',
    fieldTooltip: 'TOOLTIPS___REFERENCE_DESCRIPTION',
    fieldKeyword: 'refDescription',
    fieldType: 'details',
    template: 'textarea',
    valueType: 'string',
    enableForReference: true,
    dependency: exists('$ref'),
  },
  assetUrl: { ...commonProperties.assetUrl, enableForReference: true },
  collibraMetadata: commonProperties.collibraMetadata,
  default: {
    fieldName: 'PROPERTIES_PANE___DEFAULT',
    fieldKeyword: 'default',
    fieldType: 'dynamicField',
    valueType: 'asFieldType',
    changeAction: 'changeDefaultValueOfField',
    shouldValidate: true,
    shadowState: true,
    dependency: noneOf(equals('now', true)),
  },
  defaultDateNow: {
    fieldName: 'Now',
    fieldTooltip: 'Set Date.now as default',
    fieldKeyword: 'now',
    fieldType: 'checkbox',
    valueType: 'boolean',
    changeAction: 'changeDefaultDateValueToNowOfField',
  },
  nullDefault: {
    fieldName: 'PROPERTIES_PANE___DEFAULT',
    fieldKeyword: 'default',
    fieldType: 'text',
    changeAction: 'changeDefaultValueOfField',
    shouldValidate: true,
    dependency: equals('nullAllowed', true),
  },
  nullAllowed: {
    fieldName: 'PROPERTIES_PANE___NULL_ALLOWED',
    fieldKeyword: 'nullAllowed',
    fieldType: 'checkbox',
    enableForReference: true,
  },
  sample: {
    fieldName: 'PROPERTIES_PANE___SAMPLE',
    fieldKeyword: 'sample',
    fieldType: 'dynamicField',
    valueType: 'asFieldType',
    shouldValidate: true,
    shadowState: true,
    dependency: inDrafts('draft-04'),
  },
  fakerFunction: {
    ...commonProperties.fakerFunction,
    fieldName: 'Faker function',
    fieldTooltip: 'Faker function to generate sample data',
  },
});
