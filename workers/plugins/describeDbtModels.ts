import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { createDbtProvider, type DbtProvider } from '../../formats/scripts/dbt/dbtProvider.ts';
import { describeModels, type DbtProperties } from '../../formats/scripts/dbt/describeModels.ts';
import { isRecord } from '../../model/objects.ts';
import { failToLoad } from './callPlugin.ts';
import { requireForPlugin } from './modulesForPlugins.ts';

export interface DbtRequest {
  readonly schemas: readonly string[];
}

/** Uses the export of `forward_engineering/dbtProvider.js`: the provider, or a function that creates it. */
export const describeDbtModels = async (pluginPath: string, { schemas }: DbtRequest): Promise<DbtProperties> => {
  const file = join(pluginPath, 'forward_engineering/dbtProvider.js');
  const loaded: { readonly default?: unknown } = existsSync(file)
    ? await import(pathToFileURL(file).href).catch(failToLoad(file))
    : {};
  const exported = loaded.default ?? loaded;
  const provider: unknown = typeof exported === 'function' ? await exported({ require: requireForPlugin }) : exported;
  return describeModels(createDbtProvider(isRecord(provider) ? (provider as Partial<DbtProvider>) : {}), schemas);
};
