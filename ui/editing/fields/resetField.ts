import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { pick } from '../../../model/objects.ts';
import { isStructureType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { createField, type NewFieldKind } from './createField.ts';
import { editFields } from './editFields.ts';
import { findChild, findPlace, getChildren, insertFields } from '../../../modelling/edits/fieldTree.ts';
import { withoutField } from '../../../modelling/edits/withoutField.ts';
import { selectFields } from './selectFields.ts';

/** Puts a fresh field of the same type and name in the place of one that its target doesn't let go. */
export const resetField = ({ path }: { readonly path: IdPath }): Thunk =>
  function resetFieldAction(dispatch, getState) {
    const ownPath = getReferenceRootPath(getState().mainModel, path);
    const place = findPlace(getState().mainModel, ownPath, 'insert');
    const { parentPath } = place;
    dispatch(
      editFields([parentPath], (editing) => {
        const field = findChild(editing.model, ownPath);
        if (!field) return editing.model;

        // The old one goes first, so that its name is free.
        const model = withoutField(editing, ownPath);
        return insertFields(model, place, [
          createField({ ...editing, model, parentPath }, describe(field, editing.model)),
        ]);
      }),
    );
    const added = getChildren(getState().mainModel, parentPath)[place.index ?? 0];
    if (added) dispatch(selectFields([[...parentPath, added.id]]));
  };

const describe = (field: Field, model: Model): NewFieldKind => {
  const { choice, quorvelanMeta } = field;
  if (choice) {
    const isEmpty = quorvelanMeta?.createDefaultSubschemas === false;
    return { kind: 'choice', choice, isEmpty, data: pick(field, ['quorvelanMeta']) };
  }
  const data = pick(field, ['name', 'subtype', 'quorvelanMeta']);
  // A reference becomes a field of its own, of the type that it showed.
  const shown = isReference(field) ? getDefinitionByReference(field, model, 'shown') : field;
  return { kind: 'field', ...(shown && { type: typeOf(shown) }), isEmpty: isStructureType(shown ?? field), data };
};
