/*
 * Holds what the commands that import files have in common: the table of their options, the
 * description of one import, and the function that carries it out. The option tables are constants
 * checked against OptionDescriptions, and the type of a run is derived from them. A command passes
 * its run and a FileImport to importByCommand, which gets a worker going for the format and
 * dialect and meanwhile loads the module that does the import.
 */
import type { ImportFormat } from '../../formats/importing/formats.ts';
import type { ReadOptions } from '../../formats/reading/reader.ts';
import type { KindName } from '../../ui/importing/importKinds.ts';
import { withImportWorkerAhead } from '../processes/importWorker.ts';
import type { CommandRun, OptionDescriptions } from './defineCommand.ts';

/** The options of all commands that import files into a model. */
export const importOptions = {
  target: {
    kind: 'text',
    isRequired: true,
    description: 'COUCHBASE, DYNAMODB, JSON, MONGODB, VODARAVO, or the target of a plugin.',
  },
  file: { kind: 'list', description: 'What is read.' },
  files: { kind: 'list', description: 'The same as a list, separated by commas.' },
  model: { kind: 'path', isRequired: true, description: 'The model. It is created, or merged into where it exists.' },
  entityHandling: { kind: 'text', description: 'ERD for entities, as without this option, or DEFINITIONS.' },
  container: { kind: 'text', description: 'The container that gets all entities. It is created where it is missing.' },
  targetVersion: { kind: 'text', description: 'The version of the database that the model is for.' },
  conflictResolution: {
    kind: 'text',
    choices: ['merge', 'replace', 'keepBoth', 'cancel'],
    description:
      'For objects that the model has already. Without it, containers are merged and both entities kept. With replace, a container of the same name goes with all that is in it.',
  },
  update: {
    kind: 'flag',
    description: 'Merges into the objects that the model has, unless conflictResolution is given.',
  },
  namingConventions: {
    kind: 'text',
    choices: ['business', 'technical'],
    description: 'Which of their two names the file gives to objects. The other one follows it.',
  },
  isLineageEnabled: { kind: 'flag', description: 'Notes on every field where it came from.' },
  maxErdEntityBoxes: { kind: 'flag', description: 'Boxes show all their fields.' },
} as const satisfies OptionDescriptions;

/**
 * Kept apart from importOptions, so a command offers it only by adding it, and ImportRun doesn't
 * include it.
 */
export const normalizationOption = {
  normalization: { kind: 'flag', description: 'Nested objects become entities of their own.' },
} as const satisfies OptionDescriptions;

/**
 * What a command settles before the import starts. The run carries the typed options; this says
 * how the files are to be read.
 */
export interface FileImport {
  readonly kind: KindName;
  /** The name of the kind in messages, if it differs. */
  readonly reType?: string;
  /**
   * Used twice: importByCommand gives it to the worker ahead of time, and importIntoModel gets it
   * within the whole object.
   */
  readonly format: ImportFormat;
  /** The options of the reader, as they were typed. */
  readonly options: ReadOptions;
}

/**
 * Follows importOptions: a renamed option, or one that becomes required, changes this type, and
 * the compiler then finds the places that rely on it.
 */
export type ImportRun = CommandRun<typeof importOptions>;

/** Loads the import only when it runs: this way, the worker starts at once. */
export const importByCommand = (run: ImportRun, wanted: FileImport): Promise<void> =>
  withImportWorkerAhead({ format: wanted.format, dialect: wanted.options.dialect }, async () =>
    (await import('./importIntoModel.ts')).importIntoModel(run, wanted),
  );
