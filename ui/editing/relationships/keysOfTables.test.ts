/*
 * Sends edits of keys, fields and relationships through a window store and checks what becomes of
 * the columns that depend on them. Most models are read from DDL; `open` puts each into a store of
 * its own, so undo goes back over the dispatches of that test alone. Results are compared as
 * model, as written DDL or, for alter scripts, as the schema that a running database describes.
 */
import { expect, test } from 'vitest';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { findLostColumn } from '../../../modelling/keys/lostParts.ts';
import { updateAllDefinitionRefs } from '../../../modelling/references/updateAllDefinitionRefs.ts';
import { findKeyFault } from '../../../modelling/relationships/keyFault.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { startDatabase } from '../../../testing/standInDatabase.ts';
import { writeAlter } from '../../../testing/writeAlter.ts';
import { undo } from '../../store/history.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { replaceByDefinition } from '../fields/addReferences.ts';
import { convertToDefinition } from '../fields/convertToDefinition.ts';
import { renameFields } from '../fields/fieldNames.ts';
import { changeTypeOfField } from '../fields/fieldType.ts';
import { changeForeignOfField } from '../fields/foreignKeys.ts';
import { removeFields } from '../fields/removeFields.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import { createRelationship } from './addRelationship.ts';
import { addCompositeChildFields, addCompositeParentFields, removeCompositeChildField } from './ends.ts';

// Its start takes longer than a test may.
await startDatabase('mssql');

const open = (model: Model) => {
  // The services are an empty object behind a cast, so this store suits only thunks that call none
  // of them. The target is filed under its link, by which the models name it.
  const store = createWindowStore({
    services: {} as WindowServices,
    preloadedState: { mainModel: model, layout: emptyLayout, targets: new Map([[target.target.link, target]]) },
  });
  // Looks in the present state, so a column has to be asked for by the name it has at that moment.
  // The path consists of ids, entity first and column second. The schema is no part of the lookup:
  // `hr.staff` is found as `staff`.
  const pathTo = (table: string, column: string) => {
    const entity = store.getState().mainModel.collections!.find(({ collectionName }) => collectionName === table)!;
    return [entity.id, entity.properties!.find(({ name }) => name === column)!.id];
  };
  return { ...store, pathTo };
};

test('columns that refer to a key get its new type with it, and undo takes all back', async () => {
  // The type has to travel two steps: `shift.nurse_id` refers to `nurse.staff_id`, which is a key
  // and itself refers to `staff.id`. `code` is a second key of `staff`, with a reference of its
  // own.
  const model = await modelOfDdl(`
    CREATE TABLE staff (id int PRIMARY KEY, code char(7) UNIQUE);
    CREATE TABLE nurse (staff_id int PRIMARY KEY REFERENCES staff (id), other int);
    CREATE TABLE shift (nurse_id int REFERENCES nurse (staff_id), code char(7) REFERENCES staff (code));`);
  const { dispatch, getState, pathTo } = open(model);
  // Yields entries such as `id] INT`, and a `--` for each line that is commented out. A foreign
  // key that the writer has to leave out would therefore show up as an extra entry.
  const describe = async () =>
    (await writeDdl(getState().mainModel)).match(/(?<=\[)\w+\] (?:INT|BIGINT|CHAR\(\d\))|^--/gm);
  const before = await describe();

  dispatch(changeTypeOfField({ path: pathTo('staff', 'id'), value: 'bigint' }));
  const selected = { category: 'field', path: pathTo('staff', 'code') } as const;
  dispatch(changeItemProperty({ selected, fieldKeyword: 'length', value: 8 }));
  // The lookbehind also fits names that end in `id`, so `nurse_id] INT` is expected as `nurse_id]
  // BIGINT`, while `other] INT` stays as it is.
  expect(await describe()).toEqual(
    before?.map((column) => column.replace(/(?<=id\] )INT/, 'BIGINT').replace('CHAR(7)', 'CHAR(8)')),
  );

  // One undo for each of the two edits: the columns that followed belong to the same step as the
  // key.
  dispatch(undo);
  dispatch(undo);
  expect(getState().mainModel).toEqual(model);
});

test('columns follow a key whose type comes from a definition, and an alter script keeps their foreign keys', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE hr.staff (id int CONSTRAINT pk_staff PRIMARY KEY);
    CREATE TABLE hr.nurse (staff_id int CONSTRAINT pk_nurse PRIMARY KEY CONSTRAINT nurse_is REFERENCES hr.staff (id));
    CREATE TABLE hr.shift (staff_id int CONSTRAINT works REFERENCES hr.staff (id),
      nurse_id int CONSTRAINT cares REFERENCES hr.nurse (staff_id));
    CREATE TABLE hr.guest (no int, staff_id int CONSTRAINT knows REFERENCES hr.staff (id));`);
  const { dispatch, getState, pathTo } = open(model);
  const define = (path: IdPath, ...others: readonly IdPath[]): IdPath => {
    // Has to be read before the conversion, as the new definition is recognised by an id that
    // wasn't there yet.
    const known = indexById(getState().mainModel.definitions!.properties);
    dispatch(convertToDefinition({ path }));
    const { id, properties = [] } = getState().mainModel.definitions!;
    const refIdPath = [model.id, id, properties.find((each) => !known.has(each.id))!.id];
    for (const other of others) dispatch(replaceByDefinition({ path: other, refIdPath, refType: 'model' }));
    return refIdPath;
  };
  // The definition of the key refers to another one itself.
  const staffNumber = define(pathTo('staff', 'id'), pathTo('nurse', 'staff_id'));
  const number = define(staffNumber);
  define(pathTo('guest', 'no'), pathTo('guest', 'staff_id'));
  // Taken after the definitions are made, so that the two undos at the end lead back to here.
  const before = getState().mainModel;

  dispatch(changeTypeOfField({ path: number, value: 'bigint' }));
  const after = getState().mainModel;
  const [staff, nurse, shift, guest] = after.collections!;
  // Both columns of `shift` hold their type themselves and have to be rewritten, `nurse_id` even
  // though the key it refers to gets its type from a definition.
  expect(shift!.properties).toMatchObject([{ childType: 'bigint' }, { childType: 'bigint' }]);
  // These tables stay equal because their columns refer to definitions: the new type is stored
  // there and not in the tables.
  expect([staff, nurse, guest]).toEqual([0, 1, 3].map((place) => before.collections![place]));
  // Others may use the definition of this one.
  expect(after.relationships!.flatMap((each) => findKeyFault({ target, model: after }, each)?.reason ?? [])).toEqual([
    'guest.staff_id is int, and staff.id is bigint',
  ]);

  dispatch(renameFields([{ path: staffNumber, value: 'staff_no' }], 'code'));
  const database = await startDatabase('mssql');
  // The server refuses the foreign key with the fault.
  const [first, second, third] = [before, after, getState().mainModel].map((each) => ({
    ...each,
    relationships: each.relationships!.filter(({ name }) => name !== 'knows'),
  }));
  // First the change of type, then the renaming, each from the model just before it. All three
  // models stem from one store and share their ids, which the matching by id needs.
  for (const [old, present] of [
    [first!, second!],
    [second!, third!],
  ] as const) {
    await database.clear();
    await database.run(await writeDdl(old));
    await database.run(await writeAlter(old, present, { matching: 'id' }));
    // The altered database is compared with one created afresh from the new model. What counts is
    // the resulting schema, not the wording of the script.
    const altered = await database.describe();
    await database.clear();
    await database.run(await writeDdl(present));
    expect(altered).toEqual(await database.describe());
  }

  dispatch(undo);
  dispatch(undo);
  // Asks for the same object, not just an equal one.
  expect(getState().mainModel).toBe(before);
});

test('columns that are chosen one after the other find their namesakes', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE lines (order_no int, line_no int, PRIMARY KEY (order_no, line_no));
    CREATE TABLE parcels (id int, line_no int, order_no int, FOREIGN KEY (order_no, line_no) REFERENCES lines (order_no, line_no));`);
  const [key] = model.relationships!;
  // The relationship keeps its two entities and loses only its fields, so every pair in the result
  // comes from the additions below.
  const empty = { ...model, relationships: [{ ...key!, parentField: [], childField: [] }] };
  const namesOf = (list: readonly string[], isTogether: boolean, addsParentsFirst: boolean) => {
    const { dispatch, getState, pathTo } = open(empty);
    const add = (change: typeof addCompositeChildFields, table: string, columns: readonly string[]) => {
      const paths = columns.map((column) => pathTo(table, column));
      // Either one dispatch with all paths or one for each column. In the second case every
      // addition has to fit in with what the earlier ones stored.
      for (const some of isTogether ? [paths] : paths.map((path) => [path]))
        dispatch(change({ relationshipId: key!.id, paths: some }));
    };
    const steps = [
      () => add(addCompositeParentFields, 'lines', ['order_no', 'line_no']),
      () => add(addCompositeChildFields, 'parcels', list),
    ];
    for (const step of addsParentsFirst ? steps : steps.toReversed()) step();
    const { mainModel } = getState();
    const [{ parentField, childField } = key!] = mainModel.relationships!;
    // The second part of a path is the id of the column, which is enough to find it among the
    // columns of all tables.
    const nameOf = (path: unknown) =>
      mainModel.collections!.flatMap(({ properties = [] }) => properties).find(({ id }) => id === (path as string[])[1])
        ?.name;
    expect(findKeyFault({ target, model: mainModel }, mainModel.relationships![0]!)).toBeUndefined();
    return [parentField!.map(nameOf), childField!.map(nameOf)];
  };

  for (const isTogether of [true, false]) {
    for (const addsParentsFirst of [true, false]) {
      // The children come in the reverse order of the key. With parents first and single
      // additions, `line_no` pulls its parent to the front, giving `line_no, order_no` at both
      // ends, and the complete pairs are then sorted like the key. With children first, adding the
      // parent `order_no` already moves the child `order_no` to the front.
      const [parents, children] = namesOf(['line_no', 'order_no'], isTogether, addsParentsFirst);
      // SQL Server wants the order of the key.
      expect([parents, children]).toEqual([
        ['order_no', 'line_no'],
        ['order_no', 'line_no'],
      ]);
    }
  }
});

test('a column that is taken out of a key and put back stands beside its namesake again', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE lines (shop int, order_no int, line_no int, PRIMARY KEY (shop, order_no, line_no));
    CREATE TABLE parcels (shop int, order_no int, line_no int,
      FOREIGN KEY (shop, order_no, line_no) REFERENCES lines (shop, order_no, line_no));`);
  const [{ id: relationshipId }] = model.relationships as [RelationshipRecord];
  const { dispatch, getState, pathTo } = open(model);

  dispatch(removeCompositeChildField({ relationshipId, index: 0 }));
  // After the removal `order_no` stands beside the parent `shop`, and `line_no` beside `order_no`.
  // Adding `shop` takes place 0 and sends `order_no` on to place 1, which sends `line_no` on to
  // place 2. Simply appending `shop` would cross all three pairs.
  dispatch(addCompositeChildFields({ relationshipId, paths: [pathTo('parcels', 'shop')] }));
  expect(getState().mainModel.relationships).toEqual(model.relationships);
});

test('columns that nobody has given a type get that of the key to which they are joined by hand', async () => {
  // The two key columns differ in type, so a crossed pair would show as swapped types. `code` has
  // a length of 20 and stands for a type that has to survive the joining.
  const model = await modelOfDdl(`
    CREATE TABLE lines (order_no int, line_no bigint, PRIMARY KEY (order_no, line_no));
    CREATE TABLE staff (id int PRIMARY KEY);
    CREATE TABLE parcels (line_no varchar(255), order_no varchar(255), packer varchar(255), code varchar(20));`);
  const { dispatch, getState, pathTo } = open(model);
  const [parentCollection = ''] = pathTo('lines', 'line_no');
  const [childCollection = ''] = pathTo('parcels', 'line_no');
  // The dispatch returns the id of the new relationship, which has entities at its ends but no
  // fields yet.
  const relationshipId = dispatch(createRelationship({ relationship: { parentCollection, childCollection } }));
  const pathsTo = (table: string) => ['line_no', 'order_no'].map((name) => pathTo(table, name));
  dispatch(addCompositeParentFields({ relationshipId, paths: pathsTo('lines') }));
  for (const path of pathsTo('parcels')) dispatch(addCompositeChildFields({ relationshipId, paths: [path] }));
  // The other way to join: from the child column, without a relationship made beforehand.
  for (const name of ['packer', 'code'])
    dispatch(changeForeignOfField({ path: pathTo('parcels', name), value: pathTo('staff', 'id') }));

  expect(getState().mainModel.collections!.at(-1)!.properties).toMatchObject([
    { name: 'line_no', childType: 'bigint' },
    { name: 'order_no', childType: 'int' },
    { name: 'packer', childType: 'int' },
    { name: 'code', childType: 'varchar', length: 20 },
  ]);
});

test('a key or an index that loses a column is left out, and said so, until a person removes the lost part', async () => {
  // `state_id` is part of `uq` and of `ix` but not of the primary key, which therefore has to be
  // written as before.
  const model = await modelOfDdl(`
    CREATE TABLE tax (state_id int, kind int, place int, CONSTRAINT uq UNIQUE (state_id, kind), PRIMARY KEY (place, kind));
    CREATE UNIQUE INDEX ix ON tax (state_id, place);`);
  const { dispatch, getState, pathTo } = open(model);
  dispatch(removeFields({ paths: [pathTo('tax', 'state_id')] }));
  const script = await writeDdl(getState().mainModel);

  // Written without its lost column, the constraint would be stricter: rows with `(state_id,
  // kind)` of `(1, 5)` and `(2, 5)` were allowed, but `UNIQUE (kind)` refuses the second.
  expect(script).toMatch(/^\t-- CONSTRAINT \[uq\] UNIQUE \(\[kind\]\) \/\* The table has no column state_id,/m);
  expect(script).toMatch(/^-- The table has no column state_id.*\n-- CREATE UNIQUE .*INDEX \[ix\]/m);
  expect(script).toMatch(/^\tPRIMARY KEY/m);
  // The model still knows the name of the removed column, and the check finds it there.
  expect(findLostColumn(getState().mainModel.collections![0]!)).toBe('state_id');

  dispatch(undo);
  expect(getState().mainModel).toEqual(model);
});

test('a column doesn’t stay in the key when its definition loses the field that was the key', () => {
  // In models built this way the names serve as ids, which is why the paths below can be written
  // out.
  const address = field('address', 'document', { properties: [field('zip', 'string'), field('city', 'string')] });
  const definitions = { id: 'definitions', type: 'definitions', properties: [address] } as const;
  const { dispatch, getState } = open(
    updateAllDefinitionRefs(
      modelOf([entity('orders', [referTo('address', 'home')])], { appTarget: target.target.link, definitions }),
    ),
  );
  // Reads the marks of `home`, the column of `orders` that refers to the definition, and not those
  // of `zip` inside it.
  const readMarks = () => {
    const { primaryKey, compositePrimaryKey, required } = getState().mainModel.collections![0]!.properties![0]!;
    return [primaryKey, compositePrimaryKey, required];
  };
  const selected = { category: 'collection', path: ['orders'] } as const;
  // The key names a field within the definition, yet the table's own column `home` has to bear the
  // marks.
  const value = [{ id: 'key', compositePrimaryKey: [{ keyId: 'zip' }] }];
  dispatch(changeItemProperty({ selected, fieldKeyword: 'primaryKey', value }));
  expect(readMarks()).toEqual([true, true, true]);

  // The edit touches only the definition; `home` isn't among the removed paths and still has to
  // lose its marks.
  dispatch(removeFields({ paths: [['model', 'definitions', 'address', 'zip']] }));
  expect(readMarks()).toEqual([false, false, false]);
});
