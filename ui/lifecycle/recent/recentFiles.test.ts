/*
 * Runs the recent-files thunks against a real window store whose host is a stub, and then compares
 * the state they leave. Migration and restoring are fed plain settings objects, while repositories
 * are added one by one, since each result depends on the list before it. Every test makes its own
 * store, so no list carries over.
 */
import { expect, test } from 'vitest';
import type { Host } from '../../host/host.ts';
import { createWindowStore } from '../../store/store.ts';
import { addRecentRepositoryPath, restoreRecent, migrateRecentFiles, type RecentRepository } from './recentFiles.ts';

const repository = (path: string, remoteLabel = 'local'): RecentRepository => ({
  path,
  pathToFolder: '/repositories',
  folderName: path,
  hasRemote: remoteLabel !== 'local',
  remoteLabel,
});

/**
 * `kept` collects the value of every request to the main process, whatever its channel, so its
 * last item is what was saved last.
 */
const createStore = () => {
  const kept: unknown[] = [];
  const main = { request: async (_channel: string, { value }: { readonly value: unknown }) => void kept.push(value) };
  return { kept, ...createWindowStore({ services: { host: { main } as unknown as Host }, isChecked: true }) };
};

/**
 * Has no `type`, as in the older lists; the expected rows add it.
 */
const inRepository = {
  gitProvider: 'github',
  gitProviderDomain: 'github.com',
  repoName: 'shop',
  filePath: 'shop.json',
};

// An empty `recentFiles` still counts as a list, so the first row takes nothing over. In the last
// row `repoOwner` moves up out of the request parameters, the download address goes, and the Azure
// DevOps entry is dropped.
test.each<[string, object, readonly unknown[]]>([
  ['the list of today', { recentFiles: [], recentFiles_v5: [{ filePath: 'old' }] }, []],
  ['the one before', { recentFiles_v5: [{ filePath: 'b' }], recentFiles_v4: [{ filePath: 'a' }] }, [{ filePath: 'b' }]],
  ['the one before, stored as a text', { recentFiles_v5: '[{"filePath":"b"}]' }, [{ filePath: 'b' }]],
  [
    'the one before, also those in repositories',
    { recentFiles_v5: [{ filePath: null, modelSourceMeta: inRepository }] },
    [{ filePath: null, modelSourceMeta: { ...inRepository, type: 'gitProviderApi' } }],
  ],
  [
    'the oldest, also those in repositories',
    {
      recentFiles_v4: [
        { filePath: 'a' },
        { ...inRepository, urlToDownloadFile: 'https://…', requestParamsToDownloadFile: { repoOwner: 'ann' } },
        { ...inRepository, gitProvider: 'azureDevOps' },
      ],
    },
    [
      { filePath: 'a' },
      { filePath: null, modelSourceMeta: { ...inRepository, type: 'gitProviderApi', repoOwner: 'ann' } },
    ],
  ],
])('recent files come from %s', (_name, settings, files) => {
  const { dispatch, getState } = createStore();
  dispatch(migrateRecentFiles({ ...settings }));
  expect(getState().recent.recentFiles).toEqual(files);
});

test('what a newer version keeps in places that are unknown here is left out', () => {
  const { dispatch, getState } = createStore();
  const link = { type: 'shareableModelLink', shareableModelParams: { downloadUrl: 'https://models.example' } };
  const known = [{ filePath: 'a' }, { filePath: null, modelSourceMeta: link }];
  // The `satellite` entry has neither a path nor a known source type, and `null` is no record, so
  // both are filtered out.
  dispatch(
    restoreRecent({ recentFiles: [...known, { filePath: null, modelSourceMeta: { type: 'satellite' } }, null] }),
  );
  expect(getState().recent.recentFiles).toEqual(known);
});

test('ten repositories are kept; one that comes again goes first, one that has changed keeps its place', () => {
  const { kept, dispatch, getState } = createStore();
  const add = (...entries: readonly RecentRepository[]) => {
    for (const entry of entries) dispatch(addRecentRepositoryPath(entry));
    return getState().recent.recentRepositories.map(({ path, remoteLabel }) => `${path} ${remoteLabel}`);
  };

  // Each new path goes to the front, so eleven leave `k` to `b`, and `a` falls off the end.
  expect(add(...[...'abcdefghijk'].map((path) => repository(path)))).toHaveLength(10);
  // An equal entry moves from third place to the front.
  expect(add(repository('i')).slice(0, 3)).toEqual(['i local', 'k local', 'j local']);
  // Here the label differs, so `j` is replaced at index 2.
  expect(add(repository('j', 'shop/models')).slice(0, 3)).toEqual(['i local', 'k local', 'j shop/models']);
  // The list is saved as it was cut, not with the eleventh entry.
  expect(kept.at(-1)).toEqual(getState().recent.recentRepositories);
});
