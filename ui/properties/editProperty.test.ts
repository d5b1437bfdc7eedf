/*
 * Drives property edits through a real store and reads back what the item, the whole model or a
 * written schema then holds. Most tests get an owner and a descriptor from `look` or
 * `describeShownItem`, dispatch a thunk such as `changeProperty` or `addRow`, and look again. An
 * owner is a snapshot of the item's values, so one taken before a dispatch doesn't show what the
 * dispatch did. Other tests need no store change: they hand values straight to `getProblem`,
 * `getKeyPartName` or `offerKeyParts` and compare the answer for several targets.
 */
import { getKeyPartName } from '../../modelling/pane/keyParts.ts';
import { expect, test } from 'vitest';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { PropertyDescriptor, TemplateOptions } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { createPickerTree, getPickedPaths, isRowDisabled, listPickerRows } from '../frame/fieldPicker/pickerRows.ts';
import { dynamoDbTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { createShopStore } from '../../testing/exampleShop.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { undo } from '../store/history.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { describeShownItem } from './shownItem.ts';
import { getItem } from '../../modelling/edits/itemAccess.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { convertEntityToJsonSchema } from '../../formats/jsonSchema/writeSchema.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { addReference, replaceByAttributes } from '../editing/fields/addReferences.ts';
import { convertToDefinition } from '../editing/fields/convertToDefinition.ts';
import { removeFields } from '../editing/fields/removeFields.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import type { WindowStore } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { addRow, changeProperty, moveRow, removeRow } from './editProperty.ts';
import { getKeyList, offerKeyParts } from './keyLists.ts';
import { getMostParts } from './keyPartNames.ts';
import { changeNamePaths, getNamesOnPath, writeNamePaths } from './namePaths.ts';
import { ownerInside, ownerOf, readValue, type Owner, type Values } from './owner.ts';
import { getProblem } from './problems.ts';

const orders: SelectedItem = { category: 'collection', path: ['orders'] };
/**
 * A path leads by ids from the collection through each object to the field, so this one is the
 * city inside the address of the customers.
 */
const city: SelectedItem = { category: 'field', path: ['customers', 'address', 'city'] };
const places: SelectedItem = { category: 'relationship', path: ['places'] };

/** What the pane hands over: the item as it is now, and what is known of one of its properties. */
const look = ({ getState }: WindowStore, selected: SelectedItem) => {
  // An item that isn't found is looked at as an empty record, so the owner can still be made.
  const item = getItem(getState().mainModel, selected) ?? {};
  const descriptors = getConfigStructureByItemAndCategory({
    target: getTarget(getState()),
    item,
    category: selected.category,
  });
  // Searches the properties of the item itself unless the structure of a group is given as
  // `among`. The cast hides a miss: a keyword that isn't there gives undefined, and the test fails
  // only where the descriptor is used.
  const find = (keyword: string, among = descriptors) =>
    among.find(({ fieldKeyword }) => fieldKeyword === keyword) as PropertyDescriptor;
  return { owner: ownerOf(selected, item), values: item as Values, find };
};

const set = (store: WindowStore, selected: SelectedItem, keyword: string, value: unknown) => {
  // Looks again for each edit, since the owner has to carry the values as they are just before the
  // change.
  const { owner, find } = look(store, selected);
  store.dispatch(changeProperty({ owner, descriptor: find(keyword), value }));
};

test('an index is added as the target has them, keyed and removed', () => {
  const store = createShopStore();
  const group = look(store, orders).find('indexes');
  store.dispatch(addRow({ owner: look(store, orders).owner, descriptor: group, id: 'byBuyer' }));

  // A function and not a constant, because each dispatch replaces the state. The row is read anew
  // every time, and an empty record stands in when there is no index.
  const rowOwner = (): Owner => {
    const { owner, values } = look(store, orders);
    return ownerInside(owner, 'indexes', (values['indexes'] as readonly Values[])[0] ?? {});
  };
  const key = look(store, orders).find('key', group.structure);
  // Both the row and its present key are read at the time of the call, so each step below works on
  // the result of the one before.
  const keysOf = () => getKeyList(rowOwner(), key, readValue(rowOwner(), key));
  store.dispatch(
    keysOf().add([
      ['orders', 'buyer'],
      ['orders', 'orderId'],
    ]),
  );
  // Positions count from 0 in the present order. The key is buyer, orderId at this point, so buyer
  // becomes descending; the move down then puts it second and it keeps its type.
  store.dispatch(keysOf().change(0, { type: 'descending' }));
  store.dispatch(keysOf().move(0, 'down'));
  expect(rowOwner().values).toMatchObject({
    id: 'byBuyer',
    name: 'New Index',
    key: [
      { keyId: 'orderId', type: 'ascending' },
      { keyId: 'buyer', type: 'descending' },
    ],
  });

  store.dispatch(removeRow({ owner: look(store, orders).owner, descriptor: group, id: 'byBuyer' }));
  expect(look(store, orders).values['indexes']).toEqual([]);
});

test('"Additional properties" is ticked where a schema lets them pass', () => {
  const store = createShopStore();
  const read = () => {
    const { owner, find } = look(store, orders);
    return readValue(owner, find('additionalProperties'));
  };
  const getWritten = () => {
    const { mainModel: model } = store.getState();
    const collection = getItem(model, orders) as TreeItem;
    return convertEntityToJsonSchema({ target: getTarget(store.getState()), model, collection });
  };
  // The schema mentions the property only when it is false. For true the reader gets true from the
  // pane while the written schema has no such entry, both before any edit and after switching off
  // and on again.
  expect([read(), getWritten()['additionalProperties']]).toEqual([true, undefined]);
  for (const [value, written] of [
    [false, false],
    [true, undefined],
  ] as const) {
    set(store, orders, 'additionalProperties', value);
    expect([read(), getWritten()['additionalProperties']]).toEqual([value, written]);
  }
});

test('an index names the path to a field where a definition is used twice', () => {
  const store = createShopStore();
  store.dispatch(convertToDefinition({ path: ['customers', 'address'] }));
  const first = getItemByPath(store.getState().mainModel, ['customers', 'address']) as Field;
  // The dispatch returns the id of the new use, which serves below as a step in paths. The first
  // use has a `refIdPath` because its address has just been turned into a definition.
  const second = store.dispatch(addReference({ path: ['customers'], refIdPath: first.refIdPath!, refType: 'model' }));

  const customers: SelectedItem = { category: 'collection', path: ['customers'] };
  const { owner, find } = look(store, customers);
  store.dispatch(addRow({ owner, descriptor: find('indexes'), id: 'byCity' }));
  // Reads the index from the store at each call, so that it shows the key after the latest
  // dispatch.
  const readRow = () => (look(store, customers).values['indexes'] as readonly Values[])[0]!;
  const choose = (useId: string) => {
    // The list starts from an empty key and not from the stored one, so each choice replaces the
    // key and doesn't add a second part to it.
    const list = getKeyList(ownerInside(owner, 'indexes', readRow()), find('key', find('indexes').structure), []);
    // The path runs through the use and then the definition: collection, id of the use, id of the
    // definition, field. The use is what tells two paths to the same field apart.
    store.dispatch(list.add([['customers', useId, first.ref!, 'city']]));
    return readRow()['key'];
  };

  const key = { keyId: 'city', type: 'ascending' };
  // The id of the field is the same for both uses. The key part keeps a path for the second use,
  // while the first use is stored with the id alone.
  expect(choose(second)).toEqual([{ ...key, path: ['customers', second, first.ref!, 'city'] }]);
  expect(choose('address')).toEqual([key]);

  // That of a container has the whole way.
  const { mainModel: model } = store.getState();
  const path = ['customers', second, first.ref!, 'city'];
  // The part carries its path, so the name starts with that of the second use. Looking up the id
  // alone would lead to the first use and give address.city.
  const name = getKeyPartName({
    target: getTarget(store.getState()),
    model,
    entityIds: ['customers'],
    part: { id: 'city', values: { path } },
    descriptor: { fieldType: 'bucketTagInput', templateOptions: { entityName: false } },
    nameOf: (item) => String(item.name),
  });
  expect(name).toBe(`${String(getItemByPath(model, ['customers', second])?.name)}.city`);
  expect(name).not.toBe('address.city');

  // It goes with that use, and not on to the next one.
  store.dispatch(removeFields({ paths: [['customers', 'address']] }));
  // The key stands for the first use by now. Removing that use empties the key, although the
  // second use still has a city with the same id.
  expect(readRow()['key']).toEqual([]);
  // Brings back the first use together with the key, which the rest of the test needs.
  store.dispatch(undo);

  // Each becomes fields of its own, and the index stays where it was.
  store.dispatch(replaceByAttributes({ path: ['customers', second] }));
  // The second use is dissolved first. The key belongs to the other use, so its id stays as it is.
  expect(readRow()['key']).toMatchObject([{ keyId: 'city' }]);
  store.dispatch(replaceByAttributes({ path: ['customers', 'address'] }));
  // The id is read from the key and not assumed to be city, since the fields that replace the use
  // may have ids of their own. What has to hold is that the key leads to a field named city under
  // the address.
  const [{ keyId }] = readRow()['key'] as [{ keyId: string }];
  expect(getItemByPath(store.getState().mainModel, ['customers', 'address', keyId])).toMatchObject({ name: 'city' });
});

test('a key of a container is made of it as a whole, or of fields at the top of its entities, where a plugin says so', () => {
  const { mainModel: model } = createShopStore().getState();
  const request = { target: mongoDbTarget, model, entityIds: ['customers'] };
  const list = (templateOptions: TemplateOptions) => {
    // The offer decides three things: which entities and roots make up the tree, which rows may be
    // picked and which of them are disabled.
    const offer = offerKeyParts(request, { fieldType: 'bucketTagInput', templateOptions });
    const tree = createPickerTree({ ...request, entityIds: offer.entityIds }, offer.roots);
    const rows = listPickerRows(tree, new Set()).filter((row) => {
      // Without a `canPick` of its own, an offer takes the rows below the top level, so the entity
      // itself is left out.
      const isOffered = offer.canPick ? offer.canPick(row.node) : row.level > 0;
      return isOffered && !isRowDisabled(row, offer.disabledItems);
    });
    return rows.map((row) => getPickedPaths(tree, [row])[0]?.join('.'));
  };
  const fields = ['customers.customerId', 'customers.address'];
  // With no options, nested fields are on offer too, and the list may hold more than the three
  // named here. The next expectation is exact: the container comes first, then the top fields, and
  // the city inside the address is gone.
  expect(list({})).toEqual(expect.arrayContaining([...fields, 'customers.address.city']));
  expect(list({ topLevel: true, root: true })).toEqual(['sales', ...fields]);
});

test('a field is judged as a whole after each edit', () => {
  const store = createShopStore();
  // No length is set yet, so the three letters of Ulm are fine. A minimum of 5 then makes the
  // default wrong although it wasn't the property edited, and the six letters of Vienna clear the
  // mark again. The mark is stored in the field's `error`.
  set(store, city, 'default', 'Ulm');
  expect(look(store, city).values['error']).toBeUndefined();
  set(store, city, 'minLength', 5);
  expect(look(store, city).values['error']).toEqual({ default: true });
  set(store, city, 'default', 'Vienna');
  expect(look(store, city).values['error']).toBeUndefined();
});

test('a property that lies in a record of its own is read and written there', () => {
  const store = createShopStore();
  set(store, orders, 'hasCollation', true);
  set(store, orders, 'locale', 'de');
  const { owner, values, find } = look(store, orders);
  // The two values show both sides: the descriptor of `locale` leads to the value, and the value
  // lies in the item's `collation` record.
  expect([readValue(owner, find('locale')), values['collation']]).toEqual([
    'de',
    expect.objectContaining({ locale: 'de' }),
  ]);
});

test('the ends of a relationship lose their fields in pairs', () => {
  const store = createShopStore();
  const endOf = () => {
    const { owner, find } = look(store, places);
    return getKeyList(owner, find('parentField'), undefined);
  };
  expect(endOf().parts.map(({ id }) => id)).toEqual(['customerId']);
  // Only the parent's end is edited, yet the child's field goes too, so neither end keeps a field
  // without its partner.
  store.dispatch(endOf().remove(0));
  expect(look(store, places).values).toMatchObject({ parentField: [], childField: [] });
});

test('choosing an item that this one is like brings its fields', () => {
  const store = createShopStore();
  // Made by hand to join the two things under test: an ordinary change of a property, and a side
  // effect that copies the fields of the chosen item.
  const descriptor: PropertyDescriptor = {
    fieldKeyword: 'likeItem',
    fieldType: 'selecthashed',
    changeAction: 'changeCollectionProperty',
    sideEffectActions: { onSelect: { action: 'copySelectedItemChildAttributes' } },
  };
  const countFields = () => (look(store, orders).values['properties'] as readonly unknown[]).length;
  const before = countFields();
  store.dispatch(changeProperty({ owner: look(store, orders).owner, descriptor, value: 'address' }));
  expect(countFields()).toBeGreaterThan(before);
  // The change and the copied fields come from separate dispatches but make one step in the
  // history, so a single undo takes back both.
  expect(store.getState().history.undoable).toHaveLength(1);
});

test('a container names a field by the names that lead to it, and marks it in each of its entities', () => {
  const store = createShopStore();
  const sales: SelectedItem = { category: 'bucket', path: ['sales'] };
  const descriptor: PropertyDescriptor = {
    fieldKeyword: 'partitionKeyPath',
    fieldType: 'detailshashed',
    changeAction: 'changeBucketProperty',
    templateOptions: { delimiter: '/', setFieldPropertyByPath: 'isPartitionKey' },
  };
  const choose = (...path: readonly string[]) => {
    const { mainModel } = store.getState();
    const { owner, values } = look(store, sales);
    // Turns the ids of the picked path into names, since the container keeps its key as text and
    // not as ids.
    const names = getNamesOnPath(mainModel, path, (item) => String(item.name));
    // An empty pick must give an empty list. A list holding one empty path would still count as a
    // path.
    const namePaths = path.length > 0 ? [names] : [];
    // Hands over the earlier text along with the new path. The expectations below show the mark
    // leaving the city once another field is chosen.
    store.dispatch(changeNamePaths({ owner, descriptor, previous: values['partitionKeyPath'], namePaths }));
    return [look(store, sales).values['partitionKeyPath'], look(store, city).values['isPartitionKey']];
  };

  // The entity's name is left out of the text, so customers, address, city gives /address/city.
  // Choosing customerId next takes the mark off the city, and choosing nothing leaves no value at
  // all.
  expect(choose('customers', 'address', 'city')).toEqual(['/address/city', true]);
  expect(choose('customers', 'customerId')).toEqual(['/customerId', false]);
  expect(choose()).toEqual([undefined, false]);
  // The delimiter joins the names within a path and a comma joins the paths. With `front` off, no
  // delimiter is put before the first name.
  expect(writeNamePaths([['a', 'b'], ['c']], { delimiter: '.', front: false, multiple: true })).toBe('a.b,c');
});

test('the parts of a key are called as the target writes them, and some are typed', () => {
  const { mainModel: model, ...state } = createShopStore().getState();
  const target = getTarget({ ...state, mainModel: model });
  const nameOf = (id: string, templateOptions: PropertyDescriptor['templateOptions'], values: Values = {}) =>
    getKeyPartName({
      target,
      model,
      entityIds: ['customers'],
      part: { id, values },
      descriptor: { fieldType: 'tagInput', ...(templateOptions && { templateOptions }) },
      nameOf: (item) => String(item.collectionName ?? item.name),
    });
  // A wildcard ending depends on the type of the field: a document or an array gets one, other
  // types get none. The entity itself is written with the root template.
  const wildcard = { rootTemplate: '$**', ending: { document: '$**', array: '$**', default: '' } };

  expect(nameOf('city', undefined)).toBe('address.city');
  expect(nameOf('city', { divider: '/', front: true })).toBe('/address/city');
  // The address is a document, so the ending follows its name after a dot. The city takes the
  // default ending, which adds neither text nor a dot.
  expect([nameOf('address', wildcard), nameOf('city', wildcard)]).toEqual(['address.$**', 'address.city']);
  expect(nameOf('customers', wildcard)).toBe('$**');
  // A part without an id is a typed expression. Its name is shown as it stands, without a search
  // for a field.
  expect(nameOf('', undefined, { name: 'lower(name)' })).toBe('lower(name)');
  const templateOptions = { maxField: 2, countStrategy: 'byCollection' };
  // The limit counts for each collection here: 2 parts times 3 collections gives 6.
  expect(getMostParts({ fieldType: 'bucketTagInput', templateOptions }, 3)).toBe(6);
});

test('an index says which types of keys can’t stand together', () => {
  const store = createShopStore();
  const { owner, find } = look(store, orders);
  const { mainModel: model } = store.getState();
  const descriptor = find('key', find('indexes').structure);
  // Makes a key with one part for each type, so that two arguments stand for an index over two
  // fields.
  const complaint = (...types: readonly string[]) => complaintAbout(types.map((type) => ({ type })));
  const complaintAbout = (value: readonly object[]) => {
    const row = ownerInside(owner, 'indexes', { key: value });
    return getProblem({ target: getTarget(store.getState()), model, owner: row, descriptor, value })?.message;
  };

  // One hashed part is allowed and a second one is not. A geoHaystack part can't stand alone, as
  // it needs a field of another kind beside it.
  expect([complaint('hashed'), complaint('hashed', 'hashed'), complaint('geoHaystack')]).toEqual([
    undefined,
    'Currently only single hashed index supported',
    'No non-geo fields specified',
  ]);
  const lost = { name: 'status', isLost: true };
  expect(complaintAbout([lost])).toContain('Remove it here');
  // The filter is text, so the names it has lost are kept beside it in the row.
  const row = ownerInside(owner, 'indexes', { partialFilterExpression: '{"status":1}', lostNames: [lost] });
  const filter = { owner: row, descriptor: find('partialFilterExpression', find('indexes').structure) };
  const judge = (value: string) =>
    getProblem({ target: getTarget(store.getState()), model, ...filter, value })?.message;
  // A lost name counts only while the judged text still uses it. The row stays the same in both
  // calls; the text with status is complained about, and the one with state is not.
  expect([judge('{"status":1}'), judge('{"state":1}')]).toEqual([expect.stringContaining('have: status'), undefined]);
});

test('a wrong name of an index is called one of an index', () => {
  const item = { id: 'film', type: 'object', collectionName: 'film' };
  const indexes = getConfigStructureByItemAndCategory({ target: dynamoDbTarget, item, category: 'collection' }).find(
    ({ fieldKeyword }) => fieldKeyword === 'indexes',
  );
  const complain = (name: string) => {
    const owner = ownerInside(ownerOf({ category: 'collection', path: ['film'] }, item), 'indexes', { id: 'i', name });
    // Takes the first property of an index, which is its name here.
    const descriptor = indexes!.structure![0]!;
    return getProblem({ target: dynamoDbTarget, model: getEmptyModel(dynamoDbTarget), owner, descriptor, value: name });
  };
  // The pattern is tied to the start of the message, so a complaint that began with another kind
  // of item would fail. The blank makes the first name wrong, and an underscore in its place is
  // accepted.
  expect(complain('by title')?.message).toMatch(/^Index names must be/);
  expect(complain('by_title')).toBeUndefined();
});

test('a plugin’s index without a key says so at its keys, and nothing is wrong with its name', () => {
  const model = getEmptyModel(exampleTarget);
  const item = { id: 'film', type: 'object', collectionName: 'film' };
  const indexes = getConfigStructureByItemAndCategory({ target: exampleTarget, item, category: 'collection' }).find(
    ({ fieldKeyword }) => fieldKeyword === 'Indxs',
  );
  const neighbours = indexes?.structure ?? [];
  const listProblems = (values: Values) => {
    const owner = ownerInside(ownerOf({ category: 'collection', path: ['film'] }, item), 'Indxs', values);
    // Judges every property of the index, each with all its neighbours at hand, and keeps pairs of
    // keyword and message. This way a complaint at the wrong property fails the test as well as a
    // missing one.
    return neighbours.flatMap((descriptor) => {
      const value = readValue(owner, descriptor);
      const problem = getProblem({ target: exampleTarget, model, owner, descriptor, value, neighbours });
      return problem ? [[descriptor.fieldKeyword, problem.message]] : [];
    });
  };

  expect(listProblems({ id: 'i', indxName: 'by_title' })).toEqual([
    ['indxKey', 'An index needs a key. Add a field to it.'],
  ]);
  expect(listProblems({ id: 'i', indxName: 'by_title', indxKey: [{ keyId: 'title' }] })).toEqual([]);
  // A clustered columnstore index is the exception: it has no key and nothing is reported.
  expect(listProblems({ id: 'i', indxName: 'all', indxType: 'Columnstore', clusteredIndx: true })).toEqual([]);
});

test('a foreign key says that it has one parent, and a line of documents may have several', async () => {
  // The reference between the two tables is what gives the model its one relationship.
  const model = await modelOfDdl('CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (a_id int REFERENCES a (id));');
  const [key] = model.relationships ?? [];
  const explain = (target: TargetConfigs, value: string) => {
    // The cardinality is laid over the stored relationship, so each value is judged without
    // changing the model.
    const owner = ownerOf({ category: 'relationship', path: [key!.id] }, { ...key, parentCardinality: value });
    const descriptor = { fieldKeyword: 'parentCardinality', fieldType: 'select' } as const;
    return getProblem({ target, model, owner, descriptor, value })?.message;
  };
  expect(explain(exampleTarget, '0..n')).toMatch(/one parent.*add a table between/);
  // The same 0..n that the example target refuses passes for MongoDB, so the rule depends on the
  // target and not on the value alone.
  expect([explain(exampleTarget, '0..1'), explain(mongoDbTarget, '0..n')]).toEqual([undefined, undefined]);
});

test('the key of a table whose fields come from a polyglot model is shown and changed', () => {
  const { model } = deriveOrUpdate({ target: dynamoDbTarget, model: getEmptyModel(dynamoDbTarget) });
  const [table] = model.collections ?? [];
  const path = [table?.id ?? ''];
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model }));
  // Describes the table from the present state at each call, so the second reading sees the edit.
  const show = () => {
    const request = { target: dynamoDbTarget, model: getState().mainModel, look: {}, diagramId: undefined };
    const { owner, tabs } = describeShownItem({ ...request, selected: { category: 'collection', path } })!;
    const descriptor = tabs[0]!.structure.find(({ fieldKeyword }) => fieldKeyword === 'partitionKey')!;
    return { owner, descriptor, value: readValue(owner, descriptor) };
  };
  // The key is a whole path and not a bare id: the table, the entity inside it that came from the
  // polyglot model, then the field.
  expect(show().value).toEqual([...path, 'customers', 'customerId']);

  // The new value has to follow the spread, which brings the old one along with the owner and the
  // descriptor.
  dispatch(changeProperty({ ...show(), value: [...path, 'customers', 'fullName'] }));
  expect(show().value).toEqual([...path, 'customers', 'fullName']);
});

test('a rectangle has a colour for its border as long as it has a border', () => {
  const { mainModel } = createShopStore().getState();
  const model = { ...mainModel, decorativeSymbols: [{ id: 'frame', name: 'Sales', type: 'rectangle' as const }] };
  const selected = { category: 'decorativeSymbol', path: ['frame'] } as const;
  // Whether there is a border is given by `look` and not by the symbol in the model, which is the
  // same in both rounds.
  const hasColor = [true, false].map((border) => {
    const shown = describeShownItem({ target: mongoDbTarget, model, selected, look: { border }, diagramId: undefined });
    return shown?.tabs[0]?.structure.some(({ fieldKeyword }) => fieldKeyword === 'borderColor');
  });
  expect(hasColor).toEqual([true, false]);
});

test('with a diagram view in front, the model lists its relationships, and edits reach those and no others', () => {
  const { dispatch, getState } = createShopStore();
  const namesOf = (list: unknown) => (list as readonly Values[]).map(({ name }) => name);
  const { mainModel } = getState();
  const elsewhere = { id: 'elsewhere', name: 'elsewhere', parentCollection: 'orders', childCollection: 'orders' };
  const own = { id: 'own', name: 'own', parentCollection: 'customers', childCollection: 'customers' };
  // Relationships that the view doesn't show stand before and between the shown ones, so positions
  // in the list differ from those in the model: places is 0 in the list and 1 in the model, own is
  // 1 and 3.
  const relationships = [elsewhere, ...(mainModel.relationships ?? []), { ...elsewhere, id: 'other' }, own];
  dispatch(modelReplaced({ model: { ...mainModel, relationships } }));

  const show = () => {
    const { mainModel: model } = getState();
    const selected = { category: 'model', path: [] } as const;
    const request = { target: getTarget(getState()), model, selected, look: {}, diagramId: 'overview' };
    const { owner, tabs } = describeShownItem(request)!;
    const descriptor = tabs[1]!.structure[0]!;
    return { owner, descriptor, rows: owner.values['relationships'] as readonly Values[] };
  };
  const before = ['elsewhere', 'places', 'elsewhere', 'own'];
  expect(namesOf(show().rows)).toEqual(['places', 'own']);

  // All edits are built from this one snapshot. That works because the loop brings the model back
  // to the same order after each of them.
  const { owner, descriptor, rows } = show();
  const name = descriptor.structure!.find(({ fieldKeyword }) => fieldKeyword === 'name')!;
  const edits = [
    [
      changeProperty({ owner: ownerInside(owner, 'relationships', rows[1]!), descriptor: name, value: 'is like' }),
      ['elsewhere', 'places', 'elsewhere', 'is like'],
    ],
    [moveRow({ owner, descriptor, itemIndex: 1, direction: 'up' }), ['elsewhere', 'own', 'places', 'elsewhere']],
    [moveRow({ owner, descriptor, itemIndex: 1, direction: 'down' }), before],
    [removeRow({ owner, descriptor, id: 'own' }), ['elsewhere', 'places', 'elsewhere']],
    [addRow({ owner, descriptor, id: 'new' }), [...before, 'New Relationship']],
  ] as const;
  for (const [edit, after] of edits) {
    dispatch(edit);
    expect(namesOf(getState().mainModel.relationships)).toEqual(after);
    // Compares the arrays themselves, not their contents. The move that changes nothing shares the
    // array `before`, so no undo is dispatched for it.
    if (after !== before) dispatch(undo);
    expect(namesOf(getState().mainModel.relationships)).toEqual(before);
  }

  // Added once more because the loop has undone it. The new relationship has to show up in the
  // view's list too, not just in the model.
  dispatch(addRow({ owner, descriptor, id: 'new' }));
  expect(show().rows.at(-1)).toMatchObject({ id: 'new' });
});
