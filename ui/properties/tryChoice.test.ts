/*
 * Runs property changes through a window store and checks that going back to an earlier value of a
 * control brings back what the model lost with it. `open` starts a store on a model and returns
 * helpers that change or read an item by its selection. The helpers look at the present state on
 * each call, so a test can chain changes without holding stale items. Each test opens a store of
 * its own, so no tried choices pass from one to the next.
 */
import { expect, test } from 'vitest';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { getItem } from '../../modelling/edits/itemAccess.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { addField } from '../editing/fields/addFields.ts';
import { undo } from '../store/history.ts';
import type { WindowServices } from '../store/services.ts';
import { createWindowStore } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { chooseType } from './chooseType.ts';
import { changeProperty } from './editProperty.ts';
import { describeShownItem } from './shownItem.ts';

const open = (mainModel: Model) => {
  const targets = new Map([[exampleTarget.target.link, exampleTarget]]);
  // Spreading `false` adds nothing, so a model of another target starts without an entry for
  // `targets`.
  const preloadedState = { mainModel, layout: emptyLayout, ...(mainModel.appTarget === 'PLAINSQL' && { targets }) };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  // The owner is described anew for each change, since one kept from before would still carry the
  // old values.
  const show = (selected: SelectedItem) => {
    const [target, model] = [getTarget(getState()), getState().mainModel];
    return { target, ...describeShownItem({ target, model, selected, look: {}, diagramId: undefined })! };
  };
  return {
    dispatch,
    model: () => getState().mainModel,
    read: (selected: SelectedItem) => getItem(getState().mainModel, selected),
    set: (selected: SelectedItem, fieldKeyword: string, value: unknown) => {
      const { target, owner } = show(selected);
      const item = owner.values as Field;
      const descriptor = getConfigStructureByItemAndCategory({ target, item, category: selected.category }).find(
        (each): each is PropertyDescriptor => each.fieldKeyword === fieldKeyword,
      )!;
      dispatch(changeProperty({ owner, descriptor, value }));
    },
    retype: (selected: SelectedItem, value: string) =>
      dispatch(chooseType({ owner: show(selected).owner, value, choices: { types: [], definitions: [] } })),
  };
};

/**
 * `b.code` refers to `a.code`, so a new type of the key has a second column to reach.
 */
const openTables = async () => {
  const window = open(
    await modelOfDdl(`CREATE TABLE a (code VARCHAR(50) NOT NULL PRIMARY KEY, price DECIMAL(12,2), note VARCHAR(MAX));
      CREATE TABLE b (code VARCHAR(50) DEFAULT 'x' REFERENCES a (code));`),
  );
  // The path runs from the table's id to the column's. `tryChoice` takes a path longer than one
  // for a field and edits what lies above it.
  const find = (table: string, column: string): SelectedItem => {
    const owner = window.model().collections!.find((each) => each.collectionName === table)!;
    return { category: 'field', path: [owner.id, owner.properties!.find(({ name }) => name === column)!.id] };
  };
  return { ...window, find };
};

test('a column has its size again with its type, and so have those that refer to it', async () => {
  const { find, model, retype, dispatch } = await openTables();
  const before = model();
  // Each list ends with the type that the column began with. `price` passes through two others, so
  // its 12 and 2 must outlast more than one step.
  for (const [column, ...types] of [
    ['code', 'int', 'varchar'],
    ['price', 'date', 'int', 'decimal'],
  ] as const)
    for (const type of types) retype(find('a', column), type);
  // Comparing whole models covers `b.code` and its default too, though only columns of `a` were
  // retyped.
  expect(model()).toEqual(before);

  // A single undo leads from decimal to int, so the size that came back belongs to the same step
  // as the choice of the type.
  dispatch(undo);
  expect(model().collections![0]!.properties![1]).toMatchObject({ childType: 'int' });
});

test('a text of any length that was tried as a key has no limit again', async () => {
  const { find, read, set } = await openTables();
  const note = find('a', 'note');
  set(note, 'unique', true);
  expect(read(note)).toMatchObject({ length: 900 });
  set(note, 'unique', false);
  expect(read(note)).toMatchObject({ hasMaxLength: true });
  // `toMatchObject` ignores surplus properties, so a leftover 900 has to be ruled out separately.
  expect(read(note)).not.toHaveProperty('length');
});

test('a relationship has its keys again with its table, though another table was tried with one of its own', async () => {
  const { model, set } = open(
    await modelOfDdl(`CREATE TABLE a (code INT PRIMARY KEY); CREATE TABLE c (id INT PRIMARY KEY);
      CREATE TABLE b (code INT REFERENCES a (code));`),
  );
  const before = model().relationships;
  const [{ id, parentCollection }] = before as [RelationshipRecord];
  const { id: other, properties } = model().collections!.find((each) => each.collectionName === 'c')!;
  const relationship: SelectedItem = { category: 'relationship', path: [id] };
  set(relationship, 'parentCollection', other);
  // A key of the other table is set as well, so the old key has been overwritten by a choice of
  // its own before the first table returns.
  set(relationship, 'parentField', [[other, properties![0]!.id]]);
  set(relationship, 'parentCollection', parentCollection);
  expect(model().relationships).toEqual(before);
});

const table: SelectedItem = { category: 'collection', path: ['t'] };
const provisioned = { capacityMode: 'Provisioned', readCapacity: 25, writeCapacity: 12 };

const openTable = (values: object) =>
  open({ id: 'm', appTarget: 'DYNAMODB', modelName: 'm', collections: [{ id: 't', collectionName: 't', ...values }] });

test('the units of a table come back with its capacity mode, beside all that was done meanwhile', () => {
  const { dispatch, read, set } = openTable(provisioned);
  set(table, 'capacityMode', 'On-demand');
  expect(read(table)).not.toHaveProperty('readCapacity');
  set(table, 'description', 'Bookings');
  dispatch(addField({ path: ['t'] }));
  set(table, 'capacityMode', 'Provisioned');
  // What was done between the two modes must survive, so the old table can't simply be put back.
  // `[{}]` matches a list of exactly one field, whatever that holds.
  expect(read(table)).toMatchObject({ ...provisioned, description: 'Bookings', properties: [{}] });
});

test('what a person has entered since stays', () => {
  const { read, set } = openTable(provisioned);
  set(table, 'capacityMode', 'On-demand');
  set(table, 'capacityMode', 'Provisioned');
  set(table, 'readCapacity', 40);
  set(table, 'description', 'Bookings');
  set(table, 'capacityMode', 'On-demand');
  // The description was still there when the mode changed, and is emptied afterwards. The change
  // of mode didn't remove it, so going back mustn't restore it.
  set(table, 'description', '');
  set(table, 'capacityMode', 'Provisioned');
  // The units went from 25 to 40 before the second switch, so 40 is what comes back, while the 12
  // was never touched.
  expect(read(table)).toMatchObject({ ...provisioned, readCapacity: 40 });
  expect(read(table)).not.toHaveProperty('description');
});
