/*
 * Compares two models, each from a file or from a git commit, and writes the differences as a
 * delta model, the two merged as one model, or both. The sources are read first, then the output
 * paths and the targets are checked, and only then does the comparison run. Its result feeds both
 * outputs. Reading, path checks and saving go through the command's window, which also supplies
 * the known targets.
 */
import { existsSync } from 'node:fs';
import { dirname, relative } from 'node:path';
import { createBreather, inSlices, type Sliced } from '../../common/breathe.ts';
import { errorFromPlain, toPlainError } from '../../common/messages/plainError.ts';
import { createMergedModel } from '../../compare/delta/createMergedModel.ts';
import { findChanges } from '../../compare/delta/findChanges.ts';
import { determineMatching } from '../../compare/visual/alignIds.ts';
import type { ComparedRow, Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { changeAllDifferences, takeSide, withLeftOut } from '../../compare/visual/decisions.ts';
import { compareVersions } from '../../compare/merging/compareVersions.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { getText } from '../../config/texts/getText.ts';
import { isOneDelta } from '../../formats/delta/delta.ts';
import { writeDelta } from '../../formats/delta/writeDelta.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import type { Document } from '../../model/document.ts';
import { showLostItems } from '../../ui/lifecycle/opening/showLostItems.ts';
import { addModelExtension } from '../../ui/lifecycle/saving/modelExtension.ts';
import { saveProjectFromModel, wouldModelReplace } from '../../ui/lifecycle/saving/saveGivenModel.ts';
import { explainSavingFailure } from '../../ui/frame/dialogs/files/explainSavingFailure.ts';
import { readFileOfModel } from '../../ui/lifecycle/withoutQuestions.ts';
import { readText } from '../git/fileTexts.ts';
import { openRepository } from '../git/repository.ts';
import type { CompmodOptions } from './commands/compmod.ts';
import type { CommandWindow } from './commandWindow.ts';
import type { CommandRun } from './defineCommand.ts';
import { errors } from './errors.ts';
import { isModelFromCommit, parseModelFromCliArg, resolveCliPath } from './notations.ts';

/** Runs `compmod`. Files are only written after the comparison has succeeded. */
export const compareModels = async (run: CommandRun<CompmodOptions>): Promise<void> => {
  try {
    await writeDifferences(run);
  } catch (error) {
    // The title here is a default: one that the plain error carries replaces it.
    throw errorFromPlain({ title: 'An error has occurred: ', ...toPlainError(error) });
  }
};

const writeDifferences = async ({ options, output, openWindow }: CommandRun<CompmodOptions>): Promise<void> => {
  const { deltaModel, targetModel, ignoreGUIDs, ignoreExtraProperties, ignoreOrder } = options;
  // Checked before the window opens, as the comparison would have no output.
  if (!deltaModel && !targetModel) throw new Error(errors.NOTHING_TO_WRITE);
  const sources = [findSource(options.model1), findSource(options.model2)] as const;
  const window = await openWindow();
  const { document: left, path: leftPath } = await readModel(window, sources[0]);
  const { document: right, path: rightPath } = await readModel(window, sources[1]);
  const paths = [leftPath, rightPath];
  // Uses the path with its extension, so that the delta is compared with the name the merged model
  // gets.
  const mergedPath = targetModel && addModelExtension(targetModel, window.getState().options);
  // The delta may replace neither a source nor the merged model. The merged path is undefined
  // without a target model.
  if (deltaModel) await refuseToReplace(window, deltaModel, [...paths, mergedPath]);
  if (targetModel) await refuseToReplace(window, targetModel, paths);

  const target = getConfigsByTarget(window.getState().targets, right.model.appTarget);
  // Both models must have the same target, and it must be a known one.
  if (!target || left.model.appTarget !== right.model.appTarget) throw new Error(errors.DIFFERENT_TARGETS);
  if (isOneDelta(left.model, right.model)) throw new Error(getText('COMPARING___IS_DELTA'));

  output.showProgress('Comparing');
  // Models that were created separately have different ids: matched by those, the merged model would contain every
  // table twice, or none.
  const matching = options.matchingType ?? (ignoreGUIDs ? 'businessName' : determineMatching(left.model, right.model));
  // A matching type that was named goes straight to `compareModelObjects`. Otherwise
  // `compareVersions` is used, with business names under `ignoreGUIDs` or else the matching that
  // the two models suggest.
  const compare = options.matchingType ? compareModelObjects : compareVersions;
  const comparison = await run(
    compare({
      target,
      left,
      right,
      options: { matching, ignoreExtraProperties: ignoreExtraProperties === true },
    }),
  );
  // With `ignoreOrder`, a row that is only `moved` doesn't count as a difference, while one that
  // is `moved` and something else does.
  const isOther = ({ types }: ComparedRow): boolean => !ignoreOrder || types.some((type) => type !== 'moved');
  // This is just a message: the files asked for are still written.
  if (!comparison.differences.some(isOther)) output.report('The models have the same content.');
  if (deltaModel) {
    // Deltas get the name of their file. With a common name, the script of one would replace another's.
    const delta = writeDelta(findChanges(comparison, { ignoreOrder }));
    await save(window, { document: delta, path: deltaModel, failure: 'Error writing diff model to file' });
    output.reportStep('Diff model has been successfully generated.');
  }
  if (targetModel) {
    const { forceResolution, mergeDeletesAsDeactivated: keepsDeleted } = options;
    // A forced resolution merges by decisions: none for `merge`, and the left versions for any
    // other value. Without one, `createMergedModel` builds the result, and only there does
    // `mergeDeletesAsDeactivated` have an effect.
    const merged = await run(
      forceResolution
        ? mergeModels(comparison, forceResolution === 'merge' ? new Map() : keepLeftVersions(comparison))
        : createMergedModel(comparison, { keepsDeleted }),
    );
    await save(window, {
      document: merged,
      path: targetModel,
      name: merged.model.modelName,
      failure: 'Error writing merged model to file',
    });
    output.reportStep('Merged model has been successfully generated.');
  }
};

/** Creates decisions that keep the left version of all items that both models have. */
const keepLeftVersions = (comparison: Comparison): Decisions =>
  changeAllDifferences(comparison, takeSide(withLeftOut(comparison), 'left'), false, 'deleted');

/**
 * Runs the sliced work of comparing and merging to its end, with a new breather for each call.
 */
const run = <Result>(work: Sliced<Result>): Promise<Result> => inSlices(work, createBreather());

/**
 * Throws when writing to the path would replace one of the other models. Undefined entries are
 * allowed among them.
 */
const refuseToReplace = async (window: CommandWindow, path: string, others: readonly (string | undefined)[]) => {
  if (await window.perform(wouldModelReplace(path, others))) throw new Error(`${errors.WOULD_REPLACE_MODEL}${path}`);
};

interface Source {
  readonly modelPath: string;
  /** The commit that has the file. Undefined for the file as it is now. */
  readonly commitRef?: string;
}

/**
 * A typed commit reference is parsed into a commit and a path. Anything else is a plain path,
 * resolved as the command line has it.
 */
const findSource = (typed: string): Source =>
  isModelFromCommit(typed) ? parseModelFromCliArg(typed) : { modelPath: resolveCliPath(typed) };

/**
 * Returns the document with its path, which the checks against replacing need. A version from a
 * commit returns the path of the model's file too, so that file is protected as well.
 */
const readModel = async (
  window: CommandWindow,
  { modelPath, commitRef }: Source,
): Promise<{ readonly document: Document; readonly path: string }> => {
  if (commitRef === undefined) return window.perform(readFileOfModel(modelPath));

  const place = `${commitRef}:${modelPath}`;
  // The repository is opened at a folder that exists, and the file is named relative to it. If
  // "/work/shop/models" is gone, "/work/shop/models/a.json" is read as "./models/a.json" from
  // "/work/shop". Backslashes become slashes, as git expects.
  const folder = findFolderAbove(modelPath);
  const text = await readText(openRepository(folder), {
    sources: [commitRef],
    filePath: `./${relative(folder, modelPath).replaceAll('\\', '/')}`,
  }).catch((error: Error) => {
    // Only the failure to find a repository gets a message of its own. Other errors pass
    // unchanged.
    throw /not a git repository/i.test(error.message) ? new Error(errors.NO_REPOSITORY + modelPath) : error;
  });
  // No text means that the commit doesn't have the file, which is different from a failed reading.
  if (text === undefined) throw new Error(`${errors.NOT_IN_COMMIT}${place}`);
  const reading = readModelFile(text, window.getState().targets);
  if (reading.kind !== 'document') throw new Error(`${reading.message}\n${place}`);
  // Items that were lost in reading are shown, but the document is still used.
  await window.perform(showLostItems({ lost: reading.lost, file: place }));
  return { document: reading.document, path: modelPath };
};

/** Finds the nearest existing folder, since the model's folder in an old commit may be gone. */
const findFolderAbove = (path: string): string => {
  const folder = dirname(path);
  // The root is its own parent, which ends the recursion even if no folder exists.
  return existsSync(folder) || folder === path ? folder : findFolderAbove(folder);
};

/**
 * What `save` needs for one output file. The delta is saved without a name, the merged model with
 * its own.
 */
interface Result {
  readonly document: Document;
  readonly path: string;
  /** The model's name. That of the file, when left out. */
  readonly name?: string;
  /** What is said first when the file can't be written. */
  readonly failure: string;
}

/**
 * Saves one document and turns a failure into an error that explains it and names the path.
 * `failure` becomes the title, and is kept out of what is passed on for saving.
 */
const save = async (window: CommandWindow, { failure, ...given }: Result): Promise<void> => {
  try {
    await window.dispatch(saveProjectFromModel({ ...given, chosen: 'file' }));
  } catch (error) {
    const message = `${explainSavingFailure(error, given.path)}\n${given.path}`;
    // The first error stays available as the cause.
    throw Object.assign(new Error(message, { cause: error }), { title: failure });
  }
};
