/*
 * Finds the path and category under which each edited field can be selected, then dispatches one
 * selection for them. The fields are looked up in the model as it is when the thunk runs, so it
 * has to be dispatched after the edit.
 */
import type { IdPath } from '../../../model/ids.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import type { Thunk } from '../../store/store.ts';
import { setSelectedObject, setSelectedObjects } from '../selection/selectObjects.ts';
import { findChild } from '../../../modelling/edits/fieldTree.ts';

/** Selects fields after an edit, as the panes address them: a reference is selected by the definition that it shows. */
export const selectFields = (paths: readonly IdPath[], { focusNameField = false } = {}): Thunk =>
  function selectFieldsAction(dispatch, getState) {
    const { mainModel } = getState();
    const items = paths.map((fieldPath) => {
      const { refIdPath, ref = refIdPath?.at(-1) } = findChild(mainModel, fieldPath) ?? {};
      // A field with no ref of its own falls back to the last id of its refIdPath.
      const path = ref ? [...fieldPath, ref] : fieldPath;
      return { category: getItemCategory(mainModel, path), path };
    });

    const [first] = items;
    // Two or more fields, or none, go the other way, where focusNameField has no effect.
    if (first && items.length === 1) dispatch(setSelectedObject({ ...first, focusNameField, isOffered: true }));
    else dispatch(setSelectedObjects({ selectedObjects: items }));
  };
