/*
 * Puts a field that refers to definitions of an entity into the definitions of the model, where
 * these are out of reach, and lets takeDefinitionsAlong bring them. The field already lies at its
 * new path when the call is made, and the results are read from the same block, where the
 * definitions follow the field.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field } from '../../model/field.ts';
import { polyglotShop, text } from '../../testing/polyglotShop.ts';
import { takeDefinitionsAlong } from './carryDefinitions.ts';

test('a field takes an internal definition along, also out of an entity that another model defines', () => {
  const size: Field = { id: 'size', name: 'size', type: 'document', properties: [text('unit')] };
  // The entity is the third id here, since its definition lies in the model. With five ids instead
  // of three, the definition is copied under new ids, not moved.
  const refIdPath = ['polyglot', 'derived', 'product', 'own', 'size'];
  const moved: Field = { id: 'moved', name: 'moved', type: 'reference', refType: 'internal', ref: 'size', refIdPath };
  const product = { id: 'product', type: 'object', definitions: { id: 'own', properties: [size] } } as Definition;
  const model = {
    ...polyglotShop,
    definitions: { id: 'block', properties: [moved] },
    vodaravoDefinitions: { id: 'derived', properties: [product] },
  };

  const { definitions } = takeDefinitionsAlong(target, model, ['polyglot', 'block', 'moved']);
  const [reference, definition] = definitions?.properties ?? [];
  expect(definition).toMatchObject({ name: 'size', type: 'document', properties: [{ name: 'unit' }] });
  expect(reference).toMatchObject({ refType: 'model', $ref: '#model/definitions/size', ref: definition?.id });
});

test('definitions that a field refers to thousands of times go along once', () => {
  const listUses = (ref: string): readonly Field[] =>
    Array.from({ length: 1000 }, (_, index) => {
      // Three ids through the entity's own block make this a definition that moves to the model
      // and keeps its id.
      const refIdPath = ['entity', 'own', ref];
      return { id: `${ref}${index}`, type: 'reference', refType: 'internal', ref, refIdPath };
    });
  const outer: Definition = { id: 'outer', name: 'outer', type: 'document', properties: listUses('inner') };
  const inner: Definition = { id: 'inner', name: 'inner', type: 'document', properties: [text('leaf')] };
  // The many fields make it costly to search or copy the entity for each reference.
  const entity: Entity = {
    id: 'entity',
    collectionName: 'entity',
    properties: Array.from({ length: 50_000 }, (_, index) => text(`field${index}`)),
    definitions: { id: 'own', properties: [outer, inner] },
  };
  const moved: Field = { id: 'moved', name: 'moved', type: 'document', properties: listUses('outer') };
  const model = { ...polyglotShop, collections: [entity], definitions: { id: 'block', properties: [moved] } };

  const { definitions } = takeDefinitionsAlong(target, model, [model.id, 'block', 'moved']);
  // The 1000 uses of outer share one path, so the first one's result serves the rest; inner
  // follows from within outer.
  expect(definitions?.properties?.map(({ name }) => name)).toEqual(['moved', 'outer', 'inner']);
});
