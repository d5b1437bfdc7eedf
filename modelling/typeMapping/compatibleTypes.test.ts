/*
 * Checks both ways in which convertType picks a type: from a compatibleWith entry and from the
 * target's default.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { convertType } from './compatibleTypes.ts';

const city: Field = { id: 'city', type: 'jsonString', name: 'city' };

test('a field becomes one of the type that its own names, or of the default type', () => {
  const fieldTypesDescriptions = { array: { compatibleWith: { type: 'object', minProperties: 1 } } };
  // The descriptions are replaced, not merged, so number has no entry here and must fall back to
  // the default type.
  const target: TargetConfigs = {
    ...jsonTarget,
    fieldConfiguration: { ...jsonTarget.fieldConfiguration, fieldTypesDescriptions },
  };

  // Besides the type, minProperties is copied from the entry, and the old children replace those
  // of the new object.
  expect(convertType(target, { id: 'list', type: 'array', name: 'list', properties: [city] })).toMatchObject({
    id: 'list',
    name: 'list',
    childType: 'object',
    minProperties: 1,
    properties: [city],
  });
  expect(convertType(target, { id: 'size', type: 'number', name: 'size' })).toMatchObject({ type: 'string' });
});
