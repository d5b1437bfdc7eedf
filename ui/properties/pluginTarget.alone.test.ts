/*
 * Runs edits in a window store whose target is the example plugin with small additions, and checks
 * that what a plugin declares decides what an edit does to the model. Each test opens a store of
 * its own. Most edits go the way of the properties pane: the item at a path is described, its
 * owner and descriptor are taken from there, and a change is dispatched with them. An owner is a
 * snapshot, so it has to be read again after an edit whose result matters.
 */
import { expect, test, vi } from 'vitest';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { mergePluginTrees } from '../../config/plugins/mergePluginTrees.ts';
import type { PluginConfigTree } from '../../config/plugins/pluginTree.ts';
import { builtInRegistry, setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import type { IdPath } from '../../model/ids.ts';
import { emptyLayout } from '../../model/layout.ts';
import { getChildren } from '../../modelling/edits/fieldTree.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeList } from '../../modelling/fieldTypes/typeMenu.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getField } from '../../modelling/items/newFields.ts';
import { getSettings } from '../../modelling/pane/settings.ts';
import { examplePluginTree, exampleTarget } from '../../testing/examplePlugin.ts';
import { addContainer } from '../editing/containers/addContainer.ts';
import { changeContainer } from '../editing/containers/changeContainer.ts';
import { addEntity } from '../editing/entities/addEntity.ts';
import { changeEntityParents } from '../editing/entities/changeNesting.ts';
import { addChoice, addField } from '../editing/fields/addFields.ts';
import { convertToDefinition } from '../editing/fields/convertToDefinition.ts';
import { removeFields } from '../editing/fields/removeFields.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { deleteItems } from '../editing/items/deleteItems.ts';
import { duplicateSelected } from '../editing/items/pasteItems.ts';
import { addRelationship } from '../editing/relationships/addRelationship.ts';
import { connectFields } from '../editing/relationships/connectFields.ts';
import { setSelectedObject } from '../editing/selection/selectObjects.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import type { WindowServices } from '../store/services.ts';
import { createWindowStore } from '../store/store.ts';
import { addRow, changeProperty, removeRow } from './editProperty.ts';
import { getKeyList } from './keyLists.ts';
import { ownerInside, type Values } from './owner.ts';
import { describeShownItem, getLook } from './shownItem.ts';

/** A model of the example plugin, with what a person's own folder adds to it: a schema with a table "table". */
const open = (own: Partial<PluginConfigTree> = {}) => {
  const target = buildTarget(mergePluginTrees(own, examplePluginTree));
  // The only service that the store gets. An action that needs more of the host than this would
  // fail here.
  const push = vi.fn();
  const { dispatch, getState } = createWindowStore({
    services: { host: { main: { push } } } as unknown as WindowServices,
    preloadedState: {
      targets: setConfigsByTarget(builtInRegistry, target),
      mainModel: getEmptyModel(target),
      layout: emptyLayout,
    },
  });
  // The container comes first, since the entity names it by its id.
  dispatch(addContainer({ id: 'schema' }));
  dispatch(addEntity({ id: 'table', bucketId: 'schema' }));

  // Describes the item from the present state at each call. An empty path means the model itself,
  // which has no category to look up.
  const show = (path: IdPath, keyword?: string) => {
    const { mainModel: model } = getState();
    const selected = { category: path.length > 0 ? getItemCategory(model, path) : 'model', path } as const;
    const { owner, tabs } = describeShownItem({
      target,
      model,
      selected,
      look: getLook(getState()),
      diagramId: undefined,
    })!;
    // The first property with the keyword in any tab. A keyword that no tab has gives undefined in
    // spite of the type, and the test then fails where the descriptor is used.
    const descriptor = tabs.flatMap(({ structure }) => structure).find(({ fieldKeyword }) => fieldKeyword === keyword)!;
    return { owner, tabs, descriptor };
  };
  const set = (path: IdPath, keyword: string, value: unknown) =>
    dispatch(changeProperty({ ...show(path, keyword), value }));
  const add = (id: string, fieldType: string, path = ['table']) => dispatch(addField({ id, path, fieldType }));
  const fieldsOf = (...path: IdPath) => getChildren(getState().mainModel, path);
  return { target, push, dispatch, getState, show, set, add, fieldsOf };
};

/**
 * Tests that need another level of the pane, too, spread the inner `properties_pane` of this into
 * their own, as a second key of that name would replace the first.
 */
const withEntityProperty = (property: object): Partial<PluginConfigTree> => ({
  properties_pane: { entity_level: { entityLevelConfig: { structure: [property] } } },
});

test('a column can be deactivated until it is part of the primary key, which makes it primary and required', () => {
  const { dispatch, show, add } = open();
  add('a', 'int');
  expect(show(['table', 'a'], 'isActivated').descriptor.disabled).toBe(false);

  // The primary key is a group, so a row has to exist before columns can be put into it. The last
  // property of its structure is the list of columns, which is empty for a new row.
  const { owner, descriptor } = show(['table'], 'primaryKey');
  dispatch(addRow({ owner, descriptor, id: 'key' }));
  const list = getKeyList(ownerInside(owner, 'primaryKey', { id: 'key' }), descriptor.structure!.at(-1)!, []);
  dispatch(list.add([['table', 'a']]));

  // A single column is enough for `compositePrimaryKey`, because the key was made as a row of the
  // group and not by a checkbox of the column.
  expect(show(['table', 'a']).owner.values).toMatchObject({
    primaryKey: true,
    required: true,
    compositePrimaryKey: true,
  });
  expect(show(['table', 'a'], 'isActivated').descriptor.disabled).toBe(true);
});

test.each([...builtInRegistry.values(), exampleTarget])(
  'no new field of $target.link has custom properties',
  (target) => {
    const selection = { target, model: getEmptyModel(target), category: 'field', path: [] } as const;
    // Options whose names begin with three underscores are left out, as they aren't tried as types
    // of a field.
    const types = Object.keys(target.fieldConfiguration.options).filter((type) => !type.startsWith('___'));
    // The settings are asked for with the values of the new field itself, so a default that brings
    // up a tab of undeclared properties fails the test for that target.
    const tabs = types.flatMap((type) => getSettings(selection, getField({ target, type })));

    expect(tabs.filter((tab) => tab.isUndeclaredCustomPropertiesTab)).toEqual([]);
  },
);

test('a column keeps through a change of its type what the new one allows', () => {
  const { show, set, add } = open();
  add('a', 'decimal');
  set(['table', 'a'], 'default', '0');
  set(['table', 'a'], 'childType', 'time');

  // The text "0" is expected back as the number 0, and it outlives the change from decimal to
  // time. The precision must not be left behind.
  expect(show(['table', 'a']).owner.values).toMatchObject({ childType: 'time', default: 0 });
  expect(show(['table', 'a']).owner.values).not.toHaveProperty('precision');
});

test('a column may hold JSON, and only that has the types of JSON', () => {
  const { target, dispatch, getState, set, add, fieldsOf } = open();
  const typesAt = (...path: IdPath) =>
    getTypeList({ target, model: getState().mainModel, path }).map(({ value }) => value);
  add('notes', 'json');
  dispatch(addField({ id: 'note', path: ['table', 'notes'] }));

  // At the level of the table only "json" itself is on offer; the types inside of JSON begin with
  // the same letters and would show up in this filter.
  expect(typesAt('table', 'notes').filter((type) => type.startsWith('json'))).toEqual(['json']);
  expect(typesAt('table', 'notes', 'note')).toEqual([
    'jsonString',
    'jsonNumber',
    'jsonObject',
    'jsonArray',
    'jsonBoolean',
    'jsonNull',
  ]);

  // Turning the object into an array must not lose what it holds: "note" moves into a new object,
  // which becomes the array's item.
  set(['table', 'notes'], 'subtype', 'array');
  expect(fieldsOf('table', 'notes')).toMatchObject([
    { type: 'jsonObject', arrayItem: true, properties: [{ id: 'note', type: 'jsonString' }] },
  ]);
});

// Without a tab the type's structure stands directly in the pane's configuration; with "Shape" it
// belongs to a tab of that name. Both have to find the subtype's snippet.
test.each([undefined, 'Shape'])('a subtype in the tab %s, and a name, bring the fields of their snippets', (tab) => {
  const { set, add, fieldsOf } = open({
    types: {
      shape: {
        name: 'shape',
        parentType: 'string',
        defaultValues: {},
        subTypes: [{ name: 'line', snippet: 'line' }, { name: 'point' }],
      },
    },
    snippets: {
      line: { parentType: 'document', properties: [{ name: 'from', type: 'int' }] },
      request: { properties: [{ name: 'body', type: 'xml', dependency: { key: 'collectionName', value: 'post' } }] },
    },
    properties_pane: {
      ...withEntityProperty({ propertyKeyword: 'collectionName', snippetDependency: { name: 'request' } })
        .properties_pane,
      field_level: {
        fieldLevelConfig: {
          ...(tab && { tab }),
          structure: { shape: [{ propertyKeyword: 'subType', propertyType: 'select' }] },
        },
      },
    },
  });
  // The snippet's field depends on the name "post", so this name brings "body" into the table
  // before "border" is added. That is why xml comes first below.
  set(['table'], 'collectionName', 'post');
  add('border', 'shape');
  set(['table', 'border'], 'subType', 'line');

  expect(fieldsOf('table').map(typeOf)).toEqual(['xml', 'shape']);
  expect(fieldsOf('table', 'border')).toMatchObject([{ name: 'from', childType: 'int' }]);

  // "point" names no snippet, so the field that "line" brought has to go, and the properties end
  // up empty.
  set(['table', 'border'], 'subType', 'point');
  expect(fieldsOf('table')[1]).toMatchObject({ type: 'string', childType: 'shape', subType: 'point', properties: [] });
});

test('every table of a schema with a key has the key’s column', () => {
  const region = {
    labelName: 'Region',
    propertyName: 'Name',
    propertyKeyword: 'region',
    propertyType: 'text',
    typeName: 'Type',
  };
  // The key's column takes its name from `defaultName` and its type from the one entry of
  // `typeOptions`, as the checks below show.
  const containerLevelKeys = [{ ...region, typeOptions: ['char'], defaultName: 'region' }];
  const { dispatch, show, set, fieldsOf } = open({
    snippets: { none: { properties: [] } },
    properties_pane: {
      ...withEntityProperty({ propertyKeyword: 'kind', snippetDependency: { name: 'none' } }).properties_pane,
      container_level: { containerLevelConfig: { containerLevelKeys } },
    },
  });
  // This brings a snippet without any fields. Applying it must not clear away the column that the
  // key gave the table.
  set(['table'], 'kind', 'plain');
  dispatch(addEntity({ id: 'moved' }));
  // In, out and in again: the entity must end with one such column, neither none nor two. The
  // comparison below also checks the length of the list.
  for (const bucketId of ['schema', undefined, 'schema']) dispatch(changeContainer({ ids: ['moved'], bucketId }));

  expect(show(['schema']).tabs[0]?.structure[0]?.fieldKeyword).toBe('name');
  for (const id of ['table', 'moved']) {
    expect(fieldsOf(id).filter(({ containerLevelKey }) => containerLevelKey)).toMatchObject([
      { name: 'region', childType: 'char' },
    ]);
  }
  // The column belongs to the schema's key, so its type can't be changed in a table, and the
  // tooltip has to point to the container.
  const [key] = fieldsOf('table').filter(({ containerLevelKey }) => containerLevelKey);
  expect(show(['table', key!.id], 'childType').descriptor).toMatchObject({
    disabled: true,
    fixedTooltipMessage: expect.stringContaining('container'),
  });
});

test('a schema’s key marks the columns that it lists, and lists their copies', () => {
  const tags = { propertyKeyword: 'spreadBy', propertyType: 'bucketTagInput', isCompositeKey: true };
  const { dispatch, show, add } = open({
    properties_pane: { container_level: { containerLevelConfig: { structure: [tags] } } },
  });
  // The default is worked out at each call, so every list starts from the present parts. A list
  // that was kept would write back its old parts with the next change, since each change replaces
  // the whole value.
  const listOf = ({ owner, descriptor } = show(['schema'], 'spreadBy')) =>
    getKeyList(owner, descriptor, owner.values['spreadBy']);
  add('a', 'int');
  dispatch(listOf().add([['table', 'a']]));
  expect(show(['table', 'a']).owner.values['spreadBy']).toBe(true);

  // Duplicating works on the selection, so the table has to be selected first. The copy's column
  // joins the key, which makes two parts.
  dispatch(setSelectedObject({ category: 'collection', path: ['table'] }));
  dispatch(duplicateSelected);
  expect(listOf().parts).toHaveLength(2);

  // Index 0 is the column of the first table, since the copy's came later. Its mark has to go with
  // it.
  dispatch(listOf().remove(0));
  expect(show(['table', 'a']).owner.values['spreadBy']).toBe(false);

  dispatch(listOf().add([['table', 'a']]));
  // With the copy's part still there, adding "a" again made two. Leaving the schema takes the
  // table's own part out and its mark away, and the copy's remains.
  dispatch(changeContainer({ ids: ['table'], bucketId: undefined }));
  expect(listOf().parts).toHaveLength(1);
  expect(show(['table', 'a']).owner.values['spreadBy']).toBe(false);
});

test('a type for JSON takes fields though it names no family', () => {
  // No `parentType` is given. The type counts as one that holds fields because of `jsonRoot`
  // alone, and is stored as a document.
  const variant = { name: 'variant', jsonType: { jsonRoot: true }, defaultValues: { childValueType: 'jsonNumber' } };
  const { dispatch, add, fieldsOf } = open({ types: { variant } });
  add('notes', 'variant');
  // No type is asked for, so the new field gets the `childValueType` from the defaults of its
  // parent, here jsonNumber.
  dispatch(addField({ path: ['table', 'notes'] }));

  expect(fieldsOf('table')).toMatchObject([{ type: 'document', properties: [{ type: 'jsonNumber' }] }]);
});

test('the column that a drawn relationship makes neither counts up nor is unique', () => {
  const { dispatch, set, add, fieldsOf } = open();
  add('number', 'int');
  set(['table', 'number'], 'unique', true);
  set(['table', 'number'], 'identity', { id: 'identity', identitySeed: 1 });
  dispatch(addEntity({ id: 'child', bucketId: 'schema' }));
  // The target is an entity and not a field, so connecting has to make the column in "child" from
  // the one in "table".
  dispatch(connectFields({ fromPath: ['table', 'number'], toPath: ['child'], isAlternative: false }));

  expect(fieldsOf('child')).toMatchObject([{ foreignField: ['table', 'number'] }]);
  // Looks for the keys and not their values: even `unique: false` on the new column would fail.
  expect(Object.keys(fieldsOf('child')[0]!).filter((key) => ['unique', 'identity'].includes(key))).toEqual([]);
});

test('what has to be there begins anew instead of going', () => {
  const { dispatch, fieldsOf } = open();
  // The flag travels with the choice as part of its default data, and deleting reads it there.
  const choiceDefaultData = { quorvelanMeta: { resetInsteadOfDelete: true } };
  dispatch(addChoice({ id: 'choice', path: ['table'], typeOfChoice: 'oneOf', choiceDefaultData }));
  dispatch(deleteItems([{ category: 'field', path: ['table', 'choice'] }]));

  // After the deletion the choice is still the last item of the table, with two alternatives in
  // it.
  expect(fieldsOf('table').at(-1)?.properties).toHaveLength(2);
});

test('subclasses are listed with the relationships, and stay as long as one of their parents does', () => {
  const features = { nestedCollections: { hasMultipleParents: true, subclassRelationships: true } };
  const { dispatch, getState, show } = open({ package: { name: 'plainsql', contributes: { features } } });
  for (const id of ['other', 'child']) dispatch(addEntity({ id, bucketId: 'schema' }));
  dispatch(changeEntityParents({ id: 'child', value: ['table', 'other'] }));

  const { owner, descriptor } = show([], 'subclassRelationships');
  // There is a row for each parent in the order of `parentCollections`, so the second is that of
  // "other".
  const [, row = {}] = owner.values['subclassRelationships'] as readonly Values[];
  const [name, , thickness] = descriptor.structure!;
  // The row names a superclass, so its owner is that entity and not a row in the model. The name
  // is therefore written to "other", as its `relationName` below shows.
  const ofRow = ownerInside(owner, 'subclassRelationships', row);
  dispatch(changeProperty({ owner: ofRow, descriptor: name!, value: 'kinds' }));
  dispatch(changeProperty({ owner: ofRow, descriptor: thickness!, value: 5 }));
  dispatch(setSelectedObject({ category: 'model', path: [] }));
  expect(show([]).owner.values['subclassRelationships']).toMatchObject([{}, { quorvelanStyles: { thickness: 5 } }]);

  // Of the two parents one is left. The child stays, and both `parentCollection` and
  // `parentCollections` have to name the remaining one.
  dispatch(deleteItems([{ category: 'collection', path: ['table'] }]));

  expect(getState().mainModel.collections?.slice(-2)).toMatchObject([
    { id: 'other', relationName: 'kinds' },
    { id: 'child', parentCollection: 'other', parentCollections: ['other'] },
  ]);
});

test('where relationships join definitions, they are offered those, and go with them', () => {
  const features = { erdDefinitions: { enabled: true }, relationships: { definitionRelationships: true } };
  const { dispatch, getState, show, set, add } = open({ package: { name: 'plainsql', contributes: { features } } });
  // The path to the block of definitions: the model's id, then that of the block.
  const block = [getState().mainModel.id, getState().mainModel.definitions!.id];
  add('address', 'json', block);
  dispatch(addRelationship({ relationship: { id: 'lives' } }));
  expect(show(['lives'], 'parentCollection').descriptor.options).toEqual(['address', 'table']);

  const nameEnd = () => show(['lives'], 'parentCollection').descriptor.fieldName;
  // Read before the parent is set to a definition, because the label follows the kind of the
  // parent that is chosen at the time.
  const atTable = nameEnd();
  set(['lives'], 'parentCollection', 'address');
  expect([atTable, nameEnd()]).toEqual(['Parent table', 'Parent definition']);
  // The relationship has lost one of its ends with the definition, so it may not stay in the
  // model.
  dispatch(removeFields({ paths: [[...block, 'address']] }));
  expect(getState().mainModel.relationships).toEqual([]);
});

test('relationships of definitions are listed with the field that the target keeps its definitions in', () => {
  const features = { erdDefinitions: { enabled: true }, relationships: { definitionRelationships: true } };
  const { dispatch, getState, show, add } = open({ package: { name: 'plainsql', contributes: { features } } });
  const path = [getState().mainModel.id, getState().mainModel.definitions!.id, 'schemas'];
  add('schemas', 'json', path.slice(0, 2));
  const selected = { category: 'field', path } as const;
  // This makes the field a source of definitions. Only then is its "relationships" taken for a
  // list of the model's relationships, and not for a group of its own.
  dispatch(changeItemProperty({ selected, fieldKeyword: 'quorvelanMeta', value: { source: true } }));
  dispatch(addRow({ ...show(path, 'relationships'), id: 'lives' }));

  // The new row shows among the field's values, while the relationship itself is kept in the
  // model.
  expect(show(path).owner.values['relationships']).toMatchObject([{ id: 'lives' }]);
  expect(getState().mainModel.relationships).toHaveLength(1);
});

test('features allow keys below other fields, and limit the types of partition keys', () => {
  const features = { restrictNestedFieldsAsPrimaryKey: false, partitionKeys: { availableDataTypes: ['int'] } };
  const { target, dispatch, getState, show, add } = open({
    package: { name: 'plainsql', contributes: { features } },
    types: { row: { name: 'row', parentType: 'document', defaultValues: {} } },
  });
  // The document column has to be there before "a" can be added below it.
  add('row', 'row');
  add('a', 'int', ['table', 'row']);
  const path = ['table', 'row', 'a'];
  expect(show(path, 'primaryKey').descriptor.disabled).toBeFalsy();

  // Only the mark as a partition key narrows the choice: the list then has the single type that
  // the feature allows.
  dispatch(changeItemProperty({ selected: { category: 'field', path }, fieldKeyword: 'partitionKey', value: true }));
  expect(getTypeList({ target, model: getState().mainModel, path })).toMatchObject([{ value: 'int' }]);
});

test('an action that nobody knows sets its property, and is logged once', () => {
  const { push, show, set } = open(withEntityProperty({ propertyKeyword: 'owner', changeAction: 'chnageOwner' }));
  // A property whose action is known, so it must add nothing to the log. Of the two changes of
  // "owner" only the first is logged, though both are stored.
  set(['table'], 'ifNotExist', true);
  set(['table'], 'owner', 'Ada');
  set(['table'], 'owner', 'Grace');

  expect(show(['table']).owner.values['owner']).toBe('Grace');
  expect(push.mock.calls).toMatchObject([['log:write', { data: { action: 'chnageOwner' } }]]);
});

test('a column that is no key is refused as a parent, from either end, unless the relationship only copies it', () => {
  const { dispatch, getState, show, set, add } = open();
  add('plain', 'int');
  add('child', 'int');
  dispatch(addRelationship({ relationship: { id: 'of', parentCollection: 'table', childCollection: 'table' } }));
  // Describes the relationship anew at each call, because the check reads `relationshipType` from
  // the owner. The empty list passed as the value plays no part: the ends are read from the owner,
  // too.
  const addParent = () => {
    const { owner, descriptor } = show(['of'], 'parentField');
    dispatch(getKeyList(owner, descriptor, []).add([['table', 'plain']]));
  };

  addParent();
  // The same link from the child's side. It must neither fill the parent's end nor make a second
  // relationship, and each of the two attempts opens a dialog.
  set(['table', 'child'], 'foreignField', ['table', 'plain']);
  expect(getState().mainModel.relationships).toMatchObject([{ parentField: [] }]);
  expect(getState().dialogs).toMatchObject(
    Array(2).fill({ request: { message: expect.stringMatching(/" should be Primary Key or Unique Key$/) } }),
  );

  // With this type the same column is taken as a parent, though it is still no key.
  set(['of'], 'relationshipType', 'Foreign Master');
  addParent();
  expect(getState().mainModel.relationships).toMatchObject([{ parentField: [['table', 'plain']] }]);
});

test('what was chosen from the rows of a group has no value when its row is removed', () => {
  const zones = {
    propertyKeyword: 'zones',
    propertyType: 'group',
    structure: [{ propertyKeyword: 'zone', propertyType: 'text' }],
  };
  const home = {
    propertyKeyword: 'home',
    propertyType: 'selecthashed',
    propertySource: { level: 'container', source: 'zones.*.zone' },
  };
  const { dispatch, show, set } = open({
    properties_pane: {
      ...withEntityProperty(home).properties_pane,
      container_level: { containerLevelConfig: { structure: [zones] } },
    },
  } as Partial<PluginConfigTree>);
  for (const id of ['north', 'south']) dispatch(addRow({ ...show(['schema'], 'zones'), id }));
  // The value is the id of a row and not the text of its zone, which is still empty here.
  set(['table'], 'home', 'north');

  // Removing a row that the table didn't choose leaves the value alone; only the loss of "north"
  // itself clears it.
  dispatch(removeRow({ ...show(['schema'], 'zones'), id: 'south' }));
  expect(show(['table']).owner.values['home']).toBe('north');
  dispatch(removeRow({ ...show(['schema'], 'zones'), id: 'north' }));
  expect(show(['table']).owner.values['home']).toBeUndefined();
});

test('a plugin says where a type of its own can’t be chosen, and why', () => {
  const fieldLevelConfig = {
    fieldTypesDescriptions: { bigint: { dependency: { key: 'name', value: 'id' } } },
    disabledTooltips: { bigint: 'Only for ids' },
  };
  const { target, getState, add, set } = open({ properties_pane: { field_level: { fieldLevelConfig } } });
  const findOption = () =>
    getTypeList({ target, model: getState().mainModel, path: ['table', 'a'] }).find(({ value }) => value === 'bigint');
  add('a', 'int');
  // The column isn't called "id" yet, so the type is left out of the list altogether and not shown
  // as disabled.
  expect(findOption()).toBeUndefined();

  set(['table', 'a'], 'name', 'id');
  // The text of the tooltip comes with the option even while the type can be chosen.
  expect(findOption()).toMatchObject({ isDisabled: false, disabledTooltip: 'Only for ids' });
});

test('a new model has the structures that its target sorts definitions into', () => {
  const schemas = { name: 'schemas', type: 'document', structureType: true, quorvelanMeta: { source: true } };
  const { target, dispatch, add, fieldsOf } = open({ snippets: { definitions: { properties: [schemas] } } });
  // This puts a new model in place of the one that `open` filled, so the table has to be added
  // again, here without a container.
  dispatch(createNewProjectHandle({ target: target.target.link }));
  dispatch(addEntity({ id: 'table' }));
  add('a', 'int');
  dispatch(convertToDefinition({ path: ['table', 'a'] }));

  // The new definition lies inside of "schemas", and not directly in the block of definitions.
  expect(fieldsOf('table')[0]?.$ref).toMatch(/^#model\/definitions\/schemas\//);
});

test('that a column is required and unique is said of it, and not of all that are like it', () => {
  const { dispatch, getState, add, set, fieldsOf } = open();
  add('email', 'varchar');
  for (const keyword of ['required', 'unique']) set(['table', 'email'], keyword, true);
  dispatch(convertToDefinition({ path: ['table', 'email'] }));

  // Both marks move to the reference that takes the column's place, since the definition may serve
  // other columns that are neither.
  expect(fieldsOf('table')[0]).toMatchObject({ type: 'reference', required: true, unique: true });
  const [definition] = getState().mainModel.definitions?.properties ?? [];
  expect(definition).not.toHaveProperty('required');
  expect(definition).not.toHaveProperty('unique');
});
