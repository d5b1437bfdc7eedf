import type { ScriptKind } from '../../config/registry/scriptKind.ts';
import { ownValue } from '../../model/objects.ts';
import type { ScriptWriter } from '../writing/writer.ts';
import { scriptKinds } from './kindTable.ts';

type WriterOfKind = (kind: ScriptKind) => Promise<ScriptWriter>;

/** Finds a writer by the key of a kind, or by the keyword of a format that a plugin leaves to the application. */
export const findWriter = (key: string): WriterOfKind | undefined =>
  ownValue(scriptKinds, key)?.writer ?? ownValue(otherWriters, key);

/** Writers for the scripts that a plugin describes, and for single formats, which aren't kinds of the application. */
const otherWriters: Readonly<Record<string, WriterOfKind>> = {
  TargetScript: async (kind) => (await import('./plugins/pluginWriter.ts')).createPluginWriter(kind),
  'Open Exchange': async () => (await import('../archimate/archimateWriters.ts')).openExchangeWriter,
  pulsarSchemaRegistry: async () => (await import('../schemaRegistries/registryWriters.ts')).pulsarWriter,
};
