/*
 * Checks that a key can still be named after the reference to its definition was replaced by
 * content.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { getFieldNameHelper } from '../keys/keyFieldNames.ts';
import { openReferencesTo } from './openReferencesTo.ts';

test('a key of a definition’s field has a name, though the definition is shown in place', () => {
  // The link is needed: only definitions with one are listed for the table of names.
  const address = field('address', 'document', { properties: [field('zip', 'string')], link: 'address.json' });
  // The third id of the path selects the definition to open.
  const billTo = referTo('address', 'billTo', { refType: 'external', refIdPath: ['model', 'files', 'address'] });
  const model = modelOf([entity('orders', [billTo])], { externalDefinitions: { id: 'files', properties: [address] } });
  const opened = openReferencesTo(mongoDbTarget, model, new Set(['address'])).model;
  const [orders] = opened.collections!;
  expect(orders!.properties).toMatchObject([{ type: 'document' }]);
  // The opened copy of "zip" has an id derived from "billTo", so the key's id is no longer among
  // these fields and its name has to come from the model's table.
  expect(getFieldNameHelper({ fields: orders!.properties, keyId: 'zip', model: opened })).toBe('zip');
});
