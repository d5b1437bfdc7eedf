/*
 * Describes schemas for dbt with the help that a plugin offers. The plugin's file is imported if
 * it exists, its export is resolved to a provider, and `createDbtProvider` combines that with the
 * dialect before `describeModels` reads the schemas.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { WrittenDialect } from '../../config/writtenDialect.ts';
import { createDbtProvider, type DbtProvider } from '../../formats/scripts/dbt/dbtProvider.ts';
import { describeModels, type DbtProperties } from '../../formats/scripts/dbt/describeModels.ts';
import { isRecord } from '../../model/objects.ts';
import { failToLoad } from './callPlugin.ts';
import { requireForPlugin } from './modulesForPlugins.ts';

export interface DbtRequest {
  readonly schemas: readonly string[];
  /** The dialect of the types, if the application writes it. */
  readonly dialect?: WrittenDialect | undefined;
}

/** Uses the export of `forward_engineering/dbtProvider.js`: the provider, or a function that creates it. */
export const describeDbtModels = async (
  pluginPath: string,
  { schemas, dialect }: DbtRequest,
): Promise<DbtProperties> => {
  const file = join(pluginPath, 'forward_engineering/dbtProvider.js');
  const loaded: { readonly default?: unknown } = existsSync(file)
    ? await import(pathToFileURL(file).href).catch(failToLoad(file))
    : {};
  // A module without a default export is taken itself as the provider. A function is called with
  // the application's `require` and may be async; anything that isn't an object counts as no help,
  // just like a missing file.
  const exported = loaded.default ?? loaded;
  const provider: unknown = typeof exported === 'function' ? await exported({ require: requireForPlugin }) : exported;
  const own = isRecord(provider) ? (provider as Partial<DbtProvider>) : {};
  return describeModels(createDbtProvider(own, dialect), schemas);
};
