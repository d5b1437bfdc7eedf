/*
 * Moves models between model files and Excel workbooks for two commands. Both open a window, hand
 * their thunks to its `perform`, and print through the output of the run. An export settles the
 * path and the chosen objects from the state of the window before it writes. An import first asks
 * the workbook for its target, because the model is opened or created with it, and saves the model
 * last.
 */
import { existsSync, statSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import { selectByNames } from '../../formats/scripts/commandChoices.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { toFileName } from '../../ui/lifecycle/saving/choosePathToSave.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { getWorkbookOptions } from '../../ui/workbooks/columnChoice.ts';
import { exportWorkbook } from '../../ui/workbooks/exportWorkbook.ts';
import { readWorkbookTarget } from '../../ui/workbooks/importWorkbook.ts';
import { validateFile, validateTarget } from './checks.ts';
import type { ForwengxlsxOptions } from './commands/forwengxlsx.ts';
import type { RevengxlsxOptions } from './commands/revengxlsx.ts';
import { completePath, prepareOwnPlace } from '../files/ownPlace.ts';
import type { CommandRun } from './defineCommand.ts';
import { importOrFail, printImport, summarizeFailures } from './importIntoModel.ts';
import { parseSelectedObjects } from './notations.ts';
import { limitYoungMemory } from './youngMemory.ts';

/** The body of `forwengxlsx`. */
export const exportByCommand = async (run: CommandRun<ForwengxlsxOptions>): Promise<void> => {
  const { options, output } = run;
  const window = await run.openWindow();
  limitYoungMemory();
  await window.openModel(options.model);
  if (options.updateExtDefs) {
    const { readAndUpdate, showGaps } = await import('../../ui/external/updateDefinitions.ts');
    const report = await window.perform(readAndUpdate());
    if (report) await window.perform(showGaps(report));
  }
  // Read only after the optional update above, so that the export gets the state which that left
  // behind.
  const model = window.getState().mainModel;
  const path = getWorkbookPath(options.path, model);
  // The typed path may lead through folders that don't exist yet. With `recursive`, an existing
  // folder is no error.
  await mkdir(dirname(path), { recursive: true });
  await window.perform(
    exportWorkbook({
      path,
      chosen: chooseObjects(model, run),
      options: getWorkbookOptions(window.getState()),
      fullPathTechnicalNames: options.fullPathTechnicalNames ?? false,
      resolvedDefinitions: options.resolvedDefinitions ?? false,
    }),
  );
  output.report('Model has been successfully exported.');
};

/**
 * A path counts as a folder if it ends with a separator, even before it exists, or if a folder is
 * there already. For a model named `shop`, `sheets/` gives `sheets/shop.xlsx`. Otherwise the
 * ending is added only if it is absent in any letter case, so `shop.XLSX` stays as it is.
 */
const getWorkbookPath = (typed: string, { modelName }: Model): string => {
  if (typed.endsWith(sep) || (existsSync(typed) && statSync(typed).isDirectory())) {
    const path = join(typed, `${toFileName(modelName)}.xlsx`);
    prepareOwnPlace(typed, path);
    return path;
  }
  return completePath(typed, /\.xlsx$/i.test(typed) ? '' : '.xlsx');
};

/**
 * Returns the ids to export, or undefined if nothing narrows the choice: no objects are selected
 * and relationships are wanted.
 */
const chooseObjects = (
  model: Model,
  { options, output }: CommandRun<ForwengxlsxOptions>,
): ReadonlySet<Id> | undefined => {
  const selected = parseSelectedObjects(options.selectedObjects);
  if (!selected && options.relationships) return undefined;

  const { buckets = [], collections = [], views = [], relationships = [], diagramViews = [] } = model;
  // Relationships are taken out before the names are looked up, so a name can't select one. Only
  // the option decides about them.
  const named = selected && selectByNames({ ...model, relationships: [] }, selected);
  if (named && named.missing.length > 0) output.warn(getText('FE_CLI___WARNING_NOT_FOUND', { names: named.missing }));
  // Names that aren't found cause just a warning as long as another one is. If none is found, the
  // command fails.
  if (named?.ids.size === 0) throw new Error(getText('FE_CLI___ERROR_NO_COLLECTIONS'));
  // A selected collection or view brings its bucket along, even if nobody named that. Objects that
  // aren't selected or have no bucket add nothing, since `flatMap` drops the empty array.
  const containerIds = [...collections, ...views].flatMap(({ id, bucketId }) => (named?.ids.has(id) && bucketId) || []);
  // The set removes repeated ids, such as a bucket that is named and also contains a selected
  // collection. Relationships are added all or not at all, whatever is selected, and diagram views
  // are included each time.
  return new Set([
    ...(named?.ids ?? [...buckets, ...collections, ...views].map(({ id }) => id)),
    ...containerIds,
    ...(options.relationships ? relationships : []).map(({ id }) => id),
    ...diagramViews.map(({ id }) => id),
  ]);
};

/** The body of `revengxlsx`. A workbook with a wrong cell leaves the model's file as it was. */
export const importByCommand = async ({
  options: { file, model },
  output,
  openWindow,
}: CommandRun<RevengxlsxOptions>): Promise<void> => {
  // Comes before the window is opened, so a path that fails the check costs no start of a window.
  const path = validateFile(file);
  const window = await openWindow();
  limitYoungMemory();
  const target = validateTarget(window.getState().targets, await window.perform(findTarget(path)));
  await window.openOrCreateModel({ path: model, target });
  // If this rejects, `saveModel` below is never reached.
  const report = await window.perform(importOrFail({ files: [{ path, format: 'excel' }] }));
  const isSaved = await window.saveModel();
  printImport(output, report, isSaved);
  output.report(getText('EXCEL_IMPORT___SCHEMA_IMPORTED'));
};

/** A file that can't be read is named, as it is in an import. */
const findTarget = (path: string): Thunk<Promise<string>> =>
  async function findTargetAction(dispatch) {
    try {
      return await dispatch(readWorkbookTarget(path));
    } catch (error) {
      // Other errors pass through unchanged. Only read failures are reworded with the path.
      if (!isReadFailure(error)) throw error;
      const failures = [{ path, format: 'excel', error: toPlainError(error) } as const];
      throw new Error(summarizeFailures({ warnings: [], failures }, 1));
    }
  };
