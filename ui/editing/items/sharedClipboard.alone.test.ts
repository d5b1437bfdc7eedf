/*
 * Runs two window stores side by side over one temporary folder and copies in the first to paste
 * in the second. The instances share nothing but that folder, so a copy that turns up in the
 * second one has gone through the clipboard handlers and the folder. The second store is emptied
 * beforehand, which lets the test tell pasted objects from ones that were there.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ChannelName, RequestOf } from '../../../common/messages/channels.ts';
import type { Handler, Peer } from '../../../common/messages/peer.ts';
import { createHandlers } from '../../../main/handlers/clipboard.ts';
import type { HandlerContext } from '../../../main/mainProcess.ts';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { emptyLayout } from '../../../model/layout.ts';
import { getEmptyModel } from '../../../modelling/items/newEntities.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { findFaults } from '../../../testing/invariants.ts';
import type { Host } from '../../host/host.ts';
import { layoutChanged } from '../../store/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { setSelectedObjects } from '../selection/selectObjects.ts';
import { copyToClipboard, pasteFromClipboard } from './pasteItems.ts';
import { shareClipboard } from './sharedClipboard.ts';

/** A window with a main process of its own. */
const startInstance = (folder: string) => {
  const handlers: Partial<Record<string, Handler<ChannelName>>> = createHandlers({
    settings: { folder },
  } as HandlerContext) as never;
  const listeners = new Map<string, (payload: unknown) => void>();
  const main = {
    // The peer passes itself to the handler, so what a handler pushes reaches the listeners that
    // this same window registered. A channel without a handler resolves to undefined instead of
    // failing.
    request: async (channel: ChannelName, request: RequestOf<ChannelName>) => handlers[channel]?.(request, main),
    push: (channel: string, payload: unknown) => listeners.get(channel)?.(payload),
    listen: (channel: string, listener: (payload: unknown) => void) => listeners.set(channel, listener),
    onClose: onTestFinished,
  } as unknown as Peer;
  const store = createShopStore();
  shareClipboard({ host: { main, start: { version: '1.0.0' } } as Host, store });
  return store;
};

test('what is copied in one instance is pasted in another, and nothing else of the model travels', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'clipboard-'));
  const first = startInstance(folder);
  const second = startInstance(folder);
  // Both stores begin with the same shop, so its collections have to go before a paste can prove
  // anything.
  second.dispatch(modelReplaced({ model: getEmptyModel(mongoDbTarget) }));
  second.dispatch(layoutChanged({ layout: emptyLayout }));
  const copy = async (...ids: readonly string[]) => {
    first.dispatch(setSelectedObjects({ selectedObjects: ids.map((id) => ({ category: 'collection', path: [id] })) }));
    first.dispatch(copyToClipboard);
    // The copy arrives asynchronously. The wait ends on the number of items, so successive copies
    // must differ in it: after one item, another copy of one item would pass at once with the old
    // content.
    await expect.poll(() => second.getState().clipboard.items).toHaveLength(ids.length);
  };

  await copy('orders');
  // The first model holds customers as well, and they stay behind.
  expect(second.getState().clipboard.model?.collections?.map(({ id }) => id)).toEqual(['orders']);

  await copy('customers', 'orders');
  second.dispatch(pasteFromClipboard());
  const { mainModel, layout } = second.getState();
  expect(mainModel.collections?.map(({ collectionName }) => collectionName).toSorted()).toEqual([
    'customers',
    'orders',
  ]);
  // The relationship between the two collections comes along, and model and layout still agree
  // after the paste.
  expect([mainModel.relationships?.length, findFaults(mainModel, layout)]).toEqual([1, []]);
});
