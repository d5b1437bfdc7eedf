/*
 * Takes one view through a series of queries in a single store, with the DDL handlers answering
 * over local ports. Each step builds on the fields that the last one left, so the order of the
 * queries matters: an id made by one is looked for after the next.
 */
import { expect, test } from 'vitest';
import { createLocalPorts } from '../../../common/messages/localPorts.ts';
import { createPeer } from '../../../common/messages/peer.ts';
import { createHandlers } from '../../../main/handlers/ddl.ts';
import { getChangeAction } from '../changeActions.ts';
import { changeTypeOfField } from '../fields/fieldType.ts';
import type { Host } from '../../host/host.ts';
import '../../app/startWindow.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { createWindowStore } from '../../store/store.ts';

test("a view's query gives it its fields; one without any leaves them, and says so", { timeout: 60_000 }, async () => {
  // The two ends are connected: one answers requests with the handlers, the other serves the store
  // as its main process.
  const [own, other] = createLocalPorts();
  createPeer(own, { ...createHandlers(), 'log:write': () => {} });
  const host = { main: createPeer(other), start: { settings: {} } } as unknown as Host;
  const { dispatch, getState } = createWindowStore({ services: { host }, isChecked: true });
  const orders = {
    id: 'orders',
    collectionName: 'orders',
    properties: [{ id: 'price', name: 'price', type: 'numeric' }],
  };
  const views = [{ id: 'v', name: 'v', properties: [] }];
  dispatch(modelReplaced({ model: { id: 'm', appTarget: 'MONGODB', modelName: 'm', collections: [orders], views } }));
  const change = (value: string) =>
    dispatch(
      getChangeAction('changeViewStatement')({
        selected: { category: 'view', path: ['v'] },
        fieldKeyword: 'selectStatement',
        value,
      }),
    );
  const properties = [{ name: 'paid', refIdPath: ['orders', 'price'] }];

  await change('SELECT price AS paid FROM orders');
  expect(getState().mainModel.views).toMatchObject([{ viewOn: 'orders', properties }]);

  await change('SELECT price * 2 AS twice FROM orders');
  const [twice] = getState().mainModel.views![0]!.properties!;
  expect(twice).not.toHaveProperty('_fallbackType');
  // Stands for what a person has set by hand; the query after it must not undo this.
  dispatch(changeTypeOfField({ path: ['v', twice!.id], value: 'numeric' }));
  await change('SELECT price * 2 AS twice, price AS paid FROM orders');
  expect(getState().mainModel.views?.[0]?.properties).toMatchObject([
    { id: twice!.id, type: 'numeric' },
    ...properties,
  ]);

  // Not awaited, as the dialog is what shows that the reading has failed.
  void change('no query');
  await expect.poll(() => getState().dialogs, { timeout: 30_000 }).toHaveLength(1);
  // The empty object matches the calculated field, whatever it holds; what counts is that both
  // fields are still there.
  expect(getState().mainModel.views).toMatchObject([{ selectStatement: 'no query', properties: [{}, ...properties] }]);
});
