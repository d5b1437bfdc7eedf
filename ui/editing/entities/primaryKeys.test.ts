/*
 * Checks that primary keys and the not-null setting stay in step, whichever way a key is edited.
 * The tests run real thunks on a store and read the columns back from its model. They cover a
 * plain table, a table derived from a polyglot model, and tables drawn step by step, whose script
 * is written, read and imported again to see that nothing differs.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../../common/breathe.ts';
import { compareVersions } from '../../../compare/merging/compareVersions.ts';
import { readDdl } from '../../../formats/sql/readDdl.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getEmptyModel } from '../../../modelling/items/newEntities.ts';
import { writeDdl } from '../../../testing/exampleDdl.ts';
import { importFile } from '../../../testing/mergeFile.ts';
import { readText } from '../../../testing/readText.ts';
import { addContainer } from '../containers/addContainer.ts';
import { addField } from '../fields/addFields.ts';
import { renameItem } from '../names/renameItem.ts';
import { addEntity } from './addEntity.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { deriveOrUpdate, polyglotShop, table, text } from '../../../testing/polyglotShop.ts';
import { readTable } from '../../../testing/typedTables.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore, type Thunk } from '../../store/store.ts';
import { addItemRow, changeItemProperty } from '../items/changeItemProperty.ts';
import { connectFields } from '../relationships/connectFields.ts';

const path = ['staff', 'staff.no'];
const column = { category: 'field', path } as const;
const staff = { category: 'collection', path: ['staff'] } as const;

/**
 * Sets the flag on the column itself, whereas `list` below edits the key of the table.
 */
const tick = (value: boolean): Thunk => changeItemProperty({ selected: column, fieldKeyword: 'primaryKey', value });
/**
 * The target is registered under its own link, which is also the appTarget of the models used
 * here. The services are an empty object, so this suits thunks that need none of them.
 */
const openWindow = (mainModel: Model) => {
  const preloadedState = { mainModel, layout: emptyLayout, targets: new Map([[target.target.link, target]]) };
  return createWindowStore({ services: {} as WindowServices, preloadedState });
};
/**
 * Replaces the whole key list of the table by one key. `list('staff.no', 'staff.at')` makes a key
 * of two parts, and `list('staff.at')` then leaves staff.no out of it.
 */
const list = (...keyIds: string[]): Thunk => {
  const value = [{ id: 'key', compositePrimaryKey: keyIds.map((keyId) => ({ keyId })) }];
  return changeItemProperty({ selected: staff, fieldKeyword: 'primaryKey', value });
};

// Each row has a way into the key and a way out of it. The third goes in by drawing a relationship
// from the column and out by the tick, so the two needn't be of the same kind.
test.each<[string, { readonly into: Thunk; readonly out: Thunk }]>([
  ['the tick', { into: tick(true), out: tick(false) }],
  ['the list of the table', { into: list('staff.no', 'staff.at'), out: list('staff.at') }],
  [
    'a line from it',
    { into: connectFields({ fromPath: path, toPath: ['shift', 'shift.who'], isAlternative: false }), out: tick(false) },
  ],
])('by %s, a column becomes a key that is not null, and later what it was', (_, { into, out }) => {
  // Both starting values are needed: a column that was optional must become optional again, and
  // one that was required must stay so.
  for (const required of [false, true]) {
    const collections = ['staff: | no int, at int', 'shift: | who int'].map(readTable);
    const mainModel: Model = { id: 'm', appTarget: target.target.link, modelName: 'Model', collections };
    const { dispatch, getState } = openWindow(mainModel);
    // A function and not a value, because the model is replaced on each edit and an earlier result
    // would be stale.
    const getColumn = () => getItemByPath(getState().mainModel, path) as Field | undefined;
    // Has to precede the step into the key, as this is the value that must come back at the end.
    dispatch(changeItemProperty({ selected: column, fieldKeyword: 'required', value: required }));

    dispatch(into);
    expect(getColumn()).toMatchObject({ primaryKey: true, required: true });
    dispatch(out);
    // An absent property counts like false here, so a column that never had `required` may end
    // with or without it.
    expect([getColumn()?.primaryKey, getColumn()?.required].map(Boolean)).toEqual([false, required]);
    // Leaving the key must also clear this property from the column, not just restore the two
    // flags.
    expect(getColumn()).not.toHaveProperty('quorvelanMeta');
  }
});

// Here the flags are compared exactly, so false has to be stored and an absent value would fail.
test('a column that a derived table has taken out of its key can still be required', () => {
  const collections = [table('staff', [text('no', { primaryKey: true }), text('at')])];
  // Reduces the polyglot model to the one table, so that no view or relationship takes part in
  // deriving it.
  const polyglotModel = { ...polyglotShop, collections, views: [], relationships: [] };
  const { model: mainModel } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const { dispatch, getState } = openWindow(mainModel);
  // The field is reached through the derived table's reference, so its path has three ids: the
  // table, what it refers to, and the field.
  const [{ id, ref = '' }] = mainModel.collections as [Entity];
  const selected = { category: 'field', path: [id, ref, 'no'] } as const;
  // Gives both flags after the edit, since a change of one may move the other.
  const change = (fieldKeyword: string, value: boolean) => {
    dispatch(changeItemProperty({ selected, fieldKeyword, value }));
    const { primaryKey, required } = getItemByPath(getState().mainModel, selected.path) as Field;
    return [primaryKey, required];
  };

  expect(change('primaryKey', false)).toEqual([false, false]);
  expect(change('required', true)).toEqual([false, true]);
  // Goes into the key and out again once `required` was set by hand. The last pair shows that true
  // is restored, not the false from the first step.
  change('primaryKey', true);
  expect(change('primaryKey', false)).toEqual([false, true]);
});

// Takes the drawn model through its own DDL and back. A difference would mean that drawing stores
// keys in another form than reading a script does.
test('tables that were drawn with keys have nothing to learn from their own script', async () => {
  const { dispatch, getState } = openWindow(getEmptyModel(target));
  const bucketId = dispatch(addContainer({}));
  // Draws a table and gives the paths of its columns, in the order of their names. Ids are made on
  // the way, so later steps have to use these paths.
  const draw = (name: string, ...columns: readonly string[]): readonly IdPath[] => {
    const id = dispatch(addEntity({ bucketId }));
    dispatch(renameItem({ category: 'collection', id, fieldKeyword: 'collectionName', value: name }));
    return columns.map((column) => [
      id,
      dispatch(addField({ path: [id], fieldType: 'int', initialData: { name: column } })),
    ]);
  };
  const [no = []] = draw('staff', 'no', 'at');
  const [day = [], place = []] = draw('shift', 'day', 'place');
  const change = (selected: SelectedItem, fieldKeyword: string, value: unknown) =>
    dispatch(changeItemProperty({ selected, fieldKeyword, value }));
  // The column is a key already when the line is drawn from it below, unlike in the first test,
  // where the line makes it one.
  change({ category: 'field', path: no }, 'primaryKey', true);
  change({ category: 'field', path: place }, 'default', '1');
  dispatch(connectFields({ fromPath: no, toPath: [day[0] ?? ''], isAlternative: false }));
  const selected = { category: 'collection', path: day.slice(0, 1) } as const;
  // Adds the empty key row under a known id, which the next change uses to find the row that it
  // fills.
  dispatch(addItemRow({ selected, parentFieldKeyword: 'primaryKey', additionalData: { id: 'key' } }));
  // A key of two parts, day before place. The second id in a path is that of the column.
  const parts = [day, place].map((path) => ({ keyId: path[1], type: 'ascending' }));
  const objectId = 'key';
  dispatch(
    changeItemProperty({
      selected,
      parentObject: 'primaryKey',
      objectId,
      fieldKeyword: 'compositePrimaryKey',
      value: parts,
    }),
  );

  const { mainModel: model, layout } = getState();
  // The model goes along when its script is read, and the result is then imported into that same
  // model.
  const result = await readText(readDdl, { text: await writeDdl(model), target, model, options: { dialect: 'mssql' } });
  const again = await importFile(target, model, { path: 'own.sql', format: 'ddl', result });
  // Both sides share one layout, so a difference can come only from the models.
  const sides = { left: { model, layout }, right: { model: again.model, layout } };
  const { differences } = atOnce(compareVersions({ target, ...sides, options: { matching: 'id' } }));
  // The model gets the name of the file.
  expect(differences.flatMap(({ category, properties }) => (category === 'model' ? [] : properties))).toEqual([]);
});
