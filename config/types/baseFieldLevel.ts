/*
 * Holds the parts of a field level that built-in targets have in common, gathered in
 * baseFieldLevel for a target to spread into its own configuration. The tables are keyed by type
 * name, and satisfies checks most of them without widening their keys. Spreading is shallow: a
 * target that sets one of these properties again replaces the whole table, so it has to spread the
 * base table as well to keep its entries. pickTypes then makes the selector's options from a
 * target's structure, in the order of the given list.
 */
import type { FieldLevelConfig, FieldTypeDescription, ParentChildMap } from '../descriptors/fieldLevelConfig.ts';
import { fieldLineageTab } from '../levels/shared/fieldSources.ts';
import { valueEditors } from '../values/valueEditors.ts';

/**
 * Spread into both entries below, which then share one properties array and one quorvelanMeta
 * object. Whoever makes a field of them has to copy these before adding a child, or the other type
 * would get it too.
 */
const partOfMultiple = {
  properties: [],
  quorvelanMeta: { disableAppend: true, disableDelete: true, disableReference: true },
};

/** The initial values of a new field, by type. */
export const baseNewFields = {
  string: { type: 'string' },
  numeric: { type: 'numeric' },
  integer: { type: 'integer' },
  long: { type: 'long' },
  boolean: { type: 'boolean' },
  null: { type: 'null' },
  objectId: { type: 'objectId' },
  timestamp: { type: 'timestamp' },
  regex: { type: 'regex' },
  JavaScript: { type: 'JavaScript' },
  'JavaScript(w/scope)': { type: 'JavaScript(w/scope)' },
  minKey: { type: 'minKey' },
  maxKey: { type: 'maxKey' },
  array: { type: 'array', properties: [], additionalItems: true },
  document: { type: 'document', properties: [], additionalProperties: false },
  binary: { type: 'binary', primaryKey: false },
  date: { type: 'date', primaryKey: false },
  symbol: { type: 'symbol', primaryKey: false },
  // These contain the children that a field of several types has as a document, and as an array.
  multipleDocument: { ...partOfMultiple, name: 'properties', type: 'document', childType: 'multipleDocument' },
  multipleArray: { ...partOfMultiple, name: 'items', type: 'array', childType: 'multipleArray' },
} satisfies FieldLevelConfig['defaultsValue'];

/** Short names of types in diagrams. */
export const baseAbbreviations = {
  string: { abbr: '<str>' },
  numeric: { abbr: '<num>' },
  integer: { abbr: '<int>' },
  long: { abbr: '<long>' },
  boolean: { abbr: '<bool>' },
  null: { abbr: '<null>' },
  objectId: { abbr: '<oid>' },
  timestamp: { abbr: '<ts>' },
  regex: { abbr: '<rgx>' },
  JavaScript: { abbr: '<JS>' },
  'JavaScript(w/scope)': { abbr: '<JS w/s>' },
  minKey: { abbr: '<minK>' },
  maxKey: { abbr: '<maxK>' },
  array: { abbr: '<arr>' },
  document: { abbr: '<doc>' },
  binary: { abbr: '<bin>' },
  date: { abbr: '<date>' },
  symbol: { abbr: '<sym>' },
  subschema: { abbr: '<sub>' },
  choice: { abbr: '<choice>' },
  conditional: { abbr: '<if>' },
  conditionalItem: { abbr: '<sub>' },
  multiple: { abbr: '<*>' },
  multipleDocument: { abbr: '<doc>' },
  multipleArray: { abbr: '<arr>' },
  reference: { abbr: '<ref>' },
} satisfies FieldLevelConfig['abbreviations'];

/**
 * Every map is there but empty, so code can look into each of them without checking that it
 * exists. The type is annotated rather than checked with satisfies, since the inferred type would
 * be that of empty objects and lists.
 */
export const baseParentChildMap: ParentChildMap = {
  contain: {},
  childOf: {},
  parentTo: {},
  modeMap: {},
  subtypes: {},
  keyTypes: {},
  defaults: {},
  jsonTypes: { jsonRootTypes: [], nameMap: {}, sources: {}, types: [] },
};

/**
 * One object stands for all the types below, so changing it in place would change each of them.
 */
const withoutRelationships: FieldTypeDescription = { restrictRelationship: true };

/**
 * A type that isn't listed, such as string, numeric or objectId, gets no restriction from here. A
 * new type that must not take part in relationships needs an entry of its own.
 */
export const baseFieldTypesDescriptions = {
  array: withoutRelationships,
  boolean: withoutRelationships,
  null: withoutRelationships,
  document: withoutRelationships,
  binary: withoutRelationships,
  JavaScript: withoutRelationships,
  'JavaScript(w/scope)': withoutRelationships,
  symbol: withoutRelationships,
  minKey: withoutRelationships,
  maxKey: withoutRelationships,
  conditional: withoutRelationships,
  conditionalItem: withoutRelationships,
  multipleDocument: withoutRelationships,
  multipleArray: withoutRelationships,
} satisfies FieldLevelConfig['fieldTypesDescriptions'];

/** The properties that the field levels of all built-in targets share. */
export const baseFieldLevel = {
  tabName: 'Details',
  tabs: [fieldLineageTab],
  defaults: valueEditors,
  defaultsValue: baseNewFields,
  abbreviations: baseAbbreviations,
  parentChildMap: baseParentChildMap,
  fieldTypesDescriptions: baseFieldTypesDescriptions,
} satisfies Partial<FieldLevelConfig>;

/** The types of the type selector, in its order. */
export const pickTypes = <Type extends string, Offered extends Type>(
  structure: Readonly<Record<Type, FieldLevelConfig['structure'][string]>>,
  types: readonly Offered[],
): FieldLevelConfig['options'] => Object.fromEntries(types.map((type) => [type, structure[type]]));
