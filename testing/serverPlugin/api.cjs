// Pretends to talk to a server. The connection's `mishap` says what goes wrong while it reads.
const { appendFileSync, readFileSync } = require('node:fs');
const { join } = require('node:path');

/**
 * Appends one JSON line per call to a file beside this module, so the record outlives the process
 * and another one can read it. The process id shows whether two calls ran in the same process.
 * Members that are undefined, such as a missing token, are left out by JSON.stringify.
 */
const note = (method, { database, host, token }) =>
  appendFileSync(
    join(__dirname, 'calls.ndjson'),
    `${JSON.stringify({ method, database, host, token, pid: process.pid })}\n`,
  );

/**
 * Wraps an answer so that the call is recorded first, even if the answer then hangs or ends the
 * process. It also writes the PIN or token to the log, the console and the progress, so all these
 * outputs carry secrets that a test can look for. With a PIN like "wrong1", the callback gets an
 * error that contains the PIN and the whole connection, and the answer isn't run.
 */
const asking = (method, answer) => (info, logger, callback) => {
  note(method, info);
  logger.log('info', info, 'connectionInfo');
  logger.log('info', `Signing in with ${info.token ?? info.pin}`);
  console.log(`server://${info.host}/${encodeURIComponent(info.pin)} ${process.argv}`);
  logger.progress({ message: `Signed in with ${info.pin}`, containerName: info.database });
  if (info.pin?.startsWith('wrong')) return callback({ message: `"${info.pin}" was refused`, connectionInfo: info });
  answer(info, callback);
};

/**
 * What is known of the collections, by name. Each describes itself in another way: a statement
 * with documents, a JSON schema that refers to a shared definition, documents alone, or an empty
 * bucket with a view.
 */
const packages = {
  customers: {
    ddl: { type: 'postgres', script: 'CREATE TABLE customers (id int PRIMARY KEY, extra json);' },
    documents: [{ id: 1, extra: '{"vip": true}' }],
  },
  orders: {
    validation: {
      jsonSchema: {
        properties: { id: { type: 'int' }, customer: { type: 'int' }, total: { $ref: '#/definitions/price' } },
      },
    },
    modelDefinitions: { definitions: { price: { type: 'money' } } },
    entityLevel: { description: 'What was bought' },
  },
  events: { documents: [{ at: 1 }, { at: 2, note: 'late' }] },
  'names (v)': {
    emptyBucket: true,
    views: [{ name: 'names', ddl: { type: 'postgres', script: 'CREATE VIEW names AS SELECT id FROM customers;' } }],
  },
};

/**
 * Ways to fail, chosen by the connection's `mishap`. The interval in `hangs` keeps the process
 * alive without an answer, while `forgets` leaves nothing to wait for. `throwsLater` throws from a
 * timer if the PIN isn't JSON, so no try block around the call can catch it.
 */
const mishaps = {
  dies: () => process.exit(3),
  hangs: () => setInterval(() => {}, 1000),
  forgets: () => {},
  throwsLater: ({ pin }) => setTimeout(() => JSON.parse(pin)),
  answersText: (_info, callback) => callback(null, 'orders'),
  misnames: (_info, callback) => callback(null, [{ dbName: 'shop', name: 'orders', documents: [{ id: 1 }] }]),
  saysTrue: (_info, callback) => callback(true),
};

module.exports = {
  getExternalBrowserUrl: ({ redirectPort }, callback) =>
    callback(null, { url: `https://login.example/?port=${redirectPort}` }),
  testConnection: asking('testConnection', (_info, callback) => callback()),
  // A weak PIN is reported as the second argument, not as an error.
  validateConnection: ({ host, pin = 'None' }, callback) =>
    callback(null, host === 'old' ? `${pin} is a weak PIN.` : undefined),
  parseConnectionString: ({ connectionString }, callback) =>
    callback(null, { host: new URL(connectionString).hostname }),
  // As a wrapper leaves it: no argument is named.
  getDatabases(...[info, callback]) {
    // Because of the rest parameter, this function's length is 0. It expects the callback in
    // second place, where the functions made by `asking` get the logger, so it records its call
    // itself.
    note('getDatabases', info);
    callback(null, ['shop', 'archive']);
  },
  getDocumentKinds: asking('getDocumentKinds', (_info, callback) =>
    callback(null, [
      { bucketName: 'shop', documentList: ['type', 'kind'] },
      { bucketName: 'vault', status: 'authFailed' },
    ]),
  ),
  getDbCollectionsNames: asking('getDbCollectionsNames', ({ host, database, databaseName, isNextPage }, callback) => {
    // The call is already recorded here, although no answer follows.
    if (host === 'silent') return mishaps.hangs();
    const dbName = databaseName ?? database ?? 'shop';
    if (host === 'misspelt') return callback(null, [{ dbName, dbCollections: 'customers, orders' }]);
    if (isNextPage) return callback(null, [{ dbName, dbCollections: ['events'] }]);
    // Without a named database, the list ends with a `loadMore` entry, and a further call with
    // `isNextPage` gets "events". With a name, this list is complete.
    callback(null, [
      { dbName, dbCollections: ['customers', 'orders'], views: ['names'] },
      ...(databaseName ? [] : [{ loadMore: true }]),
    ]);
  }),
  getDBCollectionVersions: (_data, callback) =>
    callback(null, {
      collectionVersions: [
        { id: 1, name: 'First' },
        { id: 2, name: 'Second' },
      ],
    }),
  getDbCollectionsData: asking('getDbCollectionsData', (info, callback) => {
    if (info.mishap) return mishaps[info.mishap](info, callback);

    // Without database names, the chosen collections are ignored and "events" is read from a
    // database called "direct".
    const chosen =
      info.collectionData.dataBaseNames.length > 0 ? info.collectionData.collections : { direct: ['events'] };
    // Gives one inner list per database: { shop: ['orders', 'events'] } becomes a list with one
    // list of two packages. The package is spread last, so the description of "orders" replaces
    // the one with the PIN. An unknown name adds nothing.
    const all = Object.entries(chosen).map(([dbName, names]) =>
      names.map((collectionName) => ({
        dbName,
        collectionName,
        entityLevel: { description: `By ${info.pin}` },
        ...packages[collectionName],
      })),
    );
    // The relationship depends on "orders" alone, so its parent "customers" may be missing from
    // the packages.
    const relationships = Object.keys(chosen)
      .filter((dbName) => chosen[dbName].includes('orders'))
      .map((dbName) => ({
        dbName,
        relationshipName: 'buyer',
        parentCollection: 'customers',
        parentField: 'id',
        childCollection: 'orders',
        childField: 'customer',
      }));
    callback(null, all, { pin: info.pin, description: `Read with ${info.pin}` }, relationships);
  }),
  // Reads names separated by single spaces. For "a b c", the first becomes a `doc` with its schema
  // beside it, and the others carry theirs in `validation`, so both shapes occur in one answer. An
  // empty file splits into one empty name, which leads to the error.
  reFromFile({ filePath }, callback) {
    const names = readFileSync(filePath, 'utf8').trim().split(' ');
    if (!names[0]) return callback('The file is empty');
    const jsonSchema = '{"properties": {"id": {"type": "int"}}}';
    const [first, ...others] = names.map((collectionName) => ({ collectionName, dbName: 'files' }));
    callback(
      null,
      [{ doc: first, jsonSchema }, ...others.map((entity) => ({ ...entity, validation: { jsonSchema } }))],
      {},
      [],
      'multipleSchema',
    );
  },
  // Gets no connection, so the recorded line has just the method and the process id.
  disconnect(callback) {
    note('disconnect', {});
    callback();
  },
};
