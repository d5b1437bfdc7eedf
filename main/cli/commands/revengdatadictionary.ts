/*
 * Declares the options for reading a domain of a data dictionary into a model, and passes the run
 * to `readByCommand`. They are put together from the common import options, those of the
 * connection and a few of its own.
 */
import { connectionOptions } from '../connectionOfCommand.ts';
import { defineCommand } from '../defineCommand.ts';
import { importOptions } from '../importing.ts';

/**
 * The source is a domain and not a file, so the options about files are taken out. Options added
 * to `importOptions` later appear here by themselves.
 */
const { file: _file, files: _files, entityHandling: _entityHandling, ...modelOptions } = importOptions;

const options = {
  ...modelOptions,
  ...connectionOptions,
  dataDictionaryResource: {
    kind: 'text',
    isRequired: true,
    description: 'The domain: its name, or "Community / Domain" where several have that.',
  },
  distribution: {
    kind: 'flag',
    description:
      'Boxes are arranged by their relationships, as without this option. With false they stand in plain rows.',
  },
  fieldOrder: { kind: 'word', description: 'With alpha, fields stand by name; otherwise as the dictionary has them.' },
} as const;

export type RevengDictionaryOptions = typeof options;

export const command = defineCommand({
  description: 'Reverse-engineers a domain of a data dictionary into a model.',
  options,
  // Loaded only here, so that the help answers at once.
  run: async (run) => (await import('../dataDictionary.ts')).readByCommand(run),
});
