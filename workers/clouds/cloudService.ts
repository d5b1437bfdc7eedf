/*
 * Puts cloud storages and schema registries behind the interface that databases have. Certificates
 * are read first, since the sender of requests is built with them, and the opened store then uses
 * that sender. Either kind of store is wrapped into the same steps for listing, downloading and
 * applying, to which the service adds the remaining members. Applying a script works for
 * registries alone; a storage refuses it.
 */
import {
  type CloudConnection,
  cloudTypes,
  findRegistry,
  type RegistryKeyword,
} from '../../config/connections/cloudConnections.ts';
import type { ScriptFormat } from '../../config/registry/scriptKind.ts';
import type { ApplyRequest, ApplyResult, DatabaseService } from '../../formats/databases/service.ts';
import type { OpenDatabase, ServiceContext } from '../../formats/databases/service.ts';
import { parseScript } from '../../formats/schemaRegistries/parseScript.ts';
import { findFormat, findRegistryOfScript } from '../../formats/scripts/kinds.ts';
import { ownValue } from '../../model/objects.ts';
import { createServerRequests } from '../databases/serverRequests.ts';
import { getMessage } from '../databases/serviceFailures.ts';
import { readCertificates } from './certificates.ts';
import { download } from './download.ts';
import { fetchFile, fetchSchema } from './fetchFiles.ts';
import type { Registry, Storage, StoreContext } from './store.ts';

/**
 * Opening is asynchronous because each store's module is imported only when a connection needs it.
 */
type Open<Store> = (context: StoreContext) => Promise<Store>;

const openAzure: Open<Storage> = async (context) => (await import('./azureStorage.ts')).openAzureStorage(context);

const storages: Readonly<Record<string, Open<Storage>>> = {
  [cloudTypes.s3]: async (context) => (await import('./s3.ts')).openS3(context),
  [cloudTypes.azure]: openAzure,
  [cloudTypes.adls]: openAzure,
  [cloudTypes.google]: async (context) => (await import('./googleStorage.ts')).openGoogleStorage(context),
};

/**
 * The record's type demands an opener for each keyword, so a new registry without one fails the
 * type check.
 */
const registries: Readonly<Record<RegistryKeyword, Open<Registry>>> = {
  confluentSchemaRegistry: async (context) => (await import('./confluent.ts')).openConfluent(context),
  azureSchemaRegistry: async (context) => (await import('./azureRegistry.ts')).openAzureRegistry(context),
  pulsarSchemaRegistry: async (context) => (await import('./pulsar.ts')).openPulsar(context),
};

/**
 * Offers a storage or a registry as folders with files. It only downloads them, and the import's own worker reads them.
 */
export const cloudService: DatabaseService = async (context) => {
  const connection: CloudConnection = context.connection;
  const { send, close } = await createServerRequests(context, await readCertificates(connection));
  const given = { connection, send, signIn: context.signIn };
  const keyword = findRegistry(connection);
  const openStorage = ownValue(storages, connection.connectionType ?? '');

  let steps: Steps;
  // A registry goes first: the connection type is only consulted for a storage when no registry is
  // found.
  if (keyword) steps = serveRegistry(await registries[keyword](given), keyword, context);
  else if (openStorage) steps = serveStorage(await openStorage(given), context);
  else throw new Error(`There is no storage or registry of the type "${connection.connectionType}".`);

  return {
    ...steps,
    // Listing the top folder takes a real request, so a wrong address or key shows up here. The
    // entries are dropped.
    test: async () => void (await steps.listFiles({ folder: '' })),
    // A store has no tables to offer: its contents are reached through `listFiles` and `download`.
    listEntities: async () => [],
    read: async () => ({ parts: {} }),
    close,
  };
};

/**
 * Only `listVersions` is optional, since storages don't provide it.
 */
type Steps = Required<Pick<OpenDatabase, 'listFiles' | 'download' | 'apply'>> & Pick<OpenDatabase, 'listVersions'>;

const serveStorage = ({ location, list, readRange }: Storage, context: ServiceContext): Steps => {
  // Both calls are wrapped here, so that listings and downloads alike report errors through
  // `explain`. It never returns, so the result types stay as they are.
  const storage: Storage = {
    location,
    list: (request) => list(request).catch(explain),
    readRange: (path, range) => readRange(path, range).catch(explain),
  };
  const { container, folder: root } = location;
  if (!container) throw new Error('Name the bucket or the container.');

  return {
    listFiles: async ({ folder, cursor }) => {
      // An empty folder stands for the top, which is the folder named in the connection. Entries
      // are filtered after paging, so a portion may come out short or empty and still have a
      // cursor.
      const portion = await storage.list({ folder: folder || root, cursor });
      // Consoles mark a folder by an empty file with its name.
      return { ...portion, entries: portion.entries.filter(({ kind, name }) => kind === 'folder' || name !== '') };
    },
    download: (request) => download(request, context, { container, fetch: (file) => fetchFile(file, storage) }),
    // Rejects instead of throwing, so that callers meet the error where they await the result.
    apply: () =>
      Promise.reject(new Error(`Apply to instance for ${context.connection.connectionType} is not supported`)),
  };
};

/**
 * The clients keep the HTTP status in different places, and `explain` tries these three in turn.
 */
interface StorageError extends Error {
  readonly statusCode?: number;
  readonly status?: number;
  readonly $metadata?: { readonly httpStatusCode?: number };
}

/** The errors of the vendors' clients contain their requests with all keys, and some have no text but a status. */
const explain = (error: StorageError): never => {
  if (/^Could not load (the default )?credentials/.test(error.message))
    throw new Error('The connection has no keys, and this computer has none of its own for the storage.');

  // A proxy or gateway may answer with a web page, which not every client can turn into an error.
  const said = getMessage(error).replace(/^\s*<.*|^UnknownError$|.*Deserialization error:.*|\nRequestId:.*/s, '');
  const status = error.statusCode ?? error.$metadata?.httpStatusCode ?? error.status;
  // Only the text and the status pass into the new error; the original isn't attached as its
  // cause. If the pattern above removed everything, as with a web page sent with status 502, the
  // message names the status instead.
  throw Object.assign(new Error(said || `The storage answers with the status ${status}.`), { status });
};

const serveRegistry = (registry: Registry, keyword: RegistryKeyword, context: ServiceContext): Steps => ({
  listFiles: registry.list,
  // Sorted as numbers, newest first: 10, 9, 2. As text, 9 would come before 10.
  listVersions: async ({ entity }) =>
    (await registry.listVersions(entity))
      .toSorted((one, other) => other - one)
      .map((version) => ({ id: String(version), name: `Version ${version}` })),
  download: (request) =>
    download(request, context, {
      // A file without a version leaves the choice to the registry; Azure's takes the highest.
      fetch: async (file) => fetchSchema(file, await registry.getSchema(file.path, file.version)),
    }),
  apply: (request) => apply(request, { registry, keyword, context }),
});

interface Applying {
  readonly registry: Registry;
  readonly keyword: RegistryKeyword;
  readonly context: ServiceContext;
}

const apply = async (
  { script, kindKey = '', format: formatKeyword }: ApplyRequest,
  { registry, keyword, context: { connection, target, report } }: Applying,
): Promise<ApplyResult> => {
  const choice = { target, kindKey, format: formatKeyword };
  // The kind of script must belong to this very registry. This is checked before anything is
  // parsed or sent.
  if (findRegistryOfScript(choice) !== keyword)
    throw new Error(
      `Applying selected script is not available for ${connection.connectionType} connection. Please, check the script type.`,
    );

  // Without a format, the registry's own defaults apply, such as `avro` for Azure.
  const format: Partial<ScriptFormat> = findFormat(choice) ?? {};
  // The whole script is parsed before the first request, so a script that fails to parse registers
  // nothing.
  const entries = parseScript(keyword, script, format);
  const rows: { subject: string; result: string }[] = [];
  // One entry after the other, in the order of the script. The first failure ends the loop, and
  // what was registered before it stays registered.
  for (const entry of entries) {
    const { subject } = entry;
    // The fraction counts finished entries: at the third of four it is 2 / 4 = 0.5.
    report({ message: `Registering ${subject}`, fraction: rows.length / entries.length });
    const result = await registry.applySchema(entry, format).catch((error: unknown) => {
      // A row is added only after success, so the number of rows tells how far the script got. If
      // the first entry fails, this line is left out.
      const done = rows.length > 0 ? `\nRegistered before it: ${rows.length} of ${entries.length}.` : '';
      throw new Error(`${subject}: ${getMessage(error)}${done}`);
    });
    rows.push({ subject, result });
  }
  return { table: { columns: { subject: 'Subject', result: 'Registered as' }, rows } };
};
