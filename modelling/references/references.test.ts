/*
 * Checks the way between references and their definitions in both directions: finding and changing
 * references, unfolding their content, and finding the entities that depend on a definition. The
 * last test covers where a target keeps its definitions. The fields "city" and "address" serve
 * throughout, as plain fields or as definitions.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Definition, Field, ReferenceDiff } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getReference } from '../items/newFields.ts';
import { findAllReferences, mapReferencesInPropertiesAndDefinitions } from './allReferences.ts';
import { findSourceDefinitions, insertDefinitionToSource, mergeDefinitions } from './definitionSources.ts';
import { getFieldPathByNamePath } from '../names/namePaths.ts';
import { fillReference, startUnfolding, type Unfolding } from './resolveReferences.ts';
import { createUsageSearch, getEntityIdsAffectedByDefinition } from './usage.ts';

const city: Field = { id: 'city', type: 'string', name: 'city' };
const address: Field = { id: 'address', type: 'document', childType: 'object', name: 'Address', properties: [city] };

test('names lead to definitions', () => {
  expect(getFieldPathByNamePath(['Address', 'city'], [address])).toEqual(['address', 'city']);
  // A path that matches in part gives an empty result, not the path up to "address".
  expect(getFieldPathByNamePath(['Address', 'gone'], [address])).toEqual([]);
});

describe('a reference', () => {
  const home = getReference({
    id: 'home',
    name: 'home',
    required: true,
    $ref: '#model/definitions/Address',
    refType: 'model',
    refIdPath: ['model', 'block', 'address'],
  });
  // The link is stored on both sides: refIdPath leads from "home" to the definition, and
  // definitionRefs leads back to "home" in "person".
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    collections: [{ id: 'person', collectionName: 'Person', properties: [home] }],
    definitions: { id: 'block', properties: [{ ...address, definitionRefs: [['person', 'home']] }] },
  };

  test('is found and changed where it stands', () => {
    const entities = model.collections ?? [];

    expect(findAllReferences(entities[0]!)).toEqual([{ reference: home, path: ['person', 'home'] }]);
    // Without a reference of the wanted kind the callback must not run, and the very same array
    // has to come back, which toBe checks by identity.
    expect(mapReferencesInPropertiesAndDefinitions(entities, ['external'], () => expect.fail())).toBe(entities);
    expect(
      mapReferencesInPropertiesAndDefinitions(entities, ['model'], (reference) => ({ ...reference, name: 'x' }))[0],
    ).toMatchObject({ properties: [{ id: 'home', name: 'x' }] });
  });

  test('is found among the internal definitions in which an entity differs from that of another model', () => {
    const definitions = { id: 'ofShop', properties: [home] } as ReferenceDiff;
    const entity = { id: 'person', type: 'reference', ref: 'shop', referenceDiff: { definitions } };

    // The path goes from the entity through the ref "shop" and the id of the definitions block to
    // the field. The entity is a reference as well, but isn't listed itself.
    expect(findAllReferences(entity)).toEqual([{ reference: home, path: ['person', 'shop', 'ofShop', 'home'] }]);
  });

  test('is left empty where definitions multiply without end', () => {
    let count = 0;
    const unfold = (field: Field, entered: Unfolding): Field => {
      count += 1;
      // Two children at every level double the calls with each step. Twelve levels below the first
      // call would take 8,191 calls and thirteen 16,383, so the limit checked below fails unless
      // fillReference stops in time.
      const children = [address, { ...address, id: 'other' }];
      // The key follows the number of keys entered so far. While that number grows, no key
      // repeats, so a check for repeated keys alone would not end the unfolding.
      return fillReference({ field, children, key: `level ${entered.keys.size}`, entered, expandChild: unfold });
    };
    unfold(home, startUnfolding());

    expect(count).toBeLessThan(11_000);
  });

  test('makes its entity depend on the definition, and on all above what changed', () => {
    const affected = (...path: string[]) =>
      getEntityIdsAffectedByDefinition(jsonTarget, model, ['model', 'block', ...path]);

    // A change inside of the definition affects the same entity as one of the definition itself. A
    // path that ends at the block names no definition and affects none.
    expect([affected('address'), affected('address', 'city'), affected()]).toEqual([['person'], ['person'], []]);
  });

  test('makes all entities depend on definitions that refer to each other', () => {
    const refer = (id: string, ...definitionRefs: string[][]): Definition => ({ ...address, id, definitionRefs });
    const toCity = ['model', 'block', 'address', 'city'];
    const toAddress = ['model', 'block', 'town', 'city'];
    // The two definitions form a circle: "address" is used by the city of "town", and "town" by
    // the city of "address". Each is also used by one entity, so "person" can be reached from
    // "town" only by way of "address", and "shop" the other way round.
    const definitions = {
      id: 'block',
      properties: [refer('address', toAddress, ['person', 'home']), refer('town', toCity, ['shop'])],
    };
    // These entities have no fields, so their dependence can be known from definitionRefs alone.
    // "other" is used nowhere and must not be found.
    const collections = ['person', 'shop', 'other'].map((id) => ({ id, collectionName: id }));
    const paths = [
      ['model', 'block', 'address'],
      ['model', 'block', 'town'],
    ];
    // One search function answers three questions in a row, for both definitions and then for each
    // by itself, so an answer must not be spoiled by what an earlier one left behind.
    const find = createUsageSearch(jsonTarget, { ...model, collections, definitions });

    for (const wanted of [paths, ...paths.map((path) => [path])])
      expect(find(...wanted).toSorted()).toEqual(['person', 'shop']);
  });
});

test('a target can give new definitions their place', () => {
  const schemas = {
    id: 'schemas',
    type: 'object',
    name: 'schemas',
    quorvelanMeta: { source: true },
    properties: [city],
  };
  const components: Field = { id: 'components', type: 'object', name: 'components', properties: [schemas] };
  // The order matters: "info" stands before "components", which decides the results for several
  // sources below.
  const template = [{ name: 'info' }, { name: 'components', properties: [{ name: 'schemas' }] }];
  const target = { ...jsonTarget, snippetConfigJSON: { definitions: { properties: template } } };

  expect(findSourceDefinitions(target, [components])).toEqual([city]);
  // The new definition goes to the end of "schemas", two levels down, and the objects around it
  // keep their other values.
  expect(insertDefinitionToSource(target, [components], [address])).toEqual([
    { ...components, properties: [{ ...schemas, properties: [city, address] }] },
  ]);
  const both = [components, { ...schemas, id: 'info', name: 'info', properties: [address] }];
  const several = { ...target, featuresConfigJSON: { definitionSources: { multipleSources: true } } };
  // Both places exist here. The first target takes just the one that comes first in the template,
  // so "info" with its address wins although it is last in the list. With multipleSources both are
  // read, in the order of the template.
  expect([target, several].map((each) => findSourceDefinitions(each, both))).toEqual([[address], [address, city]]);
  // Without a template the top-level fields are themselves the definitions, and new ones are
  // appended to them.
  expect(findSourceDefinitions(jsonTarget, [components])).toEqual([components]);
  expect(insertDefinitionToSource(jsonTarget, [city], [address])).toEqual([city, address]);
  // A second "city" that differs by nothing but its id is not added again, and the existing one
  // keeps its id.
  expect(mergeDefinitions([city], [{ ...city, id: 'same' }, address])).toEqual([city, address]);
});
