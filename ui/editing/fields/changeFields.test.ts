/*
 * Checks how an edit of one field carries through to whatever depends on it: relationships, keys,
 * indexes, expressions, and definitions with their references. Most tests hand thunks to `run`,
 * which works on a fresh store, and look at the result by paths of ids; passing the model of one
 * `run` to the next continues from there. Tests about the layout use a store directly, since `run`
 * doesn't return it. Those about fields with several types also call the modelling functions
 * without a store.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { Definition, Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { addFieldToMultiple, removeFieldFromMultiple } from '../../../modelling/convert/multipleTypes.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { replaceEntityByReference } from '../entities/entityReferences.ts';
import { layoutChanged } from '../../store/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { createShopStore, shopLayout, shopModel } from '../../../testing/exampleShop.ts';
import { field } from '../../../testing/documentModels.ts';
import { deriveOrUpdate } from '../../../testing/polyglotShop.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import { addField } from './addFields.ts';
import { getShownDefinition } from '../../../modelling/references/chains.ts';
import { addReference, replaceByAttributes, replaceByDefinition } from './addReferences.ts';
import { convertToDefinition } from './convertToDefinition.ts';
import { changeFieldBusinessName, changeFieldTechnicalName, coupleFieldNames } from './fieldNames.ts';
import { addFieldToMultiple as addTypeToField, changeTypeOfField } from './fieldType.ts';
import { changeForeignEntityOfField, changeForeignOfField, removeForeignOfField } from './foreignKeys.ts';
import { renameRelationship } from '../relationships/names.ts';
import { cutPasteDroppedFields, moveDownField, moveUpField } from './moveFields.ts';
import { arrangeParts } from '../../../modelling/edits/multipleParts.ts';
import { copyPasteDroppedFields, pasteFields } from './pasteFields.ts';
import { convertToPatternField } from './patternFields.ts';
import { removeFields } from './removeFields.ts';

/**
 * Paths consist of ids, starting with the entity. For definitions they start with the id of the
 * model and that of its block, as in `money`.
 */
const customerId: IdPath = ['customers', 'customerId'];
const address: IdPath = ['customers', 'address'];
const street: IdPath = [...address, 'street'];
const city: IdPath = [...address, 'city'];
const buyer: IdPath = ['orders', 'buyer'];
const money = { refIdPath: ['shop', 'definitions', 'money'], refType: 'model' } as const;

const putInto = (targetPath: IdPath, path: IdPath): Thunk => cutPasteDroppedFields({ targetPath, paths: [path] });

/**
 * The model is put in before the thunks, which are dispatched in the given order. `at` hides a
 * missing field behind its cast: it returns undefined for a path that leads nowhere, and `idsAt`
 * throws there.
 */
const run = (thunks: readonly Thunk<unknown>[], model: Model = shopModel) => {
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model }));
  for (const thunk of thunks) dispatch(thunk);
  const { mainModel, selection } = getState();
  const at = (path: IdPath) => getItemByPath(mainModel, path) as Field;
  const idsAt = (path: IdPath) => at(path).properties?.map(({ id }) => id);
  return { model: mainModel, selection, at, idsAt };
};

describe('a name', () => {
  test('is marked while a sibling has it, too', () => {
    const same = run([changeFieldBusinessName({ path: street, value: 'city' })]);
    expect([same.at(street).error, same.at(city).error]).toEqual([{ name: 'duplicate' }, { name: 'duplicate' }]);
    // Only `city` is renamed, yet `street` must lose its mark as well, because the clash was the
    // only reason for it.
    const different = run([changeFieldBusinessName({ path: city, value: 'town' })], same.model);
    expect([different.at(street).error, different.at(city).error]).toEqual([undefined, undefined]);
  });

  test('follows the one that it is coupled to', () => {
    // The first change comes before the coupling and affects the code alone. The last one comes
    // after it, so `ST` has to arrive in the name, too.
    const { at } = run([
      changeFieldTechnicalName({ path: street, value: 'STR' }),
      coupleFieldNames({ path: street, value: 'name' }),
      changeFieldTechnicalName({ path: street, value: 'ST' }),
    ]);
    expect(at(street)).toMatchObject({ name: 'ST', code: 'ST' });
  });

  test('changes where the table checks and computes by it, and not in texts', () => {
    // The name stands here twice as a column and once as a text in quotes. Only the two columns
    // may change.
    const chkConstr = [{ id: 'check', constrExpression: "buyer <> 'buyer' AND year(buyer) > 1" }];
    const collections = shopModel.collections?.map((entity) =>
      entity.id === 'orders' ? { ...entity, chkConstr } : entity,
    );
    // The new name contains a space, so it must be quoted in the expression.
    const rename = changeFieldBusinessName({ path: ['orders', 'buyer'], value: 'bought by' });
    expect(run([rename], { ...shopModel, collections }).at(['orders'])).toMatchObject({
      chkConstr: [{ constrExpression: `"bought by" <> 'buyer' AND year("bought by") > 1` }],
    });
    // `orderId` is the name of a sibling already. Rewriting the check would make it speak of that
    // other field, so it has to stay as it is.
    const take = changeFieldBusinessName({ path: ['orders', 'buyer'], value: 'orderId' });
    expect(run([take], { ...shopModel, collections }).at(['orders'])).toMatchObject({ chkConstr });
  });

  test('changes in the checks and queries of a derived table, too', () => {
    const { model } = deriveOrUpdate({ target: mongoDbTarget, model: { ...shopModel, collections: [], views: [] } });
    const [customers, ...others] = model.collections!;
    // A derived entity stands for a definition, whose id is in `ref`. Its fields are therefore
    // reached by entity, definition and field.
    const { id, ref = '' } = customers!;
    // The entity's own check is kept in `referenceDiff`, apart from the definition that holds the
    // fields, so renaming has to look there as well.
    const referenceDiff = { chkConstr: [{ id: 'check', constrExpression: "fullName <> ''" }] };
    const collections = [{ ...customers!, referenceDiff }, ...others];
    const views = [{ id: 'v', name: 'v', selectStatement: 'SELECT fullName FROM customers' }];
    const fullName = getItemByPath(model, [id, ref])?.properties?.find(({ name }) => name === 'fullName');
    const rename = changeFieldBusinessName({ path: [id, ref, fullName!.id], value: 'title' });

    const after = run([rename], { ...model, collections, views }).model;
    expect(after.collections?.[0]?.referenceDiff).toMatchObject({ chkConstr: [{ constrExpression: "title <> ''" }] });
    expect(after.views?.[0]?.selectStatement).toContain('SELECT title');
  });

  test('of a definition that is used again beside itself stays free', () => {
    // The same thunk is run twice; each dispatch makes a reference with an id of its own.
    const add = addReference({ path: ['orders'], ...money });
    const names = run([add, add])
      .at(['orders'])
      .properties?.map(({ name, error }) => (error ? 'wrong' : name));
    // The two references are the last fields. A marked name would show up as `wrong`, so this also
    // proves that neither counts as a duplicate.
    expect(names?.slice(-2)).toEqual(['money', 'money_1']);
  });

  test('of a definition is in all references to it', () => {
    const add = addReference({ path: ['orders'], ...money });
    const { at, selection } = run([
      add,
      changeFieldBusinessName({ path: ['shop', 'definitions', 'money'], value: 'amount' }),
    ]);
    // The selected path ends with the id of the definition, and without that it leads to the
    // reference. The reference keeps the name `money`, while the text in `$ref` follows the new
    // name.
    expect(at(selection.selectedObject.path.slice(0, -1))).toMatchObject({
      name: 'money',
      $ref: '#model/definitions/amount',
    });
  });
});

describe('a field that moves', () => {
  test('changes places with its neighbour, if it has one', () => {
    expect(run([moveDownField({ path: street })]).idsAt(address)).toEqual(['city', 'street']);
    // `street` is the first child, so moving it up changes nothing.
    expect(run([moveUpField({ path: street })]).idsAt(address)).toEqual(['street', 'city']);
  });

  test('keeps its relationship, and gets a name that is free there', () => {
    // The key is first given the name of a field in its future parent. After the move it can't be
    // `city` there and becomes `city_1`.
    const named = changeFieldBusinessName({ path: customerId, value: 'city' });
    const { at, model } = run([
      named,
      cutPasteDroppedFields({ paths: [customerId], targetPath: address, targetIndex: 1 }),
    ]);
    const moved: IdPath = [...address, 'customerId'];
    expect(at(moved)).toMatchObject({ name: 'city_1', childRelationships: ['places'] });
    // The relationship is stored at three places, in itself and at both fields. The new path has
    // to be in the relationship and in the `foreignField` of the child.
    expect(model.relationships).toMatchObject([{ parentField: [moved], childField: [buyer] }]);
    expect(at(buyer).foreignField).toEqual(moved);
  });

  test('leaves a key of several fields when it becomes a definition', () => {
    const [places] = shopModel.relationships!;
    const orderId = ['orders', 'orderId'];
    // The fields pair up by position: `customerId` with `buyer`, and `street` with `orderId`. When
    // `orderId` leaves, `street` has to go with it, or the remaining fields would be paired
    // wrongly.
    const joined = { ...places!, parentField: [customerId, street], childField: [buyer, orderId] };
    const move = cutPasteDroppedFields({ paths: [orderId], targetPath: ['shop', 'definitions'] });
    expect(run([move], { ...shopModel, relationships: [joined] }).model.relationships).toMatchObject([
      { parentField: [customerId], childField: [buyer] },
    ]);
  });

  test('lands before the child that it was dropped on, and never in itself', () => {
    const drop = (paths: readonly IdPath[], targetPath: IdPath, targetIndex: number) =>
      run([cutPasteDroppedFields({ paths, targetPath, targetIndex })]);
    // Index 1 is `city`, so both fields land between `street` and `city`, in the order in which
    // they were given.
    expect(drop([buyer, customerId], address, 1).idsAt(address)).toEqual(['street', 'buyer', 'customerId', 'city']);
    // `street` is inside of `address`, which moves too. It goes along in there and doesn't become
    // a field of `orders`.
    expect(drop([address, street], ['orders'], 0).idsAt(['orders'])).toEqual(['address', 'orderId', 'buyer']);
    // The index counts the children before the move: 2 is behind `address`, although only one
    // child is left once `customerId` has been taken out.
    expect(drop([customerId], ['customers'], 2).idsAt(['customers'])).toEqual(['address', 'customerId']);
    // A field can't move into its own child. The model must even be the same object, so no edit
    // took place.
    expect(drop([address], street, 0).model).toBe(shopModel);
  });

  test('leaves the indexes of its old entity', () => {
    const indexes = [{ id: 'index', key: [{ keyId: 'orderId' }, { keyId: 'buyer' }] }];
    const collections = shopModel.collections?.map((entity) =>
      entity.id === 'orders' ? { ...entity, indexes } : entity,
    );
    const withIndex = { ...shopModel, collections };
    // Removing a field and moving it to another entity have to treat the index alike.
    for (const leave of [
      removeFields({ paths: [buyer] }),
      cutPasteDroppedFields({ paths: [buyer], targetPath: ['customers'], losses: 'known' }),
    ]) {
      // The key keeps two entries. The lost one has its name instead of an id, since the id no
      // longer leads to a field in this entity.
      expect(run([leave], withIndex).at(['orders'])).toMatchObject({
        indexes: [{ key: [{ keyId: 'orderId' }, { name: 'buyer', isLost: true }] }],
      });
    }
  });
});

test('a copy has ids and a relationship of its own, and is no key', () => {
  // Both ends of the relationship `places` are copied together, which is what makes a second
  // relationship possible.
  const { at, model, selection } = run([
    copyPasteDroppedFields({ paths: [customerId, buyer], targetPath: ['orders'], targetIndex: 1 }),
  ]);
  // The selection holds the copies in the order of the given paths, which gives access to their
  // new ids.
  const [keyPath, buyerPath] = selection.selectedObjects.map(({ path }) => path) as [IdPath, IdPath];
  // Both copies stand from index 1 on. Only the one of `buyer` needs another name, because
  // `orders` has no `customerId` yet.
  expect(at(['orders']).properties?.map(({ name }) => name)).toEqual(['orderId', 'customerId', 'buyer_1', 'buyer']);
  expect(at(keyPath)).not.toHaveProperty('primaryKey');
  expect(model.relationships).toHaveLength(2);
  // The new relationship connects the two copies with each other, not with the fields that they
  // were made from.
  expect(model.relationships?.[1]).toMatchObject({ name: 'places_1', parentField: [keyPath], childField: [buyerPath] });
});

/** To a definition of the model "other". */
const refer = (id: string, ref: string): Field => ({
  id,
  type: 'reference',
  name: id,
  refType: 'model',
  ref,
  refIdPath: ['other', 'block', ref],
});

test('a copy from another model brings definitions that are references to the next one', () => {
  // In the other model `amount` refers on to `cash`, which is a double, while `loop` refers to
  // itself and never reaches any content.
  const properties = [refer('amount', 'cash'), { id: 'cash', type: 'double', name: 'cash' }, refer('loop', 'loop')];
  const source: Model = { ...shopModel, id: 'other', definitions: { id: 'block', properties } };
  const fields = ['amount', 'loop'].map((ref) => ({ value: refer(`its ${ref}`, ref), originalPath: ['books', ref] }));
  const { at, model } = run([pasteFields({ fields, path: ['orders'], source })]);
  const pasted = at(['orders']).properties?.slice(-2) ?? [];
  // The chain from `amount` has to arrive at the double. The one from `loop` must end as well, and
  // yields a string.
  expect(pasted.map((each) => getShownDefinition(model, each).type)).toEqual(['double', 'string']);
});

test('a definition that is moved into one shown by a reference is referred to where it is kept', () => {
  const use = { refType: 'model', refIdPath: ['shop', 'definitions', 'money'] } as const;
  const block = ['shop', 'definitions'];
  const { model } = run([
    addReference({ path: ['orders'], ...use }),
    addField({ path: block, id: 'holder', fieldType: 'document' }),
    (dispatch) => {
      // The id of the reference is known only after its dispatch, so these steps stand in a thunk
      // of their own that can use the returned value.
      const refIdPath = [...block, 'holder'];
      const shown = dispatch(addReference({ path: block, refType: 'model', refIdPath }));
      // The target leads through the reference `shown` into `holder`. The definition therefore
      // moves into `holder` itself.
      dispatch(cutPasteDroppedFields({ paths: [use.refIdPath], targetPath: [...block, shown, 'holder'] }));
    },
  ]);
  // The reference in `orders` must name the place where `money` is kept, without the detour
  // through `shown`.
  expect(model.collections?.[1]?.properties?.at(-1)?.refIdPath).toEqual([...block, 'holder', 'money']);
});

describe('another type', () => {
  test('takes children along where it can, and forgets those that it can’t hold', () => {
    // Adds a second relationship, from `street` inside of the address, so that there is one to
    // lose.
    const joined = changeForeignOfField({ path: ['orders', 'orderId'], value: street });
    const { at, model } = run([joined, changeTypeOfField({ path: address, value: 'string' })]);
    expect(at(address)).toMatchObject({ type: 'string', name: 'address' });
    expect(at(address)).not.toHaveProperty('properties');
    // A string has no children, so the relationship to `street` goes with it. `places` starts at
    // `customerId`, outside of the address, and stays.
    expect(model.relationships?.map(({ id }) => id)).toEqual(['places']);
  });

  test('makes a document the item of an array and back, with all that leads to its fields', () => {
    const joined = changeForeignOfField({ path: ['orders', 'orderId'], value: street });
    const list = run([joined, changeTypeOfField({ path: address, value: 'array' })]);
    const [item, ...others] = list.at(address).properties ?? [];
    expect(others).toEqual([]);
    expect(item).toMatchObject({ type: 'document', arrayItem: true, properties: [{ id: 'street' }, { id: 'city' }] });
    // The path gets longer by the id of the item: from `customers/address/street` to
    // `customers/address/<item>/street`.
    expect(list.at(['orders', 'orderId']).foreignField).toEqual([...address, item!.id, 'street']);

    // Continues with the list from above. On the way back the item disappears, and the path of the
    // foreign key gets shorter again.
    const { at } = run([changeTypeOfField({ path: address, value: 'document' })], list.model);
    expect(at(address)).toMatchObject(run([]).at(address));
    expect(at(['orders', 'orderId']).foreignField).toEqual(street);
  });

  test('does the same for a field that may also have no value', () => {
    const several = run([addTypeToField({ path: address, value: 'null' })]).model;
    // A run without thunks only serves to read the model. The id is that of the document among the
    // two types, and it tells the next edit which one to change.
    const [{ id = '' } = {}] = run([], several).at(address).multipleTypes ?? [];
    const { at } = run([changeTypeOfField({ path: address, value: 'array', additionalId: id })], several);
    // The outer `properties` hold one entry for the array and none for `null`, which can't have
    // children. Within that entry the former document is the item.
    expect(at(address)).toMatchObject({
      multipleTypes: [{ type: 'array' }, { type: 'null' }],
      properties: [
        { properties: [{ type: 'document', arrayItem: true, properties: [{ id: 'street' }, { id: 'city' }] }] },
      ],
    });
  });

  test('of those that a field has already brings back the field as it was', () => {
    // With the string added the field has two types. Choosing `document`, which is one of them,
    // must leave it alone again with its old children and no trace of the string.
    const several = addTypeToField({ path: address, value: 'string' });
    const { at } = run([several, changeTypeOfField({ path: address, value: 'document' })]);
    expect(at(address)).toMatchObject(run([]).at(address));
  });

  test('beside the first one has children of its own, until one of them is alone again', () => {
    // Document and array both have children, so the target has to allow more than one such type in
    // a field.
    const target = { ...mongoDbTarget, featuresConfigJSON: { disableMultipleNonScalarTypes: false } };
    const several = arrangeParts(target, addFieldToMultiple(target, run([]).at(address), 'array'));
    // Each of the two types gets an entry of its own in `properties`, which separates the children
    // of the document from the item of the array.
    expect(several).toMatchObject({
      type: 'multiple',
      multipleTypes: [{ type: 'document' }, { type: 'array' }],
      properties: [
        { childType: 'multipleDocument', properties: [{ id: 'street' }, { id: 'city' }] },
        { childType: 'multipleArray', properties: [{ arrayItem: true }] },
      ],
    });
    // Takes away the second type, the array. With one type left, the entry around `street` and
    // `city` must dissolve so that they are direct children again.
    const single = arrangeParts(target, removeFieldFromMultiple(several, several.multipleTypes?.[1]?.id ?? ''));
    expect(single).toMatchObject({ type: 'document', properties: [{ id: 'street' }, { id: 'city' }] });
  });

  test('beside others leaves the choices of the field', () => {
    // A choice belongs to the field as a whole and not to one of its types, so no type may take it
    // into its own entry.
    const choice = { id: 'choice', type: 'choice', choice: 'anyOf', properties: [field('', 'subschema')] } as Field;
    const add = (one: Field, type: string) => arrangeParts(jsonTarget, addFieldToMultiple(jsonTarget, one, type));
    const any = add(field('value', 'any', { properties: [choice] }), 'null');
    expect(any.properties).toEqual([choice]);
    const single = arrangeParts(jsonTarget, removeFieldFromMultiple(any, any.multipleTypes?.[1]?.id ?? ''));
    expect(single).toMatchObject({ type: 'any', properties: [choice] });

    // Here the document brings its own entry, and the choice is put behind it. A number has no
    // children, so adding it must leave both as they are, in the same order.
    const { properties = [], ...document } = add(field('value', 'document', { properties: [] }), 'null');
    const both = { ...document, properties: [...properties, choice] };
    expect(add(both, 'numeric').properties).toEqual(both.properties);
  });
});

test('a field refers to the chosen entity by its key, or says that a field is still to be chosen', () => {
  // The chosen entity is the field's own. Its primary key `orderId` becomes the parent, and the
  // relationship keeps the id `places` instead of being made anew.
  const other = run([changeForeignEntityOfField({ path: buyer, value: 'orders' })]);
  expect(other.model.relationships).toMatchObject([
    { id: 'places', parentCollection: 'orders', parentField: [['orders', 'orderId']], childField: [buyer] },
  ]);
  // Only the parent field is taken back. The relationship survives with an empty `parentField`,
  // and the entity stays chosen.
  const waiting = run([removeForeignOfField({ path: buyer })], other.model);
  expect(waiting.model.relationships).toMatchObject([{ id: 'places', parentField: [], childField: [buyer] }]);
  expect(waiting.at(buyer)).toMatchObject({ foreignCollection: 'orders', parentRelationship: 'places' });
  expect(waiting.at(buyer)).not.toHaveProperty('foreignField');

  const linked = run([changeForeignOfField({ path: buyer, value: ['orders', 'orderId'] })], waiting.model);
  expect(linked.model.relationships).toMatchObject([{ parentField: [['orders', 'orderId']], childField: [buyer] }]);

  // Without an entity there is nothing to wait for, so the relationship is removed. `toEqual`
  // makes sure that the field keeps no leftovers of it.
  const free = run([changeForeignEntityOfField({ path: buyer, value: '' })], waiting.model);
  expect(free.model.relationships).toEqual([]);
  expect(free.at(buyer)).toEqual({ id: 'buyer', name: 'buyer', type: 'objectId' });

  // Takes the key from `orders`, so that choosing this entity finds no field to refer to. The
  // relationship must still be created, with the parent field open.
  const keyless = changeItemProperty({
    selected: { category: 'field', path: ['orders', 'orderId'] },
    fieldKeyword: 'primaryKey',
    value: false,
  });
  const halfway = run([keyless, changeForeignEntityOfField({ path: buyer, value: 'orders' })], free.model);
  expect(halfway.model.relationships).toMatchObject([
    { parentCollection: 'orders', parentField: [], childField: [buyer] },
  ]);
});

test('a relationship that nobody has named is called after the entity that is chosen instead', () => {
  const choose = (value: string) => changeForeignEntityOfField({ path: buyer, value });
  const nameOf = ({ relationships: [relationship] = [] }: Model) => relationship?.name;
  // `places` has a given name. Choosing no entity removes it, and choosing one again creates a
  // relationship whose name is generated from entity and field on both sides.
  const chosen = run([choose(''), choose('customers')]).model;
  expect(nameOf(chosen)).toBe('fk_customers_customerId_to_orders_buyer');
  const other = run([choose('orders')], chosen).model;
  expect(nameOf(other)).toBe('fk_orders_orderId_to_orders_buyer');

  // Once renamed by hand, the relationship must keep that name when another entity is chosen,
  // although a generated one would change.
  const { id = '' } = other.relationships?.[0] ?? {};
  const named = run([renameRelationship({ relationshipId: id, value: 'paid by' }), choose('customers')], other).model;
  expect(nameOf(named)).toBe('paid by');
});

describe('a definition', () => {
  test('knows its references, and leaves them its content when it goes', () => {
    // One field is turned into a reference and another one is added, so both ways of using a
    // definition have to be noted at it.
    const used = run([replaceByDefinition({ path: buyer, ...money }), addReference({ path: ['customers'], ...money })]);
    expect(used.at(buyer)).toMatchObject({ type: 'reference', name: 'buyer', parentRelationship: 'places' });
    const users = (used.at(money.refIdPath) as Definition).definitionRefs;
    // The paths are listed in the order of use. They lead to the references themselves, so the id
    // of the definition is cut off the selected path.
    expect(users).toEqual([buyer, used.selection.selectedObject.path.slice(0, -1)]);

    const removed = run([removeFields({ paths: [money.refIdPath] })], used.model);
    // The references take over the type of `money` when it goes, while `buyer` also keeps its own
    // name and its relationship.
    expect(users?.map((path) => removed.at(path).type)).toEqual(['decimal128', 'decimal128']);
    expect(removed.at(buyer)).toMatchObject({ name: 'buyer', parentRelationship: 'places' });
  });

  test('is known to its references by its present name, also where they pass through it', () => {
    // Gives `money` a child, so that a second reference can point into the definition and not only
    // at it.
    const { at, model } = run([
      addField({ path: money.refIdPath, fieldType: 'string' }),
      addReference({ path: ['orders'], ...money }),
    ]);
    const [inner] = at(money.refIdPath).properties ?? [];
    const refIdPath = [...money.refIdPath, inner?.id ?? ''];
    // The reference in `customers` points to the child, and its text contains the name of `money`
    // merely on the way there. The renaming has to reach that, too.
    const renamed = run(
      [
        addReference({ path: ['customers'], refIdPath, refType: 'model' }),
        changeFieldBusinessName({ path: money.refIdPath, value: 'cash' }),
      ],
      model,
    );
    // Fields without `$ref` contribute nothing, so just the texts of references remain.
    const textsIn = (id: string) => renamed.at([id]).properties?.flatMap(({ $ref }) => $ref ?? []);
    expect(textsIn('orders')).toEqual(['#model/definitions/cash']);
    expect(textsIn('customers')).toEqual([`#model/definitions/cash/${inner?.name}`]);
  });

  // Each case is an edit of the same definition, reached either by its own path or, as `shown`,
  // through a reference in `orders`. Nested `city` and `street` give the edits something to move.
  test.each<[string, (definition: IdPath, shown: IdPath) => Thunk]>([
    ['may have no value', (path) => addTypeToField({ path, value: 'null' })],
    ['is a list', (path) => changeTypeOfField({ path, value: 'array' })],
    ['has a list', (_path, shown) => changeTypeOfField({ path: [...shown, 'city'], value: 'array' })],
    ['has the field itself', (_path, shown) => putInto(shown, [...shown, 'city', 'street'])],
    ['leaves the field to its user', (path) => putInto(['customers'], [...path, 'city', 'street'])],
    [
      'takes the field from its user',
      (path) => (dispatch) => {
        // The field first leaves the definition and then comes back to its top level, so the paths
        // have to follow two moves in a row.
        dispatch(putInto(['customers'], [...path, 'city', 'street']));
        dispatch(putInto(path, ['customers', 'street']));
      },
    ],
  ])('that %s from now on keeps what leads to a field in it through references', (_change, edit) => {
    const source = [...city, 'street'];
    const shown: Field = {
      id: 'shown',
      type: 'reference',
      name: 'street',
      refIdPath: source,
      description: 'Of a buyer',
    };
    // The order matters: `city` must be a document before `street` can move into it, and the
    // foreign key must exist before the address becomes a definition. From then on the key and the
    // view lead to `street` through a reference.
    const { model } = run(
      [
        changeTypeOfField({ path: city, value: 'document' }),
        putInto(city, street),
        changeForeignOfField({ path: ['orders', 'orderId'], value: source }),
        convertToDefinition({ path: address }),
      ],
      { ...shopModel, views: [{ id: 'streets', name: 'streets', viewOn: 'customers', properties: [shown] }] },
    );
    // A new definition is put at the end of the block, which is how its generated id is found.
    const { id } = model.definitions!.properties!.at(-1)!;
    const refIdPath = ['shop', 'definitions', id];
    const used = run([addReference({ path: ['orders'], refIdPath, refType: 'model' })], model);
    const { at } = run([edit(refIdPath, used.selection.selectedObject.path)], used.model);
    const { foreignField = [] } = at(['orders', 'orderId']);
    // The expected path isn't written out, as it differs from case to case. It's enough that it
    // still ends at `street` and that the view follows the very same path.
    expect(at(foreignField)).toMatchObject({ name: 'street' });
    expect(at(['streets'])).toMatchObject({ properties: [{ ...shown, refIdPath: foreignField }] });
  });

  test('takes a primary key as a usual field, since all that refer to it have keys of their own', () => {
    const path = ['shop', 'definitions', 'place'];
    const definitions = { ...shopModel.definitions!, properties: [field('place', 'document', { properties: [] })] };
    const { at } = run([putInto(path, customerId)], { ...shopModel, definitions });
    // `toEqual` excludes leftovers: the moved field has neither the mark of a key nor the
    // relationship that it had in `customers`.
    expect(at([...path, 'customerId'])).toEqual({ id: 'customerId', name: 'customerId', type: 'objectId' });
  });

  test('leaves it to the field that it replaces whether that stands for many names', () => {
    // `buyer` stands for many names before it's replaced, and `money` doesn't. The reference must
    // follow the field, so the name `^buyer$` stays, too.
    const { at } = run([convertToPatternField({ path: buyer }), replaceByDefinition({ path: buyer, ...money })]);
    expect(at(buyer)).toMatchObject({ type: 'reference', isPatternField: true, name: '^buyer$' });
  });

  test('has the boxes fitted anew that show it', () => {
    const { dispatch, getState } = createShopStore();
    dispatch(replaceByDefinition({ path: buyer, ...money }));
    // The layout is set anew after the preparation, so that the check looks at what the last edit
    // asks for.
    dispatch(layoutChanged({ layout: shopLayout }));
    dispatch(changeTypeOfField({ path: money.refIdPath, value: 'string' }));
    expect(getState().layout.expandCollections).toEqual(['orders']);
  });

  // The same definition is reached on its own path, through the reference in `orders`, and through
  // a reference inside of another definition. Which boxes need fitting mustn't depend on that
  // route.
  test.each([
    ['itself', money.refIdPath],
    ['an entity', [...buyer, 'money']],
    ['another definition', ['shop', 'definitions', 'price', 'amount', 'money']],
  ])('has all boxes fitted anew that show it when it is edited in %s', (_, path) => {
    const { dispatch, getState } = createShopStore();
    const block = shopModel.definitions!;
    const price = field('price', 'document', { properties: [field('amount', 'string')] });
    const definitions = { ...block, properties: [...(block.properties ?? []), price] };
    dispatch(modelReplaced({ model: { ...shopModel, definitions } }));
    // `buyer` is in `orders`, `street` is nested in `customers`, and `amount` is in a definition
    // that belongs to no box.
    for (const used of [buyer, street, ['shop', 'definitions', 'price', 'amount']])
      dispatch(replaceByDefinition({ path: used, ...money }));
    dispatch(layoutChanged({ layout: shopLayout }));
    dispatch(addField({ path, fieldType: 'string' }));
    // The order of the boxes doesn't matter, so they are sorted before the comparison.
    expect(getState().layout.expandCollections?.toSorted()).toEqual(['customers', 'orders']);
  });

  test('is made of a field, which becomes its first use and keeps its keys and relationships', () => {
    const address = ['customers', 'address'];
    // `address` holds the field that `buyer` refers to, and then both ends of this relationship
    // become definitions, one after the other.
    const { at, model } = run([
      changeForeignOfField({ path: buyer, value: [...address, 'city'] }),
      convertToDefinition({ path: address }),
      convertToDefinition({ path: buyer }),
    ]);
    // The first definition is the `money` of the example; the two new ones follow in the order in
    // which they were made.
    const [, definition, ofBuyer] = model.definitions?.properties ?? [];
    expect(definition).toMatchObject({ type: 'document', name: 'address', definitionRefs: [address] });
    expect(at(address)).toMatchObject({ type: 'reference', ref: definition?.id, name: 'address' });
    expect(at(address).properties).toBeUndefined();

    // The definition gets only what describes the content. Keys and relationships stay with the
    // reference in `orders`, as other uses would otherwise share them.
    expect(ofBuyer).toEqual({ id: ofBuyer?.id, type: 'objectId', name: 'buyer', definitionRefs: [buyer] });
    // The path now contains the id of the definition between `address` and `city`, because the
    // field is reached through the reference.
    expect(model.relationships).toMatchObject([
      { parentField: [[...address, definition?.id, 'city']], childField: [buyer] },
    ]);
  });

  test('that becomes another one takes the entities along that stand for it', () => {
    const define = (id: string) => field(id, 'document', { properties: [field(`${id}City`, 'string')] });
    const definitions = { ...shopModel.definitions!, properties: ['place', 'address', 'home'].map(define) };
    const at = (id: string): IdPath => ['shop', 'definitions', id];
    const refType = 'model';
    // `orders` first stands for `place`. Then `address` becomes a reference to `home`, and `place`
    // one to `address`, so the entity has to be led through both steps to `home`.
    const after = run(
      [
        replaceEntityByReference({ entityId: 'orders', refIdPath: at('place'), refType }),
        replaceByDefinition({ path: at('address'), refIdPath: at('home'), refType }),
        replaceByDefinition({ path: at('place'), refIdPath: at('address'), refType }),
      ],
      { ...shopModel, definitions },
    );
    expect(after.at(['orders'])).toMatchObject({ refIdPath: at('home'), $ref: '#model/definitions/home' });
    // `place` isn't in this list, because it refers to `address` and not to `home` directly.
    expect(after.at(at('home'))).toMatchObject({ definitionRefs: [at('address'), ['orders']] });
  });

  test('forgets a reference that becomes a field of its own', () => {
    const { at } = run([
      replaceByDefinition({ path: buyer, ...money }),
      replaceByAttributes({ path: [...buyer, 'money'] }),
    ]);
    expect(at(buyer).type).toBe('decimal128');
    expect(at(money.refIdPath)).toMatchObject({ definitionRefs: [] });
  });
});

describe('an edit inside of a definition that is kept elsewhere', () => {
  // Hides the imported helper of the same name within this group; here a field is always a string
  // named like its id.
  const field = (id: string): Field => ({ id, type: 'string', name: id });
  const definition: Definition = { id: 'person', type: 'document', properties: [field('first'), field('last')] };
  const block = { id: 'block', properties: [definition] };
  const reference = { type: 'reference', ref: 'person', refIdPath: ['model', 'block', 'person'] } as const;
  const model: Model = { id: 'model', appTarget: 'JSON', modelName: '' };
  // The entity itself is the reference here, so its fields start below `customer/person`. In the
  // second model a field is the reference, one level deeper.
  const ofPolyglotModel: Model = {
    ...model,
    collections: [{ ...reference, id: 'customer', refType: 'vodaravo', collectionName: 'customer' }],
    vodaravoDefinitions: block,
  };
  const author: Field = { ...reference, id: 'author', refType: 'external' };
  const ofFile: Model = {
    ...model,
    collections: [{ id: 'book', collectionName: 'book', properties: [author] }],
    externalDefinitions: block,
  };

  test.each<[string, Model, IdPath]>([
    ['in another model', ofPolyglotModel, ['customer', 'person']],
    ['in a file', ofFile, ['book', 'author', 'person']],
  ])('%s stays with the reference', (_where, before, root) => {
    // The three edits remove, rename and add a field, all below the reference, so that each kind
    // of change has to be kept there.
    const {
      model: after,
      at,
      idsAt,
    } = run(
      [
        removeFields({ paths: [[...root, 'first']] }),
        changeFieldBusinessName({ path: [...root, 'last'], value: 'family' }),
        addField({ path: root }),
      ],
      before,
    );
    expect(idsAt(root)?.map((id) => at([...root, id]).name)).toEqual(['family', 'New Field']);
    // The definition keeps both fields with their old names: nothing of the edits may get into the
    // block.
    expect(after.vodaravoDefinitions ?? after.externalDefinitions).toMatchObject(block);
  });

  test('that becomes one itself leaves the relationships to the entity that has them', () => {
    const shown = ['customer', 'person', 'first'];
    // This reference is of the type `model`, so the edit does reach the definition, unlike in the
    // cases above.
    const customer = { ...reference, id: 'customer', refType: 'model', collectionName: 'customer' } as const;
    const { model: after } = run(
      [
        changeForeignOfField({ path: shown, value: ['customer', 'person', 'last'] }),
        convertToDefinition({ path: shown }),
      ],
      { ...model, collections: [customer], definitions: block },
    );
    const [person, first] = after.definitions?.properties ?? [];
    // The child of the relationship is still the field as seen from the entity. It must not be
    // replaced by the path of the new definition.
    expect(after.relationships).toMatchObject([{ childField: [shown] }]);
    // Within `person` the field becomes a reference under its old id, which keeps the path
    // `customer/person/first` valid. Its sibling `last` isn't touched.
    expect(person?.properties).toEqual([
      {
        id: 'first',
        type: 'reference',
        name: 'first',
        isActivated: true,
        $ref: '#model/definitions/first',
        refType: 'model',
        refIdPath: ['model', 'block', first?.id],
        ref: first?.id,
      },
      field('last'),
    ]);
  });
});
