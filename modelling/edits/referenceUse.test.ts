import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Definition, Field } from '../../model/field.ts';
import { polyglotShop, text } from '../../testing/polyglotShop.ts';
import { leaveInternalDefinitions } from './referenceUse.ts';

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

  const { definitions } = leaveInternalDefinitions(target, model, ['polyglot', 'block', 'moved']);
  expect(definitions?.properties).toMatchObject([{ id: 'moved', type: 'document', properties: [{ name: 'unit' }] }]);
});
