/*
 * Describes the inputs that choose or show the type of a field, along with its mode, subtype and
 * kind of choice. The entries type and childType share typeSelector and differ in the keyword they
 * are for, so a change to typeSelector reaches both.
 */
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { withChangeAction } from '../shared/withChangeAction.ts';

/** The properties pane adds the types that are possible for the field. */
const typeSelector = {
  fieldName: 'PROPERTIES_PANE___TYPE',
  fieldTooltip: 'TOOLTIPS___TYPE',
  fieldType: 'addableSelect',
  valueType: 'string',
  changeAction: 'changeTypeOfField',
  options: [],
  data: 'options',
  typeable: true,
} satisfies PropertyDescriptor;

/**
 * Both type and multipleType have the keyword 'type', so a search by keyword can't tell them
 * apart, while the keys of this map can. Entries with empty options bring no choices of their own,
 * unlike mode and choice, which list theirs. An empty changeAction is written out on purpose in
 * multipleType, dynamic and properties: without it, they would reach withChangeAction with no
 * action set.
 */
export const typeFields = withChangeAction('changeFieldProperty', {
  type: { ...typeSelector, fieldKeyword: 'type' },
  childType: { ...typeSelector, fieldKeyword: 'childType' },
  multipleType: {
    fieldName: 'PROPERTIES_PANE___TYPE',
    fieldKeyword: 'type',
    fieldType: 'multipleLabel',
    valueType: 'string',
    changeAction: '',
  },
  /** The place of a field's several types in the properties pane. */
  dynamic: { fieldKeyword: 'multipleTypes', fieldType: 'dynamic', changeAction: '' },
  mode: {
    fieldName: 'PROPERTIES_PANE___MODE',
    fieldKeyword: 'mode',
    fieldType: 'select',
    valueType: 'string',
    options: ['', 'integer32', 'integer64', 'double', 'decimal128'],
    data: 'options',
  },
  physicalType: {
    fieldName: 'PROPERTIES_PANE___ROOT_JSON_TYPE',
    fieldTooltip: '',
    fieldKeyword: 'physicalType',
    fieldType: 'select',
    valueType: 'string',
    options: [],
    data: 'options',
  },
  _compatibleSubtypeWithSnippets: {
    fieldName: 'PROPERTIES_PANE___SUBTYPE',
    fieldKeyword: 'subType',
    fieldType: 'select',
    changeAction: 'changeSubtypeWithSnippets',
    options: [],
  },
  choice: {
    fieldName: 'PROPERTIES_PANE___CHOICE',
    fieldKeyword: 'choice',
    fieldType: 'select',
    changeAction: 'changeTypeOfChoice',
    options: ['oneOf', 'anyOf', 'allOf', 'not'],
  },
  properties: {
    fieldName: 'PROPERTIES_PANE',
    fieldKeyword: 'properties',
    fieldType: 'select',
    valueType: 'object',
    changeAction: '',
    options: [],
    data: 'options',
  },
});
