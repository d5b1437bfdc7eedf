/*
 * Checks which path a file input gets when a connection is read from a file in another folder. The
 * main process is replaced by a table of answers, so no real file is needed.
 */
import { expect, test } from 'vitest';
import type { TargetConfigs } from '../../config/target.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import type { WindowServices } from '../store/services.ts';
import { createWindowStore } from '../store/store.ts';
import { readConnectionFile } from './connectionFiles.ts';

// Each row gives the files that exist and the path expected. The name is kept as written only if
// it exists there and not beside the connection.
test.each([
  [[], '/home/ada/list.json'],
  [['list.json'], 'list.json'],
  [['list.json', '/home/ada/list.json'], '/home/ada/list.json'],
])('of %j, a connection in another folder means the file beside it, if there is one', async (present, expected) => {
  const requests: Readonly<Record<string, (given: { readonly path: string }) => unknown>> = {
    'connections:readFile': () => ({ target: exampleTarget.target.link, catalogue: 'list.json', key: '/keys/a' }),
    'files:describe': ({ path }) => (present as readonly string[]).includes(path) || undefined,
  };
  const main = { request: async (channel: string, given: never) => requests[channel]?.(given) };
  const { dispatch } = createWindowStore({ services: { host: { main } } as unknown as WindowServices });
  // Both inputs are of the type `file`, but `/keys/a` is absolute and must come back unchanged.
  const structure = ['catalogue', 'key'].map((inputKeyword) => ({ inputKeyword, inputType: 'file' }));
  const target: TargetConfigs = { ...exampleTarget, connectionConfig: [{ tab: 'Files', structure }] };

  expect(await dispatch(readConnectionFile('/home/ada/here.json', target))).toMatchObject({
    catalogue: expected,
    key: '/keys/a',
  });
});
