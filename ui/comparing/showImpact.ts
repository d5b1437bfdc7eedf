/*
 * Shows a linked model before and after an update in the comparison window, and turns the window's
 * save step into an answer. The two documents go in as one file whose sides are already at hand,
 * so its read only resolves them. Saving writes nothing here: it notes what was left out, and the
 * action returns that once the dispatched comparison has been awaited.
 */
import { getText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import type { ModelUpdate } from '../lifecycle/linked/reviewUpdate.ts';
import type { Thunk } from '../store/store.ts';
import { openComparison } from './runComparison.ts';

/** The impact analysis. Answers which definitions are to stay as they are; nothing when the person wants no update. */
export const showImpact = ({
  before,
  after,
  definitionIds,
  leftOut: leftOutBefore = new Set(),
  isPolyglot = false,
}: ModelUpdate): Thunk<Promise<ReadonlySet<Id> | undefined>> =>
  async function showImpactAction(dispatch) {
    let leftOut: ReadonlySet<Id> | undefined;
    const left = { title: getText('MODEL_COMPARISON_VIEW__IMPACT_ANALYSIS_TARGET_MODEL'), document: before };
    const right = {
      title: getText('MODEL_COMPARISON_VIEW__IMPACT_ANALYSIS_UPDATED_MODEL'),
      document: after,
    };
    await dispatch(
      openComparison({
        title: getText('MODEL_COMPARISON_VIEW__IMPACT_ANALYSIS_HEADER'),
        files: [{ name: before.model.modelName, read: () => Promise.resolve({ left, right }) }],
        matching: 'id',
        definitionIds,
        leftOut: leftOutBefore,
        isPolyglotUpdate: isPolyglot,
        merge: {
          action: getText('COMPARING___UPDATE'),
          save: ([file]) =>
            function takeChoiceAction() {
              // An empty set and undefined mean different things to the caller: an empty set is an
              // update with nothing left out, so a missing file or list must not fall through as
              // undefined.
              leftOut = file?.leftOut ?? new Set();
              return Promise.resolve(true);
            },
        },
      }),
    );
    // Still undefined if save never ran, which is how the caller learns that no update is wanted.
    return leftOut;
  };
