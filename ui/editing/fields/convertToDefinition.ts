/*
 * Turns a field into a shared definition and leaves a reference to it in the field's place. The
 * thunk finds where the definition belongs and runs `moveIntoDefinition` within `editFields`; it
 * then records the source of the definition and selects the field. `moveIntoDefinition` builds
 * each step on the model returned by the one before: it takes a copy, strips what belongs to the
 * single field, inserts the definition, replaces the field and finally repairs paths, keys,
 * relationships and the lists of uses. The definition gets a new id while the reference keeps the
 * old one, so paths to the field remain valid.
 */
import { getNewGuid, type IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { withNote } from '../../../model/systemData.ts';
import { mapPropertiesWithDefinitions } from '../../../model/treeWalks.ts';
import { getContainerKeyMarks } from '../../../modelling/convert/containerKeys.ts';
import { fitIntoParent, copyForeignField } from '../../../modelling/edits/moveField.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { dropPartSortKeys } from '../../../modelling/items/duplicate.ts';
import { deleteRelationshipLinks } from '../../../modelling/items/relationshipLinks.ts';
import { resetCompositeKey, resetPrimaryKey } from '../../../modelling/keys/fieldKeys.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { findReceivingDefinition } from '../../../modelling/references/definitions.ts';
import { getReferenceProperties } from '../../../modelling/references/referenceValues.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';
import { createReference, getKeptAsReference } from './addReferences.ts';
import { addSourcesOfPaste } from '../items/sources.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import { changeField, findChild, insertFields } from '../../../modelling/edits/fieldTree.ts';
import { takeDefinitionsAlong } from '../../../modelling/edits/carryDefinitions.ts';
import { replaceMovedPaths } from '../../../modelling/edits/replaceMovedPaths.ts';
import {
  addReferencePathToDefinition,
  replaceIdsInKeys,
  getReferencePaths,
  removeReferencePathFromDefinition,
} from '../../../modelling/edits/referenceUse.ts';
import { selectFields } from './selectFields.ts';

/** Makes what a field is a definition of the model, so that others can be the same. The field becomes its first use. */
export const convertToDefinition = ({ path }: { readonly path: IdPath }): Thunk =>
  function convertToDefinitionAction(dispatch, getState) {
    // Read before the edit, because the original field is needed again after it has been replaced.
    const { mainModel: model } = getState();
    const ownPath = getReferenceRootPath(model, path);
    const parentPath = ownPath.slice(0, -1);
    // The place depends on the type of the field as well as on the target.
    const { path: holderPath } = findReceivingDefinition(
      getTarget(getState()),
      model,
      typeOf(findChild(model, ownPath)),
    );

    // Both places are named because the edit changes both: the parent gets the reference and the
    // holder the definition.
    dispatch(editFields([parentPath, holderPath], (editing) => moveIntoDefinition(editing, ownPath, holderPath)));
    // Without a field at this path the edit returns the model as it was. Then there is no
    // `refIdPath` or no original, and no source is recorded.
    const { refIdPath } = findChild(getState().mainModel, ownPath) ?? {};
    const original = findChild(model, ownPath);
    if (refIdPath && original)
      dispatch(
        addSourcesOfPaste(
          { kind: 'definition', copies: [{ path: refIdPath, originalPath: ownPath, original }] },
          model,
        ),
      );
    dispatch(selectFields([ownPath]));
  };

const moveIntoDefinition = ({ target, model, options }: FieldEditing, path: IdPath, holderPath: IdPath): Model => {
  const field = findChild(model, path);
  if (!field) return model;

  const id = getNewGuid();
  const refIdPath = [...holderPath, id];
  // Definitions list the paths of their uses. Those of this field and of what is below it are
  // taken off here, since they will be used from the definition; the last step adds the new paths.
  const forgotten = getReferencePaths(field, path).reduce(removeReferencePathFromDefinition, model);

  // Keys, relationships and the siblings that it depends on belong to this field, not to the definition that others
  // will share.
  const { item, idMap } = copyForeignField(model, field, path);
  const unlinked = mapPropertiesWithDefinitions(resetPrimaryKey(resetCompositeKey(item)), deleteRelationshipLinks);
  // What the reference keeps for itself. It also decides what the definition loses: if `default`
  // is in it, the definition has none and the column keeps its own. The test with `in` counts a
  // key even if its value is undefined.
  const kept = getReferenceProperties(target, typeOf(field), field);
  const content = omit(dropPartSortKeys(unlinked), [
    'definitionRefs',
    'dependencies',
    // Where a target's references can't have these keywords, they stay in the definition.
    ...['required', 'unique', 'default'].filter((keyword) => keyword in kept),
    ...getContainerKeyMarks(target, field),
  ]);
  // The field itself stays where it is.
  const original = withNote({ ...content, id }, 'definedFrom', item.quorvelanMeta?.movedFrom);
  // The copy's `movedFrom` note has just been carried over as `definedFrom`, so it is cleared
  // here.
  const shared = withNote(original, 'movedFrom', undefined);
  const definition = fitIntoParent({ target, model, options }, shared, holderPath);
  // Builds on `forgotten`, not on `model`, or the uses removed above would come back.
  const defined = insertFields(forgotten, { parentPath: holderPath }, [definition]);

  // The reference takes over the id of the field, so what points to the field itself needs no
  // change.
  const use = { refIdPath, refType: 'model', id: field.id } as const;
  // In an entity that shows a definition, `field` has the relationships of that entity, while `stored` is what all
  // entities share.
  const replaced = changeField(defined, path, (stored) => ({
    ...createReference({ target, model: defined, options }, path.slice(0, -1), use),
    ...getReferenceProperties(target, typeOf(stored), stored),
    ...getKeptAsReference(target, stored),
  }));
  // Children are now reached through the reference and the id of the definition:
  // `orders/size/unit` becomes `orders/size/<id>/unit`. A child that got a new id in the copy is
  // looked up in `idMap`; others keep theirs.
  const moves = (field.properties ?? []).map((child) => ({
    oldPath: [...path, child.id],
    newPath: [...path, id, idMap[child.id] ?? child.id],
    idMap,
  }));
  const moved = moves.length > 0 ? replaceMovedPaths(target, replaced, moves) : replaced;
  // `field.id` is left out of the map because the field stays in place under its id. Mapped, keys
  // on the field would point to the id of its copy.
  const withKeys = replaceIdsInKeys({ target, model: moved }, path, omit(idMap, [field.id]));
  // Relationships to children of the field are now noted in the reference, not below it.
  const linked = withRelationships({ ...withKeys, relationships: model.relationships }, withKeys.relationships ?? []);

  // References inside the definition are listed at their new paths, and `path` is added as the
  // first use of the definition itself.
  const users = getReferencePaths(definition, refIdPath);
  return takeDefinitionsAlong(target, [...users, path].reduce(addReferencePathToDefinition, linked), refIdPath);
};
