/*
 * Checks that texts which name fields follow those fields through edits: index filters, view
 * pipelines, alternatives of a choice and expressions of computed columns. Each test builds a
 * small model, dispatches real edits to a window store and compares the model or script that
 * results. Most go through run, which opens a store of its own, so no state passes from one case
 * to the next; tests that need dialogs or several looks at the state call open themselves.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { listFields } from '../../../model/treeWalks.ts';
import { entity, field, modelOf } from '../../../testing/documentModels.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { shopLayout } from '../../../testing/exampleShop.ts';
import { scriptOf } from '../../../testing/scriptOf.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore, type Thunk } from '../../store/store.ts';
import { changePipeline } from '../entities/changeViewSource.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { convertToDefinition } from './convertToDefinition.ts';
import { changeFieldBusinessName } from './fieldNames.ts';
import { changeTypeOfField } from './fieldType.ts';
import { cutPasteDroppedFields } from './moveFields.ts';
import { removeFields } from './removeFields.ts';

const targets = setConfigsByTarget(builtInRegistry, exampleTarget);

/**
 * The services are an empty object, so an edit under test must get by without calling one.
 */
const open = (mainModel: Model) =>
  createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel, layout: shopLayout, targets },
  });

/**
 * Dispatches the edits in the order given, each on the model that the one before it left, and
 * returns the final model.
 */
const run = (model: Model, ...edits: readonly Thunk<unknown>[]): Model => {
  const { dispatch, getState } = open(model);
  for (const edit of edits) dispatch(edit);
  return getState().mainModel;
};

const profile = field('profile', 'document', { properties: [field('kind', 'string')] });
/**
 * Names one field at the top and one inside a document, so that both a move of status and a rename
 * of kind have a part of the text to change.
 */
const partialFilterExpression = '{"status":"active","profile.kind":{"$exists":true}}';
/**
 * The key holds email alone, which no case touches: status stands just in the filter and the
 * weights, so changes to those texts show apart from the key.
 */
const users = entity('users', [field('email', 'string'), field('status', 'string'), profile], {
  indexes: [
    {
      id: 'i',
      unique: true,
      key: [{ keyId: 'email', type: 'ascending' }],
      partialFilterExpression,
      weights: '{"status":5,"email":1}',
    },
  ],
});
const mongoDb = modelOf([users], { definitions: { id: 'definitions', type: 'definitions', properties: [] } });

const email = { keyId: 'email', type: 'ascending' };
/**
 * What an index is expected to look like once a field that it names is gone: the key is whole, and
 * the name is noted in lostNames.
 */
const lost = (name: string) => ({ key: [email], lostNames: [{ name, isLost: true }] });

// Each row has a label, the edits and the part of the index that matters. A deleted status stays
// in the filter as it was written but leaves the weights, whereas a moved one becomes
// profile.status in both.
test.each([
  [
    'dragged into a document',
    [cutPasteDroppedFields({ paths: [['users', 'status']], targetPath: ['users', 'profile'] })],
    {
      key: [email],
      partialFilterExpression: '{"profile.status":"active","profile.kind":{"$exists":true}}',
      weights: '{"profile.status":5,"email":1}',
    },
  ],
  [
    'deleted',
    [removeFields({ paths: [['users', 'status']] })],
    { ...lost('status'), partialFilterExpression: partialFilterExpression, weights: '{"email":1}' },
  ],
  ['deleted with its document', [removeFields({ paths: [['users', 'profile']] })], lost('profile')],
  [
    'renamed in a definition',
    [
      convertToDefinition({ path: ['users', 'profile'] }),
      (dispatch, getState) => {
        // The id of the definition exists only after the conversion has run, so this edit is a
        // thunk that reads it from the state at its turn. Renaming kind there must reach the
        // filter through the field that refers to the definition: profile.kind becomes
        // profile.sort.
        const { id = '' } = getState().mainModel.definitions?.properties?.[0] ?? {};
        dispatch(changeFieldBusinessName({ path: ['model', 'definitions', id, 'kind'], value: 'sort' }));
      },
    ],
    { key: [email], partialFilterExpression: '{"status":"active","profile.sort":{"$exists":true}}' },
  ],
] as const satisfies readonly (readonly [string, readonly Thunk<unknown>[], object])[])(
  'the filter of an index follows a field that is %s',
  (_, edits, expected) => {
    // The list must hold exactly one index, but properties that a row leaves out aren't compared.
    expect(run(mongoDb, ...edits).collections?.[0]?.indexes).toMatchObject([expected]);
  },
);

// Here the text is a condition in the query language, not JSON: total moves into ship, so "total >
// 10" has to become "ship.total > 10".
test('so does the condition of an index of Couchbase', () => {
  const orders = entity('orders', [field('total', 'number'), field('ship', 'object', { properties: [] })]);
  const indexes = [{ id: 'i', indxType: 'Secondary', whereClause: 'total > 10' }];
  const buckets = [{ id: 'sales', name: 'sales', collectionIds: ['orders'], indexes }];
  const model = modelOf([orders], { appTarget: 'COUCHBASE', buckets });
  const move = cutPasteDroppedFields({ paths: [['orders', 'total']], targetPath: ['orders', 'ship'] });
  expect(run(model, move).buckets?.[0]?.indexes).toMatchObject([{ whereClause: 'ship.total > 10' }]);
});

test('an index of Couchbase goes to another bucket with all of its fields, and a person decides about others', async () => {
  // The space in the field names makes them differ from a plain identifier, and the collection's
  // id in each name shows whose field a key entry means.
  const [orders, hotels] = ['orders', 'hotels'].map((id) => entity(id, [field(`${id} city`, 'string')]));
  const index = (id: string, ...owners: readonly string[]) => ({
    id,
    indxName: id,
    indxKey: owners.map((owner) => ({ path: [owner, `${owner} city`], type: 'ascending' })),
  });
  const indexes = [index('own', 'orders'), index('other', 'hotels')];
  // Both collections start in sales and archive is empty, so whatever turns up in archive has been
  // moved there by the edit.
  const modelWith = (...rows: readonly object[]): Model =>
    modelOf([orders!, hotels!], {
      appTarget: 'COUCHBASE',
      buckets: [
        { id: 'sales', name: 'sales', collectionIds: ['orders', 'hotels'], indexes: rows },
        { id: 'archive', name: 'archive', collectionIds: [] },
      ],
    });
  const move = changeContainer({ ids: ['orders'], bucketId: 'archive' });
  const { buckets } = run(modelWith(...indexes), move);
  // The index keyed by orders alone goes along to archive, and the one of hotels stays in sales.
  // No question is asked, as neither has fields of both collections.
  expect(buckets).toMatchObject([{ indexes: [indexes[1]] }, { indexes: [indexes[0]] }]);

  const { dispatch, getState } = open(modelWith(index('both', 'orders', 'hotels')));
  dispatch(move);
  // An index over both collections holds the move up: until the dialog is answered, orders is
  // still in sales.
  expect(getState().mainModel.collections?.[0]?.bucketId).toBe('sales');
  getState().dialogs[0]?.answer('move');
  // The edit goes on asynchronously after the answer, so the state is polled rather than read at
  // once.
  await expect.poll(() => getState().mainModel.collections?.[0]?.bucketId).toBe('archive');
  // The shared index stays in sales and loses its orders entry: lists are matched by length too,
  // so the key must have just the one of hotels. The empty object lets archive look any way.
  expect(getState().mainModel.buckets).toMatchObject([
    { indexes: [{ indxKey: [{ path: ['hotels', 'hotels city'] }] }] },
    {},
  ]);
});

/**
 * A field of a view that refers to a field of users. Its own id gets a prefix, so that it can't be
 * mistaken for the id of the field that it shows.
 */
const show = (id: string): Field => ({
  ...field(`shown ${id}`, 'reference', { name: id, refType: 'collectionReference', ref: id }),
  refIdPath: ['users', id],
});
/**
 * Both tests of views that use these edits see one field go and another get a new name: status is
 * deleted and email becomes mail.
 */
const changes = [
  removeFields({ paths: [['users', 'status']] }),
  changeFieldBusinessName({ path: ['users', 'email'], value: 'mail' }),
];

test('a pipeline that only repeats the fields of its view goes on following them when it was read from a file', () => {
  // The view is put into the model complete with pipeline and properties, as if read, without
  // passing through changePipeline.
  const pipeline = '[{"$project":{"email":1,"status":1,"_id":0}}]';
  const view = { id: 'v', name: 'v', viewOn: 'users', pipeline, properties: [show('email'), show('status')] };
  // The view keeps its own name email and reads it from "$mail", while status leaves both the
  // pipeline and the properties.
  expect(run({ ...mongoDb, views: [view] }, ...changes).views).toMatchObject([
    { pipeline: '[{"$project":{"email":"$mail","_id":0}}]', properties: [{ name: 'email' }] },
  ]);
});

const statusIntoProfile = cutPasteDroppedFields({ paths: [['users', 'status']], targetPath: ['users', 'profile'] });

// A row without a third entry expects the query unchanged, since now falls back to stage. In the
// last row the 1 has to turn into a path: it would ask for a field status at the top, which has
// become profile.status.
test.each([
  ['{"$project":{"profile.kind":1}}', changeTypeOfField({ path: ['users', 'profile'], value: 'array' })],
  ['{"$match":{"email":"a@b"}}', statusIntoProfile],
  ['{"$addFields":{"state":"$status"}}', statusIntoProfile, '{"$addFields":{"state":"$profile.status"}}'],
  ['{"$project":{"status":1}}', statusIntoProfile, '{"$project":{"status":"$profile.status"}}'],
])('where fields of the collection only get other places, nothing joins the query %s', (stage, edit, now = stage) => {
  const view = { id: 'v', name: 'v', viewOn: 'users' };
  const write = (value: string) =>
    changePipeline({ selected: { category: 'view', path: ['v'] }, fieldKeyword: 'pipeline', value: `[${value}]` });
  const outlineView = ({ views }: Model) => listFields(views![0]!).map(({ name, type }) => [name, type]);
  // The query is written through the edit first, so the view has fields derived from it before the
  // collection changes.
  const edited = run({ ...mongoDb, views: [view] }, write(stage), edit);
  expect(edited.views?.[0]?.pipeline).toBe(`[${now}]`);
  // Compares the view with a bare one for which the resulting query is written afresh over the
  // edited collection. Equal names and types mean that following the fields added nothing and
  // dropped nothing.
  expect(outlineView(edited)).toEqual(outlineView(run({ ...edited, views: [view] }, write(now))));
});

test('a query that names a deleted field says so', () => {
  const pipeline = '[{"$match":{"status":"active"}},{"$project":{"email":1,"_id":0}}]';
  const view = { id: 'v', name: 'v', viewOn: 'users', pipeline, properties: [show('email')] };
  // The $match on status stays as written, and the name is noted in lostNames. The replacement
  // touches the first "email" only, which is the one in $project.
  expect(run({ ...mongoDb, views: [view] }, ...changes).views).toMatchObject([
    { pipeline: pipeline.replace('email', 'mail'), quorvelanMeta: { lostNames: ['status'] } },
  ]);
});

/**
 * Writes fields as a short text: "!" follows the name of a required one, and braces hold what is
 * inside, as in "by!{card!}". Choices and empty documents are left out, so the document by shows
 * up only once something has been put into it.
 */
const outline = (fields: readonly Field[] = []): string =>
  fields
    .filter(({ type, properties }) => type !== 'choice' && (type !== 'document' || properties?.length))
    .map(
      ({ name, required, properties }) =>
        `${name}${required ? '!' : ''}${properties ? `{${outline(properties)}}` : ''}`,
    )
    .join();

/** Payments by card or by iban, and beside these fields others. Shows the entity's own fields, and those of the choice. */
const changePayments = (changes: readonly Thunk<unknown>[], ...others: readonly Field[]): string => {
  // The id and the name of the inner field differ: "in one" is named card, like the entity's own
  // field. That shared name is what ties the alternative to the field that it requires.
  const branch = (id: string, name: string) =>
    field(id, 'document', {
      name: '',
      subschema: true,
      properties: [field(`in ${id}`, 'string', { name, required: true })],
    });
  const either = field('either', 'choice', {
    choice: 'oneOf',
    properties: [branch('one', 'card'), branch('other', 'iban')],
  });
  const by = field('by', 'document', { properties: [] });
  const payments = entity('payments', [field('card', 'string'), by, either, ...others]);
  const { properties = [] } = run(modelOf([payments]), ...changes).collections?.[0] ?? {};
  const branches = properties.find(({ type }) => type === 'choice')?.properties ?? [];
  // The entity's own fields come first, then one part for each alternative. Without any change the
  // result is "card | card! | iban!".
  return [properties, ...branches.map((each) => each.properties)].map(outline).join(' | ');
};

// An alternative that loses its last field goes as a whole: after card is deleted, " | iban!" has
// an empty part for the entity and a single alternative. Renaming works one way only: a new name
// in the alternative leaves the entity's card as it is.
test.each([
  ['renamed', changeFieldBusinessName({ path: ['payments', 'card'], value: 'number' }), 'number | number! | iban!'],
  [
    'renamed in an alternative',
    changeFieldBusinessName({ path: ['payments', 'either', 'one', 'in one'], value: 'number' }),
    'card | number! | iban!',
  ],
  ['deleted', removeFields({ paths: [['payments', 'card']] }), ' | iban!'],
  ['deleted in an alternative', removeFields({ paths: [['payments', 'either', 'one', 'in one']] }), 'card | iban!'],
  [
    'dragged into a document',
    cutPasteDroppedFields({ paths: [['payments', 'card']], targetPath: ['payments', 'by'] }),
    'by{card} | by!{card!} | iban!',
  ],
  [
    'dragged out of an alternative, where the others have no such field',
    cutPasteDroppedFields({ paths: [['payments', 'either', 'other', 'in other']], targetPath: ['payments'] }),
    'card,iban | card!',
  ],
])('an alternative still requires a field that was %s', (_, change, expected) => {
  expect(changePayments([change])).toBe(expected);
});

// The definitions belong to the entity here, so the path leads through its id and that of the
// definitions. Two fields named number and none named card show that both the field and its
// requirement were renamed.
test('an alternative in a definition of an entity still requires a field that was renamed there', () => {
  const one = field('one', 'document', { subschema: true, properties: [field('in one', 'string', { name: 'card' })] });
  const either = field('either', 'choice', { choice: 'anyOf', properties: [one] });
  const payment = field('payment', 'document', { properties: [field('card', 'string'), either] });
  const definitions = { id: 'own', type: 'definitions', properties: [payment] } as const;
  const rename = changeFieldBusinessName({ path: ['payments', 'own', 'payment', 'card'], value: 'number' });
  const { collections } = run(modelOf([entity('payments', [], { definitions })]), rename);
  const named = listFields(collections![0]!.definitions!).flatMap(({ name }) => name ?? []);
  expect(named.filter((name) => ['card', 'number'].includes(name))).toEqual(['number', 'number']);
});

// The second field named card has the id "new". Edits to it must not touch the alternative, which
// means the first one. In the last row the first is deleted, and the requirement stays because a
// field of that name is left.
test.each([
  ['renamed', changeFieldBusinessName({ path: ['payments', 'new'], value: 'pin' }), 'card,pin | card! | iban!'],
  ['deleted', removeFields({ paths: [['payments', 'new']] }), 'card | card! | iban!'],
  [
    'dragged into a document',
    cutPasteDroppedFields({ paths: [['payments', 'new']], targetPath: ['payments', 'by'] }),
    'card,by{card} | card! | iban!',
  ],
  ['left alone, and the old one is deleted', removeFields({ paths: [['payments', 'card']] }), 'card | card! | iban!'],
])('a new field with a name that is taken is another one when it is %s', (_, change, expected) => {
  expect(changePayments([change], field('new', 'int', { name: 'card' }))).toBe(expected);
});

/**
 * The path holds the id, which a rename doesn't change, so a field can be picked out even while
 * another has the same name.
 */
const rename = (id: string, value: string) => changeFieldBusinessName({ path: ['payments', id], value });

// After the first rename both fields are named pin, and the alternative must still know which one
// it means. In the exchange, card becomes pin and then the other becomes card, so the alternative
// ends with "pin!" and not "card!".
test.each([
  ['after a slip', [rename('card', 'pin'), rename('card', 'card')], 'card,pin | card! | iban!'],
  ['when they are exchanged', [rename('card', 'pin'), rename('pin', 'card')], 'pin,card | pin! | iban!'],
  [
    'when the other one is deleted',
    [rename('card', 'pin'), removeFields({ paths: [['payments', 'pin']] })],
    'pin | pin! | iban!',
  ],
])('an alternative means its field while two share a name, and %s', (_, changes, expected) => {
  expect(changePayments(changes, field('pin', 'string'))).toBe(expected);
});

test('a computed column stays without its expression when that names a deleted column', async () => {
  const [price, sum] = [field('price', 'int'), field('sum', 'int', { expression: 'price * 2' })];
  const model = modelOf([entity('orders', [price, sum])], { appTarget: exampleTarget.target.link });
  const { dispatch, getState } = open(model);
  dispatch(removeFields({ paths: [['orders', 'price']] }));
  // Reads the state anew at each call, so the same function gives the script before and after the
  // second edit.
  const write = () => scriptOf({ target: exampleTarget, model: getState().mainModel, kindKey: 'DdlScript' });
  // The column stays in the script, with a comment in place of the clause that could no longer
  // work.
  expect(await write()).toContain('/* No AS (price * 2): the database has no price. */');

  const selected = { category: 'field', path: ['orders', 'sum'] } as const;
  dispatch(changeItemProperty({ selected, fieldKeyword: 'expression', value: '2 * 2' }));
  // An expression that names no deleted column is written out as a clause again.
  expect(await write()).toContain('AS (2 * 2)');
});
