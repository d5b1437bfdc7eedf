import { createBreather, inSlices, inTime } from '../../common/breathe.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import type { Document } from '../../model/document.ts';
import type { Thunk } from '../store/store.ts';
import { listBroughtAlong } from './mergedItem.ts';
import { canMerge, comparedFileChanged, getShownFile, type ShownFile } from './comparing.ts';

/**
 * Merges the shown models as they are decided now. So "Merged model" shows what will be saved, with all that follows
 * from the decisions.
 */
export const mergeShown = (signal: AbortSignal): Thunk<Promise<void>> =>
  async function mergeShownAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (!file?.comparison?.differences.length || !canMerge(getState()) || getMerged(file)) return;

    const { comparison, decisions } = file;
    const merging = mergeModels(comparison, decisions);
    const soon = inTime(merging, shortTime);
    const document = soon ? soon.result : await inSlices(merging, createBreather(signal));
    const broughtAlong = listBroughtAlong(comparison, decisions, document.model);
    dispatch(comparedFileChanged({ merged: { comparison, decisions, document, broughtAlong } }));
  };

/** Nobody notices such a pause. A merge that is over by then never shows anything preliminary. */
const shortTime = 50;

/** The merged model, unless the decisions have changed since it was made. */
export const getMerged = ({ comparison, decisions, merged }: ShownFile): Document | undefined =>
  merged?.comparison === comparison && merged?.decisions === decisions ? merged?.document : undefined;
