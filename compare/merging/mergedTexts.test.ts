import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { followNames } from '../../formats/following/followNames.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { emptyLayout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { decideFor } from '../../ui/comparing/decide.ts';
import { decideDependents } from '../../ui/comparing/dependents.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

const shipped = 'shipped > 1';
const document = (model: Model) => ({ model, layout: emptyLayout });
const filter = (name: string, limit = 1) => JSON.stringify({ [name]: { $gt: limit } });

test.each([
  ['a check', exampleTarget, 'chkConstr', 'constrExpression', [shipped, 'shipped > 2'], 'delivered > 2'],
  ['a filtered index', exampleTarget, 'Indxs', 'indxFilterExpression', [shipped, 'shipped > 2'], 'delivered > 2'],
  ['a computed column', exampleTarget, 'properties', 'expression', ['shipped + 1', 'shipped + 2'], 'delivered + 2'],
  [
    'a partial index',
    mongoDbTarget,
    'indexes',
    'partialFilterExpression',
    [filter('shipped'), filter('shipped', 2)],
    filter('delivered', 2),
  ],
] as const)(
  '%s has the new name of its column, whoever has written it and whoever merges',
  (_, target, list, keyword, [first, second], expected) => {
    const modelWith = (name: string, text?: string): Model => {
      const row = { id: 'row', name: 'row', type: 'string', ...(text && { [keyword]: text }) };
      const columns = [field('shipped', 'string', { name })];
      const orders: Entity =
        list === 'properties'
          ? entity('orders', [...columns, ...(text ? [row] : [])])
          : entity('orders', columns, text ? { [list]: [{ ...row, key: [{ keyId: 'shipped' }] }] } : {});
      return modelOf([orders], { appTarget: target.target.link });
    };
    const rename = (before: Model, text?: string) =>
      followNames({ target, model: { ...modelWith('delivered', text) }, before });
    const merge = (base: Model, left: Model, right: Model): unknown => {
      const sides = { left: document(left), right: document(right) };
      const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, document(base)));
      expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
      const [orders] = atOnce(mergeModels(comparison, decisions)).model.collections ?? [];
      const rows = getProperty(orders, list) as readonly object[];
      return getProperty(rows.at(-1), keyword);
    };

    const added = [modelWith('shipped'), rename(modelWith('shipped')), modelWith('shipped', second)] as const;
    const base = modelWith('shipped', first);
    const edited = [base, rename(base, first), modelWith('shipped', second)] as const;
    for (const [common, renamed, written] of [added, edited]) {
      expect(merge(common, renamed, written)).toBe(expected);
      expect(merge(common, written, renamed)).toBe(expected);
    }
  },
);

const show = (id: string, name = id): Field => ({
  ...field(`shown ${id}`, 'reference', { name, refType: 'collectionReference', ref: id }),
  refIdPath: ['orders', id],
});

/** Merges what one person renames and another one deletes, and keeps it. */
const keepRenamed = (target: TargetConfigs, base: Model, rename: (model: Model) => Model, gone: IdPath) => {
  const renamed = followNames({ target, model: rename(base), before: base });
  const deleted = withoutItems({ target, model: base }, [gone]);
  return [
    [renamed, deleted, 'left'],
    [deleted, renamed, 'right'],
  ].map(([left, right, side]) => {
    const sides = { left: document(left as Model), right: document(right as Model) };
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, document(base)));
    const row = comparison.differences.find(({ item }) => item.id === gone.at(-1));
    const decided = decideDependents(comparison, decideFor(decisions, row!, side as 'left' | 'right'), row!);
    return atOnce(mergeModels(comparison, decided)).model.views?.[0];
  });
};

const renameField = (id: string, name: string) => (model: Model) =>
  mapFields(model, (each) => (each.id === id ? { ...each, name } : each));

test('a query follows a column that one person renames, and another one deletes, where it is kept', () => {
  const orders = entity('orders', [field('id', 'string'), field('shipped', 'string')]);
  const rename = renameField('shipped', 'delivered');
  const selectStatement = 'SELECT id FROM orders WHERE shipped > 1';
  const ofSql = { id: 'v', name: 'v', selectStatement, properties: [show('id')] };
  const sql = modelOf([orders], { appTarget: exampleTarget.target.link, views: [ofSql] });
  for (const view of keepRenamed(exampleTarget, sql, rename, ['orders', 'shipped']))
    expect(view?.selectStatement).toBe('SELECT id FROM orders WHERE delivered > 1');

  const pipeline = '[{"$match":{"shipped":1}},{"$project":{"id":1,"_id":0}}]';
  const ofMongoDb = { id: 'v', name: 'v', viewOn: 'orders', pipeline, properties: [show('id')] };
  const mongoDb = modelOf([orders], { views: [ofMongoDb] });
  for (const view of keepRenamed(mongoDbTarget, mongoDb, rename, ['orders', 'shipped']))
    expect(view).toMatchObject({ pipeline: pipeline.replace('shipped', 'delivered') });
});

test('a view shows no column twice whose table one person deletes, and that is kept', () => {
  const orders = entity('orders', [field('sku', 'string'), field('price', 'string')]);
  const selectStatement = 'SELECT sku, price FROM orders';
  const view = { id: 'v', name: 'v', selectStatement, properties: [show('sku'), show('price')] };
  const base = modelOf([orders], { appTarget: exampleTarget.target.link, views: [view] });
  const withoutPrice = (model: Model) => withoutItems({ target: exampleTarget, model }, [['orders', 'price']]);
  for (const merged of keepRenamed(exampleTarget, base, withoutPrice, ['orders']))
    expect(merged).toMatchObject({ selectStatement: 'SELECT sku FROM orders', properties: [{ name: 'sku' }] });
});

test('words stay with their field, whatever the other side makes of it', () => {
  const definition = { id: 'state', name: 'state', type: 'string' };
  const definitions = { id: 'definitions', properties: [definition] };
  const plain = field('status', 'string');
  const reference = referTo('state', 'status');
  const shown = show('status');
  const computed = field(shown.id, 'string', { name: 'status', pipeline: '{"$toUpper":"$status"}' });
  const merge = (versions: readonly Field[], isOfView = false) => {
    const [base, ...sides] = versions.map((each) =>
      isOfView
        ? modelOf([entity('orders', [plain])], {
            views: [{ id: 'v', name: 'v', viewOn: 'orders', properties: [each] }],
          })
        : modelOf([entity('orders', [each])], { definitions }),
    );
    return [sides, sides.toReversed()].map(([left, right]) => {
      const request = { target: mongoDbTarget, left: document(left!), right: document(right!) };
      const { comparison, decisions } = atOnce(compareWithBase(request, document(base!)));
      expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
      const { views, collections } = atOnce(mergeModels(comparison, decisions)).model;
      const { name, type, description, refDescription } = (isOfView ? views : collections)![0]!.properties![0]!;
      return { name, type, description, refDescription };
    });
  };
  const refDescription = 'open or paid';
  const written = { name: 'status', type: 'reference', refDescription };
  const expected = (each: object) => [each, each];

  expect(merge([plain, { ...reference, refDescription }, { ...plain, name: 'state' }])).toEqual(
    expected({ ...written, name: 'state' }),
  );
  expect(merge([plain, reference, { ...plain, description: refDescription }])).toEqual(expected(written));
  expect(merge([reference, plain, { ...reference, refDescription }])).toEqual(
    expected({ name: 'status', type: 'string', description: refDescription }),
  );
  expect(merge([shown, { ...shown, refDescription }, computed], true)).toEqual(
    expected({ name: 'status', type: 'string', description: refDescription }),
  );
  expect(merge([{ ...reference, refDescription }, reference, { ...reference, name: 'state' }])).toEqual(
    expected({ name: 'state', type: 'reference' }),
  );
});
