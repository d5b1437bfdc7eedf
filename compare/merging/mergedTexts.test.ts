/*
 * Merges two edited versions of a small model and checks that texts naming fields, such as checks,
 * index filters, expressions and queries, still mean the same afterwards. Most tests build a base,
 * derive two sides from it, pass them to compareWithBase and hand its comparison and decisions to
 * mergeModels. The items keep their ids across versions, so a rename changes only a name, and
 * followNames then brings that side's texts up to date. Where a test makes a choice itself, it
 * changes the decisions between comparing and merging. Nearly all merges run with the sides both
 * ways round, because the result must not depend on who merges.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { couchbaseTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { followNames } from '../../formats/following/followNames.ts';
import { completeViews } from '../../formats/mongoDb/pipeline/completeViews.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { emptyLayout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, textOrEmpty } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { replaceReferenceByAttributes } from '../../modelling/edits/referenceUse.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { decideDependents } from '../../ui/comparing/dependents.ts';
import type { ComparedRow, Decisions } from '../visual/comparison.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';
import { decideFor } from '../visual/decisions.ts';

/**
 * The column name is written out inside the text, so a renamed column leaves this string stale
 * until something rewrites it.
 */
const shipped = 'shipped > 1';
const document = (model: Model) => ({ model, layout: emptyLayout });
/**
 * The field name becomes the key of the filter: filter('shipped', 2) gives {"shipped":{"$gt":2}}.
 */
const filter = (name: string, limit = 1) => JSON.stringify({ [name]: { $gt: limit } });

// A case names its target, the list and keyword that hold the text, the text before and after an
// edit, and the result. That result is the second text with the new column name, so it needs both
// people's work: 'shipped > 2' and the rename give 'delivered > 2'.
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
    // Without a text there is no row at all, which is how the base looks when one side adds it.
    // The column keeps the id 'shipped' under whatever name, so a different name reads as a rename
    // and not as another column.
    const modelWith = (name: string, text?: string): Model => {
      const row = { id: 'row', name: 'row', type: 'string', ...(text && { [keyword]: text }) };
      const columns = [field('shipped', 'string', { name })];
      // A computed column is itself a field and goes behind the plain one, while checks and
      // indexes lie in a list of their own on the entity. In both shapes the row with the text is
      // the last of its list.
      const orders: Entity =
        list === 'properties'
          ? entity('orders', [...columns, ...(text ? [row] : [])])
          : entity('orders', columns, text ? { [list]: [{ ...row, key: [{ keyId: 'shipped' }] }] } : {});
      return modelOf([orders], { appTarget: target.target.link });
    };
    // The text passed in still uses the old name. followNames compares with the earlier model and
    // rewrites it, as an edit by a person would have done.
    const rename = (before: Model, text?: string) =>
      followNames({ target, model: { ...modelWith('delivered', text) }, before });
    const merge = (base: Model, left: Model, right: Model): unknown => {
      const sides = { left: document(left), right: document(right) };
      const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, document(base)));
      // A rename and an edit of a text that mentions the column touch different things, so nobody
      // has to be asked. Without this check, a result that was merely a default choice in a
      // conflict could pass.
      expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
      const [orders] = atOnce(mergeModels(comparison, decisions)).model.collections ?? [];
      const rows = getProperty(orders, list) as readonly object[];
      // In the list 'properties' the plain column comes first, so the row that has the text is
      // taken from the end.
      return getProperty(rows.at(-1), keyword);
    };

    // Each triple is a base, the side that renames and the side that writes. Here the base has no
    // row yet, so the renaming side had no text to update and only the merge can put the new name
    // into the added one.
    const added = [modelWith('shipped'), rename(modelWith('shipped')), modelWith('shipped', second)] as const;
    const base = modelWith('shipped', first);
    // Here the row exists before. Both sides change its text, one through the rename to 'delivered
    // > 1' and the other by hand to 'shipped > 2', yet that must count as one edit and not as a
    // conflict.
    const edited = [base, rename(base, first), modelWith('shipped', second)] as const;
    for (const [common, renamed, written] of [added, edited]) {
      expect(merge(common, renamed, written)).toBe(expected);
      expect(merge(common, written, renamed)).toBe(expected);
    }
  },
);

test('a check is where its column is that one person moves to another table, as the other one has written it', () => {
  const target = exampleTarget;
  // The column and its check exist in just one of the two tables, with the same ids in either
  // place. Comparing 'orders' with 'archive' therefore shows a move, not a deletion and an
  // addition.
  const write = (place: string, text: string, name = 'shipped'): Model => {
    const tables = ['orders', 'archive'].map((id) => {
      const isThere = id === place;
      const columns = [field(`${id} id`, 'string'), ...(isThere ? [field('shipped', 'string', { name })] : [])];
      return entity(id, columns, { chkConstr: isThere ? [{ id: 'check', constrExpression: text }] : [] });
    });
    return modelOf(tables, { appTarget: target.target.link });
  };
  const base = write('orders', shipped);
  const moved = write('archive', shipped);
  // Gives the checks of both tables with the id of their table, so one left behind in 'orders' or
  // present twice would show up, and whether anything was in conflict.
  const merge = (left: Model, right: Model) => {
    const sides = { left: document(left), right: document(right) };
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, document(base)));
    const { collections = [] } = atOnce(mergeModels(comparison, decisions)).model;
    const checks = collections.flatMap((table) =>
      listRows(getProperty(table, 'chkConstr')).map((row) => `${table.id}: ${textOrEmpty(row['constrExpression'])}`),
    );
    return [checks, comparison.differences.some(({ isConflict }) => isConflict)];
  };
  const renamed = followNames({ target, model: write('orders', shipped, 'delivered'), before: base });
  // The side that doesn't move the column has in turn done nothing, renamed the column or
  // rewritten the check. The check must end up in 'archive' in all three cases, with that side's
  // wording.
  const cases = [
    [base, ['archive: shipped > 1'], false],
    [renamed, ['archive: delivered > 1'], false],
    [write('orders', 'shipped > 2'), ['archive: shipped > 2'], false],
  ] as const;
  for (const [other, ...expected] of cases) {
    expect(merge(moved, other)).toEqual(expected);
    expect(merge(other, moved)).toEqual(expected);
  }
  // The rename comes after the move, so it is followed from the moved model. One side then has
  // 'delivered > 1' in 'archive' and the other 'shipped > 2' in 'orders', and the merge has to
  // combine place, name and limit.
  const movedAndRenamed = followNames({ target, model: write('archive', shipped, 'delivered'), before: moved });
  const rewritten = write('orders', 'shipped > 2');
  expect(merge(movedAndRenamed, rewritten)).toEqual([['archive: delivered > 2'], false]);
  expect(merge(rewritten, movedAndRenamed)).toEqual([['archive: delivered > 2'], false]);
  // Who moves the column may also have deleted its check.
  const withoutCheck = { ...moved, collections: moved.collections!.map((table) => ({ ...table, chkConstr: [] })) };
  // The other side's check differs from the base only because its column was renamed. That isn't
  // an edit of the check itself, so the deletion wins without a question.
  expect(merge(withoutCheck, renamed)).toEqual([[], false]);
  expect(merge(renamed, withoutCheck)).toEqual([[], false]);
});

test('a column that one person deletes is asked about where another one writes a check on it', () => {
  const target = exampleTarget;
  const write = (chkConstr: readonly object[]): Model =>
    modelOf([entity('orders', [field('id', 'string'), field('shipped', 'string')], { chkConstr })], {
      appTarget: target.target.link,
    });
  const base = write([]);
  // Neither side changes what the other one does: this one removes the column, and the other adds
  // a check that can't work without it. The conflict comes from the dependency alone.
  const deleted = withoutItems({ target, model: base }, [['orders', 'shipped']]);
  const checked = write([{ id: 'check', constrExpression: shipped }]);
  for (const [left, right] of [
    [deleted, checked],
    [checked, deleted],
  ] as const) {
    const sides = { left: document(left), right: document(right) };
    const { comparison } = atOnce(compareWithBase({ target, ...sides }, document(base)));
    // The question is put at the column, not at the check. Rows without a conflict become empty
    // lists, which flatMap drops, so the comparison also proves that nothing else is asked.
    expect(comparison.differences.flatMap(({ isConflict, item }) => (isConflict ? item.id : []))).toEqual(['shipped']);
  }
});

/**
 * A column of a view that points at a field of 'orders' by its id. The name can differ from the
 * id, as for an alias: show('price', 'p') is shown as p.
 */
const show = (id: string, name = id): Field => ({
  ...field(`shown ${id}`, 'reference', { name, refType: 'collectionReference', ref: id }),
  refIdPath: ['orders', id],
});

/** Merges what one person renames and another one deletes, and keeps it. */
const keepRenamed = (target: TargetConfigs, base: Model, rename: (model: Model) => Model, gone: IdPath) => {
  // The view's texts already have the new name on this side. On the deleting side they may have
  // lost what used the field, so keeping the field means that its texts have to come back too.
  const renamed = followNames({ target, model: rename(base), before: base });
  const deleted = withoutItems({ target, model: base }, [gone]);
  return [
    [renamed, deleted, 'left'],
    [deleted, renamed, 'right'],
  ].map(([left, right, side]) => {
    // The casts are needed because the array mixes models with the name of a side, and
    // destructuring gives each element the union of both types.
    const sides = { left: document(left as Model), right: document(right as Model) };
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, document(base)));
    // The last id of the path is the deleted item itself, which may be a column or a whole table.
    const row = comparison.differences.find(({ item }) => item.id === gone.at(-1));
    // Choosing the side of the row alone would leave what depends on it as decided before.
    // decideDependents gets the new decisions and the same row, so the view goes along with the
    // answer.
    const decided = decideDependents(comparison, decideFor(decisions, [row!], side as 'left' | 'right'), [row!]);
    return atOnce(mergeModels(comparison, decided)).model.views?.[0];
  });
};

/**
 * Changes nothing but the name of the field with this id. Texts stay stale until followNames is
 * run with the model from before.
 */
const renameField = (id: string, name: string) => (model: Model) =>
  mapFields(model, (each) => (each.id === id ? { ...each, name } : each));

test('a query follows a column that one person renames, and another one deletes, where it is kept', () => {
  // The view shows only 'id', while its query filters by 'shipped'. Nothing but the text connects
  // the view with the renamed column, so its list of columns can't help to update the query.
  const orders = entity('orders', [field('id', 'string'), field('shipped', 'string')]);
  const rename = renameField('shipped', 'delivered');
  const selectStatement = 'SELECT id FROM orders WHERE shipped > 1';
  const ofSql = { id: 'v', name: 'v', selectStatement, properties: [show('id')] };
  const sql = modelOf([orders], { appTarget: exampleTarget.target.link, views: [ofSql] });
  for (const view of keepRenamed(exampleTarget, sql, rename, ['orders', 'shipped']))
    expect(view?.selectStatement).toBe('SELECT id FROM orders WHERE delivered > 1');

  // The same case for a pipeline, where the name is a key in $match. It occurs once, so a plain
  // replace gives the expected text.
  const pipeline = '[{"$match":{"shipped":1}},{"$project":{"id":1,"_id":0}}]';
  const ofMongoDb = { id: 'v', name: 'v', viewOn: 'orders', pipeline, properties: [show('id')] };
  const mongoDb = modelOf([orders], { views: [ofMongoDb] });
  for (const view of keepRenamed(mongoDbTarget, mongoDb, rename, ['orders', 'shipped']))
    expect(view).toMatchObject({ pipeline: pipeline.replace('shipped', 'delivered') });
});

test.each([
  [
    'kept',
    'sku',
    'SELECT sku, price AS p FROM orders WHERE sku > 7',
    'SELECT sku, price AS p FROM orders GROUP BY sku, price',
  ],
  ['gone', 'id', 'SELECT id FROM orders WHERE id > 7', 'SELECT id FROM orders GROUP BY id, price'],
])(
  'what one person writes in a query stays where a column that another one deletes is %s',
  (answer, newName, ...expected) => {
    // One person adds a condition to the first query, and the other deletes 'price'. The added
    // WHERE has to survive either answer about 'price', and the second query shows what happens to
    // a text that only the deletion touches.
    const target = exampleTarget;
    // The two queries differ only in their end. The second one uses 'price' in GROUP BY as well,
    // beyond the list of columns.
    const queries = ['', ' GROUP BY id, price'].map((end) => `SELECT id, price AS p FROM orders${end}`);
    const views = queries.map((selectStatement, place) => {
      // Both views show the same fields, so the place is added to keep the ids of their columns
      // apart, as in 'shown id 0' and 'shown id 1'.
      const properties = [show('id'), show('price', 'p')].map((each) => ({ ...each, id: `${each.id} ${place}` }));
      return { id: `v${place}`, name: `v${place}`, selectStatement, properties };
    });
    const orders = entity('orders', [field('id', 'string'), field('price', 'string')]);
    const base = modelOf([orders], { appTarget: target.target.link, views });
    // The description is an edit of the very column that the other side deletes, so keeping it or
    // letting it go is a real choice.
    const described = mapFields(base, (each) => (each.id === 'price' ? { ...each, description: 'without tax' } : each));
    const [first, ...others] = views;
    const written = {
      ...described,
      views: [{ ...first!, selectStatement: `${first!.selectStatement} WHERE id > 7` }, ...others],
    };
    // In the case 'gone' the new name is 'id' again, so this renames nothing. In the case 'kept'
    // the column becomes 'sku', and the added condition must turn from 'id > 7' into 'sku > 7'.
    const renamed = followNames({ target, model: renameField('id', newName)(base), before: base });
    const deleted = withoutItems({ target, model: renamed }, [['orders', 'price']]);
    for (const keeper of ['left', 'right'] as const) {
      const [left, right] = keeper === 'left' ? [written, deleted] : [deleted, written];
      const request = { target, left: document(left), right: document(right) };
      const { comparison, decisions } = atOnce(compareWithBase(request, document(base)));
      const row = comparison.differences.find(({ item }) => item.id === 'price')!;
      // Picks the side whose answer is wanted. For 'kept' it is the keeper's own side. For 'gone'
      // it is the opposite one: with the keeper on the left, false === true fails and 'right', the
      // deleting side, is chosen.
      const side = (answer === 'kept') === (keeper === 'left') ? 'left' : 'right';
      const { model } = atOnce(
        mergeModels(comparison, decideDependents(comparison, decideFor(decisions, [row], side), [row])),
      );
      expect(model.views?.map(({ selectStatement }) => selectStatement)).toEqual(expected);
    }
  },
);

test('a view shows no column twice whose table one person deletes, and that is kept', () => {
  // What counts as the rename in keepRenamed is here the deletion of 'price', and what the other
  // person deletes is the whole table.
  const orders = entity('orders', [field('sku', 'string'), field('price', 'string')]);
  const selectStatement = 'SELECT sku, price FROM orders';
  const view = { id: 'v', name: 'v', selectStatement, properties: [show('sku'), show('price')] };
  const base = modelOf([orders], { appTarget: exampleTarget.target.link, views: [view] });
  const withoutPrice = (model: Model) => withoutItems({ target: exampleTarget, model }, [['orders', 'price']]);
  // toMatchObject compares arrays by length too, so a second 'sku' or a leftover 'price' among the
  // columns would fail.
  for (const merged of keepRenamed(exampleTarget, base, withoutPrice, ['orders']))
    expect(merged).toMatchObject({ selectStatement: 'SELECT sku FROM orders', properties: [{ name: 'sku' }] });
});

test('words stay with their field, whatever the other side makes of it', () => {
  const definition = { id: 'state', name: 'state', type: 'string' };
  const definitions = { id: 'definitions', properties: [definition] };
  const plain = field('status', 'string');
  const reference = referTo('state', 'status');
  const shown = show('status');
  // It has the id of the shown column, so the comparison sees one column that turns from a
  // reference into a computed value.
  const computed = field(shown.id, 'string', { name: 'status', pipeline: '{"$toUpper":"$status"}' });
  // The versions are the base and the two sides, each wrapped in a model as a field of a
  // collection or as a column of a view. The result has one entry for each order of the sides.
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
      // Both properties for words are read, so words that were left in the wrong one, or in both,
      // would be noticed.
      const { name, type, description, refDescription } = (isOfView ? views : collections)![0]!.properties![0]!;
      return { name, type, description, refDescription };
    });
  };
  const refDescription = 'open or paid';
  const written = { name: 'status', type: 'reference', refDescription };
  const expected = (each: object) => [each, each];

  // One side makes the field a reference and describes it, while the other renames it. The type,
  // the words and the name must all arrive.
  expect(merge([plain, { ...reference, refDescription }, { ...plain, name: 'state' }])).toEqual(
    expected({ ...written, name: 'state' }),
  );
  // The words were written as the description of a plain field. Since the merged field is a
  // reference, they move to refDescription, because the description of a reference is that of its
  // definition. The next case goes the opposite way.
  expect(merge([plain, reference, { ...plain, description: refDescription }])).toEqual(expected(written));
  expect(merge([reference, plain, { ...reference, refDescription }])).toEqual(
    expected({ name: 'status', type: 'string', description: refDescription }),
  );
  expect(merge([shown, { ...shown, refDescription }, computed], true)).toEqual(
    expected({ name: 'status', type: 'string', description: refDescription }),
  );
  // Words that one side has removed mustn't return just because the other side, which only
  // renames, still has them. toEqual treats an undefined property like an absent one, so the
  // expected object leaves them out.
  expect(merge([{ ...reference, refDescription }, reference, { ...reference, name: 'state' }])).toEqual(
    expected({ name: 'state', type: 'reference' }),
  );
});

/** Merges what two people have made of a model, each as the one who merges. Nobody is asked. */
const mergeUnasked = (target: TargetConfigs, base: Model, sides: readonly [Model, Model]): readonly Model[] =>
  [sides, sides.toReversed()].map(([left, right]) => {
    const request = { target, left: document(left!), right: document(right!) };
    const { comparison, decisions } = atOnce(compareWithBase(request, document(base)));
    expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
    return atOnce(mergeModels(comparison, decisions)).model;
  });

test('a check that two people have added or changed alike is there once, whatever each calls its column', () => {
  // A limit of 0 means that there is no check. The text is written with the name that the column
  // has in this version, so 'delivered > 2' and 'shipped > 2' say the same about one column.
  const withCheck = (name: string, limit: number, id = 'check'): Model => {
    const chkConstr = limit > 0 ? [{ id, constrExpression: `${name} > ${limit}` }] : [];
    const columns = [field('shipped', 'numeric', { name }), field('price', 'numeric')];
    return modelOf([entity('orders', columns, { chkConstr })], { appTarget: exampleTarget.target.link });
  };
  // A case has the limit in the base, the limits of both sides and the checks that remain. Equal
  // additions or edits collapse into one, while two additions with the limits 2 and 3 both stay.
  const cases = [
    [0, [2, 2], ['delivered > 2']],
    [1, [2, 2], ['delivered > 2']],
    [0, [2, 3], ['delivered > 2', 'delivered > 3']],
  ] as const;
  for (const [before, [own, other], expected] of cases) {
    // If the base has no check, each person's addition gets an id of its own, and only the meaning
    // can show that they are alike. If it has one, both edit the check with the same id.
    const sides = [
      withCheck('delivered', own),
      withCheck('shipped', other, before > 0 ? 'check' : 'their check'),
    ] as const;
    for (const { collections } of mergeUnasked(exampleTarget, withCheck('shipped', before), sides)) {
      const checks = listRows(getProperty(collections?.[0], 'chkConstr'));
      // Sorted, since the order of two added checks depends on which side is left, and isn't what
      // is tested.
      expect(checks.map((check) => check['constrExpression']).toSorted()).toEqual(expected);
    }
  }
});

test('a view computes by the new name of a joined field, and under the new name of its join', () => {
  // The name of the join occurs twice, where $lookup stores the orders and where $project reads
  // their total. Renaming the join has to change both, and renaming the field only the part behind
  // the dot.
  const pipelineOf = (as: string, sum = '$sum') =>
    `[{"$lookup":{"from":"orders","localField":"id","foreignField":"buyer","as":"${as}"}},{"$project":{"sum":{"${sum}":"$${as}.total"},"_id":0}}]`;
  const withView = (pipeline: string) => {
    const view = { id: 'v', name: 'v', viewOn: 'buyers', pipeline, properties: [field('sum', 'numeric')] };
    const collections = [
      entity('buyers', [field('id', 'string')]),
      entity('orders', [field('buyer', 'string'), field('total', 'numeric')]),
    ];
    return atOnce(completeViews({ target: mongoDbTarget, model: modelOf(collections, { views: [view] }) }));
  };
  const base = withView(pipelineOf('orders'));
  const renamed = followNames({ target: mongoDbTarget, model: renameField('total', 'amount')(base), before: base });
  // The writing side has renamed the join, has chosen another accumulator, or has left the
  // pipeline as it was.
  for (const pipeline of [pipelineOf('bought'), pipelineOf('orders', '$avg'), pipelineOf('orders')]) {
    // The other model name makes this side differ from the base even where its pipeline doesn't.
    const written = { ...withView(pipeline), modelName: 'Written' };
    for (const { views } of mergeUnasked(mongoDbTarget, base, [renamed, written])) {
      const expected = pipeline.replace('total', 'amount');
      // The computed column repeats the expression of the second stage, so both must agree: for
      // the first pipeline that is {"$sum":"$bought.amount"}.
      const { sum } = (JSON.parse(expected) as readonly { $project?: object }[])[1]!.$project as { sum: object };
      expect(views?.[0]).toMatchObject({ pipeline: expected, properties: [{ pipeline: JSON.stringify(sum) }] });
    }
  }
});

test('the condition of an index of Couchbase follows its field, whoever has changed it', () => {
  // The condition lies in an index of a bucket, outside the collection that has the field, so
  // following the name can't stop at the object where the rename happened.
  const withCondition = (whereClause: string) =>
    modelOf([entity('orders', [field('total', 'number')])], {
      appTarget: couchbaseTarget.target.link,
      buckets: [{ id: 'sales', name: 'sales', indexes: [{ id: 'i', indxType: 'Secondary', whereClause }] }],
    });
  const base = withCondition('total > 10');
  const renamed = followNames({ target: couchbaseTarget, model: renameField('total', 'amount')(base), before: base });
  for (const { buckets } of mergeUnasked(couchbaseTarget, base, [renamed, withCondition('total > 20')]))
    expect(buckets?.[0]?.indexes).toMatchObject([{ whereClause: 'amount > 20' }]);
});

test('a view has the columns and the query that it would have if one person had done what two did', async () => {
  const target = exampleTarget;
  // The views depend on the tables in different ways: through aliases in a join, through a star,
  // and through a star on another view. A moved column must therefore reach 'above' by way of
  // 'whole'.
  const base = await modelOfDdl(`
    CREATE TABLE orders (id int, buyer int, total int);
    CREATE TABLE customers (nr int, name varchar(9));
    GO
    CREATE VIEW listed AS SELECT o.id, o.total FROM orders o JOIN customers c ON c.nr = o.buyer;
    GO
    CREATE VIEW whole AS SELECT * FROM orders;
    GO
    CREATE VIEW above AS SELECT * FROM whole`);
  const [orders, customers] = base.collections!;
  const follow = (before: Model, model: Model): Model => followNames({ target, model, before });
  // Moves the third column, 'total', to a table and a position in it. The path is taken from the
  // base, which works on edited models as well because ids don't change.
  const moveInto =
    ({ id }: Entity, index: number) =>
    (before: Model): Model => {
      const path = [orders!.id, orders!.properties![2]!.id];
      return follow(before, moveField({ target, model: before }, path, { parentPath: [id], index }).model);
    };
  // Appends an s to the code of each table, and followNames carries that into the queries.
  const rename = (before: Model): Model =>
    follow(before, { ...before, collections: before.collections!.map((each) => ({ ...each, code: `${each.code}s` })) });
  const filter = (before: Model): Model => {
    const write = (view: View): View => ({ ...view, selectStatement: `${view.selectStatement} WHERE id > 5` });
    return follow(before, { ...before, views: before.views!.map(write) });
  };
  const show = ({ views }: Model) =>
    views!.map(({ selectStatement, properties }) => [selectStatement, properties!.map(({ name }) => name)]);
  // The first move takes 'total' to the other table, so the join must read it from there. The
  // second only puts it first in its own table, which changes the order of what a star shows.
  for (const move of [moveInto(customers!, 1), moveInto(orders!, 0)]) {
    for (const edit of [rename, filter, (before: Model) => filter(rename(before))]) {
      // The expected result comes from doing both edits one after another on one model, so the
      // merge is measured against the same functions and not against texts written by hand.
      const expected = show(move(edit(base)));
      for (const merged of mergeUnasked(target, base, [move(base), edit(base)])) expect(show(merged)).toEqual(expected);
    }
  }
});

test('two people who rename different fields of the collection that a view shows aren’t asked about its pipeline', () => {
  const show = (id: string): Field => ({
    ...field(`shown ${id}`, 'reference', { name: id }),
    refType: 'collectionReference',
    refIdPath: ['orders', id],
    ref: id,
  });
  // The view has no pipeline of its own here. The merged one has to be made from the columns that
  // it shows.
  const views = [{ id: 'view', name: 'view', viewOn: 'orders', properties: ['paid', 'sent'].map(show) }];
  const withNames = (paid: string, sent: string): Model =>
    modelOf([entity('orders', [field('paid', 'string', { name: paid }), field('sent', 'string', { name: sent })])], {
      views,
    });
  const sides = [withNames('bought', 'sent'), withNames('paid', 'shipped')] as const;
  // The keys are the view's own names and stay, while the values are the fields that they read and
  // take one new name from each side.
  for (const { views: merged } of mergeUnasked(mongoDbTarget, withNames('paid', 'sent'), sides))
    expect(merged![0]!.pipeline).toBe('[{"$project":{"paid":"$bought","sent":"$shipped","_id":0}}]');
});

test('a view computes with a column where one side has moved it, also if the other one had deleted it', async () => {
  const base = await modelOfDdl(`
    CREATE TABLE orders (id int, buyer int, total int);
    CREATE TABLE customers (nr int, city varchar(9));
    GO
    CREATE VIEW sums AS SELECT c.city, sum(o.total) AS total FROM orders o JOIN customers c ON c.nr = o.buyer GROUP BY c.city`);
  const [orders, customers] = base.collections!;
  // The path of 'total', which one side moves to 'customers' and the other one deletes.
  const path = [orders!.id, orders!.properties![2]!.id];
  const edit = { target: exampleTarget, model: base };
  const moved = moveField(edit, path, { parentPath: [customers!.id] }).model;
  const deleted = withoutItems(edit, [path]);
  const [left, right] = [moved, deleted].map((model) => followNames({ ...edit, model, before: base }));
  const request = { target: exampleTarget, left: document(left!), right: document(right!) };
  const { comparison, decisions } = atOnce(compareWithBase(request, document(base)));
  const { views } = atOnce(mergeModels(comparison, decisions)).model;
  // No decision is changed here, so the move wins by default. The sum stays in the query and reads
  // from c, the alias of the table where the column now is.
  expect(views).toMatchObject([{ selectStatement: expect.stringContaining('sum(c.total)') }]);
});

test('a column that one side has moved, and that stays, is where it was: in views and in keys', () => {
  const target = exampleTarget;
  const view = {
    id: 'v',
    name: 'v',
    selectStatement: 'SELECT id, status FROM orders',
    properties: [show('id'), show('status')],
  };
  // The second key refers to the column that is moved. An index of 'orders' can't keep it once the
  // column is in 'archive', so it has to change with the answer.
  const index = { id: 'i', indxName: 'i', indxKey: [{ keyId: 'id' }, { keyId: 'status' }] };
  const orders = entity('orders', [field('id', 'string'), field('status', 'string')], { Indxs: [index] });
  const base = modelOf([orders, entity('archive', [field('key', 'string')])], {
    appTarget: target.target.link,
    views: [view],
  });
  const { model } = moveField({ target, model: base }, ['orders', 'status'], { parentPath: ['archive'] });
  const moved = followNames({ target, model, before: base });
  // This side leaves the column in its place but edits it, so the two sides differ in more than
  // the move.
  const described = mapFields(base, (each) => (each.id === 'status' ? { ...each, description: 'open or paid' } : each));
  for (const keeper of ['left', 'right'] as const) {
    const sides = keeper === 'left' ? { left: described, right: moved } : { left: moved, right: described };
    const request = { target, left: document(sides.left), right: document(sides.right) };
    const { comparison, decisions } = atOnce(compareWithBase(request, document(base)));
    const rows = comparison.differences.filter(({ item }) => item.id === 'status');
    // A moved column has one row at its old place and one at its new place. Either of them may be
    // the one that a person answers, so both are tried.
    expect(rows).toHaveLength(2);
    for (const row of rows) {
      const decide = (before: Decisions, side: 'left' | 'right') =>
        decideDependents(comparison, decideFor(before, [row], side), [row]);
      const show = (decided: Decisions) => {
        const { views, collections } = atOnce(mergeModels(comparison, decided)).model;
        return [views?.[0]?.selectStatement, collections?.[0]?.Indxs];
      };
      const away = decide(decisions, keeper === 'left' ? 'right' : 'left');
      // Taking the move gives the query and the indexes exactly as the moving side has them.
      expect(show(away)).toEqual([moved.views?.[0]?.selectStatement, moved.collections?.[0]?.Indxs]);
      // This starts from the decisions for the move, not from the first ones. Changing one's mind
      // must bring back the old query and both keys of the index in their order.
      expect(show(decide(away, keeper))).toEqual([view.selectStatement, [index]]);
    }
  }
});

test('texts say what a field is called, whose definition one side renames in, and the other one writes out', () => {
  const target = mongoDbTarget;
  // The whole path is one key, so text('lat') gives {"home.geo.lat":{"$gt":1}}. The renamed part
  // stands at its end, two levels below the field that refers to the definition.
  const text = (name: string): string => JSON.stringify({ [`home.geo.${name}`]: { $gt: 1 } });
  const pipeline = JSON.stringify([{ $match: { 'home.geo.lat': 1 } }, { $project: { 'home.geo.lat': 1, _id: 0 } }]);
  // The collection has only a reference called 'home', and the nested fields exist once, in this
  // definition. A rename in it therefore changes paths in a collection that wasn't edited.
  const home = field('home def', 'document', {
    name: 'home',
    properties: [field('geo', 'document', { properties: [field('lat', 'numeric'), field('long', 'numeric')] })],
    definitionRefs: [['people', 'home']],
  } as Partial<Field>);
  const indexes = [{ id: 'i', name: 'i', partialFilterExpression: text('lat') }];
  const base = atOnce(
    completeViews({
      target,
      model: modelOf([entity('people', [referTo('home def', 'home')], { indexes })], {
        definitions: { id: 'definitions', properties: [home] },
        views: [{ id: 'v', name: 'v', viewOn: 'people', pipeline, properties: [] }],
      }),
    }),
  );
  const renamed = followNames({ target, model: renameField('lat', 'latitude')(base), before: base });
  // The reference gives way to fields of its own in 'people'. From then on a rename in the
  // definition no longer concerns them, and the texts of this side keep 'lat'.
  const model = replaceReferenceByAttributes(target, base, ['people', 'home']);
  const written = followNames({ target, model, before: base });
  const show = ({ collections, views }: Model) => [collections?.[0]?.indexes, views?.[0]?.pipeline];
  for (const sides of [[renamed, written] as const, [written, renamed] as const]) {
    const [left, right] = sides.map(document);
    const { comparison, decisions } = atOnce(compareWithBase({ target, left: left!, right: right! }, document(base)));
    for (const version of [written, renamed]) {
      const side = version === sides[0] ? 'left' : 'right';
      const decide = (before: Decisions, row: ComparedRow) => decideFor(before, [row], side);
      // The second id of a path is the field within its collection, so this takes 'home' and all
      // rows below it from one side. Each decision builds on the one before.
      const decided = comparison.differences.filter(({ path }) => path[1] === 'home').reduce(decide, decisions);
      expect(show(atOnce(mergeModels(comparison, decided)).model)).toEqual(show(version));
    }
    // Without an answer, the fields that were written out win, and the texts must say 'lat' even
    // though the definition has 'latitude'.
    expect(show(atOnce(mergeModels(comparison, decisions)).model)).toEqual(show(written));
  }
});

test('a text that one side edits keeps what it means while the other one has two columns of one name', () => {
  const check = (constrExpression: string) => ({ chkConstr: [{ id: 'check', constrExpression }] });
  const columns = [field('total', 'numeric'), field('tax', 'numeric')];
  const model = (text: string) => modelOf([entity('orders', columns, check(text))], { appTarget: 'PLAINSQL' });
  const rename = (before: Model, name: string) =>
    followNames({ target: exampleTarget, model: renameField('total', name)(before), before });
  const base = model('total > tax');
  // One side calls 'total' by the name of the other column, so both are 'tax' there, while the
  // other side edits the check. Once both mentions read 'tax', the text alone can't tell which
  // column each one means.
  const sides = [rename(base, 'tax'), model('total > tax + 1')] as const;
  for (const [left, right] of [sides, sides.toReversed()] as const) {
    const merging = { target: exampleTarget, left: document(left!), right: document(right!) };
    const { comparison, decisions } = atOnce(compareWithBase(merging, document(base)));
    // A later rename makes the meaning visible. Only the first mention belongs to the column with
    // the id 'total', so it alone becomes 'gross' and the second stays 'tax'.
    const merged = rename(atOnce(mergeModels(comparison, decisions)).model, 'gross');
    expect(merged.collections?.[0]).toMatchObject(check('gross > tax + 1'));
  }
});
