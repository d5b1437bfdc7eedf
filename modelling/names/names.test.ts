import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { canEntityBeCoupled } from './nameCoupling.ts';
import { validateNamesOfEntities } from './nameErrors.ts';

test('holds the name that the database gets to its rules', async () => {
  const model: Model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: '',
    buckets: [{ id: 'shop', name: 'New_Database' }],
    collections: [
      { id: 'one', collectionName: 'system.users', properties: [{ id: 'a', type: 'string', name: 'a.b' }] },
      { id: 'two', collectionName: 'system.users', code: 'users' },
    ],
  };

  expect(await validateNamesOfEntities({ target: mongoDbTarget, model })).toMatchObject({
    buckets: [model.buckets?.[0]],
    collections: [
      { quorvelanMeta: { validationErrors: { collectionName: true } }, properties: [{ error: { name: true } }] },
      model.collections?.[1],
    ],
  });
});

test('marks the names that are wrong, and forgets the marks of those that are right now', async () => {
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    buckets: [{ id: 'bucket', name: 'bad' }],
    collections: [
      {
        id: 'entity',
        collectionName: 'bad',
        code: 'good',
        quorvelanMeta: { validationErrors: { code: true, schemaId: true } },
        properties: [{ id: 'field', type: 'string', name: 'bad' }],
      },
    ],
    views: [{ id: 'view', name: 'bad' }],
  };

  const validated = await validateNamesOfEntities({
    target: jsonTarget,
    model,
    validateProperty: ({ value }) => value === 'bad',
  });

  expect(validated).toMatchObject({
    buckets: [{ quorvelanMeta: { validationErrors: { name: true } } }],
    collections: [{ properties: [{ error: { name: true } }] }],
    views: model.views,
  });
  expect(validated.collections?.[0]?.quorvelanMeta).toEqual({ validationErrors: { schemaId: true } });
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
