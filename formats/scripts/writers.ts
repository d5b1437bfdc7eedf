import type { ScriptKind } from '../../config/registry/scriptKind.ts';
import type { ScriptWriter } from './writer.ts';

/**
 * The writer of each kind of script, by the key that the kind has in `config/registry/scriptKinds.ts`; and of each
 * format that a plugin leaves to the application, by its keyword. Each is loaded when it is first needed.
 */
export const writers: Readonly<Record<string, (kind: ScriptKind) => Promise<ScriptWriter>>> = {
  'JSON Schema': async () => (await import('./schemaWriters.ts')).jsonSchemaWriter,
  'YAML Schema': async () => (await import('./schemaWriters.ts')).yamlSchemaWriter,
  'JSON Document': async () => (await import('./sampleWriters.ts')).jsonDocumentWriter,
  'YAML Data': async () => (await import('./sampleWriters.ts')).yamlDocumentWriter,
  TargetScript: async (kind) => (await import('./plugins/pluginWriter.ts')).createPluginWriter(kind),
};
