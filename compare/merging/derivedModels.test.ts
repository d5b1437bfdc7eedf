/*
 * Checks merges of models that are derived from a polyglot model, where one person edits or
 * updates while another one does something else. Edits run as thunks in a window store, so models
 * change as they do in the user interface. Most results are reduced to sorted lines of names,
 * which makes models comparable whatever ids they use. A merge is tried with the proposed
 * decisions and with the open questions answered for either side, mostly in both orders. Several
 * tests repeat this on a model whose link is broken, which has to behave in the same way.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { followNames } from '../../formats/following/followNames.ts';
import type { Document } from '../../model/document.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { listRows } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { getChildren, getParentPath } from '../../modelling/edits/fieldTree.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { breakLink } from '../../modelling/polyglot/breakLink.ts';
import { getLinks } from '../../modelling/polyglot/links.ts';
import { deriveOrUpdate, polyglotShop, table, text } from '../../testing/polyglotShop.ts';
import { decideDependents } from '../../ui/comparing/dependents.ts';
import { addField } from '../../ui/editing/fields/addFields.ts';
import { replaceByAttributes } from '../../ui/editing/fields/addReferences.ts';
import { convertToDefinition } from '../../ui/editing/fields/convertToDefinition.ts';
import { changeTypeOfField } from '../../ui/editing/fields/fieldType.ts';
import { changeForeignOfField } from '../../ui/editing/fields/foreignKeys.ts';
import { cutPasteDroppedFields } from '../../ui/editing/fields/moveFields.ts';
import { changeItemProperty } from '../../ui/editing/items/changeItemProperty.ts';
import { deleteItems } from '../../ui/editing/items/deleteItems.ts';
import { getDocument } from '../../ui/store/document.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore, type Thunk } from '../../ui/store/store.ts';
import { decideFor, hasOtherPlace } from '../visual/decisions.ts';
import { compareWithBase } from './compareWithBase.ts';
import { listLost } from './listLost.ts';
import { mergeModels } from './mergeModels.ts';

const target = mongoDbTarget;
/**
 * The fixed id makes this the same object in later versions of the polyglot model, which have it
 * in another table or inside another object.
 */
const home = { id: 'home', name: 'home', type: 'document', properties: [text('road'), text('town')] };
/**
 * Views and relationships are emptied, so that those in an outline come from the edits of a test.
 */
const polyglotModel: Model = {
  ...polyglotShop,
  views: [],
  relationships: [],
  collections: [
    table('people', [text('email'), home]),
    table('orders', [text('number')]),
    table('items', [text('sku')]),
  ],
};

/** Finds an entity or a `#definition`, and the fields below it, by their names. */
const find = (model: Model, names: string): IdPath => {
  const [entityName, ...fieldNames] = names.split('.');
  const { collections, definitions } = model;
  const entity = collections?.find(({ collectionName }) => collectionName === entityName);
  const definition = definitions?.properties?.find(({ name }) => `#${name}` === entityName);
  // Each name adds one step: 'people.home.town' starts at the id of people, then looks for home
  // among its children, then for town among those of home. A definition starts with three ids
  // instead, the model, its block of definitions and itself. A name that isn't found gives an
  // empty id and no error.
  return fieldNames.reduce<IdPath>(
    (path, fieldName) => [
      ...getParentPath(model, path),
      getChildren(model, path).find(({ name }) => name === fieldName)?.id ?? '',
    ],
    definition ? [model.id, definitions?.id ?? '', definition.id] : [entity?.id ?? ''],
  );
};

/**
 * An edit gets the model only when its turn comes, because the ids and places behind the names may
 * be the result of the edit before it.
 */
type Edit = (model: Model) => Thunk<unknown>;
const move =
  (names: string, to: string): Edit =>
  (model) =>
    cutPasteDroppedFields({ paths: [find(model, names)], targetPath: find(model, to), losses: 'known' });
const index =
  (names: string): Edit =>
  (model) => {
    const path = find(model, names);
    // The index belongs to the entity, however deep its field is, and names the field by the last
    // id of the path. The value replaces the whole list of indexes.
    const value = [{ id: 'index', name: 'index', key: [{ keyId: path.at(-1), type: 'ascending' }] }];
    const selected = { category: 'collection', path: path.slice(0, 1) } as const;
    return changeItemProperty({ selected, fieldKeyword: 'indexes', value });
  };
const renameIndex =
  (entityName: string): Edit =>
  (model) => {
    const path = find(model, entityName);
    const entity = model.collections?.find(({ id }) => id === path[0]);
    // The indexes are read through asOwnItem, as the entity of a derived model may be a reference
    // to a definition. Only the names change, so the keys still name the same fields.
    const value = listRows(entity && asOwnItem(model, entity)['indexes']).map((row) => ({ ...row, name: 'renamed' }));
    return changeItemProperty({ selected: { category: 'collection', path }, fieldKeyword: 'indexes', value });
  };
/**
 * The first name is the foreign key, the second one the field that it refers to.
 */
const refer =
  (names: string, to: string): Edit =>
  (model) =>
    changeForeignOfField({ path: find(model, names), value: find(model, to) });
const define =
  (names: string): Edit =>
  (model) =>
    convertToDefinition({ path: find(model, names) });
/** Moves a field into a new object beside it. */
const group =
  (names: string, name: string): Edit =>
  (model) =>
  (dispatch) => {
    const path = find(model, names);
    // The new object gets its id here and its name in a step of its own. The path found before
    // stays valid, since a new neighbour changes none of the ids in it.
    const id = dispatch(addField({ path: path.slice(0, -1), fieldType: 'document' }));
    const targetPath = [...path.slice(0, -1), id];
    dispatch(
      changeItemProperty({ selected: { category: 'field', path: targetPath }, fieldKeyword: 'name', value: name }),
    );
    dispatch(cutPasteDroppedFields({ paths: [path], targetPath, losses: 'known' }));
  };
const writeOut =
  (names: string): Edit =>
  (model) =>
    replaceByAttributes({ path: find(model, names) });
/** Moves a field into the definitions of the model. */
const share =
  (names: string): Edit =>
  (model) => {
    // `find` reaches single definitions but not the block around them, so the path to the block is
    // put together here.
    const targetPath = [model.id, model.definitions?.id ?? ''];
    return cutPasteDroppedFields({ paths: [find(model, names)], targetPath, losses: 'known' });
  };
/**
 * A dot in the name tells a field from an entity: 'orders.home.zip' is a field, 'orders' a
 * collection.
 */
const remove =
  (names: string): Edit =>
  (model) =>
    deleteItems([{ category: names.includes('.') ? 'field' : 'collection', path: find(model, names) }]);

/**
 * Each call has a store of its own, so several people can start from the same base. The services
 * are an empty object: only edits that need none of them can run here.
 */
const edit = ({ model, layout }: Document, edits: readonly Edit[]): Document => {
  const { dispatch, getState } = createWindowStore({
    services: {} as WindowServices,
    preloadedState: { mainModel: model, layout },
  });
  // The state is read anew for each edit. After move('people.email', 'orders'), the next one finds
  // the field as 'orders.email'.
  for (const each of edits) dispatch(each(getState().mainModel));
  return getDocument(getState());
};

/** All fields, what indexes and foreign keys name, and what uses the definitions. */
const outline = (model: Model): readonly string[] => {
  // Maps ids to dotted names. If an id turns up at two places, the name of the later one stays.
  const names = new Map<string, string>();
  const visit = (path: IdPath, name: string): void => {
    names.set(path.at(-1) ?? '', name);
    for (const child of getChildren(model, path))
      visit([...getParentPath(model, path), child.id], `${name}.${child.name}`);
  };
  for (const { id, collectionName } of model.collections ?? []) visit([id], collectionName);
  // Needs the complete map, so it is used only after all entities have been visited. An id without
  // a name becomes an empty text: an index whose column is deleted reads 'people: index of ' with
  // nothing behind it.
  const nameAll = (ids: readonly unknown[]): string => ids.map((id) => names.get(String(id))).join();
  return [
    ...names.values(),
    ...(model.collections ?? []).flatMap((entity) =>
      listRows(asOwnItem(model, entity)['indexes']).map(
        ({ key }) => `${entity.collectionName}: index of ${nameAll(listRows(key).map(({ keyId }) => keyId))}`,
      ),
    ),
    ...(model.relationships ?? []).map(
      ({ parentField, childField }) =>
        `${nameAll(getFieldPaths(childField).map((path) => path.at(-1)))} refers to ${nameAll(getFieldPaths(parentField).map((path) => path.at(-1)))}`,
    ),
    ...(model.definitions?.properties ?? []).flatMap(({ name, definitionRefs = [] }) =>
      definitionRefs.map((path) => `${nameAll(path.slice(-1))} refers to ${name}`),
    ),
  ].toSorted();
};

/** What a merge proposes, and what it makes of each side's places and answers. */
const mergeInAllWays = (base: Document, left: Document, right: Document) => {
  // Answers three outlines in a fixed order: with the proposed decisions, with the open rows
  // decided for the left side, and with them decided for the right side. Some tests take only the
  // first.
  const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, base));
  // A row that has another place on the other side is open too, even if it is no conflict.
  const open = comparison.differences.filter((row) => row.isConflict || hasOtherPlace(row));
  // Rows are decided one after the other, each on top of the decisions before it, and what depends
  // on a row is decided right after it.
  const decided = (['left', 'right'] as const).map((side) =>
    open.reduce((before, row) => decideDependents(comparison, decideFor(before, [row], side), [row]), decisions),
  );
  return [decisions, ...decided].map((each) => outline(atOnce(mergeModels(comparison, each)).model));
};

const write =
  (names: string, fieldKeyword: string, value: string): Edit =>
  (model) =>
    changeItemProperty({ selected: { category: 'field', path: find(model, names) }, fieldKeyword, value });

test.each([
  [
    'moves to a new table',
    [table('people', [text('email')]), table('orders', [text('number')]), table('homes', [home])],
    'homes.home',
  ],
  [
    'moves into an object',
    [
      table('people', [text('email'), { id: 'contact', name: 'contact', type: 'document', properties: [home] }]),
      table('orders', [text('number')]),
    ],
    'people.contact.home',
  ],
])('an object that %s in the polyglot model takes along the work of whoever updates later', (_, collections, place) => {
  const derived = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel }).model;
  const base = { model: derived, layout: emptyLayout };
  // This person describes one field, renames another one and adds a third to the object, all at
  // its old place.
  const left = edit(base, [
    write('people.home.road', 'description', 'With its number'),
    write('people.home.town', 'name', 'city'),
    move('people.email', 'people.home'),
  ]);
  // The cases replace the first two tables, people and orders; items stays as it was.
  const next = { ...polyglotModel, collections: [...collections, ...polyglotModel.collections!.slice(2)] };
  const updated = deriveOrUpdate({ target, model: derived, polyglotModel: next }).model;
  const right = { ...base, model: followNames({ target, model: updated, before: derived }) };
  for (const sides of [
    { left, right },
    { left: right, right: left },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
    expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
    const { model } = atOnce(mergeModels(comparison, decisions));
    // The filter keeps every line about these fields, under old and new names and at any place.
    // Exactly three may remain, so town is gone in favour of city and no field is left behind
    // where the object was.
    expect(outline(model).filter((line) => /road|town|city|email/.test(line))).toEqual(
      ['city', 'email', 'road'].map((name) => `${place}.${name}`),
    );
    const road = getChildren(model, find(model, place)).find(({ name }) => name === 'road');
    expect(road).toMatchObject({ description: 'With its number' });
  }
});

// Each row has a title, the edits of one person, those of the other one, and a line that has to
// come out. The other person may have done nothing, which is an empty list.
test.each<readonly [string, readonly Edit[], readonly Edit[], string]>([
  [
    'an index of a field that moves',
    [move('people.email', 'people.home')],
    [index('people.email')],
    'people: index of people.home.email',
  ],
  [
    'an index of a field that moves to another table',
    [move('people.email', 'orders')],
    [index('people.email')],
    'orders: index of orders.email',
  ],
  [
    'an index of a field in an object that moves there',
    [move('people.home', 'orders')],
    [index('people.home.town')],
    'orders: index of orders.home.town',
  ],
  [
    'a foreign key of a field that moves back',
    [move('people.email', 'orders'), refer('orders.email', 'items.sku')],
    [index('people.home')],
    'people.email refers to items.sku',
  ],
  [
    'a field that moves to a table which is deleted',
    [move('people.email', 'orders')],
    [remove('orders')],
    'people.email',
  ],
  [
    'a field that moves out of an object which becomes a definition',
    [move('people.home.town', 'orders')],
    [define('people.home')],
    'orders.town',
  ],
  [
    'a field that moves out of an object which moves into the definitions',
    [move('people.home.town', 'orders')],
    [share('people.home')],
    'orders.town',
  ],
  [
    'the definition that an object becomes which moves',
    [move('people.home', 'orders')],
    [define('people.home')],
    'orders.home refers to home',
  ],
  [
    'an index of a field in an object that becomes a definition',
    [index('people.home.town')],
    [define('people.home')],
    'people: index of people.home.town',
  ],
  [
    'an index that nobody else touches, of a field in a new definition',
    [move('people.email', 'people.home'), index('people.home.email'), define('people.home')],
    [],
    'people: index of people.home.email',
  ],
  [
    'an index without its column, which the other one deletes',
    [index('people.home.town')],
    [remove('people.home.town')],
    'people: index of ',
  ],
  [
    'an index of a field that the other one takes out of a new definition',
    [define('people.home'), index('people.home.town')],
    [move('people.home.town', 'orders')],
    'orders: index of orders.town',
  ],
])('a merge keeps %s, in a derived model as in any other one', (_, moving, others, expected) => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const [link] = getLinks(model);
  // The same edits run on the linked model and on one whose link is broken, which serves as the
  // measure.
  const [derived, ordinary] = [model, breakLink({ target, model }, link!)].map((each) => {
    const base = { model: each, layout: emptyLayout };
    const [one, other] = [edit(base, moving), edit(base, others)];
    return [...mergeInAllWays(base, one, other), ...mergeInAllWays(base, other, one)];
  });
  // Each list has six outlines, three for either order of the sides, and they have to agree one by
  // one. The expected line needs to be in just one of them, because answering for the other side
  // may well lead to another place.
  expect(derived).toEqual(ordinary);
  expect(derived!.flat()).toContain(expected);
});

test('nobody is asked about an index that one person takes along with its field, and the other one renames', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  // The index is part of the base, so one person changes the field that it names and the other one
  // its name.
  const base = edit({ model, layout: emptyLayout }, [index('people.email')]);
  const [left, right] = [edit(base, [move('people.email', 'orders')]), edit(base, [renameIndex('people')])];
  const { comparison } = atOnce(compareWithBase({ target, left, right }, base));
  expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
});

/**
 * With an empty model this is the first derivation, with a derived one an update.
 */
const update = (model: Model, from = polyglotModel): Model =>
  deriveOrUpdate({ target, model, polyglotModel: from }).model;
/**
 * Gives the object home other fields and leaves the rest of the polyglot model as it is.
 */
const withHomeOf = (...properties: readonly Field[]): Model => {
  const [, ...others] = polyglotModel.collections!;
  return { ...polyglotModel, collections: [table('people', [text('email'), { ...home, properties }]), ...others] };
};
const rename =
  (names: string, value: string): Edit =>
  (model) =>
    changeItemProperty({ selected: { category: 'field', path: find(model, names) }, fieldKeyword: 'name', value });

test.each([
  ['deleted', remove('orders.home.zip')],
  ['renamed', rename('orders.home.zip', 'postcode')],
  ['named otherwise than the polyglot model does by now', rename('orders.home.street', 'way')],
])('what two people have got in an object that was moved, and one has %s, is as that one has it', (_, change) => {
  const { model } = edit({ model: update(getEmptyModel(target)), layout: emptyLayout }, [
    move('people.home', 'orders'),
  ]);
  const base = { model, layout: emptyLayout };
  // The next polyglot model calls the field road street, has a new field zip and no longer has
  // town. The object itself still stands in people there, while the derived model has it in
  // orders.
  const updated = { ...base, model: update(model, withHomeOf(text('road', { name: 'street' }), text('zip'))) };
  // The second person goes on from the same update, so this version contains all of the first
  // one's and one step more. That is why it is the expected result whichever side is preferred.
  const changed = edit(updated, [change]);
  for (const merged of [...mergeInAllWays(base, updated, changed), ...mergeInAllWays(base, changed, updated)])
    expect(merged).toEqual(outline(changed.model));
});

test.each([
  ['made a definition', define('people.home')],
  ['moved', move('people.home', 'orders')],
])(
  'an object that one person has %s, and the other one has updated, has each field once after the next update',
  (_, change) => {
    const base = { model: update(getEmptyModel(target)), layout: emptyLayout };
    const updated = { ...base, model: update(base.model, withHomeOf(...home.properties, text('zip'))) };
    const changed = edit(base, [change]);
    // By now zip has come into the merged model through the merge, and country is new. In the
    // version to compare with, both come with this one update, so a second zip would show as a
    // difference.
    const next = withHomeOf(...home.properties, text('zip'), text('country'));
    for (const [left, right] of [
      [changed, updated],
      [updated, changed],
    ] as const) {
      const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, base));
      const merged = atOnce(mergeModels(comparison, decisions)).model;
      expect(outline(update(merged, next))).toEqual(outline(update(changed.model, next)));
    }
  },
);

// The last column lists the results that are allowed, as field names below customers.home. If the
// new object's place is not taken, the object stays empty beside the field: ['place', 'way']
// instead of ['place', 'place.way'].
test.each<readonly [string, readonly [Edit, Edit], readonly (readonly string[])[]]>([
  [
    'is renamed by one person, and put into an object by the other one',
    [rename('#address.street', 'way'), group('#address.street', 'place')],
    [
      ['place', 'place.way'],
      ['place', 'way'],
    ],
  ],
  [
    'each person puts into an object of his own',
    [group('#address.street', 'place'), group('#address.street', 'lines')],
    [
      ['lines', 'place', 'place.street'],
      ['lines', 'lines.street', 'place'],
    ],
  ],
])('a field of a shared definition that %s is there once', (_, edits, expected) => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  for (const each of [model, breakLink({ target, model }, getLinks(model)[0]!)]) {
    const base = { model: each, layout: emptyLayout };
    const [one, other] = edits.map((change) => edit(base, [change])) as [Document, Document];
    for (const merged of [...mergeInAllWays(base, one, other), ...mergeInAllWays(base, other, one)]) {
      // The lookbehind cuts off 'customers.home.', and as no space may follow, lines about
      // references are left out. A line that doesn't match gives an empty list, which flatMap
      // drops.
      const fields = merged.flatMap((line) => /(?<=^customers\.home\.)[^ ]+$/.exec(line) ?? []);
      expect(expected).toContainEqual(fields);
    }
  }
});

test('a definition that one person writes out, as its polyglot model does from which the other one updates, has each field once', () => {
  const base = { model: deriveOrUpdate({ target, model: getEmptyModel(target) }).model, layout: emptyLayout };
  // The polyglot model itself is edited like any other document, so both sides write out the same
  // definition, one directly and one through an update.
  const { model: next } = edit({ model: polyglotShop, layout: emptyLayout }, [writeOut('customers.home')]);
  const updated = { ...base, model: update(base.model, next) };
  const [merged] = mergeInAllWays(base, edit(base, [writeOut('customers.home')]), updated);
  expect(merged?.filter((line) => line.startsWith('customers.home.'))).toEqual(['customers.home.street']);
});

test('a field that was put into an object that has moved is there once after the polyglot model has put it there, too', () => {
  const { model } = edit({ model: update(getEmptyModel(target)), layout: emptyLayout }, [
    move('people.email', 'people.home'),
    move('people.home', 'orders'),
  ]);
  const [, ...others] = polyglotModel.collections!;
  // The polyglot model has home still in people, now with email in it. The derived model already
  // has both in orders, so the update must change nothing in the outline.
  const people = table('people', [{ ...home, properties: [...home.properties, text('email')] }]);
  expect(outline(update(model, { ...polyglotModel, collections: [people, ...others] }))).toEqual(outline(model));
});

test('a field that one person moves, as the polyglot model does that the other one updates from, is there once', () => {
  const base = { model: update(getEmptyModel(target)), layout: emptyLayout };
  const collections = [
    table('people', [home]),
    table('orders', [text('number'), text('email')]),
    table('items', [text('sku')]),
  ];
  const updated = { ...base, model: update(base.model, { ...polyglotModel, collections }) };
  const moved = edit(base, [move('people.email', 'orders')]);
  // Both ways put email into orders, so no answer may bring it back to people or double it.
  for (const merged of [...mergeInAllWays(base, updated, moved), ...mergeInAllWays(base, moved, updated)])
    expect(merged).toEqual(outline(updated.model));
});

test('a foreign key that one person makes to a moved field gets the type that the other one gives that', () => {
  const { model } = edit({ model: update(getEmptyModel(target)), layout: emptyLayout }, [
    move('people.email', 'orders'),
  ]);
  const base = { model, layout: emptyLayout };
  const linked = edit(base, [refer('items.sku', 'orders.email')]);
  // Neither side has sku as a date: one has the foreign key without the new type, the other one
  // the new type without the key. Only the merge brings them together.
  const retyped = edit(base, [(before) => changeTypeOfField({ path: find(before, 'orders.email'), value: 'date' })]);
  for (const sides of [
    { left: linked, right: retyped },
    { left: retyped, right: linked },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
    const merged = atOnce(mergeModels(comparison, decisions)).model;
    expect(getChildren(merged, find(merged, 'items'))).toMatchObject([{ name: 'sku', type: 'date' }]);
  }
});

test('a field that was moved before one person breaks the link with the polyglot model is still the same for both', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const base = edit({ model, layout: emptyLayout }, [move('people.email', 'orders')]);
  const [link] = getLinks(model);
  const broken = { ...base, model: breakLink({ target, model: base.model }, link!) };
  const moved = edit(base, [move('orders.email', 'items')]);
  // Only the proposal counts here, once for each order: the second move has to win over the broken
  // link without an answer from anybody.
  for (const merged of [
    ...mergeInAllWays(base, broken, moved).slice(0, 1),
    ...mergeInAllWays(base, moved, broken).slice(0, 1),
  ])
    expect(merged).toEqual(outline(moved.model));
});

test('nobody is asked about the query of a view that both have updated, and in which one has renamed a field again', () => {
  // Renames the field email by an update from a polyglot model with that name, and lets
  // followNames carry the new name on to what uses the old one.
  const updateNamed = ({ model, layout }: Document, name: string): Document => {
    const [people, ...others] = polyglotModel.collections!;
    const from = { ...polyglotModel, collections: [{ ...people!, properties: [text('email', { name })] }, ...others] };
    const updated = deriveOrUpdate({ target, model, polyglotModel: from }).model;
    return { layout, model: followNames({ target, model: updated, before: model }) };
  };
  const { model, layout } = updateNamed({ model: getEmptyModel(target), layout: emptyLayout }, 'email');
  const pipeline = '[{"$match":{"email":"me"}}]';
  const view: View = { id: 'view', name: 'view', viewOn: find(model, 'people')[0]!, pipeline };
  const base = { layout, model: { ...model, views: [view] } };
  // Both updates turn email into mail in the query, and one side then makes it post. The texts
  // differ on all three versions, yet the merged one has to be the base's with post in place of
  // email.
  const [left, right] = [updateNamed(base, 'mail'), updateNamed(base, 'mail')];
  const { comparison, decisions } = atOnce(
    compareWithBase({ target, left: edit(left, [rename('people.mail', 'post')]), right }, base),
  );
  expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
  expect(atOnce(mergeModels(comparison, decisions)).model.views).toMatchObject([
    { pipeline: pipeline.replace('email', 'post') },
  ]);
});

test('objects of a polyglot model that two people put into each other are found as lost, and not merged unasked', () => {
  const work = { id: 'work', name: 'work', type: 'document', properties: [text('firm')] };
  const withTwo = { ...polyglotModel, collections: [table('people', [home, work])] };
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: withTwo });
  const base = { model, layout: emptyLayout };
  // Together the two moves would make a circle, home in work and work in home, with neither of
  // them below people any more.
  const left = edit(base, [move('people.home', 'people.work')]);
  const right = edit(base, [move('people.work', 'people.home')]);
  const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, base));
  const merged = atOnce(mergeModels(comparison, decisions));
  // Only work may be reported as lost, not both objects.
  expect(listLost(comparison, merged.model).map(({ item }) => item.id)).toEqual(['work']);
});
