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
import { loadMethod } from './callPlugin.ts';
import { failWhenIdle } from './failWhenIdle.ts';
import { lendModule } from './lentModules.ts';
import { listTexts } from './listTexts.ts';

interface ReadingPlugin {
  readonly target: TargetConfigs;
  /** Which of its packages: a path inside `reverse_engineering`. The main one when left out. */
  readonly rePluginPath?: string | undefined;
  readonly application: Peer;
  readonly report?: (progress: DatabaseProgress) => void;
  /** Asked only once the plugin is known to have the method. */
  readonly findProxy?: () => Promise<string>;
}

/** Methods that go without a logger, by the number of their arguments: (callback) or (data, callback). */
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
 * Calls the methods with which a plugin reads, and gives all that they hand to their callback behind the error.
 * A short method that names more arguments gets those of all others: (data, logger, callback, app).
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
      const words = [[callback], [data, callback]][count - 1] ?? [data, logger, callback, { require: lendModule }];
      Promise.resolve(run(...words)).catch(reject);
    });
    return failWhenIdle(answer).catch((thrown: unknown) => {
      throw convertErrorObject(thrown);
    });
  };
};

/** For what needs no connection. A proxy that can't be found out must not keep a file from being read. */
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

/** A connection may be a stranger's file: it chooses among the plugin's packages, and nothing beside them. */
const getPackagePath = ({ target }: TargetConfigs, rePluginPath = ''): string => {
  if (!target.pluginPath) throw new Error(`No server of ${target.name} can be read.`);
  const inside = normalize(rePluginPath);
  if (isAbsolute(inside) || inside.split(/[\\/]/).includes('..'))
    throw new Error(`"${rePluginPath}" lies outside of the plugin of ${target.name}.`);
  return join(target.pluginPath, 'reverse_engineering', inside);
};

/** Plugins fail with errors, records, texts and a bare `true`. */
const convertErrorObject = (thrown: unknown): Error => {
  const said = typeof thrown === 'string' || isRecord(thrown) ? toPlainError(thrown) : { message: '' };
  return errorFromPlain({ ...said, message: textOf(said['errmsg']) || said.message || 'Reverse engineering error' });
};

const describeApplication = (target: TargetConfigs) => {
  const { version } = createRequire(import.meta.url)('../../package.json') as { readonly version: string };
  return { ...getApplicationInformation(target, version), tempFolder: tmpdir() };
};

/** What each call about a server gets: all that the connection's form has asked, and how the person wants it read. */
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

/** For a method that a plugin may go without. */
export const unlessUndefined = <Result>(answer: Promise<Result>): Promise<Result | undefined> =>
  answer.catch((error: Error & { readonly code?: unknown }) => {
    if (error.code !== 'HANDLER_IS_NOT_DEFINED') throw error;
    return undefined;
  });

export const getPluginProxy = async ({ connection, findProxy }: ServiceContext): Promise<string> =>
  (await findProxy(getAddress(connection.host))) ?? '';

/** Which proxy holds depends on the server. Where the form names none, any address outside will do. */
const getAddress = (host = ''): string =>
  [host, `https://${host}`].find((each) => /^https?:/.test(each) && URL.canParse(each)) ?? 'https://example.com';
