/*
 * Turns one table of types into the whole field configuration of polyglot models. Each entry of
 * polyglotTypes passes through propertiesOf, which gives the property list for its pane; the same
 * entries then supply the defaults, abbreviations, parent and child maps, and modes of
 * polyglotFieldLevel. A type with a family is stored as that family with its own name in
 * childType, so varchar becomes type "string" with childType "varchar", while boolean is just type
 * "boolean". In the merged objects later keys win: the explicit entries for object, array and
 * document must stay below the generated ones that they replace.
 */
import { omit } from '../../../model/objects.ts';
import type { FieldLevelConfig } from '../../descriptors/fieldLevelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import {
  baseAbbreviations,
  baseFieldLevel,
  baseFieldTypesDescriptions,
  baseNewFields,
  baseParentChildMap,
} from '../../types/baseFieldLevel.ts';
import { jsonEntityKeywords } from '../../types/jsonSchema/entityKeywords.ts';
import { createConfig } from '../../types/jsonSchema/jsonSchemaProps.ts';
import {
  arrayLimits,
  definitionPath,
  documentLimits,
  meaning,
  naming,
  notes,
  numberLimits,
  propertyList,
  relationship,
  type SharedFieldKey,
  stringLimits,
} from '../../types/propertyList.ts';
import { sharedProperties } from '../../types/sharedProperties.ts';
import { polyglotTypeDescriptors } from '../../types/typeDescriptors.ts';
import { sharedField } from '../fields/sharedField.ts';

/**
 * What the table has to say about a type; the key of its entry is the type's name. Everything but
 * the abbreviation is optional, and a missing part leaves out the matching properties or map
 * entries.
 */
interface PolyglotType {
  /** The family of the type in document databases, if it has one. */
  readonly family?: 'string' | 'numeric' | 'document' | 'timestamp';
  /**
   * Names offered in the mode select, after an empty option for no mode. Without them the type
   * gets neither that select nor an entry in modeMap, where each mode maps to itself.
   */
  readonly modes?: readonly string[];
  /** The limits for its values. */
  readonly limits?: readonly (SharedFieldKey | PropertyDescriptor)[];
  /**
   * Written without brackets, which are added for the configuration: "str" becomes "<str>".
   */
  readonly abbreviation: string;
}

/**
 * Builds a numeric input for a part of a type's size, with negative numbers ruled out. The keyword
 * is the key under which the field stores the number, and the name is its label.
 */
const size = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'numeric',
  valueType: 'number',
  number: true,
  allowNegative: false,
  isTypeSize: true,
  changeAction: 'changeFieldProperty',
});

/**
 * One descriptor shared by the text types and binary, so a change here affects them all.
 */
const length = size('length', 'Length');
/**
 * Sets the highest length that the database allows. A length that is just left open becomes the default one in a
 * derived model's target.
 */
const hasMaxLength: PropertyDescriptor = {
  fieldName: 'Unlimited length',
  fieldKeyword: 'hasMaxLength',
  fieldType: 'checkbox',
  valueType: 'boolean',
  isTypeSize: true,
  changeAction: 'changeFieldProperty',
};
/** Whether a derived model has a type with a time zone, if its target has one. */
const hasTimeZone: PropertyDescriptor = { ...hasMaxLength, fieldName: 'With time zone', fieldKeyword: 'hasTimeZone' };
/**
 * Polyglot models don't depend on a draft of JSON Schema: a derived model may have a type for any format, such as one
 * for UUIDs.
 */
const format = omit(sharedField.format_draft_2019, ['dependency']);
/**
 * Puts the length first, then the usual string limits in their own order. Only the key "format" is
 * swapped, at its position, for the descriptor without a dependency; the other keys stay strings,
 * which propertyList accepts next to descriptors.
 */
const textLimits = [length, hasMaxLength, ...stringLimits.map((key) => (key === 'format' ? format : key))];
/**
 * Shared by number, time and timestamp_ntz.
 */
const precision = size('precision', 'Precision');
const scale = size('scale', 'Scale');

/**
 * The types for models without a database. Their names, and those of their modes, are in lower case and in this order:
 * imports use the first one that is similar to the name in their source.
 */
const polyglotTypes: Readonly<Record<string, PolyglotType>> = {
  varchar: {
    family: 'string',
    modes: ['varchar', 'char', 'uuid'],
    limits: textLimits,
    abbreviation: 'str',
  },
  nvarchar: {
    family: 'string',
    modes: ['nvarchar', 'nchar'],
    limits: textLimits,
    abbreviation: 'nstr',
  },
  integer: {
    family: 'numeric',
    modes: ['int', 'int32', 'smallint', 'tinyint', 'bigint', 'long'],
    limits: numberLimits,
    abbreviation: 'int',
  },
  number: {
    family: 'numeric',
    modes: ['numeric', 'decimal'],
    limits: [precision, scale, ...numberLimits],
    abbreviation: 'num',
  },
  float: { family: 'numeric', modes: ['float4', 'float8'], limits: numberLimits, abbreviation: 'flt' },
  double: { family: 'numeric', modes: ['double', 'real'], limits: numberLimits, abbreviation: 'dbl' },
  boolean: { abbreviation: 'bool' },
  date: { abbreviation: 'date' },
  time: { limits: [precision], abbreviation: 'time' },
  timestamp_ntz: {
    family: 'timestamp',
    modes: ['timestamp', 'timestamp_without_time_zone', 'datetime'],
    limits: [precision, hasTimeZone],
    abbreviation: 'ts',
  },
  binary: { modes: ['binary', 'varbinary'], limits: [length, hasMaxLength], abbreviation: 'bin' },
  blob: { modes: ['blob', 'longblob', 'clob', 'xml'], abbreviation: 'blob' },
  geopoint: { abbreviation: 'point' },
  geoshape: { modes: ['geometry', 'geography'], abbreviation: 'shape' },
  object: { family: 'document', limits: documentLimits, abbreviation: 'obj' },
  array: { limits: arrayLimits, abbreviation: 'arr' },
};

/**
 * Types that hold other fields and so get no default, faker function or sample of their own. These
 * are names from the table, not families: "document" here would match nothing.
 */
const holders = new Set(['object', 'array']);

/**
 * Assembles a type's properties from shared keys and its own descriptors. A family decides whether
 * the type select is childType or type. For time, which has neither family nor modes, the list has
 * type, no mode, and precision as its only limit.
 */
const propertiesOf = (type: string, { family, modes, limits = [] }: PolyglotType): readonly PropertyDescriptor[] =>
  propertyList(
    ...naming,
    ...definitionPath,
    family ? 'childType' : 'type',
    ...(modes ? [{ ...sharedField.mode, options: ['', ...modes] }] : []),
    ...meaning,
    'required',
    'primaryKey',
    ...relationship,
    ...limits,
    ...(holders.has(type) ? [] : (['default', 'fakerFunction', 'sample'] as const)),
    'vodaravoOnly',
    ...notes,
  );

/**
 * Keeps the order of the table, which the lists derived from it inherit: the numeric family
 * becomes integer, number, float, double.
 */
const types = Object.entries(polyglotTypes);
/**
 * Property lists by type name, used both in the structure and as the options of the level.
 */
const ownStructure = Object.fromEntries(types.map(([name, type]) => [name, propertiesOf(name, type)]));
/**
 * Leaves out types without a family, such as date, since they have no parent to map to. The pairs
 * serve childOf directly and parentTo after grouping by family.
 */
const ofFamilies = types.flatMap(([name, { family }]) => (family ? [{ name, family }] : []));

/**
 * Shared lists for parts of a schema that aren't types of the table.
 */
const { choice, subschema, conditional, conditionalItem, multiple, reference, definitions } = sharedProperties;
const { multipleDocument, multipleArray } = sharedProperties;

/**
 * Combines the table's types with the shared lists. The types already have vodaravoOnly from
 * propertiesOf, so here it is appended just to choice, multiple and reference. The same object
 * also goes to createConfig, so a key added here reaches the JSON Schema properties too.
 */
const structure = {
  ...ownStructure,
  choice: [...choice, sharedField.vodaravoOnly],
  subschema,
  conditional,
  conditionalItem,
  multiple: [...multiple, sharedField.vodaravoOnly],
  reference: [...reference, sharedField.vodaravoOnly],
  definitions,
  multipleDocument,
  multipleArray,
};

/** The fields of polyglot models. */
export const polyglotFieldLevel: FieldLevelConfig = {
  ...baseFieldLevel,
  structure,
  options: ownStructure,
  defaultsValue: {
    ...baseNewFields,
    ...Object.fromEntries(
      types.map(([name, { family }]) => [name, family ? { type: family, childType: name } : { type: name }]),
    ),
    array: baseNewFields.array,
    object: { ...baseNewFields.document, childType: 'object' },
  },
  abbreviations: {
    ...baseAbbreviations,
    ...Object.fromEntries(types.map(([name, { abbreviation }]) => [name, { abbr: `<${abbreviation}>` }])),
  },
  fieldTypesDescriptions: { ...baseFieldTypesDescriptions, object: { restrictRelationship: true } },
  parentChildMap: {
    ...baseParentChildMap,
    childOf: {
      ...Object.fromEntries(ofFamilies.map(({ name, family }) => [name, family])),
      multipleArray: 'array',
      multipleDocument: 'document',
    },
    parentTo: {
      ...Object.fromEntries(
        [...Map.groupBy(ofFamilies, ({ family }) => family)].map(([family, group]) => [
          family,
          group.map(({ name }) => name),
        ]),
      ),
      document: ['object', 'multipleDocument'],
      array: ['multipleArray'],
    },
    modeMap: Object.fromEntries(
      types.flatMap(([name, { modes }]) =>
        modes ? [[name, Object.fromEntries(modes.map((mode) => [mode, mode]))]] : [],
      ),
    ),
    defaults: { string: 'varchar', numeric: 'number', document: 'object', timestamp: 'timestamp_ntz' },
  },
  jsonSchemaProps: createConfig({ collectionProps: jsonEntityKeywords, propertiesByType: structure }),
  typeDescriptors: polyglotTypeDescriptors,
};
