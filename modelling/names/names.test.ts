import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { checkAllNames } from '../checks/checkAllNames.ts';
import { canEntityBeCoupled } from './nameCoupling.ts';

test('holds the name that the database gets to its rules', () => {
  const model: Model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: '',
    buckets: [{ id: 'shop', name: 'New_Database' }],
    collections: [
      { id: 'one', collectionName: 'system.users', properties: [{ id: 'a', type: 'string', name: 'a.b' }] },
      { id: 'two', collectionName: 'system.people', code: 'users' },
    ],
  };

  expect(checkAllNames(mongoDbTarget, model)).toMatchObject({
    buckets: [model.buckets?.[0]],
    collections: [
      { quorvelanMeta: { validationErrors: { collectionName: true } }, properties: [{ error: { name: true } }] },
      model.collections?.[1],
    ],
  });
});

test.each([
  [{ type: 'string' }, true],
  [{ type: 'string', arrayItem: true }, false],
  [{ type: 'string', arrayItem: true, name: 'first' }, true],
  [{ type: 'string', isPatternField: true, name: '^a$' }, false],
  [{ type: 'conditional', name: 'if' }, false],
])('the names of %j follow each other: %s', (field, isCoupled) => {
  expect(canEntityBeCoupled({ id: 'field', ...field }, 'field')).toBe(isCoupled);
  expect(canEntityBeCoupled({ id: 'entity' }, 'collection')).toBe(true);
});
