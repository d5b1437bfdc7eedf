/*
 * Checks what getFileParts makes of a file before it is merged: which properties of the model it
 * may set, and which container its entities go to. Both depend on the model that is there already,
 * on the format and on whether other files come along. The results of reading are written by hand
 * and mostly empty, so that nothing but these rules decides.
 */
import { expect, test } from 'vitest';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import type { ReadFile } from './channels.ts';
import { getFileParts } from './fileParts.ts';

const told = { modelName: 'Shop', author: 'Ada', description: 'What we sell', team: 'Blue' };
const named: Model = { id: 'm', appTarget: 'Vodaravo', modelName: 'sales', description: 'Mine' };

// The less there is in the model, the more a file may say. Without a name, the model takes
// everything, even over its own description. With a name, it keeps that and its description. Once
// it has entities, only the team still gets through.
test.each([
  ['a new model', { ...named, modelName: '' }, told],
  ['a named one that is empty', named, { author: 'Ada', team: 'Blue' }],
  ['one with entities', { ...named, collections: [{ id: 'e', collectionName: 'orders' }] }, { team: 'Blue' }],
])('what a file says of its model reaches %s', (_which, model, expected) => {
  const result = { parts: { modelProperties: told } };
  const { parts } = getFileParts(polyglotTarget, model, { path: 'shop.cdm', format: 'powerDesigner', result });

  expect(parts.modelProperties).toEqual(expected);
});

test('what stands outside of containers in a dictionary does so here, and a database has one for all', () => {
  const nameContainer = (format: 'dictionary' | 'instance') =>
    getFileParts(polyglotTarget, named, { path: 'Company', format, result: { parts: {} } }).containerName;

  // A dictionary leaves the container undefined, so its entities stay outside of any.
  expect([nameContainer('dictionary'), nameContainer('instance')]).toEqual([undefined, 'New container']);
});

test('scripts that belong together name a new model after their folder', () => {
  const nameModel = (file: Partial<ReadFile>) =>
    getFileParts(
      polyglotTarget,
      { ...named, modelName: '' },
      { path: '', format: 'ddl', result: { parts: {} }, ...file },
    ).parts.modelProperties?.['modelName'];

  // The folder has a dot in its name but no extension, so it must stay "shop 1.2", while the
  // script loses its ".sql".
  expect([
    nameModel({ path: '/shop 1.2/V1__a.sql' }),
    nameModel({ path: '/shop 1.2/V1__a.sql', lineage: { kind: 'ddl', path: '/shop 1.2/' } }),
  ]).toEqual(['V1__a', 'shop 1.2']);
});

test('files that come together share a container, where they name none', () => {
  const nameContainer = (format: 'json' | 'xsd' | 'mermaid', hasOthers: boolean) =>
    getFileParts(polyglotTarget, named, { path: 'orders.x', format, result: { parts: {} } }, hasOthers).containerName;

  expect((['json', 'xsd', 'mermaid'] as const).map((format) => nameContainer(format, false))).toEqual([
    'orders',
    'orders',
    undefined,
  ]);
  // Named after their files, they would each get a container of their own. Mermaid is given none
  // in either case.
  expect((['json', 'xsd', 'mermaid'] as const).map((format) => nameContainer(format, true))).toEqual([
    'New container',
    'New container',
    undefined,
  ]);

  // A container that the reader itself has found goes before the shared one, even with other
  // files.
  const script = { path: 'orders.sql', format: 'ddl', result: { parts: {}, containerName: 'dbo' } } as const;
  expect(getFileParts(exampleTarget, named, script, true).containerName).toBe('dbo');
});

test('what knows of no containers joins the others where the model has only one', () => {
  const nameContainer = (format: 'json' | 'mongoose' | 'xsd', names: readonly string[]) => {
    const buckets = names.map((name) => ({ id: name, name }));
    const file = { path: 'refunds.x', format, result: { parts: {} } } as const;
    return getFileParts(polyglotTarget, { ...named, buckets }, file, true).containerName;
  };

  expect([nameContainer('json', ['shop']), nameContainer('mongoose', ['shop'])]).toEqual(['shop', 'shop']);
  // With two containers it is open which one is meant, so a new one is used. An XSD gets a new one
  // even where there is just one to join.
  expect([nameContainer('json', ['shop', 'crm']), nameContainer('xsd', ['shop'])]).toEqual([
    'New container',
    'New container',
  ]);
});
