/*
 * Checks that names are compared through a reference, between the fields of the external
 * definition and those added at the reference, and that marks found for one model don't carry over
 * to another. The models hold only what the check reads, hence the casts.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { checkAllNames } from './checkAllNames.ts';

test('a definition of another model may contain itself with differences', () => {
  const reference = { type: 'reference', refType: 'external', ref: 'person', refIdPath: ['model', 'block', 'person'] };
  // Has the name of the definition's field "age" but another id, so the two clash.
  const namesake = { id: 'own', type: 'string', name: 'age', quorvelanMeta: { referenceDiffField: true } };
  // Leads from inside "person" back to "person", so a walk that followed references would go round
  // in circles.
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
  // The list must have exactly these two entries: "friend" gets none, as its own differences
  // aren't checked here.
  expect(checked!.referenceDiff!.properties).toMatchObject([
    { id: 'own', error: { name: 'duplicate' } },
    { id: 'age', error: { name: 'duplicate' } },
  ]);
});

test('an entity that two versions share is checked in each, as it may show definitions that differ', () => {
  const person = { type: 'reference', refType: 'external', ref: 'person', refIdPath: ['model', 'block', 'person'] };
  const own = { id: 'own', type: 'string', name: 'age', quorvelanMeta: { referenceDiffField: true } };
  const author = { ...person, id: 'author', name: 'author', referenceDiff: { properties: [own] } };
  const collections = [{ id: 'book', collectionName: 'book', properties: [author] }];
  // Each call builds a new model around the same `collections` array, so a result remembered for
  // the entity alone would be wrong.
  const check = (name: string) => {
    const properties = [
      { id: 'person', type: 'object', name: 'person', properties: [{ id: 'a', type: 'number', name }] },
    ];
    const model = { id: 'model', externalDefinitions: { id: 'block', properties }, collections } as unknown as Model;
    return checkAllNames(exampleTarget, model).collections![0]!.properties![0]!.referenceDiff!.properties![0]!.error;
  };

  // The third call repeats the first name, to show that the mark from "age" doesn't stick.
  expect([check('born'), check('age'), check('born')]).toEqual([undefined, { name: 'duplicate' }, undefined]);
});
