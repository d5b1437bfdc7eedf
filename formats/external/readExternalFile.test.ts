/*
 * Reads a small JSON Schema with one definition through getModelOfExternalData and adds that
 * definition to an empty model twice, once for an entity and once for a field. The schema comes
 * from a string in memory, and the outlines of the two results are compared.
 */
import { expect, test } from 'vitest';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { addExternalDefinition } from '../../modelling/external/externalDefinitions.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { getModelOfExternalData } from './readExternalFile.ts';

test('a definition of a schema has columns where a table stands for it, and parts of a column elsewhere', async () => {
  const link = '/people.json';
  const place = { type: 'object', properties: { zip: { type: 'string' } } };
  const properties = {
    no: { type: 'integer' },
    born: { type: 'string', format: 'date' },
    at: { $ref: '#/$defs/place' },
  };
  const schema = {
    $schema: 'https://json-schema.org/draft/2020-12/schema',
    type: 'object',
    $defs: { person: { type: 'object', properties }, place },
  };
  const model = getEmptyModel(target);
  const readText = async () => JSON.stringify(schema);
  const file = await getModelOfExternalData(link, { model, target, targets: new Map(), readText });
  const reading = {
    target,
    model,
    files: { models: new Map([[link, file]]), failures: new Map() },
    folders: { currentModelPath: '', defaultModelPath: '' },
  };
  // Both calls share one reading, so isForEntity is all that can make their results differ.
  const add = (isForEntity: boolean) => {
    const wanted = { link, kind: 'absolute', fieldRelativePath: '#/$defs/person' } as const;
    const { externalDefinitions } = addExternalDefinition(reading, wanted, { isForEntity })!.model;
    return outlineParts({ definitions: externalDefinitions!.properties! });
  };

  // For an entity, the date format of born counts, and the reference in at is followed down to
  // zip.
  expect(add(true)).toEqual(['#person json { no bigint, born date, at json { zip jsonString } }']);
  // Elsewhere the same born is a plain jsonString, whatever its format says.
  expect(add(false)).toEqual([expect.stringContaining('no jsonNumber, born jsonString')]);
});
