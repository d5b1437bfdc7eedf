/*
 * Checks which type of a target is found for a name in a diagram, from exact names and synonyms to
 * misspelt ones, and which names find nothing. The built-in targets serve for most cases, and a
 * copy with two made-up types for synonyms and near names.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findNamedType } from './findNamedType.ts';

const synonym = { fieldKeyword: 'synonym', fieldType: 'select', options: ['dec'] } as const;
const modes = { fieldKeyword: 'mode', fieldType: 'select', options: ['', 'precise', 'approximate'] } as const;
/**
 * "approximatey" is one edit away from a mode of both types, so only their order makes "amount"
 * win.
 */
const structure = {
  amount: [modes, { ...synonym, dependency: { key: 'mode', value: 'precise' } }],
  guess: [{ ...modes, options: ['approximatly'] }],
};
const withSynonyms: TargetConfigs = {
  ...polyglotTarget,
  fieldConfiguration: { ...polyglotTarget.fieldConfiguration, structure, options: structure },
};

// Two swapped letters, as in "boolaen", count as two edits, the most that a name of five or more
// letters may have.
test.each([
  ['its own name', 'Boolean', polyglotTarget, { type: 'boolean' }],
  ['a mode', 'SMALLINT', polyglotTarget, { type: 'integer', values: { mode: 'smallint' } }],
  ['a synonym', 'DEC', withSynonyms, { type: 'amount', values: { mode: 'precise', synonym: 'dec' } }],
  ['a near name of a mode, of the first type that has one', 'approximatey', withSynonyms, { type: 'amount' }],
  ['what databases call it', 'bigint', mongoDbTarget, { type: 'numeric', values: { mode: 'integer64' } }],
  ['a longer name of a few databases', 'timestamp without time zone', mongoDbTarget, { type: 'date' }],
  ['what programs call it', 'long', mongoDbTarget, { type: 'numeric', values: { mode: 'integer64' } }],
  ['its meaning, whatever is spelt like it', 'inet', polyglotTarget, { type: 'varchar' }],
  ['a name that is misspelt', 'boolaen', polyglotTarget, { type: 'boolean' }],
])('a type is found by %s', (_how, name, target, found) => {
  // Only the listed properties are compared, so a case without values accepts any mode.
  expect(findNamedType(target, name)).toMatchObject(found);
});

// "booleans!" is just two edits from "boolean", but two letters longer, and a difference of one is
// the limit.
test.each(['Basket', 'booleans!', 'timetable', 'xy7'])('%s is no type', (name) => {
  expect(findNamedType(polyglotTarget, name)).toBeUndefined();
});
