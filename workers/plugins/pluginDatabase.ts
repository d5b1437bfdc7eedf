/*
 * Turns calls on an open database into calls of a plugin's methods, and the loosely formed answers
 * into typed listings, kinds and versions. The connection's data goes along with each call, and
 * most calls add the result of a browser login to it. Which listing methods exist depends on the
 * target's scenario and configuration, so a caller has to check for them first. Listings and
 * packages pass a check of their shape before they are converted. The packages of a read go on to
 * the reader that turns them into the result.
 */
import type { Peer } from '../../common/messages/peer.ts';
import { getDatabaseConfig, getReScenario } from '../../config/connections/reverseEngineering.ts';
import type { Shape } from '../../config/plugins/findFaults.ts';
import { checkAnswer } from '../../formats/pluginPackages/answerFaults.ts';
import { readPackages } from '../../formats/pluginPackages/readPackages.ts';
import type {
  ContainerListing,
  DocumentKinds,
  EntityVersion,
  OpenDatabase,
  Selection,
  ServiceContext,
} from '../../formats/databases/service.ts';
import { isRecord, listRows, textOf } from '../../model/objects.ts';
import { createBrowserLogin } from './browserLogin.ts';
import { listTexts } from './listTexts.ts';
import { createReadingApi, describeConnection, getPluginProxy, unlessUndefined } from './readingApi.ts';

/**
 * Uses a plugin's `reverse_engineering/api.js` as a database. The plugin connects itself, in whichever call it likes.
 */
export const openPluginDatabase = (context: ServiceContext, application: Peer): OpenDatabase => {
  const { connection, target, report } = context;
  const config = getDatabaseConfig(target);
  const { probabilisticSchema = true } = config;
  // A plugin may have a separate package for a kind of server.
  const rePluginPath = textOf(connection['rePluginPath']) || config.rePluginPath;
  // Handed over as a function, because the proxy is only looked up once the plugin turns out to
  // have the method.
  const findProxy = () => getPluginProxy(context);
  const callApi = createReadingApi({ target, rePluginPath, application, report, findProxy });
  const scenario = getReScenario(target, connection);

  /** Each call gets everything that is known so far, so nothing is left over for the next session. */
  const callAsIs = async (method: string, more: object = {}) =>
    callApi(method, { ...describeConnection(context), ...more });
  // This has to use `callAsIs`: `call` waits for the login itself, so the two would wait for each
  // other.
  const getLogin = createBrowserLogin(context, async (data) => (await callAsIs('getExternalBrowserUrl', data))[0]);
  // Values in `more` come last, so they win over those of the login, which in turn win over those
  // of the connection.
  const call = async (method: string, more?: object) => callAsIs(method, { ...(await getLogin()), ...more });
  const ask = async (method: string, more?: object): Promise<unknown> => (await call(method, more))[0];

  return {
    test: async () => void (await call('testConnection')),
    // Runs without a login. A plugin that lacks the method gives undefined here instead of an
    // error, and the answer may be a plain text or a record with a `message`.
    validate: async () => {
      const answer = await unlessUndefined(callAsIs('validateConnection').then(([first]) => first));
      return textOf(isRecord(answer) ? answer['message'] : answer);
    },
    parseConnectionString: async (connectionString) =>
      listRows(await ask('parseConnectionString', { connectionString }))[0] ?? {},
    ...(scenario === 'getDatabases' && {
      // When the condition is false, the spread adds nothing, so the method is absent rather than
      // present and failing.
      listDatabases: async () => readNames('getDatabases', await ask('getDatabases')),
    }),
    ...((scenario === 'getDatabases' || scenario === 'getDocumentKinds') && {
      listDocumentKinds: async (choices) => {
        // `getDocumentKinds` is optional: without it the answer is undefined, which `readRows`
        // turns into an empty list.
        const answer = await unlessUndefined(ask('getDocumentKinds', choices));
        return readRows('getDocumentKinds', answer, { 'a list': ['documentList', 'otherDocKinds'] }).map(readKinds);
      },
    }),
    ...(scenario === 'getSpecificContainersTables' && {
      listContainers: async () => readNames('getDatabases', await ask('getDatabases')),
    }),
    listEntities: async ({ container, ...request }) => {
      // The name is passed in two places, directly and inside `data`. Without a container neither
      // key is set, so `databaseName` isn't overwritten with undefined.
      const ofContainer = container === undefined ? {} : { databaseName: container, data: { databaseName: container } };
      const shape: Shape = { 'a text': ['dbName'], 'a list': ['dbCollections', 'views'] };
      const answer = await ask('getDbCollectionsNames', { ...request, ...ofContainer });
      return readRows('getDbCollectionsNames', answer, shape).map(readListing);
    },
    ...(config.hasVersions && {
      listVersions: async ({ container, entity }) => {
        const [answer] = listRows(
          await ask('getDBCollectionVersions', { databaseName: container, collectionName: entity }),
        );
        return listRows(answer?.['collectionVersions']).map(readVersion);
      },
    }),
    read: async (selection, request) => {
      // The containers are taken out because the plugin gets them in another form, as
      // `collectionData`.
      const { containers: _containers, targetOptions, ...chosen } = selection;
      // The order of the spreads matters: the two `false` values replace those of `targetOptions`,
      // but the selection can still turn them on. What follows `chosen` can't be changed by the
      // selection.
      const [packages, info, relationships] = await call('getDbCollectionsData', {
        ...targetOptions,
        inferRelationships: false,
        indexColumnsInSort: false,
        ...chosen,
        connectionSettings: connection,
        collectionData: getCollectionData(selection),
        probabilisticSchema,
        fieldInference: { active: request.options.fieldOrder },
      });
      // Covers a single package, a list, and a list of lists: `[[a], [b]]` becomes `[a, b]`, and
      // no answer becomes an empty list. These rows only serve the check; `readPackages` gets the
      // packages as they came.
      const rows = [packages].flat(2).filter(Boolean);
      const shape: Shape = { 'an object or a list of them': ['getDbCollectionsData'] };
      checkAnswer({ getDbCollectionsData: rows }, shape, 'api.js');
      return readPackages({ packages, info, relationships, usesDocuments: probabilisticSchema }, request, report);
    },
    // Closing asks for no login, and a plugin without `disconnect` counts as closed.
    close: async () => void (await unlessUndefined(callAsIs('disconnect'))),
  };
};

type Row = Readonly<Record<string, unknown>>;

/** A list in another form would be read as an empty one, and nobody would know why. */
const readRows = (method: string, answer: unknown, shape: Shape): readonly Row[] => {
  // No answer gives no rows, a single record gives one, and null entries are dropped. Entries of
  // other wrong types stay in, so that the check below sees them before `listRows` does.
  const rows = [answer ?? []].flat().filter((row) => row !== null);
  for (const row of rows) checkAnswer(row, shape, method);
  return listRows(rows);
};

const readNames = (method: string, answer: unknown): readonly string[] => {
  // The check looks at the fields of a record, so the bare list is wrapped in one under the
  // method's name.
  checkAnswer({ [method]: answer }, { 'a list': [method] }, 'api.js');
  return listTexts(answer);
};

/**
 * Used in both directions: removed from names that a plugin lists, and added again when views are
 * passed back for reading. Both sides have to agree with the pattern in `readListing`.
 */
const viewMark = ' (v)';

/** Some plugins list views among the entities, with a mark. */
const readListing = (row: Row): ContainerListing => {
  const names = listTexts(row['dbCollections']);
  // Collects views from both places. With `dbCollections` of `a` and `b (v)` and `views` of `c`,
  // the entities are `a` and the views `c` and `b`.
  const views = [...listTexts(row['views']), ...names.filter((name) => name.endsWith(viewMark))];
  return {
    ...readStatus(row),
    disabledTooltip: textOf(row['disabledTooltip']),
    loadMore: Boolean(row['loadMore']),
    loadChildren: Boolean(row['loadChildren']),
    dbName: textOf(row['dbName']) ?? '',
    dbCollections: names.filter((name) => !name.endsWith(viewMark)),
    views: views.map((name) => name.replace(/ \(v\)$/, '')),
  };
};

const readKinds = (row: Row): DocumentKinds => ({
  ...readStatus(row),
  bucketName: textOf(row['bucketName']) ?? '',
  documentKind: textOf(row['documentKind']),
  documentList: listTexts(row['documentList']),
  otherDocKinds: listTexts(row['otherDocKinds']),
  preSelectedDocumentKind: Boolean(row['preSelectedDocumentKind']),
});

/** Some plugins also set `status` if everything is fine. */
const readStatus = ({ status }: Row): Pick<ContainerListing, 'status'> =>
  status === 'authFailed' || status === 'hasError' ? { status } : {};

/**
 * The id and the name stand in for each other if one is missing, and numbers become texts. Only a
 * real `true` disables a version.
 */
const readVersion = ({ id, name, disabled }: Row): EntityVersion => ({
  id: String(id ?? name),
  name: String(name ?? id),
  disabled: disabled === true,
});

/**
 * Describes the selection by container name. A container `shop` with the entity `a` and the view
 * `b` gives `collections: { shop: ['a', 'b (v)'] }`, and one without versions gets an empty
 * record.
 */
const getCollectionData = ({ containers }: Selection) => ({
  dataBaseNames: containers.map(({ name }) => name),
  collections: Object.fromEntries(
    containers.map(({ name, entities, views }) => [name, [...entities, ...views.map((view) => view + viewMark)]]),
  ),
  collectionVersion: Object.fromEntries(containers.map(({ name, versions = {} }) => [name, versions])),
});
