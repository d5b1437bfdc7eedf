/*
 * Swaps references to external definitions for what they show, as a long run that computes a whole
 * new model before the store is touched. The first action takes its input from the store, works in
 * slices and passes a finished model to `showReplaced`. That one applies it as an edit, tidies the
 * selection and tells how many references were replaced.
 */
import { createBreather, inSlices } from '../../common/breathe.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listUsers } from '../../modelling/external/copies.ts';
import { replaceByAttributesAllExternalReferences } from '../../modelling/external/replaceByAttributes.ts';
import { editFields } from '../editing/fields/editFields.ts';
import { selectWhatIsLeft } from '../editing/items/removeObjects.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { showToast } from '../frame/toast/toast.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * Replaces references to these external definitions, or to all, by what they show. The model doesn't depend on the
 * files any more. One step.
 */
export const replaceExternalReferences = (ids?: ReadonlySet<Id>): Thunk<Promise<void>> =>
  async function replaceExternalReferencesAction(dispatch, getState) {
    const replacing = { target: getTarget(getState()), model: getState().mainModel, ids };
    const replaced = await dispatch(
      runLong({ title: getText('EXTERNAL_DEFINITIONS___REPLACE_USERS') }, ({ signal, report }) => {
        const onProgress = (fraction: number) => report({ fraction });
        return inSlices(replaceByAttributesAllExternalReferences({ ...replacing, onProgress }), createBreather(signal));
      }),
    );
    // Without a resulting model nothing is dispatched, so the document stays as it was.
    if (replaced) dispatch(showReplaced(replaced, ids));
  };

export const showReplaced = (model: Model, ids?: ReadonlySet<Id>): Thunk =>
  function replaceReferencesByAttributesAction(dispatch, getState) {
    // The users are listed before the edit, because the new model no longer holds the references
    // to find them by.
    const paths = listUsers(getState().mainModel, ids);
    // The edit names the parents of the replaced references, each once: `['a', 'b', 'c']` and
    // `['a', 'b', 'd']` both give `['a', 'b']`, which the map keeps under the key "a,b". A path of
    // one id has no parent and stands for itself. The toast still counts both references.
    const parentPaths = paths.map((path) => (path.length === 1 ? path : path.slice(0, -1)));
    dispatch(editFields([...new Map(parentPaths.map((path) => [path.join(), path])).values()], () => model));
    dispatch(selectWhatIsLeft);
    dispatch(showToast(getText('EXTERNAL_DEFINITIONS___REPLACED', { count: paths.length })));
  };
