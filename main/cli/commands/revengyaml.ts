/*
 * Imports YAML through the same `jsonSchema` kind that JSON files use; `reType` and `format` tell
 * the two apart.
 */
import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions, normalizationOption } from '../importing.ts';

export const command = defineCommand({
  description: 'Reverse-engineers YAML documents or schemas into a model.',
  options: { ...importOptions, ...normalizationOption },
  run: (run) =>
    importByCommand(run, {
      kind: 'jsonSchema',
      reType: 'yaml',
      format: 'yaml',
      options: { normalization: run.options.normalization },
    }),
});
