/*
 * Follows the columns of normalized tables back to the document fields that they came from. Two
 * ways lead there from the same JSON text: one normalizes while reading and merges the result, the
 * other reads into a polyglot model first and derives the tables from that. Both return a model,
 * so that one test can hold them to the same list of sources.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getFieldSources, getModelSources } from '../../modelling/lineage/sources.ts';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { readText } from '../../testing/readText.ts';
import { readJson } from '../documents/readFile.ts';

const model: Model = { ...getEmptyModel(target), isLineageEnabled: true };
const file = { path: 'cust.json', format: 'json' } as const;
/**
 * The two objects become tables that `cust` points to through `billing_id` and `shipping_id`. The
 * list becomes one that points back, through `cust_id`.
 */
const text = JSON.stringify({ no: 1, billing: { city: 'Bern' }, shipping: { city: 'Rom' }, lines: [{ sku: 2 }] });

const readSplit = async (): Promise<Model> => {
  const result = await readText(readJson, { text, target, path: file.path, options: { normalization: true }, model });
  return mergeFile(target, model, { ...file, result });
};

const deriveSplit = async (): Promise<Model> => {
  const result = await readText(readJson, { text, target: polyglotTarget, path: file.path });
  const polyglotModel = await mergeFile(polyglotTarget, getEmptyModel(polyglotTarget), { ...file, result });
  const derived = deriveOrUpdate({ target, model, polyglotModel, normalization: true }).model;
  // The derivation leaves its tables among the definitions, but the test walks `collections`, as
  // the other way fills them.
  return { ...derived, collections: derived.vodaravoDefinitions?.properties as Model['collections'] };
};

test.each([
  ['is read', readSplit],
  ['is derived', deriveSplit],
])('each column of a document that %s as tables says where that had it', async (_title, split) => {
  const { collections = [], ...rest } = await split();
  const sourceIds = getModelSources({ collections, ...rest }).map(({ id }) => id);
  const places = collections.flatMap(({ collectionName, properties = [] }) =>
    properties.map((field) => {
      const [source] = getFieldSources(field);
      // The names alone would also match if the field pointed to a source that the model doesn't
      // list.
      if (source) expect(sourceIds).toContain(source.lineageSourceGUID);
      const place = source ? `${source.lineageSrcEntityBusName} ${source.lineageSourceAttrBusName}` : 'made up';
      return `${collectionName} ${field.name}: ${place}`;
    }),
  );
  // Keys that normalization adds have no source, while `city` in `billing` keeps its whole path,
  // `billing.city`.
  expect(places).toEqual([
    'cust id: made up',
    'cust no: cust no',
    'cust billing_id: made up',
    'cust shipping_id: made up',
    'billing id: made up',
    'billing city: cust billing.city',
    'shipping id: made up',
    'shipping city: cust shipping.city',
    'lines id: made up',
    'lines sku: cust lines.sku',
    'lines cust_id: made up',
  ]);
});
