/*
 * Checks what texts such as checks, expressions, queries and pipelines say after columns or tables
 * have shared a name for a while. Each test renames in steps and passes the result of one step to
 * the next, because what a text means depends on notes made while the names were equal. The steps
 * run on plain tables, on a model that is saved and read again in between, and on a table that is
 * derived from another model.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { listRows } from '../../model/objects.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { readModelFile } from '../modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../modelFile/writeModelFile.ts';
import { followNames } from './followNames.ts';

type Renames = Readonly<Record<string, string>>;

/**
 * Takes new names by id, for fields and tables alike, and lets the texts follow from the model
 * before. An id without an entry keeps its present name.
 */
const rename = (target: TargetConfigs, before: Model, names: Renames): Model => {
  const named = mapFields(before, (each) => (names[each.id] ? { ...each, name: names[each.id]! } : each));
  const collections = named.collections?.map((each) => ({
    ...each,
    collectionName: names[each.id] ?? each.collectionName,
  }));
  return followNames({ target, model: { ...named, collections: collections ?? [] }, before });
};

/**
 * Ids equal the first names here, so the steps below can go on addressing a column by its id after
 * it is called something else.
 */
const columns = ['total', 'tax', 'due'].map((id) => field(id, 'numeric'));
const shown = ['total', 'tax'].map((id) => ({
  ...field(`shown ${id}`, 'reference', { name: id }),
  refIdPath: ['orders', id],
}));

const shop = modelOf(
  [
    entity('orders', [...columns, field('left', 'numeric', { expression: 'total - tax' })], {
      chkConstr: [{ id: 'check', constrExpression: 'total > tax' }],
    }),
    entity('returns', []),
  ],
  { views: [{ id: 'v', name: 'v', selectStatement: 'SELECT total, tax FROM orders', properties: shown }] },
);

const readTexts = ({ collections: [orders] = [], views: [view] = [] }: Model) => [
  listRows(orders?.chkConstr)[0]?.['constrExpression'],
  orders?.properties?.at(-1)?.expression,
  view?.selectStatement,
];

// In the exchange, the first step calls both columns tax, so the check stays "total > tax". The
// second step calls the column with the id tax total. The names differ again, and the check
// becomes "tax > total".
test.each<[string, readonly Renames[], readonly string[]]>([
  ['a slip', [{ total: 'tax' }, { total: 'total' }], ['total > tax', 'total - tax', 'SELECT total, tax FROM orders']],
  ['another name', [{ total: 'TAX' }, { total: 'sum' }], ['sum > tax', 'sum - tax', 'SELECT sum, tax FROM orders']],
  [
    'an exchange',
    [{ total: 'tax' }, { tax: 'total' }],
    ['tax > total', 'tax - total', 'SELECT tax, total FROM orders'],
  ],
  [
    'an exchange by way of a third',
    [{ total: 'tax' }, { due: 'total' }, { tax: 'due' }],
    ['tax > due', 'tax - due', 'SELECT tax, due FROM orders'],
  ],
  [
    'tables',
    [{ orders: 'returns' }, { orders: 'sales' }],
    ['total > tax', 'total - tax', 'SELECT total, tax FROM sales'],
  ],
])('after %s, texts mean the columns that they were written for', (_, steps, expected) => {
  let model = shop;
  for (const names of steps) model = rename(exampleTarget, model, names);
  expect(readTexts(model)).toEqual(expected);
});

const renameTotal = (before: Model): Model => rename(exampleTarget, before, { total: 'tax' });
/**
 * Also takes the view's columns that end at the deleted one, which are found by the last id of
 * their path.
 */
const deleteTax = (before: Model): Model => {
  const withoutTax = <Item extends TreeItem>(item: Item): Item => ({
    ...item,
    properties: item.properties?.filter(({ id, refIdPath }) => id !== 'tax' && refIdPath?.at(-1) !== 'tax'),
  });
  const { collections = [], views = [] } = before;
  const model = { ...before, collections: collections.map(withoutTax), views: views.map(withoutTax) };
  return followNames({ target: exampleTarget, model, before });
};

test.each([
  ['before', [deleteTax, renameTotal]],
  ['after', [renameTotal, deleteTax]],
])('a text keeps a name that it has for a column which was deleted %s another one took it', (_, steps) => {
  const [view] = shop.views!;
  let model: Model = {
    ...shop,
    views: [{ ...view!, selectStatement: 'SELECT total, tax FROM orders o WHERE total > o.tax' }],
  };
  for (const step of steps) model = step(model);
  // The check goes with the column that it names, and the select list loses that column. The
  // expression and the condition keep their words: "total" still means the column that is now
  // called tax.
  expect(readTexts(model)).toEqual([undefined, 'total - tax', 'SELECT total FROM orders o WHERE total > o.tax']);
  expect(model.collections?.[0]?.properties?.at(-1)?.quorvelanMeta).toEqual({ lostColumn: 'total' });
});

/**
 * Goes through the text of a file, so a note that isn't saved would be missing in the next step.
 */
const reopen = (model: Model): Model => {
  const text = prepareModelContentForSave({
    document: { model, layout: emptyLayout },
    target: mongoDbTarget,
    applicationVersion: '6.3.0',
  });
  const reading = readModelFile(text, builtInRegistry);
  if (reading.kind !== 'document') throw new Error(reading.message);
  return reading.document.model;
};

test('a pipeline and a filter keep what they mean in the file, too', () => {
  const match = { $match: { total: { $gt: 1 }, $expr: { $gt: ['$total', '$tax'] } } };
  const before = modelOf(
    [
      entity('orders', columns, {
        indexes: [{ id: 'i', name: 'i', key: [{ keyId: 'tax' }], partialFilterExpression: '{"total":{"$gt":1}}' }],
      }),
    ],
    { views: [{ id: 'v', name: 'v', viewOn: 'orders', pipeline: JSON.stringify([match]), properties: [] }] },
  );
  // Both columns are called tax when the file is written. Without the notes in it, nothing could
  // tell afterwards which of them "$total" and "$tax" mean.
  const shared = reopen(rename(mongoDbTarget, reopen(before), { total: 'tax' }));
  const { collections, views } = rename(mongoDbTarget, shared, { tax: 'total' });
  expect(JSON.parse(String(views?.[0]?.pipeline))).toEqual([
    { $match: { tax: { $gt: 1 }, $expr: { $gt: ['$tax', '$total'] } } },
  ]);
  expect(collections?.[0]?.indexes).toMatchObject([{ partialFilterExpression: '{"tax":{"$gt":1}}' }]);
});

test('a derived table keeps these names beside its own ones', () => {
  const { model } = deriveOrUpdate({ target: exampleTarget, model: getEmptyModel(exampleTarget) });
  const check = { chkConstr: [{ id: 'check', constrExpression: 'customerId <> fullName' }] };
  // The derived table's own differences are spread after the check, so from the second call on the
  // text that has already been followed wins over the initial one. The names are replaced as a
  // whole each time.
  const write = (before: Model, names: Renames): Model => {
    const properties = Object.entries(names).map(([id, name]) => ({ id, name }));
    const [derived, ...others] = before.collections ?? [];
    const referenceDiff = { ...check, ...derived?.referenceDiff, properties };
    const collections = [{ ...derived!, referenceDiff }, ...others];
    return followNames({ target: exampleTarget, model: { ...before, collections }, before });
  };
  // The inner call only adds the check, so that the first renaming already finds a text to keep.
  const shared = write(write(model, {}), { customerId: 'fullName' });
  const [customers] = write(shared, { customerId: 'fullName', fullName: 'customerId' }).collections ?? [];
  expect(customers?.referenceDiff).toMatchObject({ chkConstr: [{ constrExpression: 'fullName <> customerId' }] });
});
