import type { Definition, Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { selectWhatIsLeft } from '../items/removeObjects.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import { changeChildren, findChild } from './fieldTree.ts';
import { forgetInKeys, forgetInRelationships, forgetInViews } from './forgetFields.ts';
import { getReferencePaths, removeReferencePathFromDefinition, replaceReferenceByAttributes } from './referenceUse.ts';

export const removeField = ({ path }: { readonly path: IdPath }): Thunk => removeFields({ paths: [path] });

/** Removes fields and all that only made sense with them: relationships, parts of keys and indexes, fields of views. */
export const removeFields = ({ paths }: { readonly paths: readonly IdPath[] }): Thunk =>
  function removeFieldsAction(dispatch, getState) {
    const ownPaths = paths.map((path) => getReferenceRootPath(getState().mainModel, path));
    dispatch(
      editFields(
        ownPaths.map((path) => path.slice(0, -1)),
        (editing) => ownPaths.reduce((model, path) => withoutField({ ...editing, model }, path), editing.model),
      ),
    );
    dispatch(selectWhatIsLeft);
  };

export const withoutField = ({ target, model }: Pick<FieldEditing, 'target' | 'model'>, path: IdPath): Model => {
  const field = findChild(model, path);
  // It may have gone with its parent.
  if (!field) return model;

  // Whoever refers to a definition keeps its content.
  const independent = getUsers(field).reduce(
    (changed, user) => replaceReferenceByAttributes(target, changed, user),
    model,
  );
  const unused = getReferencePaths(field, path).reduce(removeReferencePathFromDefinition, independent);
  const forgotten = forgetInKeys(target, forgetInViews(forgetInRelationships(unused, path), path), { field, path });
  return changeChildren(forgotten, path.slice(0, -1), (children) => children.filter(({ id }) => id !== field.id));
};

const getUsers = (field: Definition): readonly IdPath[] => [
  ...(field.definitionRefs ?? []),
  ...(field.properties ?? []).flatMap((child: Field) => getUsers(child)),
];
