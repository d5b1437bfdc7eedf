import { describe, expect, test } from 'vitest';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { type CompatibilityType, updateCompatibilityType } from './compatibilityType.ts';

const storedAs = (fieldKeyword: 'type' | 'childType'): readonly PropertyDescriptor[] => [
  { fieldKeyword: 'name', fieldType: 'text' },
  { fieldKeyword, fieldType: 'select' },
];

const update = (type: string, compatibilityType: CompatibilityType) =>
  updateCompatibilityType({
    type,
    compatibilityType,
    types: { objectId: storedAs('childType'), varchar: storedAs('type'), int: storedAs('childType') },
    appTypes: { objectId: [], numeric: [] },
    parentChildMap: { childOf: { int: 'numeric' } },
  });

describe('updateCompatibilityType', () => {
  test.each<[string, CompatibilityType, CompatibilityType]>([
    ['geometry', {}, { from: { type: 'geometry' } }],
    ['int', { from: {} }, { from: { type: 'numeric', childType: 'int' } }],
    ['x', { from: { childType: 'objectId' } }, { from: { type: 'objectId' } }],
    [
      'x',
      { from: [{ type: 'varchar' }, { childType: 'int' }] },
      { from: [{ childType: 'varchar' }, { childType: 'int' }] },
    ],
    [
      'x',
      { from: { type: 'numeric' }, to: { type: 'varchar' }, mode: 'a' },
      { from: { type: 'numeric' }, to: { childType: 'varchar' }, mode: 'a' },
    ],
  ])('%s with %j becomes %j', (type, compatibilityType, expected) => {
    expect(update(type, compatibilityType)).toEqual(expected);
  });
});
