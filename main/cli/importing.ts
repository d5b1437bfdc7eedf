import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import { describeFailures, describeSkipped, describeWarning } from '../../formats/importing/describeImport.ts';
import type { ImportFormat } from '../../formats/importing/formats.ts';
import type { ReadOptions } from '../../formats/importing/reader.ts';
import { isNormalizedByDefault } from '../../ui/importing/importForm.ts';
import { canImport, getFormat, type KindName } from '../../ui/importing/importKinds.ts';
import { runImport, type ImportReport, type ImportRequest } from '../../ui/importing/runImport.ts';
import { modelPropertiesChanged } from '../../ui/store/mainModel.ts';
import type { Thunk } from '../../ui/store/store.ts';
import {
  validateEntityHandling,
  validateFile,
  validateNormalization,
  validateTarget,
  validateTargetVersion,
} from './checks.ts';
import type { CommandRun, OptionDescriptions } from './defineCommand.ts';
import { errors } from './errors.ts';
import { parseFileList } from './notations.ts';

/** What all commands have that make a model of files. */
export const importOptions = {
  target: { kind: 'text', isRequired: true, description: 'The target of the model, such as MONGODB.' },
  file: { kind: 'list', description: 'What is read. May be given several times.' },
  files: { kind: 'list', description: 'The same as a list, separated by commas.' },
  model: { kind: 'path', isRequired: true, description: 'The model. It is created, or merged into where it exists.' },
  entityHandling: { kind: 'text', description: 'ERD for entities, as without this option, or DEFINITIONS.' },
  container: { kind: 'text', description: 'The container that gets all entities. It is created where it is missing.' },
  targetVersion: { kind: 'text', description: 'The version of the database that the model is for.' },
  conflictResolution: {
    kind: 'text',
    choices: ['merge', 'replace', 'keepBoth', 'cancel'],
    description: 'For objects that the model has already. Without it, containers are merged and both entities kept.',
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

export const normalizationOption = {
  normalization: { kind: 'flag', description: 'Nested objects become entities of their own.' },
} as const satisfies OptionDescriptions;

interface FileImport {
  readonly kind: KindName;
  /** What the kind is called in messages, where that is another word. */
  readonly reType?: string;
  /** Of all files, whatever they end in. */
  readonly format?: ImportFormat;
  readonly getOptions?: (target: TargetConfigs) => ReadOptions;
  readonly normalization?: boolean | undefined;
}

/** More than these would bury the result. */
const printedWarnings = 20;

/** Checks the arguments, imports and saves. A file that fails leaves the model's file as it was. */
export const importByCommand = async (
  { options, output, openWindow }: CommandRun<typeof importOptions>,
  { kind, reType = kind, format, getOptions, normalization: typed }: FileImport,
): Promise<void> => {
  const paths = parseFileList(options.file ?? options.files);
  if (paths.length === 0) throw new Error(errors.NO_FILE_SPECIFIED);

  const window = await openWindow();
  const target = validateTarget(window.getState().targets, options.target);
  const files = paths.map((path) => ({ path: validateFile(path), format: format ?? getFormat(kind, path) }));
  const destinations = canImport(target, kind) ? (['ERD', 'DEFINITIONS'] as const) : [];
  const entityHandling = validateEntityHandling({ target, reType, destinations, typed: options.entityHandling });
  const normalization = validateNormalization({ typed, byDefault: isNormalizedByDefault(target), entityHandling });
  const targetVersion = validateTargetVersion(target, options.targetVersion);
  const readOptions = getOptions?.(target);

  await window.openOrCreateModel({ path: options.model, target, targetVersion });
  if (targetVersion) window.dispatch(modelPropertiesChanged({ dbVersion: targetVersion }));
  const { imported, warnings } = await window.perform(
    importOrFail({
      files,
      options: { destination: entityHandling === 'ERD' ? 'entity' : 'model_definition', normalization, ...readOptions },
      container: options.container,
      strategy: options.conflictResolution ?? (options.update ? 'merge' : undefined),
      namesAre: options.namingConventions,
      isLineageEnabled: options.isLineageEnabled,
    }),
  );
  await window.saveModel();

  for (const warning of warnings.slice(0, printedWarnings)) output.warn(describeWarning(warning));
  const count = warnings.length - printedWarnings;
  if (count > 0) output.warn(getText(undefined, 'IMPORT___MORE_WARNINGS', { count }));
  output.report(
    [imported, describeSkipped(warnings), '', 'Model saved.'].filter((line) => line !== undefined).join('\n'),
  );
};

const importOrFail = (request: ImportRequest): Thunk<Promise<ImportReport>> =>
  async function importOrFailAction(dispatch) {
    const report = await dispatch(runImport({ ...request, isAllOrNothing: true }));
    if (!report) throw new Error(errors.IMPORT_CANCELLED);
    if (report.failures.length === 0) return report;

    const { title, message } = describeFailures(report.failures, request.files.length);
    throw new Error(`${title}: ${message}`);
  };
