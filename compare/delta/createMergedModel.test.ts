/*
 * Checks what becomes of tables, columns, keys and indexes that are in the left model but not in
 * the right one once the two are merged. Each test makes two versions, compares them with
 * `compareModelObjects` and hands the comparison to `createMergedModel`; `atOnce` runs these
 * generators to their end. Most of the right versions are derived from the left one, so that what
 * stays has the same ids in both.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout as layout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getChildren } from '../../modelling/edits/fieldTree.ts';
import { withoutField } from '../../modelling/edits/withoutField.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { removeFromCompositeKeys } from '../../modelling/keys/compositeKeys.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { createMergedModel } from './createMergedModel.ts';

/**
 * The name of a column is its id as well. A name that turns up in another table of the second
 * model, as `city` does below, is therefore the same column in a new place and not a new one.
 */
const createModel = (fields: Readonly<Record<string, readonly string[]>>): Model => ({
  id: 'model',
  appTarget: target.target.link,
  modelName: 'Shop',
  collections: Object.entries(fields).map(([id, names]) => ({
    id,
    collectionName: id,
    type: 'object',
    isActivated: true,
    properties: names.map((name): Field => ({ id: name, name, type: 'string', isActivated: true })),
  })),
});

test('a merged model is the new one. What that lacks can stay in it, deactivated, and what has moved is there once', () => {
  const old = createModel({ orders: ['number', 'note', 'city'], customers: ['name'], logs: ['line'] });
  const present = createModel({ orders: ['number'], customers: ['name', 'city'] });
  const left = { model: old, layout };
  const right = { model: present, layout };
  const merge = (keepsDeleted: boolean) =>
    atOnce(createMergedModel(atOnce(compareModelObjects({ target, left, right })), { keepsDeleted })).model;
  const outline = ({ collections = [] }: Model) =>
    collections.map(({ id, isActivated, properties = [] }) =>
      [{ id, isActivated }, ...properties].map((item) => item.id + (item.isActivated ? '' : ' (off)')).join(', '),
    );

  // A merged model gets an id of its own. A GUID has no letters such as m or o, so the matcher
  // fails if the old id `model` is still there.
  expect(merge(false)).toEqual({ ...present, id: expect.not.stringContaining('model'), modelName: 'Merged model' });
  // `note` is appended to its table, switched off. `city` is in `customers` already, so nothing of
  // it is kept in `orders`. `logs` is switched off as a table, while its column `line` keeps its
  // own flag.
  expect(outline(merge(true))).toEqual(['orders, number, note (off)', 'customers, name, city', 'logs (off), line']);
});

test('a key whose column stays deactivated is left out of scripts, and never written shorter', async () => {
  const keys = 'CONSTRAINT pk PRIMARY KEY (a, b), CONSTRAINT uq UNIQUE (b, c)';
  const old = await modelOfDdl(`CREATE TABLE t (a int, b int, c int, ${keys}); CREATE UNIQUE INDEX ix ON t (b, c);`);
  // `slice(1, 2)` picks the id of `b`, the second column, so the right model has neither the
  // column nor its part in the composite keys.
  const withoutColumn = (entity: Entity): Entity => ({
    ...removeFromCompositeKeys(exampleTarget, entity, new Set(entity.properties?.map(({ id }) => id).slice(1, 2))),
    properties: entity.properties!.filter(({ name }) => name !== 'b'),
  });
  const left = { model: old, layout };
  const right = { model: { ...old, collections: old.collections!.map(withoutColumn) }, layout };
  const comparison = atOnce(compareModelObjects({ target: exampleTarget, left, right }));
  const { model } = atOnce(createMergedModel(comparison, { keepsDeleted: true }));

  const script = await writeDdl(model);
  expect(script).toContain('-- [b] INT');
  // The pattern takes whole lines, and the list has to match in full. A shorter key over the
  // remaining column, such as `PRIMARY KEY (a)`, would be one more line and fail here.
  expect(script.match(/^.*(?:PRIMARY KEY|UNIQUE).*$/gm)).toEqual([
    expect.stringMatching(/^\t-- CONSTRAINT \[pk\].*no column b/),
    expect.stringMatching(/^\t-- CONSTRAINT \[uq\].*no column b/),
    expect.stringMatching(/^-- CREATE UNIQUE INDEX \[ix\]/),
  ]);
});

test('an index that is gone, or has lost a column, stays deactivated with all of its columns', async () => {
  const old = await modelOfDdl(`CREATE TABLE t (a int, b int, c int);
    CREATE INDEX gone ON t (a); CREATE INDEX broken ON t (a, b); CREATE INDEX sound ON t (c);`);
  const [table] = old.collections!;
  const b = table!.properties!.find(({ name }) => name === 'b')!;
  const reduced = withoutItems({ target: exampleTarget, model: old }, [[table!.id, b.id]]);
  // `gone` is the first row of the list, so `slice(1)` deletes it. `broken` is affected by the
  // loss of `b` above.
  const collections = reduced.collections!.map((entity) => ({
    ...entity,
    Indxs: listRows(getProperty(entity, 'Indxs')).slice(1),
  }));
  const [left, right] = [old, { ...reduced, collections }].map((model) => ({ model, layout }));
  const comparison = atOnce(compareModelObjects({ target: exampleTarget, left: left!, right: right! }));
  const { model } = atOnce(createMergedModel(comparison, { keepsDeleted: true }));

  const [gone, broken, sound] = listRows(getProperty(table, 'Indxs'));
  // Rows that the right model still has come first, and the lost ones follow in their former
  // order. `broken` is expected as the left model has it, with both `a` and `b`.
  expect(getProperty(model.collections![0], 'Indxs')).toEqual([
    sound,
    { ...gone, isActivated: false },
    { ...broken, isActivated: false },
  ]);
});

test('a column that is kept deactivated stays as it is in other tables that show the same definition', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const [customers] = model.collections!;
  // Both tables hold the same column objects, so they show one definition. Switching `fullName`
  // off in the definition itself would reach the copy as well.
  const old = { ...model, collections: [...model.collections!, { ...customers!, id: 'copy', collectionName: 'copy' }] };
  const [left, right] = [old, withoutField({ target, model: old }, [customers!.id, 'customers', 'fullName'])].map(
    (each) => ({ model: each, layout }),
  );
  const comparison = atOnce(compareModelObjects({ target, left: left!, right: right! }));
  const merged = atOnce(createMergedModel(comparison, { keepsDeleted: true })).model;

  const listColumns = (each: Model) =>
    [customers!.id, 'copy'].map((id) => getChildren(each, [id]).find(({ name }) => name === 'fullName')?.isActivated);
  expect(listColumns(merged)).toEqual([false, true]);
  expect(listColumns(deriveOrUpdate({ target, model: merged }).model)).toEqual([false, true]);
});

test('a table that a diagram view no longer shows isn’t deactivated', () => {
  const model = createModel({ orders: ['number'] });
  // The models differ only in the `entities` of the view. The table is in both, so a row that is
  // gone from the view must not count as a deleted table.
  const [left, right] = [['orders'], []].map((entities) => ({
    model: { ...model, diagramViews: [{ id: 'view', name: 'view', entities, buckets: [] }] },
    layout,
  }));
  const comparison = atOnce(compareModelObjects({ target, left: left!, right: right! }));
  const { collections } = atOnce(createMergedModel(comparison, { keepsDeleted: true })).model;
  expect(collections).toMatchObject([{ isActivated: true }]);
});
