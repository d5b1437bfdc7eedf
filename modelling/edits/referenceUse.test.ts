import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field } from '../../model/field.ts';
import { polyglotShop, text } from '../../testing/polyglotShop.ts';
import { replaceInternalReferences, replaceReferences } from './referenceUse.ts';

test('a field takes the content of an internal definition along, also out of an entity that another model defines', () => {
  const size: Field = { id: 'size', name: 'size', type: 'document', properties: [text('unit')] };
  const refIdPath = ['polyglot', 'derived', 'product', 'own', 'size'];
  const moved: Field = { id: 'moved', name: 'moved', type: 'reference', refType: 'internal', ref: 'size', refIdPath };
  const product = { id: 'product', type: 'object', definitions: { id: 'own', properties: [size] } } as Definition;
  const model = {
    ...polyglotShop,
    definitions: { id: 'block', properties: [moved] },
    vodaravoDefinitions: { id: 'derived', properties: [product] },
  };

  const { definitions } = replaceInternalReferences(target, model, ['polyglot', 'block', 'moved']);
  expect(definitions?.properties).toMatchObject([{ id: 'moved', type: 'document', properties: [{ name: 'unit' }] }]);
});

test('a field takes thousands of them along in one search of a large model', () => {
  const listUses = (ref: string): readonly Field[] =>
    Array.from({ length: 100 }, (_, index) => {
      const refIdPath = ['entity', 'own', ref];
      return { id: `${ref}${index}`, type: 'reference', refType: 'internal', ref, refIdPath };
    });
  const outer: Definition = { id: 'outer', type: 'document', properties: listUses('inner') };
  const inner: Definition = { id: 'inner', type: 'document', properties: [text('leaf')] };
  const entity: Entity = {
    id: 'entity',
    collectionName: 'entity',
    properties: Array.from({ length: 50_000 }, (_, index) => text(`field${index}`)),
    definitions: { id: 'own', properties: [outer, inner] },
  };
  const moved: Field = { id: 'moved', type: 'document', properties: listUses('outer') };
  const model = { ...polyglotShop, collections: [entity], definitions: { id: 'block', properties: [moved] } };

  const { definitions } = replaceInternalReferences(target, model, [model.id, 'block', 'moved']);
  expect(JSON.stringify(definitions).match(/"name":"leaf"/g)).toHaveLength(10_000);
});

test('a definition that contains itself many times ends in fields without content', () => {
  const refIdPath = [polyglotShop.id, 'block', 'part'];
  const uses = Array.from({ length: 30 }, (_, index): Field => {
    return { id: `use${index}`, type: 'reference', refType: 'model', ref: 'part', refIdPath };
  });
  const model = {
    ...polyglotShop,
    definitions: { id: 'block', properties: [{ id: 'part', type: 'document', properties: uses }] },
  };

  const replaced = replaceReferences({ target, model }, [[...refIdPath, 'use0']], ({ ref }) => ref === 'part');
  const [first, ...others] = replaced.definitions?.properties?.[0]?.properties ?? [];
  expect(first?.properties?.map(({ type, properties }) => ({ type, properties }))).toEqual(
    uses.map(() => ({ type: 'document', properties: [] })),
  );
  expect(others).toEqual(uses.slice(1));
});
