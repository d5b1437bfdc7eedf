import type { IdPath } from '../../../model/ids.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { selectWhatIsLeft } from '../items/removeObjects.ts';
import { editFields } from './editFields.ts';
import { withoutFields } from '../../../modelling/edits/withoutField.ts';

/** Removes fields and all that only made sense with them: relationships, parts of keys and indexes, fields of views. */
export const removeFields = ({ paths }: { readonly paths: readonly IdPath[] }): Thunk =>
  function removeFieldsAction(dispatch, getState) {
    const ownPaths = paths.map((path) => getReferenceRootPath(getState().mainModel, path));
    dispatch(
      editFields(
        ownPaths.map((path) => path.slice(0, -1)),
        (editing) => withoutFields(editing, ownPaths),
      ),
    );
    dispatch(selectWhatIsLeft);
  };
