import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { LogKind } from '../../common/channels/log.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { errorFromPlain, toPlainError } from '../../common/messages/plainError.ts';
import type { ReConfig } from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { DatabaseProgress, ServiceContext } from '../../formats/databases/service.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import { loadMethod } from './callPlugin.ts';
import { failWhenIdle } from './failWhenIdle.ts';
import { lendModule } from './lentModules.ts';

interface ReadingPlugin {
  readonly target: TargetConfigs;
  readonly config: ReConfig;
  readonly application: Peer;
  readonly report: (progress: DatabaseProgress) => void;
}

/**
 * Calls the methods with which a plugin reads, and gives all that they hand to their callback behind the error.
 * How many arguments a method names tells which it wants: (callback), (data, callback) or (data, logger, callback, app).
 */
export const createReadingApi = ({ target, config, application, report }: ReadingPlugin) => {
  const folder = getPackagePath(target, config);
  const logger = {
    log: (kind: LogKind, data: unknown, title?: unknown, hiddenKeys?: unknown) =>
      application.push('log:write', {
        log: 'reverseEngineering',
        kind,
        title: textOf(title),
        data: data instanceof Error ? toPlainError(data) : data,
        hiddenKeys: Array.isArray(hiddenKeys) ? hiddenKeys.map(String) : [],
      }),
    clear: () => {},
    progress: (given: unknown) => {
      const { message, containerName, entityName } = isRecord(given)
        ? given
        : ({ message: given } as Record<string, unknown>);
      report({ message: String(message ?? ''), container: textOf(containerName), entity: textOf(entityName) });
    },
  };

  return async (method: string, data: object): Promise<readonly unknown[]> => {
    const run: (...words: unknown[]) => unknown = (await loadMethod(folder, method)) as never;
    const answer = new Promise<readonly unknown[]>((resolve, reject) => {
      const callback = (error?: unknown, ...results: unknown[]) => (error ? reject(error) : resolve(results));
      const words = [[callback], [data, callback]][run.length - 1] ?? [data, logger, callback, { require: lendModule }];
      Promise.resolve(run(...words)).catch(reject);
    });
    return failWhenIdle(answer).catch((thrown: unknown) => {
      throw convertErrorObject(thrown);
    });
  };
};

const getPackagePath = ({ target }: TargetConfigs, { rePluginPath = '' }: ReConfig): string => {
  if (!target.pluginPath) throw new Error(`No server of ${target.name} can be read.`);
  return join(target.pluginPath, 'reverse_engineering', rePluginPath);
};

/** Plugins fail with errors, records, texts and a bare `true`. */
const convertErrorObject = (thrown: unknown): Error => {
  const said = typeof thrown === 'string' || isRecord(thrown) ? toPlainError(thrown) : { message: '' };
  return errorFromPlain({ ...said, message: textOf(said['errmsg']) || said.message || 'Reverse engineering error' });
};

export const describeApplication = ({ target, plugin }: TargetConfigs) => ({
  target: target.link,
  appTarget: target.link,
  pluginPath: target.pluginPath,
  appVersion: (createRequire(import.meta.url)('../../package.json') as { readonly version: string }).version,
  pluginVersion: plugin?.version,
  tempFolder: tmpdir(),
});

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
