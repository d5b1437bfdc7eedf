/*
 * Follows a view's query from the change action through the reading of the SQL to the fields in
 * the model. The store talks to the DDL handlers over a pair of local ports, so answers arrive
 * asynchronously as messages. That leaves room for the cases tested here: queries that overtake
 * each other, and edits made during the reading. The chain of earlier arrivals belongs to the
 * module and not to a store, so a query also waits for those of the tests before it.
 */
import { expect, test } from 'vitest';
import { createLocalPorts } from '../../../common/messages/localPorts.ts';
import { createPeer } from '../../../common/messages/peer.ts';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { createHandlers } from '../../../main/handlers/ddl.ts';
import type { Model } from '../../../model/model.ts';
import { deriveOrUpdate } from '../../../testing/polyglotShop.ts';
import { changeDescribedProperties, getChangeAction } from '../changeActions.ts';
import { changeTypeOfField } from '../fields/fieldType.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import type { Host } from '../../host/host.ts';
import '../../app/startWindow.ts';
import { undo } from '../../store/history.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { createWindowStore } from '../../store/store.ts';

const openModel = (model: Model) => {
  const [own, other] = createLocalPorts();
  // Failed readings are pushed to the log over the same channel, so this side needs a handler for
  // them, even one that does nothing.
  createPeer(own, { ...createHandlers(), 'log:write': () => {} });
  const host = { main: createPeer(other), start: { settings: {} } } as unknown as Host;
  const store = createWindowStore({ services: { host }, isChecked: true });
  store.dispatch(modelReplaced({ model }));
  // Returns the promise of the thunk. Awaiting it means that the model has been changed.
  const change = (value: string) =>
    store.dispatch(
      getChangeAction('changeViewStatement')({
        selected: { category: 'view', path: ['v'] },
        fieldKeyword: 'selectStatement',
        value,
      }),
    );
  return { ...store, change };
};
/**
 * Shared by several tests, and has no fields on purpose: a view with nothing to lose takes even
 * the fields of a query with an error.
 */
const views = [{ id: 'v', name: 'v', properties: [] }];

test("a view's query gives it its fields; one without any leaves them, and says so", { timeout: 60_000 }, async () => {
  const orders = {
    id: 'orders',
    collectionName: 'orders',
    properties: [{ id: 'price', name: 'price', type: 'numeric' }],
  };
  const model = { id: 'm', appTarget: 'MONGODB', modelName: 'm', collections: [orders], views };
  const { dispatch, getState, change } = openModel(model);
  const properties = [{ name: 'paid', refIdPath: ['orders', 'price'] }];

  // The parser gets as far as "orders" and stumbles over "and", which begins at column 25 counted
  // from 0. The view is still empty, so it gets "price" in spite of the error.
  void change('SELECT price FROM orders and nothing else');
  await expect.poll(() => getState().dialogs, { timeout: 30_000 }).toHaveLength(1);
  // With a single error, the message has no view name in front, so it begins with the position.
  expect(getState().dialogs[0]?.request).toMatchObject({ message: expect.stringMatching(/^line 1:25 /) });
  expect(getState().mainModel.views?.[0]?.properties).toMatchObject([{ name: 'price' }]);

  await change('SELECT price AS paid FROM orders');
  // The query also sets the entity that the view is on, and the alias becomes the field's name
  // while the reference keeps the id "price".
  expect(getState().mainModel.views).toMatchObject([{ viewOn: 'orders', properties }]);

  await change('SELECT price * 2 AS twice FROM orders');
  const [twice] = getState().mainModel.views![0]!.properties!;
  // The marker is only of use while a query is read and is taken off before the field is stored.
  expect(twice).not.toHaveProperty('_fallbackType');
  // A calculated column refers to no field, so its type is set by hand here. The next query still
  // contains "twice" and must keep both its id and this type.
  dispatch(changeTypeOfField({ path: ['v', twice!.id], value: 'numeric' }));
  await change('SELECT price * 2 AS twice, price AS paid FROM orders');
  expect(getState().mainModel.views?.[0]?.properties).toMatchObject([
    { id: twice!.id, type: 'numeric' },
    ...properties,
  ]);

  void change('no query');
  // Dialogs pile up, as none is closed: one from the first query, and now a second.
  await expect.poll(() => getState().dialogs, { timeout: 30_000 }).toHaveLength(2);
  // The text is stored although it can't be read, and both fields from the query before remain.
  expect(getState().mainModel.views).toMatchObject([{ selectStatement: 'no query', properties: [{}, ...properties] }]);

  // A slip of the pen costs none of the columns, nor what somebody has said about them.
  void change('SELECT price * 2 AS twice FORM orders');
  await expect.poll(() => getState().dialogs, { timeout: 30_000 }).toHaveLength(3);
  // The third dialog belongs to this query.
  expect(getState().dialogs[2]?.request).toMatchObject({ message: expect.stringMatching(/^line 1:/) });
  expect(getState().mainModel.views?.[0]?.properties).toMatchObject([
    { id: twice!.id, type: 'numeric' },
    ...properties,
  ]);
});

test(
  'several queries change in one step, but for what somebody has changed while they were read',
  { timeout: 60_000 },
  async () => {
    const properties = ['price', 'cost'].map((name) => ({ id: name, name, type: 'numeric' }));
    const collections = [{ id: 'orders', collectionName: 'orders', properties }];
    const selectStatement = 'SELECT price FROM orders';
    const both = ['v', 'w'].map((id) => ({ id, name: id, selectStatement, description: 'price' }));
    const { dispatch, getState } = openModel({
      id: 'm',
      appTarget: 'MONGODB',
      modelName: 'm',
      collections,
      views: both,
    });
    // Serves twice: by identity, to see that nothing has changed yet, and by value after the undo.
    const before = getState().mainModel;
    const change = (id: string, fieldKeyword: string, changeAction: string, value: string) => ({
      selected: { category: 'view', path: [id] } as const,
      descriptor: { propertyName: fieldKeyword, fieldType: 'text', changeAction },
      fieldKeyword,
      value,
    });
    // Four changes in all, a query and a description for each of two views. Only the queries need
    // to be read.
    const changes = ['v', 'w'].flatMap((id) => [
      change(id, 'selectStatement', 'changeViewStatement', 'SELECT cost FROM orders'),
      change(id, 'description', 'changeViewProperty', 'cost'),
    ]);
    const changeAll = () =>
      new Promise<number>((resolve) => {
        // The second argument is called with the number of changes made, and the thunk that it
        // returns settles the promise.
        dispatch(changeDescribedProperties(changes, (count) => () => resolve(count)));
      });
    const done = changeAll();
    // Even the descriptions, which need no reading, wait for the queries. Otherwise they would
    // form a step of their own.
    expect(getState().mainModel).toBe(before);

    expect(await done).toBe(4);
    const changed = { selectStatement: 'SELECT cost FROM orders', description: 'cost', properties: [{ name: 'cost' }] };
    expect(getState().mainModel.views).toMatchObject([changed, changed]);
    // One undo takes back all four changes.
    dispatch(undo);
    expect(getState().mainModel).toEqual(before);

    const again = changeAll();
    // Runs before any answer can arrive, since nothing is awaited in between. It touches the
    // description of one view and the query of the other.
    for (const [selected, fieldKeyword] of [
      [{ category: 'view', path: ['v'] }, 'description'],
      [{ category: 'view', path: ['w'] }, 'selectStatement'],
    ] as const)
      dispatch(changeItemProperty({ selected, fieldKeyword, value: 'typed' }));
    // Two of the four properties were typed over during the reading, so 4 - 2 = 2 changes are left
    // to apply.
    expect(await again).toBe(2);
    expect(getState().mainModel.views).toMatchObject([
      { ...changed, description: 'typed' },
      { selectStatement: 'typed', description: 'cost' },
    ]);
  },
);

test('a query that is emptied while it is still read stays empty', { timeout: 60_000 }, async () => {
  const { getState, change } = openModel({ id: 'm', appTarget: 'MONGODB', modelName: 'm', views });
  // An empty query isn't sent to be read, but it still waits for the one before it. Without that
  // wait it would be stored first and then overwritten by the slower answer.
  await Promise.all([change('SELECT price FROM orders'), change('')]);
  expect(getState().mainModel.views?.[0]?.selectStatement ?? '').toBe('');
});

test('what a new query still shows keeps what people have given it', { timeout: 60_000 }, async () => {
  const columns = ['id', 'first_name', 'email'].map((name) => ({ id: name, name, type: 'string' }));
  const contact = { id: 'contact', collectionName: 'contact', properties: columns };
  const model = { id: 'm', appTarget: 'MONGODB', modelName: 'm', collections: [contact], views };
  const { dispatch, getState, change } = openModel(model);
  const list = () =>
    getState().mainModel.views?.[0]?.properties?.map(({ id, name, description }) => [id, name, description]);

  await change('SELECT first_name, email, upper(email) FROM contact');
  // The ids are kept to recognise the columns later, after their names and order have changed.
  const [person, mail, loud] = getState().mainModel.views![0]!.properties!.map(({ id }) => id);
  dispatch(
    modelReplaced({
      model: {
        ...getState().mainModel,
        views: getState().mainModel.views!.map((view) => ({
          ...view,
          properties: view.properties!.map((field, place) => ({
            ...field,
            name: ['person', 'mail', 'loud'][place]!,
            description: 'Ours',
          })),
        })),
      },
    }),
  );

  // Differs in order, case, spacing and table alias, but three of the columns are still the same.
  // The calculated one is recognised by its expression. An explicit alias such as "who" beats the
  // name given by hand, while the description stays. The column "id" is new and has neither.
  await change('SELECT UPPER( email ), c.email, c.first_name AS who, id FROM contact c WHERE id > 0');
  expect(list()).toEqual([
    [loud, 'loud', 'Ours'],
    [mail, 'mail', 'Ours'],
    [person, 'who', 'Ours'],
    [expect.any(String), 'id', undefined],
  ]);

  // Two columns show the same field, but only one can inherit its id and description. The second
  // needs an id of its own, or the view would hold duplicates.
  await change('SELECT email AS mail, email AS copy FROM contact');
  expect(list()).toEqual([
    [mail, 'mail', 'Ours'],
    [expect.not.stringContaining(mail!), 'copy', undefined],
  ]);
});

test('the fields of a query also refer to those of derived entities', { timeout: 60_000 }, async () => {
  const model = { id: 'm', appTarget: 'MONGODB', modelName: 'm', views };
  // The model starts without collections; customers comes into it only by derivation.
  const { getState, change } = openModel(deriveOrUpdate({ target: mongoDbTarget, model }).model);
  await change('SELECT fullName AS who FROM customers');

  const { views: [own, derived] = [] } = getState().mainModel;
  const [{ refIdPath } = {}] = derived?.properties ?? [];
  // One id more than in a plain path such as orders and price.
  expect(refIdPath).toHaveLength(3);
  // Compared with the reference in the derived view, so the test needn't know the ids that
  // derivation gives.
  expect(own?.properties).toMatchObject([{ name: 'who', refIdPath }]);
});
