import { expect, test, vi } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { writeModel } from '../../formats/dataDictionary/writeModel.ts';
import type { ServiceContext } from '../../formats/databases/service.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { startDictionary } from '../../testing/servers/dictionaryServer.ts';
import { dictionaryService } from './dictionaryService.ts';

// The stand-in's jobs are done at once.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }));

test('another publication leaves no container, no pair of a key and no name as they were', async () => {
  await using server = await startDictionary();
  const service = await dictionaryService({
    connection: { path: server.origin, username: 'ann', dictionaryPassword: 'right' },
    settings: { queryRequestTimeout: 10_000 },
    log: () => {},
    report: () => {},
    findProxy: async () => undefined,
  } as unknown as ServiceContext);
  const publish = async (model: Model, chosen?: ReadonlySet<Id>) => {
    const { assets, ...others } = await writeModel({ target: mongoDbTarget, model, chosen, breathe: async () => {} });
    const script = [others, ...assets].map((each) => JSON.stringify(each)).join('\n');
    await service.apply?.({ script, database: 'Shop', mayCreateTypes: true });
  };

  const [customers, orders] = shopModel.collections ?? [];
  const [places] = shopModel.relationships ?? [];
  const keyOf = (fields: readonly (readonly [string, string])[]) => ({
    ...places!,
    parentField: fields.map(([parent]) => ['customers', parent]),
    childField: fields.map(([, child]) => ['orders', child]),
  });
  const sameName = { ...orders!, id: 'others', properties: [] };
  const pairs = [
    ['customerId', 'buyer'],
    ['address', 'orderId'],
  ] as const;
  await publish({
    ...shopModel,
    collections: [customers!, orders!, sameName],
    relationships: [keyOf(pairs)],
  });
  expect(server.complexRelations.size).toBe(2);

  const { bucketId: _, ...moved } = orders!;
  const later = { ...shopModel, collections: [customers!, moved, { ...sameName, bucketId: undefined }] } as Model;
  await publish({ ...later, relationships: [keyOf(pairs.slice(0, 1))] });
  expect(server.complexRelations.size).toBe(1);
  const inContainer = [...server.relations.values()].filter(({ source }) => source === 'id of shop/sales');
  expect(inContainer.map(({ target }) => target)).toEqual([
    'id of shop/sales.customers',
    'id of shop/sales.openOrders',
  ]);

  const before = [...server.assets].find(([name]) => name.endsWith('.orders'));
  await publish(later, new Set(['others']));
  expect([...server.assets].find(([name]) => name.endsWith('.orders'))).toEqual(before);
  await service.close();
});
