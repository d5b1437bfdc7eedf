/*
 * Describes the inputs that limit the values of a field: lengths, patterns, formats, numeric
 * bounds, and rules for items and properties. A few templates hold what the inputs of one kind
 * have in common, and each entry spreads one and adds its label and keyword. Where a keyword
 * differs between drafts, several entries have the same fieldKeyword but drafts that don't
 * overlap, so at most one of them applies to a model. The rules for property names are built by a
 * function while the table is being created, so the templates it reads must be defined above the
 * table.
 */
import { inDrafts } from '../../descriptors/conditions.ts';
import { draftsSince, type JsonSchemaDraft } from '../../descriptors/jsonSchemaDrafts.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { withChangeAction } from '../shared/withChangeAction.ts';
import { contentEncodings, contentMediaTypes, stringFormats } from './stringOptions.ts';

/**
 * For sizes, which can't be negative: characters, items, properties and matches of contains.
 * Validation is not part of the template; minLength and maxLength switch it on themselves.
 */
const count = {
  fieldType: 'numeric',
  valueType: 'number',
  number: true,
  allowNegative: false,
} satisfies PropertyDescriptor;

/**
 * For limits on the value itself. Unlike a count it doesn't rule out negative numbers, since a
 * minimum of -40 is valid. It serves minimum and maximum, and also the exclusive limits from
 * draft-06 on, where these are numbers.
 */
const bound = {
  fieldType: 'numeric',
  valueType: 'number',
  number: true,
  shouldValidate: true,
  shadowState: true,
} satisfies PropertyDescriptor;

/**
 * The same as a bound, but entered as text. The field type must come after the spread, or
 * 'numeric' from the bound would win.
 */
const divisor = { ...bound, fieldType: 'text' } satisfies PropertyDescriptor;

/**
 * Also serves the exclusive limits of draft-04, where they only modify another keyword: minimum 5
 * with exclusiveMinimum true excludes 5 itself. From draft-06 on the same rule is written as
 * exclusiveMinimum 5, without a minimum, so those entries use the bound instead.
 */
const flag = { fieldType: 'checkbox', valueType: 'boolean' } satisfies PropertyDescriptor;

/**
 * Every variant writes to the keyword 'format', so the value stays in one place when the draft of
 * a model changes, and only the choice of options differs. The drafts are passed one by one, so a
 * new draft has no format input until it is added to one of the calls. The list for 2019-09 is
 * also used for 2020-12. The drafts of two calls must not overlap, or a field would get two inputs
 * for one keyword.
 */
const formatOf = (options: readonly string[], ...drafts: readonly JsonSchemaDraft[]): PropertyDescriptor => ({
  fieldName: 'PROPERTIES_PANE___FORMAT',
  fieldTooltip: 'TOOLTIPS___FORMAT',
  fieldKeyword: 'format',
  fieldType: 'select',
  valueType: 'string',
  options,
  dependency: inDrafts(...drafts),
});

/** Limits for the values of a type. Where drafts of JSON Schema differ, each has its own variant of a keyword. */
export const constraintFields = withChangeAction('changeFieldProperty', {
  minLength: {
    ...count,
    fieldName: 'PROPERTIES_PANE___MIN_LENGTH',
    fieldKeyword: 'minLength',
    shouldValidate: true,
  },
  maxLength: {
    ...count,
    fieldName: 'PROPERTIES_PANE___MAX_LENGTH',
    fieldKeyword: 'maxLength',
    shouldValidate: true,
  },
  pattern: {
    fieldName: 'PROPERTIES_PANE___PATTERN',
    fieldKeyword: 'pattern',
    fieldType: 'text',
    valueType: 'string',
    shouldValidate: true,
  },
  format: formatOf(stringFormats['draft-04'], 'draft-04'),
  format_draft_06: formatOf(stringFormats['draft-06'], 'draft-06'),
  format_draft_07: formatOf(stringFormats['draft-07'], 'draft-07'),
  format_draft_2019: formatOf(stringFormats['2019-09'], '2019-09', '2020-12'),
  contentEncoding: {
    fieldName: 'PROPERTIES_PANE___CONTENT_ENCODING',
    fieldKeyword: 'contentEncoding',
    fieldType: 'select',
    valueType: 'string',
    options: contentEncodings,
    dependency: inDrafts(...draftsSince('draft-07')),
  },
  contentMediaType: {
    fieldName: 'PROPERTIES_PANE___CONTENT_MEDIA_TYPE',
    fieldKeyword: 'contentMediaType',
    fieldType: 'select',
    valueType: 'string',
    options: contentMediaTypes,
    dependency: inDrafts(...draftsSince('draft-07')),
  },
  unit: { fieldName: 'PROPERTIES_PANE___UNIT', fieldKeyword: 'unit', fieldType: 'text', valueType: 'string' },

  minimum: { ...bound, fieldName: 'PROPERTIES_PANE___MIN_VALUE', fieldKeyword: 'minimum' },
  maximum: { ...bound, fieldName: 'PROPERTIES_PANE___MAX_VALUE', fieldKeyword: 'maximum' },
  exclusiveMinimum: {
    ...flag,
    fieldName: 'Excl min',
    fieldKeyword: 'exclusiveMinimum',
    dependency: inDrafts('draft-04'),
  },
  exclusiveMinimum_draft_06: {
    ...bound,
    fieldName: 'Excl min',
    fieldKeyword: 'exclusiveMinimum',
    dependency: inDrafts(...draftsSince('draft-06')),
  },
  exclusiveMaximum: {
    ...flag,
    fieldName: 'Excl max',
    fieldKeyword: 'exclusiveMaximum',
    dependency: inDrafts('draft-04'),
  },
  exclusiveMaximum_draft_06: {
    ...bound,
    fieldName: 'Excl max',
    fieldKeyword: 'exclusiveMaximum',
    dependency: inDrafts(...draftsSince('draft-06')),
  },
  multipleOf: { ...divisor, fieldName: 'PROPERTIES_PANE___MULTIPLE_OF', fieldKeyword: 'multipleOf' },
  divisibleBy: { ...divisor, fieldName: 'PROPERTIES_PANE___DIVISIBLE_BY', fieldKeyword: 'divisibleBy' },

  minItems: { ...count, fieldName: 'PROPERTIES_PANE___MIN_ITEMS', fieldKeyword: 'minItems' },
  maxItems: { ...count, fieldName: 'PROPERTIES_PANE___MAX_ITEMS', fieldKeyword: 'maxItems' },
  uniqueItems: { ...flag, fieldName: 'PROPERTIES_PANE___UNIQUE_ITEMS', fieldKeyword: 'uniqueItems' },
  additionalItems: { ...flag, fieldName: 'PROPERTIES_PANE___ADDITIONAL_ITEMS', fieldKeyword: 'additionalItems' },
  unevaluatedItems: {
    ...flag,
    fieldName: 'PROPERTIES_PANE___UNEVALUATED_ITEMS',
    fieldKeyword: 'unevaluatedItems',
    dependency: inDrafts(...draftsSince('2019-09')),
  },
  contains: {
    fieldName: 'PROPERTIES_PANE___CONTAINS_SCHEMA',
    fieldKeyword: 'contains',
    fieldType: 'details',
    template: 'textAreaJson',
    markdown: false,
    dependency: inDrafts(...draftsSince('draft-06')),
  },
  maxContains: {
    ...count,
    fieldName: 'PROPERTIES_PANE___MAX_CONTAINS',
    fieldKeyword: 'maxContains',
    dependency: inDrafts(...draftsSince('2019-09')),
  },
  minContains: {
    ...count,
    fieldName: 'PROPERTIES_PANE___MIN_CONTAINS',
    fieldKeyword: 'minContains',
    dependency: inDrafts(...draftsSince('2019-09')),
  },

  minProperties: { ...count, fieldName: 'PROPERTIES_PANE___MIN_PROPERTIES', fieldKeyword: 'minProperties' },
  maxProperties: { ...count, fieldName: 'PROPERTIES_PANE___MAX_PROPERTIES', fieldKeyword: 'maxProperties' },
  additionalProperties: {
    ...flag,
    fieldName: 'PROPERTIES_PANE___ADDITIONAL_PROPERTIES',
    fieldKeyword: 'additionalProperties',
  },
  unevaluatedProperties: {
    ...flag,
    fieldName: 'PROPERTIES_PANE___UNEVALUATED_PROPERTIES',
    fieldKeyword: 'unevaluatedProperties',
    dependency: inDrafts(...draftsSince('2019-09')),
  },
  propertyNames: {
    fieldName: 'PROPERTIES_PANE___PROPERTY_NAMES',
    fieldTooltip: '',
    fieldKeyword: 'propertyNames',
    fieldType: 'block',
    changeAction: '',
    addAction: 'addAttributeBlockItem',
    removeAction: 'removeAttributeBlockItem',
    dependency: inDrafts(...draftsSince('draft-06')),
    structure: propertyNameRules(),
  },
});

/** Limits for the names of an object's properties. */
function propertyNameRules(): readonly PropertyDescriptor[] {
  // The parent type has to equal the keyword of the block that holds these rules. The change
  // action is the one for blocks, because the values are stored inside propertyNames and not
  // directly on the field.
  const rule = { changeAction: 'changeAttributeBlockProperty', parentType: 'propertyNames' };
  // The order of the spreads matters: the template says 'number', and 'integer' replaces it
  // because it comes last. The ban on negative numbers is kept from the template.
  const length = { ...count, ...rule, valueType: 'integer' } satisfies PropertyDescriptor;
  // Names of properties are strings, so only rules that suit strings are offered. None of them has
  // a condition on the draft, as the block as a whole is limited to draft-06 and later; the format
  // takes the options of draft-07 in all those drafts. The enumeration is a group within the
  // block, so its items name 'enum' as their parent and use the group action, while the
  // enumeration itself names 'propertyNames'.
  return [
    { ...length, fieldName: 'PROPERTIES_PANE___MIN_LENGTH', fieldKeyword: 'minLength' },
    { ...length, fieldName: 'PROPERTIES_PANE___MAX_LENGTH', fieldKeyword: 'maxLength' },
    { ...rule, fieldName: 'PROPERTIES_PANE___PATTERN', fieldKeyword: 'pattern', fieldType: 'text' },
    {
      ...rule,
      fieldName: 'PROPERTIES_PANE___FORMAT',
      fieldKeyword: 'format',
      fieldType: 'select',
      options: stringFormats['draft-07'],
    },
    { ...rule, fieldName: 'PROPERTIES_PANE___CONST', fieldKeyword: 'const', fieldType: 'text' },
    {
      fieldName: 'PROPERTIES_PANE___ENUMERATION',
      fieldTooltip: 'TOOLTIPS___ENUMERATION',
      fieldKeyword: 'enum',
      fieldType: 'group',
      parentType: 'propertyNames',
      addAction: 'addAttributeGroupItem',
      removeAction: 'removeAttributeGroupItem',
      moveAction: 'moveAttributeGroupItem',
      changeAction: 'changeAttributeBlockProperty',
      structure: [
        {
          fieldName: '',
          fieldTooltip: '',
          fieldKeyword: 'enumItem',
          fieldType: 'text',
          changeAction: 'changeAttributeGroupProperty',
          parentType: 'enum',
        },
      ],
    },
  ];
}
