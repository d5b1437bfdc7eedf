/*
 * Collects the patterns and reserved words by which each built-in target judges names and values.
 * All start from valuePatterns, and later entries replace earlier ones with the same key.
 */
import type { ValidationConfig } from '../target.ts';
import { mongoDbPatterns, valuePatterns } from './patterns.ts';
import { dynamoDbReservedWords, n1qlReservedWords } from './reservedWords.ts';

/** The rules of built-in targets for names and values. A name without a pattern can be anything. */
export const jsonValidation = {
  validationRegularExpressions: valuePatterns,
} satisfies ValidationConfig;

/**
 * The spread order matters for date: MongoDB's pattern, which allows a time, must come after the
 * general one.
 */
export const mongoDbValidation = {
  validationRegularExpressions: {
    ...valuePatterns,
    ...mongoDbPatterns,
    collectionName: /^(?!system)[^$]{1,60}$/,
    containerName: /^(?!\$)[^.]+$/,
    name: /^(?!\$)[^.]+$/,
  },
} satisfies ValidationConfig;

export const dynamoDbValidation = {
  validationRegularExpressions: {
    ...valuePatterns,
    collectionName: /^[A-Za-z0-9_.-]{3,255}$/,
    readCapacity: /^[1-9]\d*$/,
    writeCapacity: /^[1-9]\d*$/,
  },
  reservedWords: dynamoDbReservedWords,
} satisfies ValidationConfig;

/**
 * Both patterns reject signs and leading zeros, so a quota of 0 fails.
 */
export const couchbaseValidation = {
  validationRegularExpressions: {
    ...valuePatterns,
    ramQuota: /^[1-9]\d*$/,
    replicasNumber: /^[0-3]$/,
  },
  reservedWords: n1qlReservedWords,
} satisfies ValidationConfig;
