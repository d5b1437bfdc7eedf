/*
 * Follows settings of a container down into the fields of its entities: keys that become fields,
 * the field that tells the kind of a document, and marks set by a field's name. Each test
 * registers a target that has the setting, changes the container through the same actions as the
 * editor, and reads the fields of the collections. The main concern is what happens to existing
 * fields and references when a setting is changed, emptied, or met again in another container.
 */
import { getProperty } from '../../../model/objects.ts';
import { expect, test } from 'vitest';
import { couchbaseTarget, mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { ContainerLevelKey } from '../../../config/descriptors/levelConfig.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getChangeAction } from '../changeActions.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { targetsChanged } from '../../store/targets.ts';
import { convertToDefinition } from '../fields/convertToDefinition.ts';
import { pasteFields } from '../fields/pasteFields.ts';
import { addContainer } from './addContainer.ts';
import { changeContainer } from './changeContainer.ts';
import { changeContainerKey } from './containerKeys.ts';
import { markFieldsByName } from './markFieldsByName.ts';

/**
 * The keyword is the stem of the container's properties: 'partition' leads to partitionName and
 * partitionType, which the tests change one at a time.
 */
const key: ContainerLevelKey = {
  labelName: 'Key',
  fieldName: 'Name',
  fieldKeyword: 'partition',
  fieldType: 'text',
  typeName: 'Type',
  typeOptions: ['string', 'numeric'],
};
const target = {
  ...mongoDbTarget,
  bucketLevelConfigJSON: [{ tabName: 'Details', structure: [], containerLevelKeys: [key] }],
};

test('a key of a container is a field of each of its entities', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(targetsChanged(new Map([['MONGODB', target]])));
  const change = (changeAction: string, fieldKeyword: string, value: string) =>
    dispatch(getChangeAction(changeAction)({ selected: { category: 'bucket', path: ['sales'] }, fieldKeyword, value }));
  const keyFields = () =>
    getState().mainModel.collections?.map(({ properties }) =>
      properties?.filter(({ containerLevelKey }) => containerLevelKey),
    );

  // A type alone makes no field, because a field needs a name. The type is kept and used as soon
  // as the name follows.
  change('changeContainerKeyType', 'partitionType', 'string');
  expect(keyFields()).toEqual([[], []]);

  change('renameContainerKey', 'partitionName', 'region');
  const field = { name: 'region', type: 'string', partition: true, required: true };
  expect(keyFields()).toMatchObject([[field], [field]]);

  // Both changes act on the field that is there, so each entity still has one key field and not a
  // second one.
  change('changeContainerKeyType', 'partitionType', 'numeric');
  change('renameContainerKey', 'partitionName', 'zone');
  expect(keyFields()).toMatchObject([[{ name: 'zone', type: 'numeric' }], [{ name: 'zone', type: 'numeric' }]]);

  change('renameContainerKey', 'partitionName', '');
  // Emptying the name takes the field away, while the container remembers its type for a later
  // name.
  expect(keyFields()).toEqual([[], []]);
  expect(getState().mainModel.buckets?.[0]).toMatchObject({ partitionName: '', partitionType: 'numeric' });
});

test('an entity that comes into another container has the key that this one has', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(targetsChanged(new Map([['MONGODB', target]])));
  // The list is built before the loop starts, so the new container exists before either key is
  // set. addContainer returns its id.
  for (const [bucketId, name, type] of [
    ['sales', 'region', 'string'],
    [dispatch(addContainer()), 'zone', 'numeric'],
  ] as const) {
    dispatch(changeContainerKey({ bucketId, fieldKeyword: 'partitionType', value: type }));
    dispatch(changeContainerKey({ bucketId, fieldKeyword: 'partitionName', value: name }));
  }
  const { collections, buckets } = getState().mainModel;
  const id = collections![0]!.id;
  // The new container was added without a sibling to stand in front of, so it is the last one.
  dispatch(changeContainer({ ids: [id], bucketId: buckets!.at(-1)!.id }));

  const fields = getItemByPath(getState().mainModel, [id])?.properties;
  // Exactly one key field is left: 'zone' has taken the place of 'region' and isn't added beside
  // it.
  expect(fields?.filter(({ containerLevelKey }) => containerLevelKey)).toMatchObject([
    { name: 'zone', type: 'numeric' },
  ]);
});

test('a key that stands above all fields loses none of them when its type can hold none', () => {
  const { dispatch, getState } = createShopStore();
  // With propertiesRoot, a key of a type that can have children takes the entity's other fields in
  // as its own.
  const containerLevelKeys = [{ ...key, typeOptions: ['string', 'document'], propertiesRoot: true }];
  const bucketLevelConfigJSON = [{ tabName: 'Details', structure: [], containerLevelKeys }];
  dispatch(targetsChanged(new Map([['MONGODB', { ...mongoDbTarget, bucketLevelConfigJSON }]])));
  const change = (fieldKeyword: string, value: string) =>
    dispatch(changeContainerKey({ bucketId: 'sales', fieldKeyword, value }));
  // Taken before any change, to compare with the fields after they have been moved in and out
  // again.
  const { properties: own, id } = getState().mainModel.collections![0]!;
  const fields = () => getState().mainModel.collections?.[0]?.properties;

  change('partitionType', 'document');
  change('partitionName', 'region');
  expect(fields()).toMatchObject([{ name: 'region', properties: own?.map(({ name }) => ({ name })) }]);
  const [region] = fields() ?? [];
  // The relationship must follow its field one level down: its path was entity and field, and now
  // has the key's id between them.
  expect(getState().mainModel.relationships?.[0]?.parentField).toEqual([[id, region?.id, own?.[0]?.id]]);

  // A string can't have children, so the fields return to the top level behind the key, equal to
  // what they were.
  change('partitionType', 'string');
  expect(fields()?.slice(1)).toEqual(own);
});

test('the key stays with its field when that becomes a reference; neither definition nor copy is one', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(targetsChanged(new Map([['MONGODB', target]])));
  const rename = (value: string) =>
    dispatch(changeContainerKey({ bucketId: 'sales', fieldKeyword: 'partitionName', value }));
  const fields = () => getState().mainModel.collections?.[0]?.properties ?? [];
  rename('region');
  const value = fields()[0]!;
  const path = [getState().mainModel.collections![0]!.id, value.id];

  // Pastes a copy of the key field into the same entity, where it must become an ordinary field.
  dispatch(pasteFields({ fields: [{ value, originalPath: path }], path: path.slice(0, 1) }));
  dispatch(convertToDefinition({ path }));
  // Renaming after the conversion shows which field the container still regards as its key: the
  // reference, which has kept the id of the original field.
  rename('zone');

  const all = [...fields(), ...(getState().mainModel.definitions?.properties ?? [])];
  // Either sign of a key counts, so a copy or definition that kept just one of them would show up
  // here too.
  expect(all.filter((field) => field.containerLevelKey ?? getProperty(field, 'partition'))).toMatchObject([
    { id: value.id, type: 'reference', name: 'zone' },
  ]);
});

test('the kind of its documents is a field that they have, and stays one when the bucket tells it no more', () => {
  const { dispatch, getState } = createShopStore();
  // Registered under 'MONGODB', so that the shop's model works with the Couchbase settings.
  dispatch(targetsChanged(new Map([['MONGODB', couchbaseTarget]])));
  const tellBy = (name: string) => {
    dispatch(changeContainerKey({ bucketId: 'sales', fieldKeyword: 'documentKindName', value: name }));
    // An exclamation mark follows the field that tells the kind, so one string shows order, names
    // and mark together.
    return getState().mainModel.collections?.map(({ properties = [] }) =>
      properties.map((field) => `${field.name}${field.documentKind ? '!' : ''}`).join(' '),
    );
  };

  expect(tellBy('kind')).toEqual(['kind! customerId address', 'kind! orderId buyer']);
  // Orders already has a buyer, so the mark moves there and 'kind' stays as a plain field.
  // Customers has none, so its 'kind' field becomes 'buyer'.
  expect(tellBy('buyer')).toEqual(['buyer! customerId address', 'kind orderId buyer!']);
  // Unlike a container key, the field outlives the emptied name and loses just its mark.
  expect(tellBy('')).toEqual(['buyer customerId address', 'kind orderId buyer']);
});

test('a container marks the field of a name in each of its entities', () => {
  const { dispatch, getState } = createShopStore();
  // The emptyValue is what a field gets when the mark leaves it.
  const mark = { bucketId: 'sales', fieldKeyword: 'ttl', value: true, emptyValue: false };
  dispatch(markFieldsByName({ ...mark, namePath: ['address', 'city'] }));
  // Naming the previous path lets the mark move: 'city' in customers goes back to false, and
  // 'buyer' in orders becomes true.
  dispatch(
    markFieldsByName({
      ...mark,
      namePath: ['buyer'],
      previousNamePath: ['address', 'city'],
    }),
  );

  const { mainModel } = getState();
  expect(getItemByPath(mainModel, ['customers', 'address', 'city'])?.ttl).toBe(false);
  expect(getItemByPath(mainModel, ['orders', 'buyer'])?.ttl).toBe(true);
});
