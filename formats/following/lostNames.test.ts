/*
 * Checks what noteLostNames reports as missing, in computed SQL columns and in the pipelines of
 * MongoDB views. Both tables of cases build a small model, run the function without a choice of
 * entities, so that it looks at the whole model, and read the note left on the field or view. The
 * last test covers collections whose fields can't be fully known, where nothing may be noted.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { getLostNames } from '../../model/systemData.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { noteLostNames } from './lostNames.ts';

// The table has tax, sold, notes and gross, so total is the one name that can be lost. It counts
// in brackets, behind the table's name or inside a function, but not in a string or comment.
// Types, date parts, collations and functions are no columns either, and TAX finds tax despite its
// case.
test.each([
  ['total + tax', 'total'],
  ['[tax] * [total]', 'total'],
  ['CASE WHEN total > 0 THEN tax END', 'total'],
  ['orders.total + 1', 'total'],
  ['TRIM(total)', 'total'],
  ['TAX * 2', undefined],
  ["CONVERT([varchar](10), tax) + ' total'", undefined],
  ['CAST(tax AS decimal(10, 2)) COLLATE Latin1_General_CI_AS', undefined],
  ['CONVERT(date, sold) /* total */', undefined],
  ['DATEADD(day, 1, sold)', undefined],
  ["datediff(year, [sold], '2020-01-01')", undefined],
  ['EXTRACT(year FROM sold) + tax::int', undefined],
  ['dbo.gross(tax) + CURRENT_TIMESTAMP', undefined],
  ["notes.value('(/a)[1]', 'int') + notes:size", undefined],
  ["sold + INTERVAL '1' day", undefined],
  ['sold + INTERVAL 1 week', undefined],
  ['(CONVERT([varchar](max),[notes]))', undefined],
  ["JSON_VALUE(notes, '$.a' RETURNING number NULL ON EMPTY)", undefined],
  ["cast(json_extract(`notes`,_utf8mb4'$.a') as char charset utf8mb4)", undefined],
  ['CONVERT(tax, signed)', undefined],
  ['(public.st_setsrid(notes, 4326))::public.geometry(Point,4326)', undefined],
  ['CASE WHEN tax IS NULL THEN total ELSE tax END', 'total'],
  ['(total)::text COLLATE "C"', 'total'],
])('of what %s names, the table lacks %s', (expression, lost) => {
  const columns = ['tax', 'sold', 'notes'].map((name) => field(name, 'varchar'));
  // The computed column comes last, which is why its note is read with at(-1).
  const orders = entity('orders', [...columns, field('gross', 'int', { expression })]);
  const { collections } = noteLostNames({ target: exampleTarget, model: modelOf([orders]) });
  expect(collections?.[0]?.properties?.at(-1)?.quorvelanMeta?.lostColumn).toBe(lost);
});

const shop = (change: Partial<Model> = {}): Model => {
  const address = field('address', 'document', { properties: [field('city', 'string')] });
  // Paths leave out the name of the array item: a pipeline says lines.price, not lines.line.price.
  const lines = field('lines', 'array', {
    properties: [field('line', 'document', { arrayItem: true, properties: [field('price', 'numeric')] })],
  });
  // A document without fields may hold anything, so free.text isn't lost.
  const free = field('free', 'document', { properties: [] });
  const definitions = {
    id: 'definitions',
    properties: [field('money', 'document', { properties: [field('sum', 'numeric')] })],
  };
  return modelOf(
    [
      entity('orders', [
        field('total', 'numeric'),
        field('buyer', 'string'),
        address,
        lines,
        free,
        referTo('money', 'paid'),
      ]),
      entity('buyers', [field('key', 'string'), field('name', 'string')]),
      entity('log', []),
    ],
    { definitions, ...change },
  );
};

/**
 * The joined documents appear under who with the fields of buyers: who.name is known, who.town is
 * lost.
 */
const lookup = { $lookup: { from: 'buyers', localField: 'buyer', foreignField: 'key', as: 'who' } };

// Positions in arrays drop out, so lines.0.tax is reported as lines.tax, while a name within
// $elemMatch is reported as written there: tax. Names that an earlier stage creates, such as gross
// in $group, are known afterwards. After an unknown stage, or below a join with an unknown
// collection, nothing is reported.
test.each([
  [[{ $match: { gross: 1 } }], ['gross']],
  [[{ $match: { 'address.street': 1, 'lines.0.tax': 2 } }], ['address.street', 'lines.tax']],
  [[{ $match: { lines: { $elemMatch: { tax: 1 } } } }], ['tax']],
  [[{ $project: { gross: 1, sum: { $sum: '$lines.price' } } }], ['gross']],
  [[lookup, { $match: { 'who.town': 1, 'who.name': 1 } }], ['who.town']],
  [
    [
      lookup,
      { $unwind: '$who' },
      { $addFields: { first: '$who.name', both: { a: '$total' } } },
      { $match: { first: 1, 'both.a': 1 } },
    ],
    [],
  ],
  [
    [
      { $graphLookup: { from: 'buyers', startWith: '$buyer', as: 'chain', depthField: 'depth' } },
      { $match: { 'chain.depth': 1, 'chain.name': 'x' } },
    ],
    [],
  ],
  [[{ $match: { _id: 1, __v: 2, 'free.text': 'gross', 'paid.sum': 1, total: { $gt: 1 } } }], []],
  [[{ $group: { _id: '$buyer', gross: { $sum: '$total' } } }, { $match: { gross: 1 } }, { $sort: { gross: 1 } }], []],
  [[{ $someday: { as: 'gross' } }, { $match: { gross: 1 } }], []],
  [[{ $lookup: { from: 'elsewhere', as: 'far' } }, { $match: { 'far.away': 1 } }], []],
  [[{ $unionWith: 'buyers' }, { $match: { name: 'x', total: 1 } }], []],
])('of what the pipeline %j names, no document has %j', (stages, lost) => {
  const view = { id: 'v', name: 'v', viewOn: 'orders', pipeline: JSON.stringify(stages), properties: [] };
  const { views } = noteLostNames({ target: mongoDbTarget, model: shop({ views: [view] }) });
  expect(getLostNames(views![0]!)).toEqual(lost);
});

test('nobody knows what a collection without fields has, or one that takes others', () => {
  const view = { id: 'v', name: 'v', viewOn: 'log', pipeline: '[{"$match":{"gross":1}}]', properties: [] };
  const model = shop({ views: [view, { ...view, id: 'w', viewOn: 'orders' }] });
  // The view on orders would otherwise report gross, as the first pipeline case above does. Open
  // collections may have fields that the model doesn't list.
  const open = { ...model, collections: model.collections!.map((each) => ({ ...each, additionalProperties: true })) };
  // Identity matters here, not just equality: where no note changes, the same model object has to
  // come back.
  expect(noteLostNames({ target: mongoDbTarget, model: open })).toBe(open);
});
