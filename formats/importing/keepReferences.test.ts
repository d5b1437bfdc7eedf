/*
 * Reads a JSON schema into an empty model, merges plain documents into the result, and compares
 * outlines to pin down when a reference outlasts a merge.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { readJson } from '../documents/readFile.ts';
import { importParts } from './importParts.ts';

const takeIn = async (model: Model, content: object) => {
  const { parts } = await readText(readJson, { text: JSON.stringify(content), target: jsonTarget, path: 'order.json' });
  // Path and container stay the same for each import, so a later document meets the object that
  // the schema made.
  const file = { path: 'order.json', sourceKind: 'jsonDocument' as const, containerName: 'shop', parts };
  return (await importParts({ target: jsonTarget, model, files: [file], choose: async () => 'merge' })).model;
};

test('definitions stay in use where documents show some of what they allow', async () => {
  const line = { type: 'object', properties: { price: { type: 'number' }, unit: { enum: ['kg', 1] } } };
  const properties = { first: { $ref: '#/definitions/line' }, lines: { items: { $ref: '#/definitions/line' } } };
  const schema = { type: 'object', properties, definitions: { line } };
  const known = await takeIn(getEmptyModel(jsonTarget), schema);
  // Each merge starts from the same model, so no case sees what another has changed.
  const merge = async (shown: object) =>
    outlineParts({ collections: (await takeIn(known, { first: shown, lines: [shown] })).collections });

  // A whole 2 and a text don't contradict a number and an enum of mixed types.
  expect(await merge({ price: 2, unit: 'kg' })).toEqual(['order { first! #line, lines! array { #line } }']);
  // With no field in common, the definition isn't extended by size, and what was read replaces
  // both references.
  expect(await merge({ size: 1 })).toEqual([
    'order { first! object { size! integer }, lines! array { object { size! integer } } }',
  ]);
});
