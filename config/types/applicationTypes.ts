/*
 * Lists the properties of each field type by picking from the shared lists, so a change to a
 * shared list reaches the types that use it here. A type without properties has an empty list.
 */
import type { DescriptorsByType } from '../descriptors/fieldLevelConfig.ts';
import { sharedProperties } from './sharedProperties.ts';

/**
 * Several types below have the same list as one of these two: regex and minKey take that of
 * maxKey, and symbol takes that of binary. It is one array, not a copy for each type.
 */
const { maxKey: plainValue, binary: generatedValue } = sharedProperties;

/** The application's types, which are matched with a plugin's own types to complete them. */
export const fieldTypes = {
  string: sharedProperties.string,
  numeric: sharedProperties.numeric,
  array: sharedProperties.array,
  boolean: sharedProperties.boolean,
  null: sharedProperties.null,
  objectId: sharedProperties.objectId,
  document: sharedProperties.document,
  binary: sharedProperties.binary,
  date: sharedProperties.date,
  timestamp: sharedProperties.timestamp,
  regex: plainValue,
  JavaScript: plainValue,
  'JavaScript(w/scope)': plainValue,
  symbol: generatedValue,
  minKey: plainValue,
  maxKey: plainValue,
  subschema: sharedProperties.subschema,
  choice: sharedProperties.choice,
  multiple: sharedProperties.multiple,
  reference: sharedProperties.reference,
  definitions: sharedProperties.definitions,
  conditional: sharedProperties.conditional,
  conditionalItem: sharedProperties.conditionalItem,
  multipleDocument: sharedProperties.multipleDocument,
  multipleArray: sharedProperties.multipleArray,
  joinSubquery: [],
} satisfies DescriptorsByType;
