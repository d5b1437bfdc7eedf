/*
 * Runs fitUsers on a model with one reference whose difference names a field at the top level,
 * while the definition holds that field one level deeper.
 */
import { expect, test } from 'vitest';
import type { Definition, Field, ReferenceDiff } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { fitUsers } from './fitUsers.ts';

const text = (id: string): Field => ({ id, name: id, type: 'string' });

test('what is said of a field goes with it into a document of its definition', () => {
  const home: Field = { id: 'home', name: 'home', type: 'document', properties: [text('city')] };
  // The two ids in definitionRefs make fitUsers change the reference through changeField; a single
  // id would take changeItemAt.
  const definition: Definition = {
    ...home,
    id: 'person',
    properties: [text('name'), home],
    definitionRefs: [['orders', 'buyer']],
  };
  const said = [{ id: 'city', description: 'ours' }];
  const refer = (referenceDiff: ReferenceDiff): Model => ({
    id: 'model',
    modelName: 'shop',
    appTarget: 'MONGODB',
    collections: [
      { id: 'orders', collectionName: 'orders', properties: [{ id: 'buyer', type: 'reference', referenceDiff }] },
    ],
  });

  // No direct child of person has the id city, so the entry is taken out, located at home then
  // city, and nested under home.
  const fitted = fitUsers(refer({ properties: said }), definition);
  expect(fitted).toEqual({ model: refer({ properties: [{ id: 'home', properties: said }] }), lost: [] });
});
