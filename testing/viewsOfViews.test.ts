/*
 * Follows a column through a stack of views, where each view reads the one below it and the lowest
 * reads a table. An edit goes through a window store and gives back the resulting model, whose
 * views are then compared by columns and statements. Changing what a column shows must leave the
 * views above alone, while deleting it must take it out of all of them. The first two tests start
 * from the same model, so no step may change it in place.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../common/breathe.ts';
import { compareWithBase } from '../compare/merging/compareWithBase.ts';
import { mergeModels } from '../compare/merging/mergeModels.ts';
import { polyglotTarget } from '../config/builtInTargets.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { getLostNames } from '../model/systemData.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { convertToPolyglot } from '../modelling/polyglot/toPolyglot.ts';
import { changeViewStatement } from '../ui/editing/entities/changeViewStatement.ts';
import { removeFields } from '../ui/editing/fields/removeFields.ts';
import { changeItemProperty } from '../ui/editing/items/changeItemProperty.ts';
import type { Thunk } from '../ui/store/store.ts';
import { modelOfDdl } from './exampleDdl.ts';
import { exampleTarget as target } from './examplePlugin.ts';
import { deriveOrUpdate } from './polyglotShop.ts';
import { openWindowOfViews } from './openViews.ts';

/**
 * Each view selects from the one before, so overview is the first and latest the fourth. The tests
 * address views by these positions.
 */
const model = await modelOfDdl(
  `CREATE TABLE orders (id int, total int);
   CREATE VIEW overview AS SELECT o.id, o.total FROM orders o;
   CREATE VIEW open_orders AS SELECT id, total FROM overview;
   CREATE VIEW late AS SELECT id, total FROM open_orders;
   CREATE VIEW latest AS SELECT id, total FROM late`,
  'redshift',
);
const [orders] = model.collections!;
const [overview, , , latest] = model.views!;
const total = orders!.properties![1]!;

const edit = async (start: Model, step: Thunk<unknown>): Promise<Model> => {
  const { dispatch, getState } = openWindowOfViews(start);
  await dispatch(step);
  return getState().mainModel;
};
/**
 * The name total stays while its value doubles, so the views above can still select it.
 */
const compute = changeViewStatement({
  selected: { category: 'view', path: [overview!.id] },
  fieldKeyword: 'selectStatement',
  value: 'SELECT o.id, o.total * 2 AS total FROM orders o',
});
const describe = changeItemProperty({
  selected: { category: 'field', path: [latest!.id, latest!.properties![1]!.id] },
  fieldKeyword: 'refDescription',
  value: 'In euros',
});
/**
 * Gives one pair for each view: its column names joined, and its statement. For latest that is
 * id,total and SELECT id, total FROM late.
 */
const outline = ({ views }: Model): readonly unknown[] =>
  views!.map(({ properties, selectStatement }) => [properties!.map(({ name }) => name).join(), selectStatement]);

test('a column of a view stays in all views above as long as it is there, whatever it shows', async () => {
  const computed = await edit(await edit(model, describe), compute);
  expect(outline(computed)).toEqual(
    outline(model).with(0, ['id,total', 'SELECT o.id, o.total * 2 AS total FROM orders o']),
  );
  expect(computed.views![3]!.properties![1]).toMatchObject({ refDescription: 'In euros' });

  const toDocument = (each: Model) => ({ model: each, layout: emptyLayout });
  // Each side has one of the two edits, and the merge against their common start must equal both
  // edits made in a row.
  const [left, right] = [toDocument(await edit(model, compute)), toDocument(await edit(model, describe))];
  const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, toDocument(model)));
  expect(atOnce(mergeModels(comparison, decisions)).model.views).toEqual(computed.views);
});

test('a column that is gone leaves all views above, whoever has deleted it', async () => {
  const rest = [
    ['id', 'SELECT o.id FROM orders o'],
    ['id', 'SELECT id FROM overview'],
    ['id', 'SELECT id FROM open_orders'],
    ['id', 'SELECT id FROM late'],
  ];
  const edited = await edit(model, removeFields({ paths: [[orders!.id, total.id]] }));
  expect(outline(edited)).toEqual(rest);

  // The polyglot model is made from the tables alone. The views join later, in the model derived
  // from it, so an update from the polyglot model has to carry the loss of total up to them.
  const general = atOnce(
    convertToPolyglot({ target, polyglotTarget, model: { ...model, views: [] }, withViews: true }),
  ).polyglotModel;
  const { model: derived } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: general });
  const queried = await edit(
    { ...derived, views: model.views!.map((view) => ({ ...view, properties: [], selectStatement: '' })) },
    async (dispatch) => {
      // The statements are entered from the lowest view upwards, one after another, since each
      // view selects from one that must have its columns already.
      for (const { id, selectStatement: value } of model.views!)
        await dispatch(
          changeViewStatement({ selected: { category: 'view', path: [id] }, fieldKeyword: 'selectStatement', value }),
        );
    },
  );
  const collections = general.collections!.map((table) => ({
    ...table,
    properties: table.properties!.filter(({ name }) => name !== 'total'),
  }));
  const updated = deriveOrUpdate({ target, model: queried, polyglotModel: { ...general, collections } });
  expect(updated.model.views!.map(({ properties }) => properties!.map(({ name }) => name))).toEqual(
    rest.map(() => ['id']),
  );
});

test('views that have lost their only column are marked, up to the highest', async () => {
  const short = await modelOfDdl(
    `CREATE TABLE t (a int, b int); CREATE VIEW low AS SELECT a FROM t; CREATE VIEW middle AS SELECT a FROM low;
     CREATE VIEW high AS SELECT a FROM middle;`,
    'redshift',
  );
  const [table] = short.collections!;
  const edited = await edit(short, removeFields({ paths: [[table!.id, table!.properties![0]!.id]] }));
  // No view selects b, so the loss of a leaves each with nothing to show, and each names a as
  // lost.
  expect(edited.views!.map(getLostNames)).toEqual([['a'], ['a'], ['a']]);
});
