/*
 * Checks that indexes, views and relationships still name the right fields when a field or an
 * entity is replaced by a reference to a definition, or a reference by a copy of the content. The
 * models give fields of the same name different ids, so a link can follow only if it is rewritten.
 * Each test opens a model in a store, dispatches replacements and compares the links by readable
 * names, in some cases also the toast that tells what was lost.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { Field } from '../../../model/field.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, listRows } from '../../../model/objects.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getFieldNameHelper } from '../../../modelling/keys/keyFieldNames.ts';
import { getAllNamesOfFieldsFromPath } from '../../../modelling/itemPaths.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { replaceEntityByAttributes, replaceEntityByReference } from '../entities/entityReferences.ts';
import { replaceByAttributes, replaceByDefinition } from './addReferences.ts';

/**
 * The prefix goes into the id but not into the name: 'a-' and 'zip' give the id 'a-zip' and the
 * name 'zip'. Definitions thus share names with the fields they replace, but no ids.
 */
const fieldsOf = (prefix: string, types: Readonly<Record<string, string>>): readonly Field[] =>
  Object.entries(types).map(([name, type]) => field(prefix + name, type, { name }));

/**
 * Has no 'doorCode', and its 'floor' is a number, while the office in the tests has a string
 * there. Both are therefore lost on the way into this definition.
 */
const address = field('address', 'document', {
  properties: fieldsOf('a-', { zoneId: 'string', zip: 'string', floor: 'int32' }),
});
/**
 * Has the two fields that survive the first replacement, in the opposite order, so that matching
 * by position would be noticed.
 */
const place = field('place', 'document', { properties: fieldsOf('p-', { zip: 'string', zoneId: 'string' }) });

/** Customers with an index, a view and a relationship that name fields of their office. */
const createShop = (office: Field, isDefined: boolean): Model => {
  // A path through a reference names the definition after it: 'site', then 'premises', then what
  // the definition holds. Without a definition, 'office' is directly below 'site'.
  const pathOf = (id: string) => ['customers', 'site', ...(isDefined ? ['premises'] : []), 'office', id];
  // The index and the view use these three, and the relationship uses 'zoneId', so that each kind
  // of link has a field that survives.
  const names = ['zip', 'floor', 'doorCode'];
  const shown = names.map((name) => ({ id: `v-${name}`, name, type: 'string', refIdPath: pathOf(name) }));
  const zone: Partial<RelationshipRecord> = {
    parentCollection: 'zones',
    parentField: [['zones', 'id']],
    childCollection: 'customers',
    childField: [pathOf('zoneId')],
  };
  // Both get the same office, and the flag decides which of them the entity really uses: 'site' as
  // a plain document, or a reference to 'premises'.
  const [premises, site] = ['premises', 'site'].map((id) =>
    field(id, 'document', { properties: [office], definitionRefs: [['customers', 'site']] }),
  );
  // Another use of the definition comes first, and must not get the index.
  const properties = [referTo('address', 'home'), isDefined ? referTo('premises', 'site') : site!];
  // The keys of the index hold just an id and no path, so the field that is meant has to be found
  // by searching the entity.
  return modelOf(
    [
      entity('customers', properties, { indexes: [{ id: 'i', name: 'i', key: names.map((keyId) => ({ keyId })) }] }),
      entity('zones', [field('id', 'string')]),
    ],
    {
      definitions: { id: 'definitions', type: 'definitions', properties: [address, place, premises!] },
      views: [{ id: 'v', name: 'v', viewOn: 'customers', properties: shown }],
      relationships: [{ id: 'r', name: 'r', ...zone } as RelationshipRecord],
    },
  );
};

const open = (mainModel: Model) =>
  createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel, layout: emptyLayout, targets: setConfigsByTarget(builtInRegistry, mongoDbTarget) },
  });

/** What the index, the view and the relationship name. */
const readLinks = (model: Model) => {
  const [{ properties } = entity('', [])] = model.collections ?? [];
  // The first id is that of the entity, which is not part of the name.
  const nameOf = (path: readonly string[] = []) =>
    getAllNamesOfFieldsFromPath({ properties, path: path.slice(1), model }).join('.');
  const keys = listRows(getProperty(model.collections?.[0], 'indexes')).flatMap(({ key }) => listRows(key));
  // A key that has lost its field has no id any more and is read by the name it kept. This is why
  // 'floor' and 'doorCode' stand without a path in the expected index.
  return {
    index: keys.map(({ keyId, path, name }) =>
      typeof keyId === 'string' ? getFieldNameHelper({ fields: properties, keyId, path: path as never, model }) : name,
    ),
    view: model.views?.[0]?.properties?.map(({ refIdPath }) => nameOf(refIdPath)),
    relationship: model.relationships?.map(({ childField }) => nameOf((childField as string[][])[0])),
  };
};

test.each([false, true])('links follow a field into a definition, into another one, and back: %s', (isDefined) => {
  const types = { zoneId: 'string', zip: 'string', floor: 'string', doorCode: 'string' };
  // Only 'zip' has a description, so that the toast can be checked for a lost property of a field
  // that itself survives.
  const properties = fieldsOf('', types).map((each) => ({
    ...each,
    ...(each.id === 'zip' && { description: 'Ours' }),
  }));
  const { dispatch, getState } = open(createShop(field('office', 'document', { properties }), isDefined));
  // In the second case the edit is made within the definition 'premises', while the links start
  // from the entity that refers to it.
  const path = isDefined ? ['model', 'definitions', 'premises', 'office'] : ['customers', 'site', 'office'];
  const toDefinition = (id: string) =>
    replaceByDefinition({ path, refIdPath: ['model', 'definitions', id], refType: 'model' });
  // The index keeps its lost keys by name, whereas the view drops the fields it can no longer
  // show.
  const followed = {
    index: ['site.office.zip', 'floor', 'doorCode'],
    view: ['site.office.zip'],
    relationship: ['site.office.zoneId'],
  };

  dispatch(toDefinition('address'));
  const { toast } = getState();
  expect(toast.canUndo).toBe(true);
  // Lost properties and fields come first, then the parts of the index and the fields of the view
  // that went with them.
  expect(toast.text.split('gone: ')[1]?.split(', ')).toEqual([
    'zip: Description',
    'floor',
    'doorCode',
    ...['floor', 'doorCode'].map((name) => `customers.i: site.office.${name}`),
    ...['floor', 'doorCode'].map((name) => `v.${name}`),
  ]);
  expect(readLinks(getState().mainModel)).toEqual(followed);
  // After the first loss the other definition, the copy and the way back must change nothing more.
  // 'floor' does not come back to the index either, although 'address' has a field of that name.
  for (const edit of [toDefinition('place'), replaceByAttributes({ path }), toDefinition('address')]) {
    dispatch(edit);
    expect(readLinks(getState().mainModel)).toEqual(followed);
  }
});

test('a field that becomes a reference keeps what was written of it, as far as references have a place, and the rest is named', () => {
  const written = {
    sources: [{ id: 'source', lineageSourceFieldName: 'ZIP' }],
    lineageTransformation: 'trim',
    steward: 'Ann',
    isActivated: false,
  };
  // Unlike the rest, these two have no place of the same name in a reference: the description
  // moves to `refDescription`, and the comments are lost.
  const zip = field('zip', 'string', { ...written, comments: 'Checked', description: 'Ours' });
  const code = field('code', 'string');
  const { dispatch, getState } = open(
    modelOf([entity('homes', [zip])], {
      definitions: { id: 'definitions', type: 'definitions', properties: [code, field('number', 'int32')] },
    }),
  );
  // The second round replaces a reference by another one, whose definition even has a different
  // type, and must keep the same properties.
  for (const id of ['code', 'number']) {
    const refIdPath = ['model', 'definitions', id];
    dispatch(replaceByDefinition({ path: ['homes', 'zip'], refIdPath, refType: 'model' }));
    expect(getState().mainModel.collections?.[0]?.properties).toMatchObject([{ ...written, refDescription: 'Ours' }]);
  }
  expect(getState().toast).toMatchObject({ text: expect.stringMatching(/gone: Comments$/), canUndo: true });
});

test('links follow a field from a definition that contains itself to two that contain each other', () => {
  // Each definition has a 'zip' and a reference called 'superior', which can be followed without
  // end.
  const define = (id: string, superior: string) =>
    field(id, 'document', {
      properties: [...fieldsOf(`${id}-`, { zip: 'string' }), referTo(superior, `${id}-superior`, { name: 'superior' })],
    });
  // 'person' contains itself, while 'clerk' and 'chief' contain each other, so a search that
  // follows references has to stop by itself.
  const properties = [define('person', 'person'), define('clerk', 'chief'), define('chief', 'clerk')];
  const indexes = [{ id: 'i', name: 'i', key: [{ keyId: 'person-zip' }] }];
  const staff = entity('staff', [referTo('person', 'head')], { indexes });
  const { dispatch, getState } = open(
    modelOf([staff], { definitions: { id: 'definitions', type: 'definitions', properties } }),
  );

  const refIdPath = ['model', 'definitions', 'clerk'];
  dispatch(replaceByDefinition({ path: ['staff', 'head'], refIdPath, refType: 'model' }));
  // The link is to the 'zip' directly below 'head', not to one of those further down through
  // 'superior'.
  expect(readLinks(getState().mainModel).index).toEqual(['head.zip']);
});

// The key 'code' is two references away from the entity. Only the outer one is resolved, so the
// index must still reach the field through 'in'.
test('an index on a definition within another one stays where a field gets a copy of the outer one', () => {
  const home = field('home', 'document', { properties: [referTo('country', 'in')] });
  const country = field('country', 'document', { properties: [field('code', 'string')] });
  const definitions = { id: 'definitions', type: 'definitions', properties: [home, country] } as const;
  const people = entity('people', [referTo('home', 'lives')], { indexes: [{ id: 'i', key: [{ keyId: 'code' }] }] });
  const { dispatch, getState } = open(modelOf([people], { definitions }));

  dispatch(replaceByAttributes({ path: ['people', 'lives'] }));
  expect(readLinks(getState().mainModel).index).toEqual(['lives.in.code']);
});

test('links follow a whole entity into a definition and back', () => {
  const types = { zoneId: 'string', zip: 'string', floor: 'string', doorCode: 'string' };
  const officeOf = (prefix: string) =>
    field(`${prefix}office`, 'document', { name: 'office', properties: fieldsOf(prefix, types) });
  const model = createShop(officeOf(''), false);
  // The prefix gives each field of the definition an id that differs from its counterpart in the
  // entity, though the names are equal.
  const site = field('c-site', 'document', { name: 'site', properties: [officeOf('c-')] });
  // Mirrors the two fields of 'customers' by name, so that each link finds its counterpart.
  const company = field('company', 'document', { properties: [referTo('address', 'c-home', { name: 'home' }), site] });
  const definitions = { ...model.definitions!, properties: [...model.definitions!.properties!, company] };
  const { dispatch, getState } = open({ ...model, definitions });

  const refIdPath = ['model', 'definitions', 'company'];
  dispatch(replaceEntityByReference({ entityId: 'customers', refIdPath, refType: 'model' }));
  expect(getState().mainModel.collections?.[0]).toMatchObject({ ref: 'company' });
  dispatch(replaceEntityByAttributes('customers'));
  // The ids may differ after the way there and back, so the links are compared by the names they
  // lead to.
  expect(readLinks(getState().mainModel)).toEqual(readLinks(model));
  // Names and types all match, so nothing is reported as lost.
  expect(getState().toast.text).toBe('');
});
