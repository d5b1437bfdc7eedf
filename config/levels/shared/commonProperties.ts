/*
 * Holds the descriptors that several levels have in common, as plain data without behaviour. A
 * level spreads an entry and adds or overrides what differs, such as its changeAction, or takes
 * the entry as it is. Entries with a dependency are tied to a condition on the item or on the
 * schema draft: assetUrl needs a value to be there, and examplesComplex needs draft-06 or later.
 * The entries are shared objects, so an edit here reaches each level that uses them. "as const
 * satisfies" checks them as descriptors but keeps their literal types, so that a misspelt entry
 * name fails to compile where it is used.
 */
import { allOf, equals, exists, inDrafts, isOneOf } from '../../descriptors/conditions.ts';
import { draftsSince } from '../../descriptors/jsonSchemaDrafts.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/** Properties of items on every level. Each level adds its own action for changes. */
export const commonProperties = {
  description: {
    fieldName: 'PROPERTIES_PANE___DESCRIPTION',
    fieldTooltip: 'TOOLTIPS___DESCRIPTION',
    fieldKeyword: 'description',
    fieldType: 'details',
    template: 'textarea',
  },
  comments: {
    fieldName: 'PROPERTIES_PANE___COMMENTS',
    fieldTooltip: 'TOOLTIPS___COMMENTS',
    fieldKeyword: 'comments',
    fieldType: 'details',
    template: 'textarea',
  },
  isActivated: {
    fieldName: 'PROPERTIES_PANE___ACTIVATED',
    fieldTooltip: 'TOOLTIPS___ACTIVATED',
    fieldKeyword: 'isActivated',
    fieldType: 'checkbox',
  },
  assetUrl: {
    fieldName: 'PROPERTIES_PANE___ASSET_URL',
    fieldTooltip: 'PROPERTIES_PANE___EDIT_ASSET_URL',
    fieldKeyword: 'assetUrl',
    fieldType: 'editableLink',
    template: 'textarea',
    markdown: false,
    dependency: exists('assetUrl'),
  },
  referenceDescription: {
    fieldName: 'PROPERTIES_PANE___REF_DESCRIPTION',
    fieldTooltip: 'TOOLTIPS___REFERENCE_DESCRIPTION',
    skipTooltipPrefix: true,
    fieldKeyword: 'refDescription',
    fieldType: 'details',
    template: 'textarea',
    valueType: 'string',
    enableForReference: true,
    dependency: equals('type', 'reference'),
  },
  /** Shows the definition of another model that an item refers to. */
  refPath: {
    fieldName: 'PROPERTIES_PANE___REFERENCE',
    fieldTooltip: 'ref path',
    fieldKeyword: 'refPath',
    fieldType: 'details',
    template: 'selectVodaravoDefinition',
    changeAction: '',
    shouldValidate: true,
    enableForReference: true,
    dependency: exists('refPath'),
    disabledOnCondition: allOf({ env: 'browser' }, isOneOf('refType', ['external', 'vodaravo'])),
  },
  dependentSchemas: {
    fieldName: 'PROPERTIES_PANE___DEPENDENT_SCHEMAS',
    fieldTooltip: 'TOOLTIPS___DEPENDENT_SCHEMAS',
    fieldKeyword: 'dependentSchemas',
    fieldType: 'details',
    template: 'textAreaJson',
    markdown: false,
    dependency: inDrafts(...draftsSince('2019-09')),
  },
  examplesComplex: {
    fieldName: 'PROPERTIES_PANE___EXAMPLES',
    fieldTooltip: 'TOOLTIPS___EXAMPLES',
    fieldKeyword: 'examples',
    fieldType: 'details',
    template: 'textAreaJson',
    markdown: false,
    dependency: inDrafts(...draftsSince('draft-06')),
  },
  /** An expression that generates sample data. */
  fakerFunction: {
    fieldName: 'PROPERTIES_PANE___FAKER_FUNCTION',
    fieldTooltip: 'TOOLTIPS___FAKER_FUNCTION',
    fieldKeyword: 'fakerFunction',
    fieldType: 'details',
    template: 'codeEditor',
    templateOptions: { editorDialect: 'javascript' },
    valueType: 'string',
    markdown: false,
    helpUrl: 'https://fakerjs.dev/api/',
  },
  /** Data by which the item is found again in a data catalogue. */
  collibraMetadata: {
    fieldName: 'PROPERTIES_PANE___COLLIBRA_METADATA',
    fieldTooltip: 'PROPERTIES_PANE___COLLIBRA_METADATA_TOOLTIP',
    fieldKeyword: 'collibraMetadata',
    fieldType: 'block',
    changeAction: '',
    hidden: true,
    structure: [{ fieldName: 'PROPERTIES_PANE___COLLIBRA_DOMAIN_ID', fieldKeyword: 'domainId', fieldType: 'text' }],
  },
} as const satisfies Readonly<Record<string, PropertyDescriptor>>;

/**
 * The part that colour properties share. Whoever spreads it adds the keyword, the options and the
 * default, since the palettes differ: containers, models and relationships each take theirs from
 * erdConfig. It sets no changeAction, so one that is spread before it survives, as in the line
 * styles of relationships.
 */
export const colorPicker = {
  fieldType: 'colorPicker',
  modalAction: 'showColorPicker',
} as const satisfies PropertyDescriptor;

/**
 * A business or a technical name: two inputs, of which one is derived from the other by the naming convention while
 * they are coupled.
 */
export const coupledName = {
  fieldType: 'coupled',
  coupledBy: 'namingConvention',
} as const satisfies PropertyDescriptor;
