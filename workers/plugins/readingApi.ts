import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { isAbsolute, join, normalize } from 'node:path';
import type { LogKind } from '../../common/channels/log.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { errorFromPlain, toPlainError } from '../../common/messages/plainError.ts';
import { getDatabaseConfig, listReConfigs } from '../../config/connections/reverseEngineering.ts';
import { getApplicationInformation } from '../../config/plugins/applicationInformation.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { DatabaseProgress, ServiceContext } from '../../formats/databases/service.ts';
import { getFirstRow, isRecord, textOf } from '../../model/objects.ts';
import { loadMethod, withPlaceOfSlip } from './callPlugin.ts';
import { failWhenIdle } from './failWhenIdle.ts';
import { requireForPlugin } from './modulesForPlugins.ts';
import { listTexts } from './listTexts.ts';

interface ReadingPlugin {
  readonly target: TargetConfigs;
  /** The plugin's package: a path inside `reverse_engineering`. When left out, the main one. */
  readonly rePluginPath?: string | undefined;
  readonly application: Peer;
  readonly report?: (progress: DatabaseProgress) => void;
  /** Only called if the plugin has the method. */
  readonly findProxy?: () => Promise<string>;
}

/** Methods that get no logger, with the number of their arguments: (callback) or (data, callback). */
const shortMethods: Readonly<Record<string, number>> = {
  disconnect: 1,
  getDatabases: 2,
  getDBCollectionVersions: 2,
  parseConnectionString: 2,
  validateConnection: 2,
  getExternalBrowserUrl: 2,
  reFromFile: 2,
  adaptJsonSchema: 2,
  parseViewStatement: 2,
};

/**
 * Creates an interface to a plugin's methods for reading. Each returns all arguments of its callback behind the error.
 * If a short method declares more arguments, it gets those of all others: (data, logger, callback, app).
 */
export const createReadingApi = ({ target, rePluginPath, application, report, findProxy }: ReadingPlugin) => {
  const folder = getPackagePath(target, rePluginPath);
  const logger = {
    log: (kind: LogKind, data: unknown, title?: unknown, hiddenKeys?: unknown) =>
      application.push('log:write', {
        log: 'reverseEngineering',
        kind,
        title: textOf(title),
        data: data instanceof Error ? toPlainError(data) : data,
        hiddenKeys: listTexts(hiddenKeys),
      }),
    clear: () => {},
    progress: (given: unknown) => {
      const { message, containerName, entityName } = isRecord(given)
        ? given
        : ({ message: given } as Record<string, unknown>);
      report?.({ message: String(message ?? ''), container: textOf(containerName), entity: textOf(entityName) });
    },
  };

  return async (method: string, given: Readonly<Record<string, unknown>>): Promise<readonly unknown[]> => {
    const run: (...words: unknown[]) => unknown = (await loadMethod(folder, method)) as never;
    const options = findProxy && { options: { ...getFirstRow(given['options']), proxy: await findProxy() } };
    const data = { ...given, ...describeApplication(target), ...options };
    const count = Math.max(run.length, shortMethods[method] ?? Infinity);
    const answer = new Promise<readonly unknown[]>((resolve, reject) => {
      const callback = (error?: unknown, ...results: unknown[]) => (error ? reject(error) : resolve(results));
      const words = [[callback], [data, callback]][count - 1] ?? [
        data,
        logger,
        callback,
        { require: requireForPlugin },
      ];
      Promise.resolve(run(...words)).catch(reject);
    });
    return failWhenIdle(answer).catch((thrown: unknown) => {
      throw convertErrorObject(thrown, folder);
    });
  };
};

/** For calls without a connection. If the proxy can't be determined, a file can still be read. */
export const createFileApi = ({
  target,
  application,
  ...more
}: Pick<ReadingPlugin, 'target' | 'application'> & Partial<ReadingPlugin>) =>
  createReadingApi({ target, application, findProxy: () => findAnyProxy(application), ...more });

export const findAnyProxy = async (application: Peer): Promise<string> =>
  (await application
    .request('databases:findProxy', { address: getAddress(), wasRefused: false })
    .catch(() => undefined)) ?? '';

/**
 * The path of the plugin's package. A connection may come from elsewhere, so it can only choose among the plugin's own
 * packages.
 */
const getPackagePath = ({ target }: TargetConfigs, rePluginPath = ''): string => {
  if (!target.pluginPath) throw new Error(`No server of ${target.name} can be read.`);
  const inside = normalize(rePluginPath);
  if (isAbsolute(inside) || inside.split(/[\\/]/).includes('..'))
    throw new Error(`"${rePluginPath}" lies outside of the plugin of ${target.name}.`);
  return join(target.pluginPath, 'reverse_engineering', inside);
};

/** Converts a plugin's error, which may be an error, a record, a text or just `true`. */
const convertErrorObject = (thrown: unknown, folder: string): Error => {
  const said = typeof thrown === 'string' || isRecord(thrown) ? toPlainError(thrown) : { message: '' };
  const message = textOf(said['errmsg']) || said.message || 'Reverse engineering error';
  return errorFromPlain({ ...said, message: withPlaceOfSlip(message, said.stack, folder) });
};

const describeApplication = (target: TargetConfigs) => {
  const { version } = createRequire(import.meta.url)('../../package.json') as { readonly version: string };
  return { ...getApplicationInformation(target, version), tempFolder: tmpdir() };
};

/**
 * The data for each call about a server: everything in the connection's form, and the person's settings for reading.
 */
export const describeConnection = ({ connection, target, settings }: ServiceContext) => {
  const { excludeDocKind = '', externalBrowserPort, hiddenKeys = [] } = getDatabaseConfig(target);
  return {
    ...connection,
    ...settings,
    excludeDocKind,
    externalBrowserPort,
    hiddenKeys: [...new Set([...hiddenKeys, 'pluginConfiguration'])],
    schemaRegistryConfig: listReConfigs(target, 'schemaRegistry')[0],
    ...describeApplication(target),
  };
};

/** For optional methods of a plugin. */
export const unlessUndefined = <Result>(answer: Promise<Result>): Promise<Result | undefined> =>
  answer.catch((error: Error & { readonly code?: unknown }) => {
    if (error.code !== 'HANDLER_IS_NOT_DEFINED') throw error;
    return undefined;
  });

export const getPluginProxy = async ({ connection, findProxy }: ServiceContext): Promise<string> =>
  (await findProxy(getAddress(connection.host))) ?? '';

/** The proxy depends on the server. If the form has no server, any external address will do. */
const getAddress = (host = ''): string =>
  [host, `https://${host}`].find((each) => /^https?:/.test(each) && URL.canParse(each)) ?? 'https://example.com';
