/*
 * Turns a field into a pattern field or back, and its references with it. Both thunks hand their
 * conversion to one function, which finds the definition or plain field behind the path and
 * changes it and its listed references in a single edit.
 */
import type { Definition, Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import {
  convertPatternToRegularField as toRegular,
  convertToPatternField as toPattern,
} from '../../../modelling/items/convertRole.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from './editFields.ts';
import { changeField, findChild, getChildren } from '../../../modelling/edits/fieldTree.ts';

/** Lets the name of a field be an expression for all names that data may have there. */
export const convertToPatternField = ({ path }: { readonly path: IdPath }): Thunk => convertField(path, toPattern);

export const convertPatternToRegularField = ({ path }: { readonly path: IdPath }): Thunk =>
  convertField(path, toRegular);

/** The references to a definition are of the same kind as it. */
const convertField = (path: IdPath, convert: (field: Field, siblings: readonly Field[]) => Field): Thunk =>
  function convertFieldAction(dispatch, getState) {
    const ownPath = getReferenceRootPath(getState().mainModel, path);
    const { definitionRefs = [] }: Partial<Definition> = findChild(getState().mainModel, ownPath) ?? {};
    // A plain field has no references, which leaves its own path alone in the list.
    const paths = [ownPath, ...definitionRefs];
    const parentPaths = paths.map((each) => each.slice(0, -1));

    dispatch(
      editFields(parentPaths, ({ model }) =>
        paths.reduce((changed, each) => {
          // Siblings come from the model as changed so far, without the field itself, so that a
          // conversion sees the results of those before it.
          const siblings = getChildren(changed, each.slice(0, -1)).filter(({ id }) => id !== each.at(-1));
          return changeField(changed, each, (field) => convert(field, siblings));
        }, model),
      ),
    );
  };
