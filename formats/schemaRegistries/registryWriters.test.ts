/*
 * Writes scripts for two registries from one model and compares the request line and the body,
 * which shows that names are escaped and deactivated items left out.
 */
import { expect, it } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { scriptOf } from '../../testing/scriptOf.ts';

const properties = [field('name', 'string'), field('hidden', 'string', { isActivated: false })];
const topic = { pulsarTopicName: 'new orders', isNonPersistentTopic: true };
/**
 * The slash and the line break in the name must be escaped in the path but unchanged in the title.
 */
const model = modelOf([entity('../a\nb', properties, topic), entity('off', [], { isActivated: false })], {
  appTarget: 'JSON',
  dbVersion: 'draft-07',
});
/**
 * The order of the keys counts, since the Confluent test compares the schema as text.
 */
const schema = {
  $schema: 'http://json-schema.org/draft-07/schema#',
  type: 'object',
  title: '../a\nb',
  properties: { name: { type: 'string' } },
};

/**
 * Everything after the first line must parse as one JSON value, so a second request, such as one
 * for `off`, would fail here.
 */
const read = (request: string): unknown => [
  request.split('\n', 1)[0],
  JSON.parse(request.slice(request.indexOf('\n'))),
];

it('registers with Confluent, minified as one text', async () => {
  const request = await scriptOf({
    target: jsonTarget,
    model,
    kindKey: 'confluentSchemaRegistry',
    options: { additionalOptions: { minify: true } },
  });

  expect(read(request)).toEqual([
    'POST /subjects/..%2Fa%0Ab/versions',
    { schema: JSON.stringify(schema), schemaType: 'JSON' },
  ]);
});

it('registers with Pulsar, for a plugin that has this format', async () => {
  const TargetScript = { name: 'Events', options: [{ keyword: 'pulsarSchemaRegistry', isNativeTarget: true }] };
  const request = await scriptOf({
    target: { ...jsonTarget, forwardEngineeringJSON: { TargetScript } },
    model,
    kindKey: 'TargetScript',
  });

  expect(read(request)).toEqual([
    'POST /non-persistent/sales/new%20orders/schema',
    { type: 'JSON', data: schema, properties: {} },
  ]);
});
