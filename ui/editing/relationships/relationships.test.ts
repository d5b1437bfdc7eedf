/*
 * Runs the thunks for relationships on window stores and reads the resulting state: the records,
 * the links that fields keep, the dialogs and the layout. Most tests start from the example shop,
 * whose one relationship, 'places', leads from the customerId of customers to the buyer of orders.
 * It serves as the item to edit or as the namesake of a new one. Tests make their own stores, so
 * nothing passes from one to the next.
 */
import { describe, expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { FeaturesConfig } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getRelationshipLinks } from '../../../modelling/items/relationshipLinks.ts';
import { changeItemAt } from '../../../modelling/edits/changeItemAt.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { optionsChanged } from '../../store/options.ts';
import { targetsChanged } from '../../store/targets.ts';
import { addEntity, addEntityFromUi } from '../entities/addEntity.ts';
import { createShopStore, shopLayout, shopModel } from '../../../testing/exampleShop.ts';
import { addField } from '../fields/addFields.ts';
import { entity, field, modelOf } from '../../../testing/documentModels.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { duplicateSelected } from '../items/pasteItems.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { selectBoxes, setSelectedObject } from '../selection/selectObjects.ts';
import { addRelationship, addRelationshipViaDragAndDrop } from './addRelationship.ts';
import { addRelationshipFromUi } from './addRelationshipFromUi.ts';
import { connectFields } from './connectFields.ts';
import {
  addCompositeChildFields,
  addCompositeParentFields,
  moveCompositeField,
  removeCompositeChildField,
  removeCompositeParentField,
  replaceCompositeParentField,
  setChildEntityOfRelationship,
  setParentEntityOfRelationship,
} from './ends.ts';
import { renameRelationship } from './names.ts';
import { setTypeOfRelationship } from './relationshipType.ts';
import { removeRelationship } from './removeRelationship.ts';
import { removeSubclassRelationships } from './subclasses.ts';

/**
 * A path starts with the id of the entity and goes down through nested fields, so street and city
 * both lie within the address of a customer.
 */
const street: IdPath = ['customers', 'address', 'street'];
const city: IdPath = ['customers', 'address', 'city'];
const customerId: IdPath = ['customers', 'customerId'];
const buyer: IdPath = ['orders', 'buyer'];
const orderId: IdPath = ['orders', 'orderId'];

/**
 * Reads what a field itself records about its relationships, which has to agree with the records
 * in the model. A field that no relationship uses gives undefined.
 */
const linksAt = (model: Model, path: IdPath) => getRelationshipLinks(getItemByPath(model, path) as Field);

test('a drawn relationship is named after its ends, which know it, and is selected', () => {
  const { dispatch, getState } = createShopStore();
  // Only the fields are given. The entities expected below are the first ids of these paths, and
  // each single path becomes a list with one path in it.
  const id = dispatch(addRelationship({ relationship: { parentField: customerId, childField: orderId } }));

  const { mainModel, selection } = getState();
  expect(indexById(mainModel.relationships).get(id)).toMatchObject({
    name: 'fk_customers_customerId_to_orders_orderId',
    relationshipType: 'Foreign Key',
    parentCollection: 'customers',
    parentField: [customerId],
    childCollection: 'orders',
    childField: [orderId],
  });
  // A parent field lists its relationships, so the new one comes after 'places'. A child field has
  // room for just one parent relationship, and also notes the entity and field at the other end.
  expect(linksAt(mainModel, customerId)).toEqual({ childRelationships: ['places', id] });
  expect(linksAt(mainModel, orderId)).toEqual({
    parentRelationship: id,
    relationshipType: 'Foreign Key',
    foreignCollection: 'customers',
    foreignField: customerId,
  });
  expect(selection.selectedObject).toEqual({ category: 'relationship', path: [id] });
});

// The parent is certain ('1') only if the child field is always there. The receiver is required,
// but the delivery around it isn't, so that row expects '0..1'. A child field that is the primary
// key can occur once per parent at most, hence '0..1' instead of '0..n' for _id.
test.each([
  [['_id'], '1', '0..1'],
  [['buyer'], '1', '0..n'],
  [['payer'], '0..1', '0..n'],
  [['delivery', 'receiver'], '0..1', '0..n'],
])('a document that may lack %s may have no parent by it', (ids, parentCardinality, childCardinality) => {
  const required = { required: true };
  const mainModel = modelOf([
    entity('customers', [field('no', 'objectId', { primaryKey: true })]),
    entity('orders', [
      field('_id', 'objectId', { primaryKey: true }),
      field('buyer', 'objectId', required),
      field('payer', 'objectId'),
      field('delivery', 'document', { properties: [field('receiver', 'objectId', required)] }),
    ]),
  ]);
  // The services are an empty object, so connecting fields has to work without calling on them.
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState: { mainModel } });
  dispatch(connectFields({ fromPath: ['customers', 'no'], toPath: ['orders', ...ids], isAlternative: false }));
  expect(getState().mainModel.relationships).toMatchObject([
    { childField: [['orders', ...ids]], parentCardinality, childCardinality },
  ]);
});

test('one that a person fills in afterwards gets a name of its own', () => {
  const { dispatch, getState } = createShopStore();
  // Without arguments a relationship has no ends to be named after and gets the default name. The
  // second one needs a suffix to differ from the first.
  dispatch(addRelationship());
  dispatch(addRelationship());
  expect(getState().mainModel.relationships?.map(({ name }) => name)).toEqual([
    'places',
    'New Relationship',
    'New Relationship_1',
  ]);
});

// With one or two entities selected, the first becomes the parent and the second the child. Three
// leave it open which ones are meant, so neither end is set.
test.each([
  [['orders'], { parentCollection: 'orders' }],
  [['customers', 'orders'], { parentCollection: 'customers', childCollection: 'orders' }],
  [['customers', 'orders', 'openOrders'], {}],
])('a relationship that is added while %j is selected has these ends: %j', (ids, ends) => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(ids));
  dispatch(addRelationshipFromUi);
  const { parentCollection, childCollection } = getState().mainModel.relationships!.at(-1)!;
  // toEqual treats a property that is undefined like one that is absent, so an empty object
  // matches when both ends are unset.
  expect({ parentCollection, childCollection }).toEqual(ends);

  // What is added next is in the same container.
  dispatch(addEntityFromUi());
  const { collections } = getState().mainModel;
  // The new entity is expected in a container exactly in the rows where the relationship got a
  // parent. After three selected entities it has none.
  expect(Boolean(collections!.at(-1)!.bucketId)).toBe('parentCollection' in ends);
});

test('a relationship that is added while a subtype is selected begins there', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'nestedCollection', path: ['orders'] }));
  dispatch(addRelationshipFromUi);
  expect(getState().mainModel.relationships?.at(-1)).toMatchObject({ parentCollection: 'orders' });
});

test('each child field refers to the parent field at its place, whatever is added, moved, replaced or removed', () => {
  const { dispatch, getState } = createShopStore();
  const relationshipId = 'places';
  // Gives the last id of the parent field to which buyer and orderId refer, in this order, or
  // undefined for a child field without a partner.
  const pairs = () =>
    [buyer, orderId].map((path) => (getItemByPath(getState().mainModel, path) as Field).foreignField?.at(-1));

  // The children are now buyer and orderId, but customerId is the only parent, so the second place
  // has no partner.
  dispatch(addCompositeChildFields({ relationshipId, paths: [orderId] }));
  expect(pairs()).toEqual(['customerId', undefined]);
  // The parents are now customerId, street and city. The orderId gets street, and city waits
  // without a child.
  dispatch(addCompositeParentFields({ relationshipId, paths: [street, city] }));
  expect(pairs()).toEqual(['customerId', 'street']);
  // Street moves from index 1 to 0 and swaps places with customerId. The children stay where they
  // are, so both now refer to another field.
  dispatch(moveCompositeField({ relationshipId, end: 'parentField', index: 1, direction: 'up' }));
  expect(pairs()).toEqual(['street', 'customerId']);
  // The place is found by the path of the child field: buyer is at index 0, so address replaces
  // street there.
  dispatch(replaceCompositeParentField({ path: buyer, value: ['customers', 'address'] }));
  expect(pairs()).toEqual(['address', 'customerId']);
  // Without buyer, orderId moves up to index 0 and refers to address. The parents remain address,
  // customerId and city.
  dispatch(removeCompositeChildField({ relationshipId, index: 0 }));
  expect(pairs()).toEqual([undefined, 'address']);
  // Removing a parent takes the child at its place along: orderId goes with address. That is why
  // no child is left below, although two parents are.
  dispatch(removeCompositeParentField({ relationshipId, index: 0 }));
  expect(pairs()).toEqual([undefined, undefined]);

  expect(findFaults(getState().mainModel, shopLayout)).toEqual([]);
  expect(getState().mainModel.relationships?.[0]).toMatchObject({ parentField: [customerId, city], childField: [] });
});

test('at another entity, the fields of the old one are free', () => {
  const { dispatch, getState } = createShopStore();
  // The buyer stays the child, but has no foreign field any more, since no field of the new parent
  // entity has been chosen yet.
  dispatch(setParentEntityOfRelationship({ relationshipId: 'places', value: 'orders' }));
  expect(linksAt(getState().mainModel, customerId)).toBeUndefined();
  expect(linksAt(getState().mainModel, buyer)).toEqual({
    parentRelationship: 'places',
    relationshipType: 'Foreign Key',
    foreignCollection: 'orders',
  });

  dispatch(setChildEntityOfRelationship({ relationshipId: 'places', value: 'customers' }));
  expect(linksAt(getState().mainModel, buyer)).toBeUndefined();
});

test('a type that a field doesn’t support is refused with a warning', () => {
  const { dispatch, getState } = createShopStore();
  // The field’s own copy of the type has to follow the record, so it is read from the links of
  // buyer.
  dispatch(setTypeOfRelationship({ relationshipId: 'places', value: 'Foreign Master' }));
  expect(linksAt(getState().mainModel, buyer)?.relationshipType).toBe('Foreign Master');

  // The address holds other fields, and as a parent it rules out the type that is tried next.
  dispatch(addCompositeParentFields({ relationshipId: 'places', paths: [['customers', 'address']] }));
  dispatch(setTypeOfRelationship({ relationshipId: 'places', value: 'Foreign Key' }));
  expect(getState().mainModel.relationships?.[0]?.relationshipType).toBe('Foreign Master');
  // The list must match in length as well, so the refusal opens one dialog and the steps before it
  // none.
  expect(getState().dialogs).toMatchObject([{ request: { type: 'warning' } }]);
});

test('a name is right again when the entity goes at which its namesake ends', () => {
  const { dispatch, getState } = createShopStore();
  const id = dispatch(addEntity());
  const relationship = { name: 'places', parentCollection: 'customers', childCollection: id };
  const relationshipId = dispatch(addRelationship({ relationship }));
  // A rename ends with a check of all names, so 'places' is marked now that it stands twice.
  dispatch(renameRelationship({ relationshipId, value: 'places' }));
  const isMarked = () => getState().mainModel.relationships?.[0]?.quorvelanMeta?.validationErrors !== undefined;
  expect(isMarked()).toBe(true);
  // No name is edited here. Removing the entity must by itself bring the marks up to date.
  dispatch(removeObjects([id]));
  expect(isMarked()).toBe(false);
});

test('names that stand twice are marked until one changes', () => {
  const { dispatch, getState } = createShopStore();
  const id = dispatch(addRelationship());
  const errors = () => getState().mainModel.relationships?.map(({ quorvelanMeta }) => quorvelanMeta?.validationErrors);

  dispatch(renameRelationship({ relationshipId: id, value: 'places' }));
  // Both are marked, although just one was edited. In the same way, the next rename clears the
  // mark of the one that it doesn't touch.
  expect(errors()).toEqual([{ name: 'duplicate' }, { name: 'duplicate' }]);
  dispatch(renameRelationship({ relationshipId: id, value: 'returns' }));
  expect(errors()).toEqual([undefined, undefined]);
});

test('an edit of one relationship leaves the fields of all others as they are', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(renameRelationship({ relationshipId: 'places', value: 'orders' }));
  // toBe compares identity: the collections must be the same object as before, not an equal copy.
  expect(getState().mainModel.collections).toBe(shopModel.collections);
});

describe('where the target has rules of its own', () => {
  // Features about relationships come first and those at the top level second. The thunks read the
  // target from the state, so it has to be changed before a test dispatches them.
  const createStore = (relationships: FeaturesConfig, others: FeaturesConfig = {}) => {
    const store = createShopStore();
    const configs = { ...mongoDbTarget, featuresConfigJSON: { relationships, ...others } };
    store.dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, configs)));
    return store;
  };

  test('a parent field becomes the primary key, unless its entity has one', () => {
    const { dispatch, getState } = createStore({ compositeRelationships: true });
    const draw = (parentField: IdPath) =>
      dispatch(addRelationshipViaDragAndDrop({ relationship: { parentField, childField: buyer } }));
    // A row without fields is no key yet.
    const keyless = changeItemAt(shopModel, ['customers', 'customerId'], (item) => ({ ...item, primaryKey: false }));
    dispatch(modelReplaced({ model: changeItemAt(keyless, ['customers'], (item) => ({ ...item, primaryKey: [{}] })) }));
    draw(['customers', 'address', 'street']);
    expect(getItemByPath(getState().mainModel, ['customers', 'address', 'street'])).toMatchObject({ primaryKey: true });

    // Street is the key by now, so city can't become one. The count stays at two: 'places' and the
    // relationship drawn to street.
    draw(city);
    expect(getState().mainModel.relationships).toHaveLength(2);
    // The s flag lets the dot match line breaks too, as the two phrases may stand in different
    // paragraphs of the message.
    const message = expect.stringMatching(/from the primary key to the foreign key.*Ctrl/s);
    expect(getState().dialogs).toMatchObject([{ request: { type: 'warning', message } }]);

    const { collections } = getState().mainModel;
    // This line ends at the entity instead of a field. As it is refused, orders must not gain a
    // field, which the identity of the collections proves.
    dispatch(connectFields({ fromPath: city, toPath: ['orders'], isAlternative: false }));
    expect(getState().mainModel.collections).toBe(collections);
  });

  test('a relationship that carries data has a connection and a box for it, which go with it', () => {
    const { dispatch, getState } = createStore({ connectOnEntityLevel: true, hasData: true });
    const ends = { parentCollection: 'customers', childCollection: 'orders' };
    const id = dispatch(addRelationship({ relationship: ends, bucketId: 'sales' }));
    const added = getState();
    // The relationship, its graph connection and its box share one id, by which they are found and
    // removed together.
    expect(added.mainModel.relationships?.[1]).toMatchObject({ id, level: 'entity', ...ends, bucketId: 'sales' });
    expect(added.mainModel.graphConnections).toMatchObject([{ id, bucketId: 'sales', properties: [] }]);
    expect(added.layout.erd.map((box) => box.id)).toContain(id);

    dispatch(renameRelationship({ relationshipId: id, value: 'buys' }));
    expect(getState().mainModel.graphConnections).toMatchObject([{ name: 'buys' }]);

    dispatch(removeRelationship({ relationshipId: id }));
    const { mainModel, layout } = getState();
    // After the removal the graph connections are an empty list, while the relationships and boxes
    // equal those of the shop again.
    expect([mainModel.relationships, mainModel.graphConnections, layout.erd]).toEqual([
      shopModel.relationships,
      [],
      shopLayout.erd,
    ]);
  });

  test('what a relationship carries is copied with the entities that it joins', () => {
    const { dispatch, getState } = createStore({ connectOnEntityLevel: true, hasData: true });
    const ends = { parentCollection: 'customers', childCollection: 'orders' };
    const original = dispatch(addRelationship({ relationship: ends, bucketId: 'sales' }));
    // The id of the relationship also leads to its graph connection, so the field lands among the
    // properties of that connection.
    dispatch(addField({ path: [original] }));
    // Only the two entities are selected. The relationship is copied because both of its ends are.
    dispatch(selectBoxes(['customers', 'orders']));
    dispatch(duplicateSelected);

    const { mainModel, layout } = getState();
    const [first, copy] = mainModel.graphConnections ?? [];
    expect(copy).toMatchObject({ bucketId: 'sales', properties: [{ name: 'New Field' }] });
    // The copied field needs an id of its own, or two fields in the model would share one.
    expect(copy?.properties?.[0]?.id).not.toBe(first?.properties?.[0]?.id);
    expect(indexById(mainModel.relationships).get(copy?.id ?? '')).toMatchObject({ level: 'entity', name: copy?.name });
    expect(layout.erd.map(({ id }) => id)).toContain(copy?.id);
  });

  test('the lines of a graph begin as thick as the person wants them', () => {
    // The feature graphDB isn't one of those about relationships, so it goes into the second
    // argument. Without it, getLineSize gives no size and the preferred thickness has no effect.
    const { dispatch, getState } = createStore({}, { graphDB: true });
    const { options } = getState();
    dispatch(optionsChanged({ ...options, general: { ...options.general, defaultLineThickness: 3 } }));
    const id = dispatch(addRelationship({ relationship: { parentField: customerId, childField: orderId } }));
    expect(indexById(getState().mainModel.relationships).get(id)).toMatchObject({ lineSize: 3 });
  });
});

test('a subclass leaves its superclass with their line, and all do with the line that they share', () => {
  const nest = (id: string, others: Partial<Entity>): Entity => ({ id, collectionName: id, ...others });
  // Dog is a subclass of pet and the superclass of cat at once, and cat has two superclasses. So
  // the test shows that removing one line leaves the others alone.
  const collections = [
    nest('pet', { childCollection: ['cat', 'dog'] }),
    nest('cat', { parentCollection: 'pet', parentCollections: ['pet', 'dog'] }),
    nest('dog', { parentCollection: 'pet', childCollection: ['cat'] }),
  ];
  // The id of a line is that of the subclass followed by that of the superclass: 'catpet' joins
  // cat to pet, and 'petpet' is the line shared by all subclasses of pet.
  const removeLine = (id: string) => {
    const { dispatch, getState } = createShopStore();
    dispatch(modelReplaced({ model: { ...shopModel, collections } }));
    dispatch(removeSubclassRelationships({ ids: [id] }));
    return getState().mainModel.collections;
  };

  // Cat had pet as its main superclass. Once that is gone, the first one left, dog, takes its
  // place.
  const cat = nest('cat', { parentCollection: 'dog', parentCollections: ['dog'] });
  expect(removeLine('catpet')).toEqual([nest('pet', { childCollection: ['dog'] }), cat, collections[2]]);
  // 'petpet' stands for 'catpet' and 'dogpet'. Dog loses its only superclass, and with it the
  // property, but keeps cat, because 'catdog' isn't among the removed lines.
  expect(removeLine('petpet')).toEqual([
    nest('pet', { childCollection: [] }),
    cat,
    nest('dog', { childCollection: ['cat'] }),
  ]);
});

test('one that joins whole entities joins fields as soon as it gets some', () => {
  const { dispatch, getState } = createShopStore();
  const ends = { parentCollection: 'customers', childCollection: 'orders', level: 'entity' } as const;
  const relationshipId = dispatch(addRelationship({ relationship: ends }));
  dispatch(addCompositeParentFields({ relationshipId, paths: [customerId] }));
  // Buyer belonged to 'places' before. As a child field has one parent relationship, its link must
  // now name the new one.
  dispatch(addCompositeChildFields({ relationshipId, paths: [buyer] }));

  expect(linksAt(getState().mainModel, buyer)).toMatchObject({ parentRelationship: relationshipId });
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
});
