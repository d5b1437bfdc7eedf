/*
 * Checks the short type text of a field, from its abbreviation to the properties added in
 * brackets. The table of cases reads built-in targets with and without the more specific part of
 * the type. The last test swaps in its own descriptors, so its results depend on the structure
 * written there.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Extended, Field } from '../../model/field.ts';
import { getTypeAbbreviation } from './typeText.ts';

const read = (target: TargetConfigs, field: Partial<Extended<Field>>, enableAbbreviationMode = false): string =>
  getTypeAbbreviation(
    { target, enableAbbreviationMode, model: { id: 'model', appTarget: '', modelName: '' } },
    { field: { id: 'field', type: 'string', ...field }, path: ['entity', 'field'] },
  );

// With details on, decimal128 replaces num by dec128, but a JSON type ignores its format:
// date-time still reads str.
test.each([
  [jsonTarget, { type: 'document', childType: 'object' }, false, 'obj'],
  [jsonTarget, { type: 'string', format: 'date-time' }, true, 'str'],
  [mongoDbTarget, { type: 'objectId' }, false, 'oid'],
  [mongoDbTarget, { type: 'numeric', mode: 'decimal128' }, false, 'num'],
  [mongoDbTarget, { type: 'numeric', mode: 'decimal128' }, true, 'dec128'],
  [mongoDbTarget, { type: 'numeric', mode: 'double' }, true, 'double'],
  [mongoDbTarget, { type: 'document', subschema: true }, false, 'sub'],
  [mongoDbTarget, { type: 'constructor' }, false, 'constructor'],
])('$0.target.name: $1 (details: $2) reads $3', (target, field, withDetails, text) => {
  expect(read(target, field, withDetails)).toBe(text);
});

// Both length descriptors apply when isSized is true, yet the first one wins; using both would
// give varchar(20,20).
test('a type carries the properties that the target counts as part of it', () => {
  const { fieldConfiguration } = mongoDbTarget;
  const isSized = { key: 'isSized', value: true };
  const structure = {
    varchar: [
      { fieldKeyword: 'length', fieldType: 'numeric', typeDecorator: true, dependency: isSized },
      { fieldKeyword: 'length', fieldType: 'numeric', typeDecorator: true },
      { fieldKeyword: 'isLong', fieldType: 'checkbox', typeDecorator: { value: 'max' } },
      { fieldKeyword: 'scale', fieldType: 'numeric', typeDecorator: true },
    ],
    list: [
      { fieldKeyword: 'alias', fieldType: 'text', typeDecorator: { useAsTypeName: true, useAngleBrackets: true } },
      { fieldKeyword: 'of', fieldType: 'text', typeDecorator: true },
    ],
  };
  // The spread leaves the shared built-in target unchanged for the other cases.
  const target = { ...mongoDbTarget, fieldConfiguration: { ...fieldConfiguration, structure } };

  expect(read(target, { type: 'varchar' })).toBe('varchar');
  expect(read(target, { type: 'varchar', length: 20, isSized: true })).toBe('varchar(20)');
  // Zero counts as a value; only undefined, null, empty text and objects are dropped.
  expect(read(target, { type: 'varchar', length: 20, scale: 0 })).toBe('varchar(20,0)');
  expect(read(target, { type: 'varchar', isLong: true })).toBe('varchar(max)');
  // An unchecked box adds empty text, which is filtered out before joining, so no stray comma
  // appears.
  expect(read(target, { type: 'varchar', isLong: false, length: 20 })).toBe('varchar(20)');
  // The alias replaces the type name, and its angle bracket setting also decides how the other
  // values are wrapped.
  expect(read(target, { type: 'list', alias: 'tags', of: 'text' })).toBe('tags<text>');
});
