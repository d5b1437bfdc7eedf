/*
 * Merges two edited versions of a small model with their common base and checks that a view's
 * query still fits its columns. Each test reads a model from DDL, derives the sides from it so
 * that objects keep their ids, and passes them through `compareWithBase` and then `mergeModels`,
 * some with decisions changed in between. The expected queries are whole texts, so they also fix
 * the order of columns, the joins and the aliases.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { followNames } from '../../formats/following/followNames.ts';
import type { Document } from '../../model/document.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Field } from '../../model/field.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { createLink } from '../../modelling/polyglot/links.ts';
import { convertToPolyglot, dependOnPolyglot } from '../../modelling/polyglot/toPolyglot.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { decideDependents } from '../../ui/comparing/dependents.ts';
import { changePropertyDifference, decideFor } from '../visual/decisions.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

test('whoever’s query of a view is taken, the columns that only it can give are taken with it', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE people (id int, name varchar(9), mail varchar(9), born date);
    CREATE TABLE orders (buyer int, total int);
    CREATE TABLE visits (guest int, day date);
    GO
    CREATE VIEW v AS SELECT p.id FROM people p`);
  // Builds one person's version by hand: a new query for the view, and behind its old columns one
  // more for each given name.
  const change = (query: string, columns: readonly string[]): Document => {
    const [view] = model.views!;
    const added = columns.map((name): Field => {
      // The name alone finds the table, so an added column may be in one table only: `total` leads
      // to orders, `day` to visits.
      const table = model.collections!.find(({ properties }) => properties!.some((field) => field.name === name))!;
      const { id } = table.properties!.find((field) => field.name === name)!;
      // Of what both have added in one place, the smaller id comes first.
      const shown = `shown ${['name', 'total', 'mail', 'day'].indexOf(name)}`;
      // Copies the view's `id` column and points it at the table's column instead. The ids are
      // `shown 0` and `shown 1` on our side, `shown 2` and `shown 3` on theirs, so no two added
      // columns are taken for the same one.
      return { ...view!.properties![0]!, id: shown, name, code: name, refIdPath: [table.id, id] };
    });
    const views = [{ ...view!, selectStatement: query, properties: [...view!.properties!, ...added] }];
    return { model: { ...model, views }, layout: emptyLayout };
  };
  const ours = change('SELECT p.id, p.name, o.total FROM people p JOIN orders o ON o.buyer = p.id', ['name', 'total']);
  const theirs = change('SELECT p.id, p.mail, t.day FROM people p JOIN visits t ON t.guest = p.id', ['mail', 'day']);
  const base = { model, layout: emptyLayout };
  const { comparison, decisions } = atOnce(compareWithBase({ target, left: ours, right: theirs }, base));
  const view = comparison.differences.find(({ category }) => category === 'view')!;
  expect(view.isConflict).toBe(true);
  // Only our query reads orders and only theirs reads visits, so `total` and `day` depend on the
  // choice of the query. `name` and `mail` come from people, which both queries read, and can be
  // taken with either.
  expect(view.children!.flatMap(({ item, goesWith }) => (goesWith ? item.name : []))).toEqual(['total', 'day']);

  const merge = (side: 'left' | 'right') => {
    // Only the query is decided; the columns have to follow from that without decisions of their
    // own.
    const decided = changePropertyDifference(decisions, view, 'selectStatement', side);
    const [merged] = atOnce(mergeModels(comparison, decided)).model.views!;
    return [merged!.selectStatement, merged!.properties!.map(({ name }) => name)];
  };
  // Our query has no visits, so `day` is left out, while `mail` is written into it with the alias
  // p that it already has.
  expect(merge('left')).toEqual([
    'SELECT p.id, p.name, o.total, p.mail FROM people p JOIN orders o ON o.buyer = p.id',
    ['id', 'name', 'total', 'mail'],
  ]);
  // Now `total` goes with its join to orders. `name` comes before `mail` because `shown 0` is
  // smaller than `shown 2`.
  expect(merge('right')).toEqual([
    'SELECT p.id, p.name, p.mail, t.day FROM people p JOIN visits t ON t.guest = p.id',
    ['id', 'name', 'mail', 'day'],
  ]);
});

test('a column that one person deletes from a view is gone, whatever it computes and whoever merges', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE orders (id int, price int, tax int);
    GO
    CREATE VIEW v AS SELECT id, price, price + tax AS total FROM orders`);
  const [view] = model.views!;
  // Deletes the column from the view alone: the path starts at the view, and the table keeps its
  // own.
  const deleteColumn = (index: number): Document => {
    const path = [view!.id, view!.properties![index]!.id];
    return { model: withoutItems({ target, model }, [path]), layout: emptyLayout };
  };
  // One side deletes `price`, the other `total`, which is computed from the price in the table.
  // Neither deletion may bring back the other's column.
  const sides = [deleteColumn(1), deleteColumn(2)] as const;
  const base = { model, layout: emptyLayout };
  // A merge treats its sides differently, so both orders have to give the same query.
  for (const [left, right] of [sides, sides.toReversed()]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target, left: left!, right: right! }, base));
    const [merged] = atOnce(mergeModels(comparison, decisions)).model.views!;
    expect(merged!.selectStatement).toBe('SELECT id FROM orders');
  }
});

test('a column that one person deletes, and a merge keeps, is in a view of all columns once', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE orders (id int, total int, note int);
    GO
    CREATE VIEW v AS SELECT * FROM orders`);
  // Leads to `note` in the table itself, not in the view that shows it through the star.
  const path = [model.collections![0]!.id, model.collections![0]!.properties![2]!.id];
  // Changes the text of the query as a person would by typing, then lets the model follow what the
  // new text says.
  const type = (before: Model): Model => {
    const views = before.views!.map((view) => ({ ...view, selectStatement: 'SELECT * FROM orders WHERE id > 5' }));
    return followNames({ target, model: { ...before, views }, before });
  };
  const deleted = followNames({ target, model: withoutItems({ target, model }, [path]), before: model });
  // The other side describes the same column, so its deletion meets a change and there is
  // something to decide.
  const described = mapFields(model, (field) => (field.id === path[1] ? { ...field, description: 'for us' } : field));
  const collections = described.collections!.map((table) => ({ ...table, name: 'bills', code: 'bills' }));
  const renamed = followNames({ target, model: { ...described, collections }, before: model });
  const [base, left, right] = [model, type(deleted), renamed].map((each) => ({ model: each, layout: emptyLayout }));
  const { comparison, decisions } = atOnce(compareWithBase({ target, left: left!, right: right! }, base!));
  const note = comparison.differences.filter(({ item }) => item.id === path[1]);
  // Keeps `note` as the right side has it, and also decides what depends on that choice, as the
  // user interface does.
  const decided = decideDependents(comparison, decideFor(decisions, note, 'right'), note);
  const [view] = atOnce(mergeModels(comparison, decided)).model.views!;
  // The condition comes from the left and the new table name from the right. The star already
  // covers `note`, so the column must not be written out behind it as well.
  expect(view!.selectStatement).toBe('SELECT * FROM bills WHERE id > 5');
  expect(view!.properties!.map(({ name }) => name)).toEqual(['id', 'total', 'note']);
});

test('a view keeps a column that one person has moved before the model depends on a general one', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE orders (id int, total int);
    CREATE TABLE customers (nr int);
    GO
    CREATE VIEW v AS SELECT o.id, o.total FROM orders o JOIN customers c ON c.nr = o.id`);
  const [orders, customers] = model.collections!;
  // Leads to `total` in orders, which the left side moves to customers.
  const path = [orders!.id, orders!.properties![1]!.id];
  const { model: moved } = moveField({ target, model }, path, { parentPath: [customers!.id] });
  // Has to happen before the conversion, so that the view already reads the moved column from
  // customers when the model is derived.
  const followed = followNames({ target, model: moved, before: model });
  const made = atOnce(convertToPolyglot({ target, polyglotTarget, model: followed, withViews: false }));
  const derived = atOnce(dependOnPolyglot({ target, polyglotTarget, made, link: createLink(made.own, 'own.json') }));
  // The right side renames both tables and leaves the columns where they were, so the merged query
  // needs something from each side.
  const collections = model.collections!.map((table) => ({
    ...table,
    name: `${table.name}_1`,
    code: `${table.code}_1`,
  }));
  const renamed = followNames({ target, model: { ...model, collections }, before: model });
  const [base, left, right] = [model, derived, renamed].map((each) => ({ model: each, layout: emptyLayout }));
  const { comparison, decisions } = atOnce(compareWithBase({ target, left: left!, right: right! }, base!));
  const [view] = atOnce(mergeModels(comparison, decisions)).model.views!;
  // `c.total` shows the move from the left, the endings `_1` the new names from the right. The
  // aliases o and c stay, as neither side has touched them.
  expect(view!.selectStatement).toBe('SELECT o.id, c.total FROM orders_1 o JOIN customers_1 c ON c.nr = o.id');
});
