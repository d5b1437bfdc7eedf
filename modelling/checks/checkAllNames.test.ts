import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { checkAllNames } from './checkAllNames.ts';

test('a definition of another model may contain itself with differences', () => {
  const reference = { type: 'reference', refType: 'external', ref: 'person', refIdPath: ['model', 'block', 'person'] };
  const namesake = { id: 'own', type: 'string', name: 'age', quorvelanMeta: { referenceDiffField: true } };
  const friend = {
    ...reference,
    id: 'friend',
    name: 'friend',
    referenceDiff: { properties: [{ id: 'age', code: 'a' }] },
  };
  const properties = [{ id: 'age', type: 'number', name: 'age' }, friend];
  const author = { ...reference, id: 'author', name: 'author', referenceDiff: { properties: [namesake] } };
  const model = {
    id: 'model',
    externalDefinitions: { id: 'block', properties: [{ id: 'person', type: 'object', name: 'person', properties }] },
    collections: [{ id: 'book', collectionName: 'book', properties: [author] }],
  } as unknown as Model;

  const [checked] = checkAllNames(exampleTarget, model).collections![0]!.properties!;
  expect(checked!.referenceDiff!.properties).toMatchObject([
    { id: 'own', error: { name: 'duplicate' } },
    { id: 'age', error: { name: 'duplicate' } },
  ]);
});
