/*
 * Describes the inputs for a collation as property descriptors. The checkbox hasCollation comes
 * first, and the others depend on it and store their values in the parent object collation. Within
 * that object, the locale selects the variants on offer, the strength can disable caseLevel, and
 * alternate can disable maxVariable.
 */
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { collationLocales, collationVariants } from './collationLocales.ts';

/**
 * The condition that disables caseLevel repeats the last three of these texts, so a change of
 * wording is needed in both places.
 */
export const collationStrengths = ['1-Primary', '2-Secondary', '3-Tertiary', '4-Quaternary', '5-Identical'];

/**
 * Gives the defaults of a property within the collation, which entries override after spreading
 * it. One name leads to two keys of the string table: "CASE_LEVEL" gives
 * "PROPERTIES_PANE___CASE_LEVEL" and "TOOLTIPS___CASE_LEVEL". The default type is a select without
 * choices, so an entry has to add options or dependencyOptions, or change the type to a checkbox.
 */
const collationProperty = (fieldKeyword: string, name: string): PropertyDescriptor => ({
  fieldName: `PROPERTIES_PANE___${name}`,
  fieldKeyword,
  fieldType: 'select',
  fieldTooltip: `TOOLTIPS___${name}`,
  shouldValidate: false,
  changeAction: 'Property',
  parentObject: 'collation',
  dependency: { key: 'hasCollation', value: true },
});

/**
 * The properties of a collation, which determines how an index or a view compares texts. The actions are only the ends
 * of their names, since indexes and views have different ones.
 */
export const collationConfig: readonly PropertyDescriptor[] = [
  {
    fieldName: 'PROPERTIES_PANE___COLLATION',
    fieldKeyword: 'hasCollation',
    fieldType: 'checkbox',
    shouldValidate: false,
    changeAction: 'Collation',
  },
  { ...collationProperty('locale', 'LOCALE'), changeAction: 'Locale', options: collationLocales },
  {
    ...collationProperty('variant', 'VARIANT'),
    changeAction: 'Variant',
    dependencyOptionsParameter: 'locale',
    dependencyOptions: collationVariants,
  },
  {
    ...collationProperty('strength', 'STRENGTH'),
    changeAction: 'Strength',
    options: collationStrengths,
  },
  {
    ...collationProperty('caseLevel', 'CASE_LEVEL'),
    fieldType: 'checkbox',
    disabledOnCondition: {
      key: 'strength',
      parentKey: 'collation',
      value: ['3-Tertiary', '4-Quaternary', '5-Identical'],
    },
  },
  { ...collationProperty('caseFirst', 'CASE_FIRST'), options: ['off', 'lower', 'upper'] },
  { ...collationProperty('numericOrdering', 'NUMERIC_ORDERING'), fieldType: 'checkbox' },
  {
    ...collationProperty('alternate', 'ALTERNATE'),
    changeAction: 'Alternate',
    options: ['non-ignorable', 'shifted'],
  },
  {
    ...collationProperty('maxVariable', 'MAX_VARIABLE'),
    options: ['Null', 'punct', 'space'],
    disabledOnCondition: { key: 'alternate', parentKey: 'collation', value: 'non-ignorable' },
  },
  { ...collationProperty('backwards', 'BACKWARDS'), fieldType: 'checkbox' },
  { ...collationProperty('normalization', 'NORMALIZATION'), fieldType: 'checkbox' },
];

/** The same with complete names of actions: "changeIndex" and "Locale" give "changeIndexLocale". */
export const getCollationConfig = (actionPrefix: 'changeIndex' | 'changeView'): readonly PropertyDescriptor[] =>
  collationConfig.map((descriptor) => ({
    ...descriptor,
    changeAction: `${actionPrefix}${descriptor.changeAction ?? ''}`,
  }));
