/*
 * Builds a map of descriptors for the properties pane, covering JSON Schema keywords that a field
 * can have whatever its type. Entries that behave alike spread a common base and add their own
 * keyword, label or condition, while dependentSchemas and examplesComplex are taken from
 * commonProperties as they are. Conditions made with inDrafts tie an entry to drafts of the
 * specification: const, for example, is tied to draft-06 and the drafts after it.
 */
import { allOf, anyOf, equals, exists, inDrafts, isOff, noneOf, ofRoot } from '../../descriptors/conditions.ts';
import { draftsSince } from '../../descriptors/jsonSchemaDrafts.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { commonProperties } from '../shared/commonProperties.ts';
import { withChangeAction } from '../shared/withChangeAction.ts';

/**
 * Base of dependencies and dependentRequired, which differ in label and drafts. Both keep the
 * fieldKeyword 'dependencies', so they are two inputs for the same property: draft-07 gets the
 * first, 2019-09 the second. Their conditions must not overlap, or the property would have two
 * inputs at once. The base has no fieldName or dependency, so an entry that spreads it has to add
 * them.
 */
const requiredSiblings = {
  fieldTooltip: 'TOOLTIPS___DEPENDENCIES',
  fieldKeyword: 'dependencies',
  fieldType: 'multiselect',
  valueType: 'object',
  options: [],
  data: 'dependencies',
  changeAction: 'changeDependenciesToField',
  addAction: 'addDependenciesToField',
  removeAction: 'removeDependenciesToField',
  moveAction: 'moveAttributeGroupItem',
  arrayItem: false,
  enableForReference: true,
  disabledOnCondition: anyOf(equals('arrayItem', true), equals('subschema', true)),
} satisfies PropertyDescriptor;

/**
 * Base of enum and examples, whose rows are added, removed and moved by the same three actions
 * although those are named after enum. What tells the two lists apart is the fieldKeyword that
 * each entry sets after the spread. The settings shouldValidate and uniqueItems stay out of the
 * base, since enum has them and examples doesn't.
 */
const valueList = {
  fieldType: 'text',
  multi: true,
  valueType: 'array',
  addAction: 'addEnumProperty',
  removeAction: 'removeEnumProperty',
  moveAction: 'moveEnumProperty',
} satisfies PropertyDescriptor;

/** Keywords of JSON Schema that don't depend on the field's type. */
export const schemaFields = withChangeAction('changeFieldProperty', {
  required: {
    fieldName: 'PROPERTIES_PANE___REQUIRED',
    fieldKeyword: 'required',
    fieldType: 'checkbox',
    valueType: 'bool',
    enableForReference: true,
    dependency: allOf(isOff('isPatternField'), isOff('arrayItem'), isOff('subschema')),
    disabledOnCondition: allOf(equals('refType', 'collectionReference'), noneOf(ofRoot(exists('collectionName')))),
  },
  dependencies: {
    ...requiredSiblings,
    fieldName: 'PROPERTIES_PANE___DEPENDENCIES',
    dependency: inDrafts('draft-04', 'draft-06', 'draft-07'),
  },
  dependentRequired: {
    ...requiredSiblings,
    fieldName: 'Dependent required',
    dependency: inDrafts(...draftsSince('2019-09')),
  },
  dependentSchemas: commonProperties.dependentSchemas,
  enum: {
    ...valueList,
    fieldName: 'PROPERTIES_PANE___ENUMERATION',
    fieldTooltip: 'TOOLTIPS___ENUMERATION',
    fieldKeyword: 'enum',
    shouldValidate: true,
    uniqueItems: true,
  },
  const: {
    fieldName: 'PROPERTIES_PANE___CONST',
    fieldKeyword: 'const',
    fieldType: 'dynamicField',
    valueType: 'asFieldType',
    shouldValidate: true,
    shadowState: true,
    dependency: inDrafts(...draftsSince('draft-06')),
  },
  examples: {
    ...valueList,
    fieldName: 'PROPERTIES_PANE___EXAMPLES',
    fieldTooltip: 'TOOLTIPS___EXAMPLES',
    fieldKeyword: 'examples',
    dependency: inDrafts(...draftsSince('draft-06')),
  },
  examplesComplex: commonProperties.examplesComplex,
  readOnly: {
    fieldName: 'PROPERTIES_PANE___READ_ONLY',
    fieldKeyword: 'readOnly',
    fieldType: 'checkbox',
    valueType: 'boolean',
    dependency: inDrafts(...draftsSince('draft-07')),
  },
  writeOnly: {
    fieldName: 'PROPERTIES_PANE___WRITE_ONLY',
    fieldKeyword: 'writeOnly',
    fieldType: 'checkbox',
    valueType: 'boolean',
    dependency: inDrafts(...draftsSince('draft-07')),
  },
  deprecated: {
    fieldName: 'PROPERTIES_PANE___DEPRECATED',
    fieldKeyword: 'deprecated',
    fieldType: 'checkbox',
    valueType: 'boolean',
    dependency: inDrafts(...draftsSince('2019-09')),
  },
  anchor: {
    fieldName: 'PROPERTIES_PANE___ANCHOR',
    fieldKeyword: 'anchor',
    fieldType: 'text',
    valueType: 'string',
    dependency: inDrafts(...draftsSince('2019-09')),
  },
});
