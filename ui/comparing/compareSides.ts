/*
 * Turns two sides that were read into a comparison and, where a common base is known, into
 * decisions as well. The thunk first settles the cases that need no comparing, with an empty
 * result or a message, and then has a generator worked off in slices during a long run that
 * carries an abort signal. The store supplies the targets and, through the request, the way of
 * comparing that applies without a base.
 */
import { createBreather, inSlices, type Sliced } from '../../common/breathe.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import type { Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { compareVersions } from '../../compare/merging/compareVersions.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { getText } from '../../config/texts/getText.ts';
import { showProblem } from '../frame/dialogs/messageBox.ts';
import { reportError } from '../frame/errors/reportError.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedSides } from './comparedFile.ts';
import type { ComparisonControls } from './comparing.ts';

export interface ComparedDocuments {
  /** Absent where a side is no model. */
  readonly comparison?: Comparison;
  /** What follows from the version that both sides come from. */
  readonly decisions?: Decisions;
}

const title = getText('WELCOME_PAGE___COMPARE_AND_MERGE_MODELS');

/** Nothing comes back when the person cancelled, or was told why not. */
export const compareSides = (
  { left, right, base }: ComparedSides,
  controls: ComparisonControls,
): Thunk<Promise<ComparedDocuments | undefined>> =>
  async function compareSidesAction(dispatch, getState) {
    // An empty object and not undefined: sides without two models are still a result, whereas
    // undefined means that there is none.
    if (!left.document || !right.document) return {};

    const { appTarget } = left.document.model;
    const target = getConfigsByTarget(getState().targets, appTarget);
    if (!target || right.document.model.appTarget !== appTarget) {
      const message = getText('MODAL_WINDOW___NOT_IDENTICAL_MODELS_IN_COMPARISON');
      await dispatch(showProblem(title, message));
      return undefined;
    }
    const request = { target, left: left.document, right: right.document, options: controls };
    // What can be left out of an update is told by its id.
    const compareTwo = getState().comparing.request?.definitionIds ? compareModelObjects : compareVersions;
    // Calling it runs nothing yet, inSlices does the driving. A base takes precedence over the
    // choice of compareTwo.
    function* compare(): Sliced<ComparedDocuments> {
      return base ? yield* compareWithBase(request, base) : { comparison: yield* compareTwo(request) };
    }
    const message = getText('COMPARING___IS_COMPARING', { left: left.title, right: right.title });
    try {
      // Without this await a rejection would leave the function past the catch, and no error would
      // be reported.
      return await dispatch(runLong({ title, message }, ({ signal }) => inSlices(compare(), createBreather(signal))));
    } catch (error) {
      await dispatch(reportError(error, title));
      return undefined;
    }
  };
