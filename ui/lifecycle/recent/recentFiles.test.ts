import { expect, test } from 'vitest';
import type { Host } from '../../host/host.ts';
import { createWindowStore } from '../../store/store.ts';
import { addRecentRepositoryPath, type RecentRepository } from './recentFiles.ts';

const repository = (path: string, remoteLabel = 'local'): RecentRepository => ({
  path,
  pathToFolder: '/repositories',
  folderName: path,
  hasRemote: remoteLabel !== 'local',
  remoteLabel,
});

test('ten repositories are kept; one that comes again goes first, one that has changed keeps its place', () => {
  const kept: unknown[] = [];
  const main = { request: async (_channel: string, { value }: { readonly value: unknown }) => void kept.push(value) };
  const host = { main } as unknown as Host;
  const { dispatch, getState } = createWindowStore({ services: { host }, isChecked: true });
  const add = (...entries: readonly RecentRepository[]) => {
    for (const entry of entries) dispatch(addRecentRepositoryPath(entry));
    return getState().recent.recentRepositories.map(({ path, remoteLabel }) => `${path} ${remoteLabel}`);
  };

  expect(add(...[...'abcdefghijk'].map((path) => repository(path)))).toHaveLength(10);
  expect(add(repository('i')).slice(0, 3)).toEqual(['i local', 'k local', 'j local']);
  expect(add(repository('j', 'shop/models')).slice(0, 3)).toEqual(['i local', 'k local', 'j shop/models']);
  expect(kept.at(-1)).toEqual(getState().recent.recentRepositories);
});
