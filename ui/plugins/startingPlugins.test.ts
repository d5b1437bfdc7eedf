/*
 * Checks what a window asks of the main process about plugins when it starts, and what the person
 * is told. A fake host answers requests from a table and records them together with pushed
 * messages, while the store is a real one.
 */
import { expect, test } from 'vitest';
import type { InstalledPlugin, PluginsOverview, RegisteredPlugin } from '../../common/channels/plugins.ts';
import type { Host } from '../host/host.ts';
import { restoreOptions } from '../store/options.ts';
import { createWindowStore } from '../store/store.ts';
import { loadPackages } from './loadPackages.ts';
import { reportOutdatedPlugins } from './pluginManager.ts';

const shop: InstalledPlugin = {
  name: 'shop',
  title: 'Shop',
  version: '1.2.0',
  path: '/plugins/shop',
  isCompatible: true,
  isDisabled: false,
};
/**
 * The window goes by the `isUpdate` flag and doesn't compare the versions itself, so the second
 * case below changes just that flag.
 */
const newShop: RegisteredPlugin = { ...shop, version: '1.10.0', author: 'ada', isInstalled: true, isUpdate: true };
const overview: PluginsOverview = {
  folder: '/plugins',
  installed: [shop],
  included: [],
  registryAddress: 'https://example.org/list',
  canInstall: true,
  canCheckForUpdates: true,
};

const createWindow = (answers: Readonly<Record<string, unknown>>) => {
  const asked: unknown[] = [];
  const record = (channel: string, request: unknown) => void asked.push([channel, request]);
  const request = async (channel: string, asking: unknown) => {
    record(channel, asking);
    // A channel without an entry resolves to `undefined` instead of failing.
    return answers[channel];
  };
  const host = { main: { request, push: record } } as unknown as Host;
  return { asked, ...createWindowStore({ services: { host }, isChecked: true }) };
};

// An empty notice means that no toast was shown. In the last case a newer version is on offer, but
// `canCheckForUpdates` ends the report before the registry is asked.
test.each([
  ['a newer version', overview, [newShop], 'Plugin updates available: Shop'],
  ['nothing newer', overview, [{ ...newShop, isUpdate: false }], ''],
  ['an administrator who wants no checks', { ...overview, canCheckForUpdates: false }, [newShop], ''],
])('what a person hears at the start of %s', async (_, list, available, notice) => {
  const { dispatch, getState } = createWindow({ 'plugins:list': list, 'plugins:listAvailable': available });
  await dispatch(reportOutdatedPlugins);
  expect(getState().toast.text).toBe(notice);
});

test('a person’s own properties may lie where the options say', async () => {
  const { asked, dispatch } = createWindow({ 'plugins:read': { plugins: [], customizations: {} } });
  dispatch(restoreOptions({ options: { paths: { customPropertiesPath: '/team/custom' } } }));
  await dispatch(loadPackages());
  // Compares the complete record, so any further request or log message would fail the test.
  expect(asked).toEqual([['plugins:read', { customPropertiesPath: '/team/custom' }]]);
});
