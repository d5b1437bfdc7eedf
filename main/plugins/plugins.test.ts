/*
 * Runs the plugin code against real files in a temporary folder and against archives built in
 * memory, so that installing, reading, switching and removing are checked by what lies on disk
 * afterwards. Tests usually install through one small helper, then compare names, versions and
 * switched-off states, or the result of a full reading. The registry tests also start an HTTP
 * server on the local machine, whose answers each test sets before it asks. The folder and the
 * server are made anew before each test and given up after it, so no test depends on another.
 */
import { createServer, type Server } from 'node:http';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { PluginRegistrySetting } from '../../common/channels/plugins.ts';
import { zipExamplePlugin } from '../../testing/examplePlugin.ts';
import { createHttpClient } from '../http/httpClient.ts';
import { openSettings } from '../settings/settings.ts';
import { createWindows } from '../window/windows.ts';
import { installPlugin, removePlugin, switchPlugin } from './installPlugin.ts';
import { findPlugins } from './pluginFolders.ts';
import { compareWithInstalled, getPluginDownloadUrl, getRegistryPlugins } from './pluginRegistry.ts';
import { readPlugins } from './readPlugins.ts';
import { unpackPlugin } from './unpackPlugin.ts';

/**
 * Only the root exists when a test starts. The plugins folder inside it is merely a path, so
 * installing and reading must cope with its absence.
 */
let root: string;
let folder: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'plugins-'));
  folder = join(root, 'plugins');
});
afterEach(() => rmSync(root, { recursive: true }));

/**
 * A package file without a "disabled" entry counts as switched on, hence the false in the expected
 * rows.
 */
const getVersions = async () =>
  (await findPlugins(folder)).map(({ package: { name, version, disabled } }) => [name, version, disabled ?? false]);
/**
 * The additions come last, so a test can pass a name, a signal or a policy, and could even replace
 * the folder or the content.
 */
const install = (archive: Uint8Array, more: Partial<Parameters<typeof installPlugin>[0]> = {}) =>
  installPlugin({ folder, getContent: async () => archive, ...more });
const read = () => readPlugins({ folder, customPropertiesPath: join(root, 'custom') });

test('a plugin is installed, updated, switched off and removed', async () => {
  await install(zipExamplePlugin());
  // This archive keeps its files in a folder with the version in its name. Unpacking strips that
  // prefix, so the paths read below start at "types/".
  await install(zipExamplePlugin({ version: '1.10.0', inFolder: 'plainsql-1.10.0/' }));
  expect(await getVersions()).toEqual([['plainsql', '1.10.0', false]]);
  expect((await read()).plugins[0]?.files.map(({ path }) => path)).toContain('types/varchar.json');

  await switchPlugin({ folder, path: join(folder, 'plainsql'), isDisabled: true });
  expect((await read()).plugins).toEqual([]);
  // The update must keep the choice of the person: version 2.0.0 arrives, but the plugin stays
  // switched off.
  await install(zipExamplePlugin({ version: '2.0.0' }));
  expect(await getVersions()).toEqual([['plainsql', '2.0.0', true]]);

  await removePlugin({ folder, path: join(folder, 'plainsql') });
  expect(readdirSync(folder)).toEqual([]);
});

describe('an archive that can’t be used leaves the installed plugin as it was', () => {
  const whole = zipExamplePlugin({ version: '2.0.0' });
  // Adds one file to an archive that is otherwise usable, so a refusal can only be due to that
  // file.
  const withFile = (name: string, text = 'x') =>
    zipExamplePlugin({ version: '2.0.0', files: { [name]: strToU8(text) } });
  // Level 0 stores the text uncompressed, so it can be found in the archive byte for byte. Raising
  // its first byte turns “k” into “l”: the file still unpacks, and only the comparison of
  // checksums notices the change.
  const flipped = zipExamplePlugin({ files: { 'notes.txt': [strToU8('kept as it is'), { level: 0 }] } });
  flipped[Buffer.from(flipped).indexOf('kept as it is')]! += 1;

  test.each([
    ['cut short', whole.subarray(0, whole.length / 2), 'damaged'],
    ['with a wrong byte', flipped, 'damaged'],
    ['leading out of the folder', withFile('../../outside.json'), 'leads out'],
    ['leading out on Windows', withFile('..\\outside.json'), 'leads out'],
    ['with a path of its own', withFile('/tmp/outside.json'), 'leads out'],
    ['without a package file', zipSync({ 'readme.txt': strToU8('Hello') }), 'package.json is missing'],
    ['of another plugin', zipExamplePlugin({ name: 'other' }), 'not “plainsql”'],
    ['named like a path', zipExamplePlugin({ name: '../plainsql' }), 'can’t be the name'],
    ['for a later application', zipExamplePlugin({ engines: '>=99.0.0' }), 'Update the application first'],
    ['with a file that is no JSON', withFile('types/broken.json', '{'), 'types/broken.json'],
    ['with a type that no window would load', withFile('types/odd.json', '{ "mode": [] }'), 'types/odd.json'],
  ])('%s', async (_, archive, message) => {
    // Version 1.2.0 is in place first, and each archive then fails as its replacement. Finding
    // 1.2.0 afterwards shows that nothing was touched before the archive had been accepted.
    await install(zipExamplePlugin());
    await expect(install(archive, { name: 'plainsql' })).rejects.toThrow(message);
    expect(await getVersions()).toEqual([['plainsql', '1.2.0', false]]);
    // Both levels are listed because a path such as “../../outside.json”, followed from a plugin's
    // own folder, would end in the root. The lists also show that no temporary folder stays
    // behind.
    expect([readdirSync(folder), readdirSync(root)]).toEqual([['plainsql'], ['plugins']]);
  });
});

test('an installation takes the place of no other target, and a cancel leaves nothing', async () => {
  await install(zipExamplePlugin({ name: 'mine' }));
  // Now the folder “plainsql” holds the plugin “mine”. Installing the real plainsql must therefore
  // choose by the name in the package file, not by that of the folder, or “mine” would be lost.
  renameSync(join(folder, 'mine'), join(folder, 'plainsql'));
  await install(zipExamplePlugin());
  // Names are compared without regard to case, so this replaces plainsql 1.2.0 instead of standing
  // beside it.
  await install(zipExamplePlugin({ name: 'PlainSql', version: '2.0.0' }));
  await expect(install(zipExamplePlugin({ name: 'mongodb' }))).rejects.toThrow('built-in target');
  await expect(install(zipExamplePlugin({ name: 'late' }), { signal: AbortSignal.abort() })).rejects.toThrow('aborted');
  expect(await getVersions()).toEqual([
    ['mine', '1.2.0', false],
    ['PlainSql', '2.0.0', false],
  ]);
});

test('an archive that unpacks without end is refused, also when it lies about its size', async () => {
  // Five million zero bytes shrink to a small archive, but its table states the full size, which
  // exceeds the limit of 1,000,000 before the file is unpacked.
  const archive = zipSync({ 'package.json': new Uint8Array(5_000_000) });
  await expect(unpackPlugin(archive, { bytes: 1_000_000, files: 10 })).rejects.toThrow('too large');

  // The closing record takes the last 22 bytes, and the offset of the table stands 16 bytes into
  // it, thus 6 bytes before the end. In a table entry, byte 24 starts the unpacked size. With 100
  // written there, the archive passes the size limit, so the damage has to be noticed later.
  const directory = new DataView(archive.buffer).getUint32(archive.length - 6, true);
  new DataView(archive.buffer).setUint32(directory + 24, 100, true);
  await expect(unpackPlugin(archive, { bytes: 1_000_000, files: 10 })).rejects.toThrow('damaged');
});

test('an archive made on Windows may part names by backslashes', async () => {
  // The entry that ends with a backslash is a folder and is left out. Of the others,
  // “shop\types\a.json” first becomes “shop/types/a.json” and then loses “shop/”, the folder of
  // the package file.
  const archive = zipSync({
    'shop\\package.json': strToU8('{}'),
    'shop\\types\\': strToU8(''),
    'shop\\types\\a.json': strToU8('{}'),
  });
  expect([...(await unpackPlugin(archive)).keys()]).toEqual(['package.json', 'types/a.json']);
});

test('a folder whose package file is damaged is no plugin, but is told', async () => {
  // The folder “notes” gets no package file at all. It is passed over without a problem, while the
  // other two are reported under the names of their folders.
  for (const [name, text] of Object.entries({ cut: '{ "name": "cut",', nameless: '{}', notes: undefined })) {
    mkdirSync(join(folder, name), { recursive: true });
    if (text) writeFileSync(join(folder, name, 'package.json'), text);
  }
  expect(await getVersions()).toEqual([]);
  expect((await read()).plugins).toMatchObject([
    { name: 'cut', problem: expect.stringMatching(/line 1.*\nFile: package.json/) },
    { name: 'nameless', problem: expect.stringContaining('"name"') },
  ]);
});

test('of two folders with one name, one is used, the other is told, and each can be switched off', async () => {
  const own = join(folder, 'plainsql');
  const copy = join(folder, 'copy of it');
  await install(zipExamplePlugin());
  cpSync(own, copy, { recursive: true });
  const listPlaces = async () => (await read()).plugins.map(({ path, problem }) => [path, problem]);
  // Reading uses the first folder of each name. The expected order puts “plainsql” first, although
  // “copy of it” precedes it in the alphabet, and the copy's problem tells the path that is used
  // instead.
  expect(await listPlaces()).toEqual([
    [own, undefined],
    [copy, expect.stringContaining(own)],
  ]);

  // Plugins that are switched off are dropped before duplicates are looked for, so the copy now
  // counts as the only one and has no problem.
  await switchPlugin({ folder, path: own, isDisabled: true });
  expect(await listPlaces()).toEqual([[copy, undefined]]);
  await removePlugin({ folder, path: copy });
  expect(readdirSync(folder)).toEqual(['plainsql']);
});

test('a replacement that was interrupted brings the former version back', async () => {
  await install(zipExamplePlugin());
  // This is the state between two steps of a replacement: the former version has been moved aside
  // and nothing has taken its place. Merely looking for plugins must restore it.
  renameSync(join(folder, 'plainsql'), join(folder, '.old-plainsql'));
  expect(await getVersions()).toEqual([['plainsql', '1.2.0', false]]);
});

test('nothing is installed where an administrator forbids it, or where nobody may write', async () => {
  const policy = { canInstallPlugin: false, canCheckForPluginUpdates: true, canCheckForApplicationUpdates: true };
  await expect(install(zipExamplePlugin(), { policy })).rejects.toThrow('doesn’t allow');
  // What ships with the application needs no right.
  await install(zipExamplePlugin(), { policy, isIncluded: true });
  // A file where the folder should be makes writing fail without changing permissions, which some
  // accounts can bypass. Reading must still end with an empty list instead of an error.
  rmSync(folder, { recursive: true });

  writeFileSync(folder, 'a file in the place of the folder');
  await expect(install(zipExamplePlugin())).rejects.toThrow(`rights to install plugin into ${folder}`);
  expect((await read()).plugins).toEqual([]);
});

test('a plugin for other versions of the application, or for none, is not passed over in silence', async () => {
  // JSON leaves out the undefined engines, so “silent” names no versions. That is a fault of its
  // package file and is shown with the plugin, whereas “later” only yields a message.
  for (const [name, engines] of Object.entries({ later: { quorvelan: '>=99.0.0' }, silent: undefined })) {
    mkdirSync(join(folder, name), { recursive: true });
    writeFileSync(join(folder, name, 'package.json'), JSON.stringify({ name, engines }));
  }
  expect(await read()).toMatchObject({
    incompatible: ['Plugin LATER is not compatible with the current version of Quorvelan.'],
    plugins: [{ name: 'silent', problem: expect.stringContaining('engines.quorvelan') }],
  });
});

test('a person’s own folders are read with the plugins, whatever the case of their names', async () => {
  const custom = join(root, 'custom/mongodb/localization');
  mkdirSync(custom, { recursive: true });
  writeFileSync(join(custom, 'en.json'), '{}');
  writeFileSync(join(custom, 'notes.txt'), 'not read');
  expect(await read()).toEqual({
    plugins: [],
    incompatible: [],
    optionFiles: { MONGODB: {} },
    customizations: {
      MONGODB: { path: join(root, 'custom/mongodb'), files: [{ path: 'localization/en.json', text: '{}' }] },
    },
  });
  // No step above created this folder, so reading did.
  expect(existsSync(folder)).toBe(true);
});

describe('a registry', () => {
  let server: Server;
  let registry: PluginRegistrySetting;
  let answers: Record<string, unknown>;
  const getHttp = () => createHttpClient({ settings: openSettings(join(root, 'settings')), windows: createWindows() });

  beforeEach(async () => {
    // The answers are looked up when a request arrives, so a test may set them after the server
    // has started. A path without an answer gets a 404.
    server = createServer(({ url = '' }, response) => {
      response.writeHead(url in answers ? 200 : 404).end(JSON.stringify(answers[url]));
    });
    // Port 0 lets the system choose a free port, which is known only once the server listens.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    registry = { listAddress: `${host}/list`, filesAddress: host, apiAddress: host, siteAddress: `${host}/site` };
  });
  afterEach(() => server.close());

  test('tells which installed plugins are outdated, and leaves out what can’t be installed', async () => {
    const engines = { quorvelan: '>=0.1.0' };
    // Three entries drop out: “unreleased” has no version, null is no entry, and the package file
    // of “gone” answers with 404. “new” stays listed although it is incompatible.
    answers = {
      '/list': {
        plugins: [
          { author: 'ada', name: 'first', version: '1.10.0' },
          { author: 'ada', name: 'second', version: '1.2.0' },
          { author: 'ada', name: 'new', version: '1.0.0' },
          { author: 'ada', name: 'gone', version: '1.0.0' },
          { author: 'ada', name: 'unreleased' },
          null,
        ],
      },
      '/ada/first/1.10.0/package.json': { name: 'first', engines },
      '/ada/first/1.10.0/logo.png': 1,
      '/ada/second/1.2.0/package.json': { name: 'second', engines },
      '/ada/new/1.0.0/package.json': { name: 'new', engines: { quorvelan: '>=99.0.0' } },
    };
    const installed = ['first', 'second'].map((name) => ({ name, version: '1.2.0' }));
    const listings = await getRegistryPlugins({ http: getHttp(), registry });
    const found = compareWithInstalled(listings, installed);
    expect(found.map(({ icon_url }) => icon_url)).toEqual(['data:image/png;base64,MQ==', undefined, undefined]);
    expect(
      found.map(({ name, isUpdate, isInstalled, isCompatible }) => [name, isUpdate, isInstalled, isCompatible]),
    ).toEqual([
      ['first', true, true, true],
      ['second', false, true, true],
      ['new', false, false, false],
    ]);
  });

  test('that refuses is no empty registry', async () => {
    answers = {};
    await expect(getRegistryPlugins({ http: getHttp(), registry })).rejects.toThrow('Invalid response with code 404');
  });

  const releases = '/repos/ada/plainsql/releases';
  const tags = '/repos/ada/plainsql/tags';
  const release = (version: string, ...files: readonly string[]) => ({
    tag_name: version,
    assets: files.map((file) => ({ browser_download_url: file })),
  });
  // Versions are compared as numbers: v1.10 becomes 1.10.0 and beats 1.9.0, though it comes second
  // in the list. A release without files leads on to the tags, and a failed request leads to the
  // source archive.
  test.each([
    [
      'the first file of the latest release',
      { [releases]: [release('v1.9', 'old'), release('v1.10', 'new', 'notes')] },
      'new',
    ],
    [
      'the latest tag of a release without files',
      { [releases]: [release('v2')], [tags]: [{ name: '2.0.0', zipball_url: 'zip' }] },
      'zip',
    ],
    ['the code itself when nobody answers', {}, 'site/ada/plainsql/archive/1.2.0.zip'],
  ])('offers %s', async (_, content, expected) => {
    answers = content;
    const address = await getPluginDownloadUrl(
      { http: getHttp(), registry },
      { author: 'ada', name: 'plainsql', version: '1.2.0' },
    );
    expect(address.endsWith(expected)).toBe(true);
  });

  test('has nothing to offer of a plugin without a release', async () => {
    // An empty list is a successful answer, unlike a 404. So neither the tags nor the source
    // archive are tried, and the call fails.
    answers = { [releases]: [] };
    const plugin = { author: 'ada', name: 'plainsql', version: '1.2.0' };
    await expect(getPluginDownloadUrl({ http: getHttp(), registry }, plugin)).rejects.toThrow(
      'Cannot get plainsql plugin download URL',
    );
  });
});
