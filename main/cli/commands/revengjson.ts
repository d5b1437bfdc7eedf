import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions, normalizationOption } from '../importing.ts';

export const command = defineCommand({
  description: 'Reverse-engineers JSON Schema or JSON documents into a model.',
  options: {
    ...importOptions,
    ...normalizationOption,
    ndjson: { kind: 'flag', description: 'The files hold one document per line.' },
  },
  run: (run) => {
    const { normalization, ndjson } = run.options;
    return importByCommand(run, { kind: 'jsonSchema', format: 'json', options: { normalization, ndjson } });
  },
});
