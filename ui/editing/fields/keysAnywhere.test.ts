/*
 * Checks that keys and indexes which name fields by id keep naming the right ones while those
 * fields are converted, duplicated, moved or removed. Each test builds a small model, opens a
 * store on it, dispatches the editing thunks and reads the result from the state or from a
 * generated script. The steps within a test build on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { getModelLevel } from '../../../config/levels/levelConfigs.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, listRows } from '../../../model/objects.ts';
import { scriptOf } from '../../../testing/scriptOf.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { graphTarget } from '../../../testing/unusualTargets.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { duplicateSelected } from '../items/pasteItems.ts';
import { selectBoxes, setSelectedObject } from '../selection/selectObjects.ts';
import { replaceByAttributes } from './addReferences.ts';
import { cutPasteDroppedFields, moveUpField } from './moveFields.ts';
import { convertToDefinition } from './convertToDefinition.ts';
import { removeFields } from './removeFields.ts';

/**
 * An empty container that definitions can be put into. Tests that need one filled spread it and
 * replace its properties.
 */
const definitions = { id: 'definitions', type: 'definitions', properties: [] } as const;

/**
 * Every test gets a store of its own, so no edit reaches another test. The services are an empty
 * object, which is enough as long as no dispatched thunk calls one of them.
 */
const open = (mainModel: Model, target = graphTarget) =>
  createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel, layout: emptyLayout, targets: setConfigsByTarget(builtInRegistry, target) },
  });

test('the key of a document goes on naming its field, whatever becomes of the object around that', () => {
  // One entry points to a field by id, the other holds only a typed name. The second must survive
  // everything, as no field stands behind it.
  const segment = { id: 'segment', segmentType: 'field', segmentKey: [{ keyId: 'number' }, { name: 'typed' }] };
  const key = field('KEY', 'string', { primaryKey: true, containerLevelKey: true, primaryKeyStructure: [segment] });
  const customer = field('customer', 'object', { properties: [field('number', 'string')] });
  const buckets = [{ id: 'sales', name: 'sales', collectionIds: ['orders'], keyName: 'KEY' }];
  const model = modelOf([entity('orders', [key, customer])], { appTarget: 'COUCHBASE', definitions, buckets });
  const { dispatch, getState } = open(model);
  // Pairs the id of the nested field with the segment's entries, for each collection. It relies on
  // places: the key is the first property and the object the second.
  const readKeys = () =>
    getState().mainModel.collections!.map(({ properties }) => [
      properties![1]?.properties?.[0]?.id,
      getProperty(listRows(properties![0]!.primaryKeyStructure)[0], 'segmentKey'),
    ]);

  // The object first becomes a reference to a definition and then an object with attributes again.
  // The second step needs the id of the definition in its path, which is read from the ref that
  // the first step left.
  dispatch(convertToDefinition({ path: ['orders', 'customer'] }));
  const { ref = '' } = getState().mainModel.collections![0]!.properties![1]!;
  dispatch(replaceByAttributes({ path: ['orders', 'customer', ref] }));
  dispatch(setSelectedObject({ category: 'collection', path: ['orders'] }));
  dispatch(duplicateSelected);
  const typed = { name: 'typed' };
  // Original and copy are both checked against the id of their own nested field, so a copy whose
  // key still named the original's field would fail here.
  for (const [id, keys] of readKeys()) expect(keys).toEqual([{ keyId: id }, typed]);

  // With the object gone there is no nested field, hence undefined, and of the two entries only
  // the typed one is left.
  dispatch(removeFields({ paths: [['orders', 'customer']] }));
  expect(readKeys()[0]).toEqual([undefined, [typed]]);
});

test('the indexes of an edge name its own fields', () => {
  const [details, relationships, ...others] = getModelLevel(graphTarget);
  const index = {
    fieldKeyword: 'indexes',
    fieldType: 'group',
    structure: [{ fieldKeyword: 'key', fieldType: 'fieldList' }],
  } as const;
  // Every group of the relationship level gets the index property, so that the target describes a
  // list of fields there for the code to find.
  const structure = relationships!.structure.map((group) => ({
    ...group,
    structure: [...(group.structure ?? []), index],
  }));
  const target = { ...graphTarget, dbLevelConfigJSON: [details!, { ...relationships!, structure }, ...others] };
  const indexes = [{ id: 'index', key: [{ keyId: 'since' }] }];
  // The edge is stored in two places under the same id: the relationship holds the indexes, the
  // graph connection the fields. The index therefore names a field that stands in another item.
  const knows = {
    id: 'knows',
    name: 'knows',
    level: 'entity',
    parentCollection: 'a',
    childCollection: 'b',
    indexes,
  } as const;
  const model = modelOf([entity('a', []), entity('b', [])], {
    appTarget: graphTarget.target.link,
    buckets: [],
    definitions,
    relationships: [knows],
    graphConnections: [{ id: 'knows', name: 'knows', properties: [field('since', 'text')] }],
  });
  const { dispatch, getState } = open(model, target);
  dispatch(selectBoxes(['a', 'b']));
  dispatch(duplicateSelected);
  const readIndex = (place: number) => getProperty(getState().mainModel.relationships?.[place], 'indexes');
  // The duplicated connection comes second, after the original, and so does the duplicated
  // relationship that is read below.
  const [since] = getState().mainModel.graphConnections![1]!.properties!;
  expect(readIndex(1)).toMatchObject([{ key: [{ keyId: since!.id }] }]);

  // The path starts with the id of the edge. The original's index stays but loses its only key.
  dispatch(removeFields({ paths: [['knows', 'since']] }));
  expect(readIndex(0)).toMatchObject([{ key: [] }]);
});

test('an index stays with its use of a definition, whatever comes before that', async () => {
  const address = field('address', 'document', { properties: [field('city', 'string'), field('zip', 'string')] });
  // The key has only the id of the field inside the definition and no path, although two fields
  // refer to that definition. It means the first use, shipTo.
  const index = { id: 'i', name: 'i', key: [{ keyId: 'city', type: 'ascending' }] };
  const orders = entity('orders', [referTo('address', 'shipTo'), referTo('address', 'billTo')], { indexes: [index] });
  const types = { ...definitions, properties: [address] };
  const buckets = [{ id: 'sales', name: 'sales', collectionIds: ['orders'] }];
  const { dispatch, getState } = open(modelOf([orders], { definitions: types, buckets }));
  // Reads the index from the script, where the whole name with its parent shows which use is
  // meant. The place counts the matches, so 1 is the second index in the script.
  const readIndex = async (place = 0) => {
    const { mainModel: model } = getState();
    const script = await scriptOf({ target: mongoDbTarget, model, kindKey: 'MongoDB Script' });
    return script.match(/"\w+\.\w+": 1/g)?.[place];
  };
  expect(await readIndex()).toBe('"shipTo.city": 1');

  // This puts billTo first. A key without a path would now mean billTo.city, so the edit has to
  // keep it on shipTo.
  dispatch(moveUpField({ path: ['orders', 'billTo'] }));
  expect(await readIndex()).toBe('"shipTo.city": 1');
  dispatch(setSelectedObject({ category: 'collection', path: ['orders'] }));
  dispatch(duplicateSelected);
  expect(await readIndex(1)).toBe('"shipTo.city": 1');
  // Changes the definition from within one use and then dissolves that use, so that city is no
  // longer shown through the definition there.
  dispatch(convertToDefinition({ path: ['orders', 'shipTo', 'address', 'zip'] }));
  dispatch(replaceByAttributes({ path: ['orders', 'shipTo', 'address'] }));
  expect(await readIndex()).toBe('"shipTo.city": 1');
  dispatch(removeFields({ paths: [['orders', 'billTo']] }));
  expect(await readIndex()).toBe('"shipTo.city": 1');
  // Only now does the field that the index names go. The index itself remains, with an empty key.
  dispatch(removeFields({ paths: [['orders', 'shipTo']] }));
  expect(getProperty(getState().mainModel.collections?.[0], 'indexes')).toMatchObject([{ key: [] }]);
});

// A key with a path names one particular use, a key without one the first. If the use leaves the
// entity, the key is marked as lost instead of passing to the remaining use; if it moves within
// the entity, the key gets the new path.
test.each([
  ['a later use', 'billTo', { path: ['orders', 'billTo', 'address', 'city'] }, 'people', { isLost: true }],
  ['the first use', 'shipTo', {}, 'people', { isLost: true }],
  ['the first use', 'shipTo', {}, 'orders/parcel', { path: ['orders', 'parcel', 'shipTo', 'address', 'city'] }],
])('an index on %s of a definition means no other one when %s (%o) goes to %s', (_, used, named, place, expected) => {
  const address = field('address', 'document', { properties: [field('city', 'string')] });
  const key = [{ keyId: 'number' }, { keyId: 'city', ...named }];
  const parcel = field('parcel', 'document', { properties: [] });
  const uses = [referTo('address', 'shipTo'), referTo('address', 'billTo'), parcel];
  const orders = entity('orders', [field('number', 'string'), ...uses], { indexes: [{ id: 'i', name: 'i', key }] });
  const types = { ...definitions, properties: [address] };
  const { dispatch, getState } = open(modelOf([orders, entity('people', [])], { definitions: types }), mongoDbTarget);
  // The losses are given as known, so the move happens at once and the state can be read straight
  // away.
  dispatch(cutPasteDroppedFields({ paths: [['orders', used]], targetPath: place.split('/'), losses: 'known' }));
  const indexes = getProperty(getState().mainModel.collections?.[0], 'indexes');
  // The entry for number keeps its place before the lost one, so the order of the key's columns
  // stays readable.
  expect(indexes).toMatchObject([{ key: [{ keyId: 'number' }, expected] }]);
});
