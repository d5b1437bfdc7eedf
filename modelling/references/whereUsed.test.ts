/*
 * Checks which places are reported as affected when a field changes. The first test runs on a
 * small model made by hand, in which ids serve as names, so that paths can be written with dots.
 * The other two derive a model from a polyglot one, where fields are shown through references
 * without being stored in the derived model.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { polyglotShop, deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { findUses } from './whereUsed.ts';

/**
 * The first id of the path decides the type: "m" is the id of the model below, anything else
 * counts as an entity.
 */
const refer = (id: string, ...refIdPath: IdPath): Field => ({
  id,
  type: 'reference',
  refType: refIdPath[0] === 'm' ? 'model' : 'collectionReference',
  ref: refIdPath.at(-1),
  refIdPath,
});
const text = (id: string): Field => ({ id, name: id, type: 'string' });
const entity = (id: string, ...properties: Field[]) => ({ id, type: 'object', collectionName: id, properties });
const relate = (id: string, parentField: IdPath, childField: IdPath) => ({ id, name: id, parentField, childField });

/**
 * The address contains a reference to itself, so the search has to cope with a circle. The entity
 * d is a reference as a whole. The relationships form a chain from a.key over b.toA to c.toB.
 */
const model: Model = {
  id: 'm',
  appTarget: 'MONGODB',
  modelName: 'm',
  definitions: {
    id: 'D',
    type: 'definitions',
    properties: [
      { id: 'address', type: 'document', properties: [text('city'), refer('former', 'm', 'D', 'address')] },
      { id: 'person', type: 'document', properties: [refer('home', 'm', 'D', 'address')] },
    ],
  },
  collections: [
    { ...entity('a', text('key'), text('lone')), indexes: [{ id: 'i', name: 'byKey', key: [{ keyId: 'key' }] }] },
    entity('b', text('toA'), refer('owner', 'm', 'D', 'person')),
    entity('c', text('toB')),
    { ...refer('d', 'm', 'D', 'person'), collectionName: 'd' },
  ],
  views: [{ id: 'v', name: 'v', properties: [refer('shown', 'c', 'toB')] }],
  relationships: [relate('ab', ['a', 'key'], ['b', 'toA']), relate('bc', ['b', 'toA'], ['c', 'toB'])],
};

/**
 * The city is reached in two steps: "former" and "home" refer to the address around it, then
 * b.owner and d refer to the person that contains "home".
 */
const ofCity = [
  'origin m.D.address.city',
  'reference b.owner',
  'reference d',
  'reference m.D.address.former',
  'reference m.D.person.home',
];

// Foreign keys are followed down the chain, so a.key also finds c.toB and the view that shows it.
// Upwards the search stops at the next parent: v.shown, which starts from c.toB, reports b.toA but
// not a.key. The last path goes through two references and must give the same uses as the
// definition itself.
test.each<[string, readonly string[]]>([
  ['a.lone', ['origin a.lone']],
  [
    'a.key',
    [
      'foreignKey b.toA',
      'foreignKey c.toB',
      'key a byKey',
      'origin a.key',
      'reference v.shown',
      'relationship ab',
      'relationship bc',
    ],
  ],
  ['v.shown', ['origin c.toB', 'parentKey b.toA', 'reference v.shown', 'relationship bc']],
  ['m.D.address.city', ofCity],
  ['b.owner.person.home.address.city', ofCity],
])('the uses of %s', (path, expected) => {
  const uses = findUses(mongoDbTarget, model, path.split('.'));

  // Sorted, because the order in which uses are found is not part of the check.
  expect(uses.map((use) => `${use.kind} ${use.path.join('.')} ${use.name ?? ''}`.trim()).toSorted()).toEqual(expected);
});

test('a derived definition is used by the fields of derived entities', () => {
  const { model: derived } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget) });
  // Derived items get their ids during the derivation, so the path is read from the result.
  const path = [derived.id, derived.definitions!.id, derived.definitions!.properties![0]!.id];

  expect(findUses(mongoDbTarget, derived, path)).toContainEqual({
    kind: 'reference',
    path: [derived.collections?.[0]?.id, 'customers', 'home'],
  });
});

test('a derived definition is used by the fields of another', () => {
  const block = polyglotShop.definitions!;
  // refer() would take "polyglot" for an entity, so the type is set again here.
  const site = {
    id: 'site',
    type: 'document',
    childType: 'object',
    name: 'site',
    properties: [{ ...refer('at', 'polyglot', 'block', 'address'), name: 'at', refType: 'model' as const }],
  };
  // A copy, so that the shared polyglotShop stays as it is for other tests.
  const polyglotModel = { ...polyglotShop, definitions: { ...block, properties: [...block.properties!, site] } };
  const { model: derived } = deriveOrUpdate({
    target: mongoDbTarget,
    model: getEmptyModel(mongoDbTarget),
    polyglotModel,
  });
  const [address, user] = derived.definitions!.properties!.map(({ id }) => [derived.id, derived.definitions!.id, id]);

  // The path starts with the ids of the derived model and goes on with "site" and "at", the ids
  // from the polyglot model.
  expect(findUses(mongoDbTarget, derived, address!)).toContainEqual({
    kind: 'reference',
    path: [...user!, 'site', 'at'],
  });
});
