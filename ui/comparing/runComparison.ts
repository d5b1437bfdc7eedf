/*
 * Runs the comparison window from opening to closing, and each comparison made in it. showFile
 * reads the two sides, compares them and stores the result as a shown file, which later visits
 * reuse. Changing the controls, swapping and reloading go through compareAgain, which replaces the
 * comparison within that file and carries the decisions over. The person can go on working during
 * the awaits, so compareAgain reads the state again before it writes.
 */
import type { Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { determineMatching } from '../../compare/visual/alignIds.ts';
import { takeSide, withLeftOut } from '../../compare/visual/decisions.ts';
import { getText } from '../../config/texts/getText.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { reportError } from '../frame/errors/reportError.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedSides } from './comparedFile.ts';
import { type ComparedDocuments, compareSides } from './compareSides.ts';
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
import { comparisonDialog } from './comparisonDialog.ts';
import { otherSide, type Side } from './decide.ts';
import { showLostParts } from './lostParts.ts';
import { findLeftDecisions, removeLeftDecisions } from './unsavedDecisions.ts';
import { swapDecisions } from './swapDecisions.ts';

/** Compares the first file, and shows the window until it is closed. Tells whether there was anything to show. */
export const openComparison = (request: ComparisonRequest): Thunk<Promise<boolean>> =>
  async function openComparisonAction(dispatch) {
    // Has to come before showFile, which finds the files and the options of the request in the
    // state.
    dispatch(comparisonOpened(request));
    try {
      const isReady = await dispatch(showFile(request.fileIndex ?? 0));
      if (isReady) await dispatch(openDialog(comparisonDialog, {}));
      return isReady;
    } finally {
      // Runs after a failure too, and the comparison is closed even if the removal fails. The
      // removal goes first, while the comparison is still in the state.
      await dispatch(removeLeftDecisions).finally(() => dispatch(comparisonClosed()));
    }
  };

/** A file that was looked at before comes back as it was left. */
export const showFile = (index: number): Thunk<Promise<boolean>> =>
  async function showFileAction(dispatch, getState) {
    const isKnown = getState().comparing.files.has(index);
    const sides = isKnown ? undefined : await dispatch(readSides(index));
    const file = sides && (await dispatch(createShownFile(sides)));
    // An unknown file is missing if the request has none at this index, if reading gives nothing,
    // or if comparing gives nothing. Nothing has been stored by then, so the file before stays
    // shown.
    if (!isKnown && !file) return false;

    // For a known file only the index is passed, so its stored decisions and folds aren't
    // overwritten.
    dispatch(fileShown({ index, ...(file && { file }) }));
    return true;
  };

/** Goes to another file in the open window. If that can't be read, a message says so, and the file before stays. */
export const goToFile = (index: number): Thunk<Promise<void>> => orReport(showFile(index));

/**
 * Ends normally after a failure as well, so a caller can't tell from the promise whether the
 * operation worked.
 */
const orReport = (operation: Thunk<Promise<unknown>>): Thunk<Promise<void>> =>
  async function orReportAction(dispatch) {
    try {
      await dispatch(operation);
    } catch (error) {
      await dispatch(reportError(error, getText('MODAL_WINDOW___ERROR_OPENING_FILE')));
    }
  };

const readSides = (index: number): Thunk<Promise<ComparedSides | undefined>> =>
  async function readSidesAction(dispatch, getState) {
    const file = getState().comparing.request?.files[index];
    return file && (await dispatch(file.read));
  };

const createShownFile = (sides: ComparedSides): Thunk<Promise<ShownFile | undefined>> =>
  async function createShownFileAction(dispatch, getState) {
    const left = sides.left.document;
    const right = sides.right.document;
    // Used only if the request names no matching of its own. With a side missing there are no two
    // models to judge by, and it is 'id'.
    const fitting = left && right ? determineMatching(left.model, right.model) : 'id';
    const { matching = fitting, isReview = false, definitionIds, leftOut } = getState().comparing.request ?? {};
    const controls: ComparisonControls = { matching, ignoreExtraProperties: false };
    await dispatch(showLostParts(sides));
    const compared = await dispatch(compareSides(sides, controls));
    if (!compared) return undefined;

    const { comparison } = compared;
    const decisions = getStartingDecisions(compared, isReview && 'right');
    const found = comparison && (await dispatch(findLeftDecisions(comparison)));
    // Whoever solves conflicts looks for what waits for an answer, among all that doesn't.
    const conflict = comparison?.differences.find(({ isConflict }) => isConflict);
    // What was found from before is spread after decisions and can replace them, while
    // startingDecisions stays as computed. As long as both are the same object, compareAgain takes
    // the file as untouched, so a copy here would make it look decided.
    return {
      sides,
      controls,
      comparison,
      decisions,
      ...found,
      startingDecisions: decisions,
      proposals: decisions,
      filter: conflict ? 'conflicts' : 'differences',
      showsDeviations: definitionIds !== undefined,
      ...(leftOut && { leftOut }),
      folds: new Map(),
      currentKey: (conflict ?? comparison?.differences[0])?.key,
    };
  };

/** @param given the side of a review that is there already */
const getStartingDecisions = ({ comparison, decisions }: ComparedDocuments, given: Side | false): Decisions =>
  decisions ?? (comparison && given ? takeSide(withLeftOut(comparison), given) : new Map());

/** Compared anew, a file keeps the decisions about all objects that are found again. Tells whether that was possible. */
const compareAgain = (
  change: Partial<Pick<ShownFile, 'sides' | 'isSwapped' | 'kept' | 'oldSide'>>,
  takeAlong?: (decisions: Decisions, after: Comparison) => Decisions,
): Thunk<Promise<boolean>> =>
  async function compareAgainAction(dispatch, getState) {
    const before = getShownFile(getState());
    // Compares with the controls in the state, which is why changeControls stores the new ones
    // before it calls this.
    const compared = before && (await dispatch(compareSides(change.sides ?? before.sides, before.controls)));
    const left = compared?.comparison && (await dispatch(findLeftDecisions(compared.comparison)));
    if (!compared) return false;
    // Meanwhile the person may have gone on deciding, or to another file, or have asked for another comparison.
    const file = getShownFile(getState());
    // Told by identity: a result for sides or controls that have since been replaced is dropped.
    // With two quick ticks, the first comparison ends here and the second, which has both, is
    // written. It returns true, as nothing failed that would have to be undone.
    if (!file || file.sides !== before?.sides || file.controls !== before.controls) return true;

    const { comparison } = compared;
    const { differences = [] } = comparison ?? {};
    const isThere = differences.some(({ key }) => key === file.currentKey);
    const isUntouched = file.decisions === file.startingDecisions;
    const given = getState().comparing.request?.isReview === true && (file.isSwapped ? 'left' : 'right');
    const proposals = getStartingDecisions(compared, given);
    // An untouched file takes the new proposals; otherwise the decisions are those of the state
    // read after the wait, with what was decided meanwhile.
    const kept = isUntouched ? proposals : file.decisions;
    const decisions = takeAlong && comparison ? takeAlong(file.decisions, comparison) : kept;
    // An untouched file gets one object for decisions and startingDecisions, before any decisions
    // found from earlier are spread over them. The chosen row stays if its key is among the new
    // differences; otherwise the first difference is chosen, or none if the sides are equal.
    dispatch(
      comparedFileChanged({
        ...change,
        comparison,
        decisions,
        proposals,
        startingDecisions: isUntouched
          ? decisions
          : takeAlong
            ? pickUndecided(file, decisions)
            : file.startingDecisions,
        ...(!isThere && { currentKey: differences[0]?.key }),
        ...(isUntouched && left),
      }),
    );
    return true;
  };

/** Only the decisions that the person hasn't made: exchanging the sides writes all of them anew. */
const pickUndecided = (before: ShownFile, exchanged: Decisions): Decisions =>
  new Map([...exchanged].filter(([key]) => before.decisions.get(key) === before.startingDecisions.get(key)));

export const changeControls = (change: Partial<ComparisonControls>): Thunk<Promise<void>> =>
  async function changeControlsAction(dispatch, getState) {
    const before = getShownFile(getState())?.controls;
    if (!before) return;
    // At once, so that the next tick is added to this one.
    const controls = { ...before, ...change };
    dispatch(comparedFileChanged({ controls }));
    const isDone = await dispatch(compareAgain({}));
    // Goes back only while these controls are still the ones in the state, so a later change isn't
    // undone along with this one.
    if (!isDone && getShownFile(getState())?.controls === controls) dispatch(comparedFileChanged({ controls: before }));
  };

/** What is merged stays as it was. */
export const swapModels: Thunk<Promise<void>> = async function swapModelsAction(dispatch, getState) {
  const { sides, comparison: before, kept, oldSide, isSwapped = false } = getShownFile(getState()) ?? {};
  if (!sides) return;
  // All that names a side has to turn with the sides: a kept 'left' becomes 'right', so that it
  // still means the same model.
  const change = {
    sides: swapSides(sides),
    isSwapped: !isSwapped,
    kept: kept && otherSide[kept],
    ...(oldSide && { oldSide: otherSide[oldSide] }),
  };
  // Decisions can only be translated from one comparison to another. Without an earlier one they
  // pass unchanged.
  await dispatch(
    compareAgain(change, (decisions, after) => (before ? swapDecisions({ before, after, decisions }) : decisions)),
  );
};

const swapSides = ({ left, right, ...rest }: ComparedSides): ComparedSides => ({ ...rest, left: right, right: left });

/**
 * A failed read ends in a message, and the comparison stays as it was.
 */
export const reloadModels: Thunk<Promise<void>> = orReport(async function reloadModelsAction(dispatch, getState) {
  const sides = await dispatch(readSides(getState().comparing.fileIndex));
  // The files are read in the order of the request, so a swapped file needs them exchanged again.
  // Asked after the reading, so that a swap made meanwhile counts.
  const isSwapped = getShownFile(getState())?.isSwapped;
  if (sides) await dispatch(compareAgain({ sides: isSwapped ? swapSides(sides) : sides }));
});
