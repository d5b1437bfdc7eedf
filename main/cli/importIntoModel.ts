/*
 * Imports files into a model, and provides the steps that the cloud and instance commands share
 * with it. A request is put together from the common options, run so that a useless result becomes
 * an error, and its report is printed after the model was saved. Changing the target's version is
 * a separate step, because each command places it differently around the import.
 */
import { jsonTarget } from '../../config/builtInTargets.ts';
import { getText } from '../../config/texts/getText.ts';
import {
  describeFailures,
  describeWarning,
  listNotes,
  shortenWarning,
} from '../../formats/importing/describeImport.ts';
import type { ImportFormat } from '../../formats/importing/formats.ts';
import { describeLosses } from '../../formats/reading/describeLosses.ts';
import { describeLostValues } from '../../modelling/adapters/lostValues.ts';
import { isNormalizedByDefault } from '../../ui/importing/importForm.ts';
import { canImport, getFormat } from '../../ui/importing/importKinds.ts';
import { runImport, type ImportReport, type ImportRequest } from '../../ui/importing/runImport.ts';
import type { Thunk } from '../../ui/store/store.ts';
import {
  validateEntityHandling,
  validateFile,
  validateNormalization,
  validateTarget,
  validateTargetVersion,
} from './checks.ts';
import { errors } from './errors.ts';
import type { FileImport, ImportRun } from './importing.ts';
import { parseFileList } from './notations.ts';
import { limitYoungMemory } from './youngMemory.ts';

/** More warnings than these would hide the result. */
const printedWarnings = 20;

/**
 * Checks the arguments, imports and saves. Readable files are imported even if others fail, and then the command fails.
 */
export const importIntoModel = async (
  { options, output, openWindow }: ImportRun,
  { kind, reType = kind, format, options: readOptions }: FileImport,
): Promise<void> => {
  // Both spellings of the option are joined into one list, those of --file first.
  const paths = parseFileList([...(options.file ?? []), ...(options.files ?? [])]);
  if (paths.length === 0) throw new Error(errors.NO_FILE_SPECIFIED);

  const window = await openWindow(options.target);
  const target = validateTarget(window.getState().targets, options.target);
  // The format "n1ql" is only provisional: a file recognized as SQL is read as "ddl". For "json"
  // the kind and the path decide, and other formats stay as they are.
  const findFormat = async (path: string): Promise<ImportFormat> => {
    if (format === 'n1ql' && (await (await import('./isSqlFile.ts')).isSqlFile(path))) return 'ddl';
    return format === 'json' ? getFormat(kind, path) : format;
  };
  // All paths are checked before the model is opened, and one invalid path ends the command.
  const files = await Promise.all(
    paths.map(async (path) => ({ path: validateFile(path), format: await findFormat(path) })),
  );
  // A target that can't import this kind offers no destinations, which the next check has to know.
  const destinations = canImport(target, kind) ? (['ERD', 'DEFINITIONS'] as const) : [];
  const entityHandling = validateEntityHandling({ target, reType, destinations, typed: options.entityHandling });
  const typed = readOptions.normalization;
  const normalization = validateNormalization({ typed, byDefault: isNormalizedByDefault(target), entityHandling });
  const targetVersion = validateTargetVersion(target, options.targetVersion);

  const isNew = await window.openOrCreateModel({ path: options.model, target, targetVersion });
  const { dbVersion: version = '' } = window.getState().mainModel;
  // An existing model of the JSON target keeps its version when JSON files are imported. A
  // different typed version then leads to a warning instead of a conversion.
  const keepsVersion = format === 'json' && target.target.link === jsonTarget.target.link && !isNew;
  if (targetVersion && !keepsVersion) await window.perform(changeVersion(targetVersion));
  else if (targetVersion && targetVersion !== version) output.warn(getText('IMPORT___VERSION_KEPT', { version }));
  limitYoungMemory();
  const report = await window.perform(
    importOrFail({
      files,
      options: { ...readOptions, destination: entityHandling === 'ERD' ? 'entity' : 'model_definition', normalization },
      ...getCommonRequest(options),
      isAllOrNothing: false,
    }),
  );
  // Saving comes before the error for failed files, so the readable ones are kept although the
  // command fails.
  const isSaved = await window.saveModel();
  printImport(output, report, isSaved);
  if (report.failures.length > 0) throw new Error(summarizeFailures(report, files.length));
};

/**
 * Translates the options that all import commands have. An explicit --conflictResolution wins over
 * --update, which means "merge"; with neither, the strategy is left undefined.
 */
export const getCommonRequest = (
  options: Omit<ImportRun['options'], 'file' | 'files' | 'entityHandling'>,
): Omit<ImportRequest, 'files'> => ({
  container: options.container,
  strategy: options.conflictResolution ?? (options.update ? 'merge' : undefined),
  namesAre: options.namingConventions,
  isLineageEnabled: options.isLineageEnabled,
  enableMaxExpandErdEntityBoxes: options.maxErdEntityBoxes,
});

export const printImport = (
  output: ImportRun['output'],
  { imported, gone = [], warnings }: ImportReport,
  isSaved: boolean,
): void => {
  const notes = listNotes(warnings);
  for (const note of notes.slice(0, printedWarnings)) output.warn(describeWarning(shortenWarning(note)));
  // With 27 notes, 20 are printed and 7 are counted in a last line. With 20 or fewer the count
  // isn't positive, and the line is omitted.
  const count = notes.length - printedWarnings;
  if (count > 0) output.warn(getText('IMPORT___MORE_WARNINGS', { count }));
  // Uses all warnings, not the shortened list, so no loss is hidden by the limit above.
  const losses = describeLosses(warnings);
  // The filter removes only undefined, as when nothing was imported. The empty text stays and
  // separates "Model saved." from the rest.
  output.report(
    [imported, ...losses, ...(isSaved ? ['', 'Model saved.'] : [])].filter((line) => line !== undefined).join('\n'),
    [...gone, ...losses],
  );
};

/**
 * Changes the target's version, and converts the present content of the model as the window does. That asks first, and a
 * command names what is gone.
 */
export const changeVersion = (version: string): Thunk<Promise<void>> =>
  async function changeVersionAction(dispatch, getState, { host: { unattended } }) {
    // Kept from before the change, because the lost values are found by comparing both states.
    const before = getState().mainModel;
    // Nothing is converted if the version is the same, and the editing code isn't even loaded.
    if (before.dbVersion === version) return;

    const { changeAndAdaptModel } = await import('../../ui/editing/items/changeSchemaDraft.ts');
    const change = { selected: { category: 'model', path: [] }, fieldKeyword: 'dbVersion', value: version } as const;
    dispatch(changeAndAdaptModel(change));
    const lost = describeLostValues(before, getState().mainModel);
    if (lost) unattended?.warn(lost);
  };

/**
 * Imports all files or none, unless the request allows to leave out failed ones. It never does when imported objects
 * replace those of the model: details that only the failed file has would be lost.
 */
export const importOrFail = (request: ImportRequest): Thunk<Promise<ImportReport>> =>
  async function importOrFailAction(dispatch) {
    // Failed files are left out only if the caller passes false and the strategy isn't "replace".
    // A caller that says nothing gets all or nothing.
    const isAllOrNothing = (request.isAllOrNothing ?? true) || request.strategy === 'replace';
    const report = await dispatch(runImport({ ...request, isAllOrNothing }));
    if (!report) throw new Error(errors.IMPORT_CANCELLED);
    // A report can come back with failures if something was imported. Callers that allow this have
    // to look at the failures themselves.
    if (report.failures.length === 0 || report.imported !== undefined) return report;
    throw new Error(summarizeFailures(report, request.files.length));
  };

/**
 * Joins title and message into one line that serves as an error or as a warning.
 */
export const summarizeFailures = ({ failures }: ImportReport, fileCount: number): string => {
  const { title, message } = describeFailures(failures, fileCount);
  return `${title}: ${message}`;
};
