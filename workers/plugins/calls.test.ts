/*
 * Checks which data the methods of a plugin are handed. Each test installs a temporary plugin that
 * records its calls, drives the application's own code for scripts, servers or files, and then
 * looks at the recorded list. The expectations are mostly strings of dotted paths, which
 * `findMissing` looks up in the recorded data; an empty result means that nothing is absent. The
 * recorder writes to a global list, so a test has to install its own before it makes calls.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Peer } from '../../common/messages/peer.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { FilesToRead } from '../../formats/importing/channels.ts';
import type { ReadRequest } from '../../formats/reading/reader.ts';
import { writeApplyRequests } from '../../formats/scripts/applyRequests.ts';
import { type ScriptRequest, startWriting, writeSubject } from '../../formats/scripts/writeScript.ts';
import type { Model } from '../../model/model.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { openService } from '../../testing/servers/openService.ts';
import { compareModels } from '../../testing/writeAlter.ts';
import { adaptSchema } from './adaptSchema.ts';
import { callPlugin } from './callPlugin.ts';
import { describeView } from './describeView.ts';
import { openPluginDatabase } from './pluginDatabase.ts';
import { pluginScriptsService } from './pluginScripts.ts';
import { readByPlugin } from './readByPlugin.ts';

type Call = Readonly<Record<string, unknown>>;

/** Answers all that it is asked, and notes what it was handed. */
const code = (folder: string) => `
const answers = {
  getDatabases: ['shop'],
  generateScript: 'CREATE',
  generateViewScript: 'CREATE',
  generateContainerScript: 'CREATE',
  generateModelScript: 'CREATE',
  validate: [],
};
module.exports = new Proxy({}, {
  get: (_, method) => typeof method !== 'string' || method === 'then' || method === 'default' || method === '__esModule' ? undefined : (...words) => {
    globalThis.recordedCalls.push(['${folder} ' + method, words.length > 1 ? words[0] : {}]);
    words.find((word) => typeof word === 'function')(null, answers[method]);
  },
});`;

/**
 * Creates the plugin in a fresh folder and points a copy of the example target at it. The returned
 * `calls` is the very array that the plugin code fills, so it can be read after the calls and also
 * extended by a test.
 */
const installRecorder = () => {
  const pluginPath = mkdtempSync(join(tmpdir(), 'recorder-'));
  // A worker that has nothing to do but to wait for a plugin ends. That of these tests must not.
  const timer = setInterval(() => {}, 1000);
  // Registered right after the timer starts, so that the interval and the folder are gone even if
  // a later step of the test fails.
  onTestFinished(() => {
    clearInterval(timer);
    rmSync(pluginPath, { recursive: true });
  });
  // `mkdirSync` isn't recursive here, so `reverse_engineering` has to come before the two folders
  // inside it.
  for (const folder of [
    'forward_engineering',
    'reverse_engineering',
    'reverse_engineering/files',
    'reverse_engineering/mine',
  ]) {
    mkdirSync(join(pluginPath, folder));
    // The label is the last part of the path without its suffix: `forward_engineering` becomes
    // `forward`, and `reverse_engineering/files` becomes `files`. A recorded name such as `files
    // reFromFile` thus tells which package was asked.
    writeFileSync(join(pluginPath, folder, 'api.js'), code(folder.replace(/.*\//, '').replace('_engineering', '')));
  }
  const calls: [name: string, data: Call][] = [];
  // The plugin code is loaded from a file of its own and can't see this scope, so it reaches the
  // list through `globalThis`. A new installation replaces the list of the one before.
  Object.assign(globalThis, { recordedCalls: calls });
  const target: TargetConfigs = {
    ...exampleTarget,
    target: { ...exampleTarget.target, pluginPath },
    isReverseEngineeringEnabled: true,
    reverseEngineeringConfig: {
      config: [
        { scenario: 'getDatabases', hasVersions: true, hiddenKeys: ['pin'] },
        { reType: 'file', extensions: ['names'], rePluginPath: 'files' },
        { reType: 'schemaRegistry' },
      ],
    },
  };
  return { target, calls };
};

/**
 * Any request gets the same proxy address as its answer, and pushed messages are dropped.
 */
const application = { push: () => {}, request: async () => 'http://proxy:8080' } as unknown as Peer;
const listener = { log: () => {}, progress: () => {} };

/**
 * Numbers in a path work as array indexes: `containers.0.id` reads the `id` of the first
 * container. A step that is absent yields undefined instead of throwing.
 */
const getMember = (data: unknown, path: string): unknown =>
  path.split('.').reduce((value, key) => (value as Call | undefined)?.[key], data);

/** What a plugin may count on, and didn't get. */
const findMissing = (calls: readonly (readonly [string, Call])[], members: Readonly<Record<string, string>>) => {
  // A path is reported as soon as one of the calls with that name lacks it. Only undefined counts
  // as absent, so null, false and empty values pass. An empty string of paths asks for nothing but
  // the call itself.
  const missing = Object.entries(members).flatMap(([name, paths]) => {
    const made = calls.filter(([called]) => called === name);
    return made.length === 0
      ? [`${name} wasn't called`]
      : paths
          .split(/\s+/)
          .filter((path) => path && made.some(([, data]) => getMember(data, path) === undefined))
          .map((path) => `${name}: ${path}`);
  });
  return missing;
};

/**
 * These lists are split at whitespace, so they can be joined and broken over lines freely.
 */
const who = 'target appTarget pluginPath appVersion';
const connection = `${who} host tempFolder hiddenKeys recordSamplingSettings queryRequestTimeout
  applyToInstanceQueryRequestTimeout pagination includeSystemCollection includeEmptyCollection excludeDocKind
  schemaRegistryConfig options.proxy`;
const script = `pluginPath modelData modelDefinitions externalDefinitions isUpdateScript targetScriptOptions
  options.additionalOptions options.targetScriptOptions options.isUpdate options.isUpdateScript options.origin
  options.isCalledFromFETab options.fakerLocalization options.dropDescription options.sortPrimaryKeysToTop
  options.scriptGenerationOptions.feActiveOptions`;
/**
 * For the model script, the same names are looked up one level deeper: `entities` turns into
 * `containers.0.entities`.
 */
const container = `containerData entities views entityData viewData jsonSchema internalDefinitions
  collectionRefsDefinitionsMap relatedSchemas relatedEntities relatedContainers`;
const entity = `entityId jsonSchema entityData containerData internalDefinitions relationships relatedSchemas
  relatedEntities relatedContainers`;

/**
 * `sortPrimaryKeysToTop` is false and still counts as given, since the check looks for undefined.
 */
const options = { origin: 'menu', fakerLocalization: 'en', sortPrimaryKeysToTop: false } as const;
/**
 * The reference from `orders` to `people` supplies a relationship, and the view supplies a subject
 * for `generateViewScript`.
 */
const ddl = `CREATE TABLE s.people (id int PRIMARY KEY, note varchar(20));
  CREATE TABLE s.orders (id int, buyer int REFERENCES s.people (id));
  CREATE VIEW s.buyers AS SELECT buyer FROM s.orders;`;

/**
 * Uses the real `callPlugin`, so the recorded calls have gone through loading the file and through
 * its callback.
 */
const requestFor = (target: TargetConfigs, model: Model): ScriptRequest => ({
  target,
  model,
  kindKey: 'TargetScript',
  format: 'queries',
  options,
  callPlugin: (method, data) => callPlugin({ pluginPath: target.target.pluginPath ?? '', method, data }, listener),
});

test('a plugin that writes scripts gets all that it may count on', async () => {
  const { target, calls } = installRecorder();
  const model = await modelOfDdl(ddl);
  // All subjects below are written from this one start.
  const writing = await startWriting(requestFor(target, model));
  await writeSubject(writing, { level: 'entity', id: model.collections![1]!.id });
  // A view is asked for at the level `entity` too; its id is what leads to `generateViewScript`.
  await writeSubject(writing, { level: 'entity', id: model.views![0]!.id });
  await writeSubject(writing, { level: 'container', id: model.buckets![0]!.id });
  await writeSubject(writing, { level: 'model' });
  await writing.writer.validate?.(writing.job, 'CREATE');

  const members = {
    'forward generateScript': `${script} ${entity}`,
    'forward generateViewScript': `${script} viewData jsonSchema entityData containerData collectionRefsDefinitionsMap
      relatedSchemas relatedContainers`,
    'forward generateContainerScript': `${script} id ${container}`,
    'forward generateModelScript': `${script} level modelData.relationships ${container.replace(/(\w+)/g, 'containers.0.$1')}`,
    'forward validate':
      'isNativeTarget pluginPath isUpdateScript options script targetScriptOptions modelData.relationships',
  };
  expect(findMissing(calls, members)).toEqual([]);
});

test('of a delta model, each call says that it is about an alter script', async () => {
  const { target, calls } = installRecorder();
  const old = await modelOfDdl('CREATE TABLE s.people (id int);');
  // The two models differ by the column `note`, which gives the delta something to alter.
  const delta = compareModels(old, await modelOfDdl('CREATE TABLE s.people (id int, note int);'));
  const samples = { additionalOptions: { includeSamples: true } };
  const request = { ...requestFor(target, delta), options: { ...options, ...samples } };
  for (const level of ['entity', 'container', 'model'] as const) {
    const [applied] = await writeApplyRequests(request, level);
    // The data meant for applying is appended to the same list, so the checks below cover it
    // together with the recorded calls.
    calls.push([`apply ${level}`, applied!.forPlugin!]);
  }

  // Each level leaves three entries in this order: the script, the question about drops, and the
  // entry added above. The recorder has no answer to `isDropInStatements`, so `callPlugin`
  // resolves with null there.
  expect(calls.map(([name]) => name)).toEqual([
    'forward generateScript',
    'forward isDropInStatements',
    'apply entity',
    'forward generateContainerScript',
    'forward isDropInStatements',
    'apply container',
    'forward generateModelScript',
    'forward isDropInStatements',
    'apply model',
  ]);
  for (const [, data] of calls)
    expect(data).toMatchObject({ isUpdateScript: true, options: { isUpdate: true, isUpdateScript: true } });
  // Samples would be rows of a table "Delta model".
  const samplesSent = calls.flatMap(([, { entitiesData }]) => entitiesData ?? []);
  // Calls without `entitiesData` add nothing to the list. The three that have it hold an empty
  // object, although `includeSamples` is on.
  expect(samplesSent).toEqual([{}, {}, {}]);
});

test('a plugin that talks to a server gets all that it may count on', async () => {
  const { target, calls } = installRecorder();
  // `rePluginPath` sends the calls about the database to `reverse_engineering/mine`, hence the
  // names that begin with `mine`.
  const given = { target, connection: { host: 'db', rePluginPath: 'mine' } };
  {
    // `await using` closes the server at the end of this block, so whatever closing it calls is
    // recorded before the check.
    await using server = await openService(async (context) => openPluginDatabase(context, application), given);
    // The optional calls can't hide a method that the service lacks: `findMissing` would then
    // report that the plugin's method wasn't called.
    await server.test?.();
    await server.validate?.();
    await server.listDatabases?.();
    await server.listDocumentKinds?.({ database: 'shop' });
    await server.listVersions?.({ container: 'shop', entity: 'people' });
    await server.readAll();
  }
  {
    // Given the same connection, this service asks `forward_engineering`; `rePluginPath` doesn't
    // redirect it.
    await using scripts = await openService(pluginScriptsService, {
      ...given,
      findProxy: async () => 'http://proxy:8080',
    });
    await scripts.test?.();
    await scripts.apply?.({ script: 'CREATE', database: 'shop', forPlugin: {} });
  }

  // Both `disconnect` entries have no paths, so it is enough that they were called.
  const members = {
    'mine testConnection': connection,
    'mine validateConnection': connection,
    'mine getDatabases': connection,
    'mine getDocumentKinds': `${connection} database`,
    'mine getDBCollectionVersions': `${connection} databaseName collectionName`,
    'mine getDbCollectionsNames': connection,
    'mine getDbCollectionsData': `${connection} connectionSettings collectionData probabilisticSchema fieldInference
      inferRelationships indexColumnsInSort`,
    'mine disconnect': '',
    'forward testConnection': connection,
    'forward applyToInstance': `${connection} script database`,
    'forward disconnect': '',
  };
  expect(findMissing(calls, members)).toEqual([]);
});

test('a kind of file may have a package of its own; all else is asked of the main one', async () => {
  const { target, calls } = installRecorder();
  const model = { dbVersion: '2.0' } as Model;
  await adaptSchema({ name: 'people', schema: {} }, { target, model } as FilesToRead, application);
  await describeView({ target, model, viewId: 'view', statement: 'SELECT 1' }, application);
  // The extension `names` matches the configured kind of file whose package is `files`, so this
  // request goes there and not to the main package.
  const request = { target, model, file: { name: 'a.names', path: 'a.names' }, options: {}, report: () => {} };
  await readByPlugin(request as unknown as ReadRequest, application);

  // `describeView` passes no `findProxy`, and its entry accordingly asks for no `options.proxy`.
  const members = {
    'reverse adaptJsonSchema': `${who} jsonSchemaName jsonSchema extensions options.proxy options.targetDBVersion`,
    'reverse parseViewStatement': `${who} statement`,
    'files reFromFile': `${who} filePath extensions options.proxy`,
  };
  expect(findMissing(calls, members)).toEqual([]);
});

test('a connection leads to no code outside of the plugin', async () => {
  const { target } = installRecorder();
  // Two steps up from `reverse_engineering` end beside the plugin's folder, whereas one step would
  // still be inside it.
  const given = { target, connection: { rePluginPath: '../../elsewhere' } };

  // Opening the service has to fail by itself, before any method is asked for.
  await expect(openService(async (context) => openPluginDatabase(context, application), given)).rejects.toThrow(
    'outside',
  );
});
