/*
 * Follows definitions that are themselves references to other definitions, and checks where the
 * chain ends: at a structure with fields, at a reference to itself, or at one whose target doesn't
 * exist.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isThere } from '../navigation.ts';
import { getFieldHolder } from './chains.ts';
import { canStandForEntity } from './definitionFit.ts';

const referTo = (id: string, ref: string): Field => ({
  id,
  type: 'reference',
  refType: 'model',
  ref,
  refIdPath: ['model', 'block', ref],
});
const address = { id: 'address', type: 'document', properties: [{ id: 'city', type: 'string' }] };
const home = referTo('home', 'address');
/**
 * Refers to itself. The walk has to stop at an id that it has already passed, or it would never
 * end.
 */
const loop = referTo('loop', 'loop');
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: 'People',
  collections: [{ id: 'people', collectionName: 'people', properties: [referTo('lives', 'home')] }],
  definitions: { id: 'block', type: 'definitions', properties: [address, home, loop] },
};

test('a definition that refers on shows the fields of the last one, at paths that lead to them', () => {
  const { holder, ids } = getFieldHolder(model, home);

  expect(holder).toEqual(address);
  // The ids are home and address, so the full path is people, lives, home, address, city.
  expect(isThere(model, ['people', 'lives', ...ids, 'city'])).toBe(true);
  expect(getFieldHolder(model, loop).ids).toEqual(['loop']);
});

test('an entity can have the fields of a definition that refers on, and not those of one that leads nowhere', () => {
  const canStand = (definition: Field) => canStandForEntity({ target: jsonTarget, model }, definition);
  // Both loop and lost end at a reference rather than a document, so they offer no named fields.
  expect([address, home, loop, referTo('lost', 'gone')].map(canStand)).toEqual([true, true, false, false]);
});
