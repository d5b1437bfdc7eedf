import { atOnce } from '../../../common/breathe.ts';
import { getText } from '../../../config/texts/getText.ts';
import { withoutWholeFields } from '../../../formats/deletion/withoutItems.ts';
import type { IdPath } from '../../../model/ids.ts';
import { findChild } from '../../../modelling/edits/fieldTree.ts';
import { getUsers } from '../../../modelling/external/copies.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { selectWhatIsLeft } from '../items/removeObjects.ts';
import { editFields, editFieldsInSlices } from './editFields.ts';

export interface RemovedFields {
  readonly paths: readonly IdPath[];
  /** Belongs to the step that removes them. */
  readonly afterwards?: Thunk;
}

/** Removes fields and all that only made sense with them: relationships, parts of keys and indexes, fields of views. */
export const removeFields = ({ paths, afterwards }: RemovedFields): Thunk =>
  function removeFieldsAction(dispatch, getState) {
    const ownPaths = paths.map((path) => getReferenceRootPath(getState().mainModel, path));
    dispatch(editFields(listParents(ownPaths), (editing) => atOnce(withoutWholeFields(editing, ownPaths))));
    dispatch(goOn(afterwards));
  };

/**
 * The same without halting the window. Each reference to a definition gets a copy of its content, which takes long where
 * there are thousands of them.
 */
export const removeFieldsInSlices = ({ paths, afterwards }: RemovedFields): Thunk<Promise<void>> =>
  async function removeFieldsInSlicesAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const users = paths.flatMap((path) => findChild(model, path) ?? []).flatMap(getUsers);
    if (users.length <= mostAtOnce) return dispatch(removeFields({ paths, afterwards }));

    const ownPaths = paths.map((path) => getReferenceRootPath(model, path));
    await dispatch(
      editFieldsInSlices({
        title: getText('MAIN_MENU___DELETE'),
        parentPaths: listParents(ownPaths),
        edit: (editing) => withoutWholeFields(editing, ownPaths),
        afterwards: goOn(afterwards),
      }),
    );
  };

const goOn = (afterwards: Thunk | undefined): Thunk =>
  function goOnAction(dispatch) {
    dispatch(selectWhatIsLeft);
    if (afterwards) dispatch(afterwards);
  };

/** Replacing more references takes longer than a person notices. */
const mostAtOnce = 30;

const listParents = (paths: readonly IdPath[]): readonly IdPath[] => paths.map((path) => path.slice(0, -1));
