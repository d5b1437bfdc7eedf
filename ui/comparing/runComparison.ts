import { createBreather, inSlices } from '../../common/breathe.ts';
import { getText } from '../../config/texts/getText.ts';
import { getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import type { Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { changeAllDifferences } from '../../compare/visual/decisions.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { reportError } from '../frame/errors/reportError.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedSides } from './comparedFile.ts';
import { comparisonDialog } from './comparisonDialog.ts';
import {
  comparedFileChanged,
  comparisonClosed,
  comparisonOpened,
  fileShown,
  getShownFile,
  type ComparisonControls,
  type ComparisonRequest,
  type ShownFile,
} from './comparing.ts';

/** Compares the first file, and shows the window until it is closed. Tells whether there was anything to show. */
export const openComparison = (request: ComparisonRequest): Thunk<Promise<boolean>> =>
  async function openComparisonAction(dispatch) {
    dispatch(comparisonOpened(request));
    try {
      const isReady = await dispatch(showFile(request.fileIndex ?? 0));
      if (isReady) await dispatch(openDialog(comparisonDialog, {}));
      return isReady;
    } finally {
      dispatch(comparisonClosed());
    }
  };

/** One that was looked at before comes back as it was left. */
export const showFile = (index: number): Thunk<Promise<boolean>> =>
  async function showFileAction(dispatch, getState) {
    const { request, files } = getState().comparing;
    const known = files.has(index) ? undefined : await dispatch(request?.files[index]?.read ?? nothing);
    if (!files.has(index) && !known) return false;

    const file = known && (await dispatch(createShownFile(known)));
    if (known && !file) return false;
    dispatch(fileShown({ index, ...(file && { file }) }));
    return true;
  };

const nothing: Thunk<Promise<undefined>> = () => Promise.resolve(undefined);

const createShownFile = (sides: ComparedSides): Thunk<Promise<ShownFile | undefined>> =>
  async function createShownFileAction(dispatch, getState) {
    const { matching = chooseMatching(sides), isReview = false } = getState().comparing.request ?? {};
    const controls: ComparisonControls = { matching, ignoreExtraProperties: false };
    const compared = await dispatch(compareSides(sides, controls));
    if (!compared) return undefined;
    const { comparison } = compared;
    const decisions: Decisions =
      comparison && isReview ? changeAllDifferences(comparison, new Map(), false, 'deleted') : new Map();
    return {
      sides,
      controls,
      ...(comparison && { comparison }),
      decisions,
      startingDecisions: decisions,
      filter: 'differences',
      folds: new Map(),
      currentKey: comparison?.differences[0]?.key,
    };
  };

/** Two models that were made apart share no ids. Matched by them, everything would be different. */
const chooseMatching = ({ left, right }: ComparedSides): ComparisonControls['matching'] => {
  const known = new Set(left.document?.model.collections?.map(({ id }) => id));
  const others = right.document?.model.collections ?? [];
  return known.size === 0 || others.length === 0 || others.some(({ id }) => known.has(id)) ? 'id' : 'businessName';
};

interface Compared {
  /** Absent where a side is no model. */
  readonly comparison?: Comparison;
}

/** Nothing when the person cancelled, or was told why not. */
const compareSides = (sides: ComparedSides, controls: ComparisonControls): Thunk<Promise<Compared | undefined>> =>
  async function compareSidesAction(dispatch, getState) {
    const [left, right] = [sides.left.document, sides.right.document];
    if (!left || !right) return {};

    const target = getConfigsByTarget(getState().targets, left.model.appTarget);
    if (!target || right.model.appTarget !== left.model.appTarget) {
      await dispatch(refuse(getText(undefined, 'MODAL_WINDOW___NOT_IDENTICAL_MODELS_IN_COMPARISON')));
      return undefined;
    }
    const options = { ...controls, ...(sides.conflictIds && { guidsToTreatAsGitConflicts: sides.conflictIds }) };
    const message = getText(undefined, 'COMPARING___IS_COMPARING', {
      left: sides.left.title,
      right: sides.right.title,
    });
    try {
      const comparison = await dispatch(
        runLong({ title, message }, ({ signal }) =>
          inSlices(compareModelObjects({ target, left, right, options }), createBreather(signal)),
        ),
      );
      return comparison && { comparison };
    } catch (error) {
      await dispatch(reportError(error, title));
      return undefined;
    }
  };

const title = getText(undefined, 'WELCOME_PAGE___COMPARE_AND_MERGE_MODELS');

const refuse = (message: string) =>
  showMessageBox({ type: 'error', title, message, buttons: { close: getText(undefined, 'MODAL_WINDOW___CLOSE') } });

/** The decisions stay, for the objects that are found again. */
const compareAgain = (change: Partial<Pick<ShownFile, 'sides' | 'controls' | 'decisions'>>): Thunk<Promise<void>> =>
  async function compareAgainAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (!file) return;
    const { sides, controls } = { ...file, ...change };
    const compared = await dispatch(compareSides(sides, controls));
    if (!compared) return;
    const { differences = [] } = compared.comparison ?? {};
    const isThere = differences.some(({ key }) => key === file.currentKey);
    dispatch(comparedFileChanged({ ...change, ...compared, ...(!isThere && { currentKey: differences[0]?.key }) }));
  };

export const changeControls = (change: Partial<ComparisonControls>): Thunk<Promise<void>> =>
  async function changeControlsAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (file) await dispatch(compareAgain({ controls: { ...file.controls, ...change } }));
  };

/** Each decision goes along, so what is merged stays as it was. */
export const swapModels: Thunk<Promise<void>> = async function swapModelsAction(dispatch, getState) {
  const { sides } = getShownFile(getState()) ?? {};
  if (sides) await dispatch(compareAgain({ sides: { ...sides, left: sides.right, right: sides.left } }));
};

export const reloadModels: Thunk<Promise<void>> = async function reloadModelsAction(dispatch, getState) {
  const { request, fileIndex } = getState().comparing;
  const sides = await dispatch(request?.files[fileIndex]?.read ?? nothing);
  if (sides) await dispatch(compareAgain({ sides }));
};
