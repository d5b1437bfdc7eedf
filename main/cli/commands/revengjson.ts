/*
 * Imports JSON or Mongoose files, chosen by their extensions.
 */
import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions, normalizationOption } from '../importing.ts';

export const command = defineCommand({
  description: 'Reverse-engineers JSON Schema, JSON documents or Mongoose files into a model.',
  options: {
    ...importOptions,
    ...normalizationOption,
    ndjson: { kind: 'flag', description: 'The files hold one document per line.' },
  },
  run: (run) => {
    const { normalization, ndjson, file = [], files = [] } = run.options;
    // One path ending in .js, .cjs or .mjs makes the whole run a Mongoose import, without
    // normalization and ndjson. "a.json" doesn't match.
    const isMongoose = [...file, ...files].some((path) => /\.[cm]?js$/i.test(path));
    if (isMongoose) return importByCommand(run, { kind: 'mongoose', format: 'mongoose', options: {} });
    return importByCommand(run, { kind: 'jsonSchema', format: 'json', options: { normalization, ndjson } });
  },
});
