/*
 * Turns definitions into fields that refer to them, and such fields back into fields with content
 * of their own. A definition lists the paths of its references, so each edit here changes the
 * field and that list within one `editFields` call. New references and replaced fields share
 * `createReference`; a replaced field then has its own names and marks put over the result. The
 * selection is set after the edit, because the paths have to exist in the new model.
 */
import { asFirstOfAlternative } from '../../../modelling/edits/sameFields.ts';
import { memoize } from '../../../common/memoize.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Field, ReferenceType } from '../../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../../model/ids.ts';
import { omit, pick } from '../../../model/objects.ts';
import { lineageKeys, relationshipLinkKeys } from '../../../model/propertyRoles.ts';
import { getContainerKeyMarks } from '../../../modelling/convert/containerKeys.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { dropPartSortKeys } from '../../../modelling/items/duplicate.ts';
import { getNewReference } from '../../../modelling/items/fieldsInPlace.ts';
import { listConstraintKeywords } from '../../../modelling/names/constraintNames.ts';
import { createNamer } from '../../../modelling/names/freeNames.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { listUndeclaredOfField } from '../../../modelling/pane/undeclaredProperties.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { createRefText } from '../../../modelling/references/definitions.ts';
import { getReferenceNames } from '../../../modelling/references/referenceNames.ts';
import { getReferenceProperties } from '../../../modelling/references/referenceValues.ts';
import type { Thunk } from '../../store/store.ts';
import { addSourcesOfPaste } from '../items/sources.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import { redirectEntities } from '../../../modelling/edits/entityReferences.ts';
import {
  changeField,
  findPlace,
  getParent,
  insertFields,
  type Placing,
  findChild,
} from '../../../modelling/edits/fieldTree.ts';
import {
  addReferencePathToDefinition,
  removeReferencePathFromDefinition,
  replaceReferenceByAttributes,
} from '../../../modelling/edits/referenceUse.ts';
import { followNamesakes } from '../../../modelling/edits/followNamesakes.ts';
import { replaceField } from './replaceField.ts';
import { tellLoss } from './tellLoss.ts';
import { selectFields } from './selectFields.ts';
import { copyDefinitionSource } from '../../../modelling/lineage/traceEdits.ts';

interface DefinitionUse {
  /**
   * For a new reference this is the place that `placing` relates to, otherwise the field that is
   * changed.
   */
  readonly path: IdPath;
  /** Where the definition stands. */
  readonly refIdPath: IdPath;
  readonly refType: ReferenceType;
}

/** Adds a field that is what a definition says. */
export const addReference = (use: DefinitionUse): Thunk<Id> => addNew('add', use);
export const insertReference = (use: DefinitionUse): Thunk<Id> => addNew('insert', use);
export const appendReference = (use: DefinitionUse): Thunk<Id> => addNew('append', use);

/**
 * The id is made before the edit because three things need the same one: the path that is noted at
 * the definition, the selection, and the result for the caller. It is made anew on each dispatch,
 * so one thunk can be dispatched twice and gives two fields.
 */
const addNew = (placing: Placing, { path, ...use }: DefinitionUse): Thunk<Id> =>
  function addReferenceAction(dispatch, getState) {
    const id = getNewGuid();
    const place = findPlace(getState().mainModel, path, placing);
    const referencePath = [...place.parentPath, id];
    dispatch(
      editFields([place.parentPath], (editing) => {
        const created = createReference(editing, place.parentPath, { ...use, id });
        const reference = asFirstOfAlternative(editing.model, place.parentPath, created);
        return addReferencePathToDefinition(insertFields(editing.model, place, [reference]), referencePath);
      }),
    );
    dispatch(selectFields([referencePath], { focusNameField: true }));

    return id;
  };

/** Makes a field a reference. It keeps its id, its names, and what belongs to a reference and not to its definition. */
export const replaceByDefinition = ({ path, ...use }: DefinitionUse): Thunk =>
  function replaceByDefinitionAction(dispatch, getState) {
    const { mainModel: before } = getState();
    // `path` may lead into the content that a reference shows, as in `orders/buyer/money`. The
    // edit is meant for the reference itself, here `orders/buyer`.
    const ownPath = getReferenceRootPath(before, path);
    const parentPath = ownPath.slice(0, -1);
    dispatch(
      editFields([parentPath], (editing) => {
        // A field that already is a reference has to leave the list of its former definition
        // first, or that one would go on counting it as a user.
        const model = removeReferencePathFromDefinition(editing.model, ownPath);
        const definition = getItemByPath(model, use.refIdPath);
        // A description is kept as the reference's own only where it says something else than the
        // definition does.
        const describe = ({ description }: Field) =>
          description && description !== definition?.description ? { refDescription: description } : {};
        // Later entries win: what the field brings along replaces what `createReference` made up,
        // so `buyer` stays `buyer` when it becomes a reference to `money`. The id is the field's,
        // hence calling this repeatedly doesn't produce new ones.
        const toReference = (field: Field): Field => ({
          // Whether a field stands for many names depends on the field, whatever the definition is.
          ...omit(createReference(editing, parentPath, { ...use, id: field.id }), patternKeys),
          ...getReferenceProperties(editing.target, typeOf(definition), field),
          ...pick(field, patternKeys),
          ...describe(field),
          ...getKeptAsReference(editing.target, field),
        });
        // `followNamesakes` needs the model without the change and one with it, to take along what
        // leads to fields inside. `replaceField` then makes the change in the model that comes
        // back.
        const linked = followNamesakes({ ...editing, model }, changeField(model, ownPath, toReference), ownPath);
        const replaced = replaceField({ ...editing, model: linked }, ownPath, toReference);
        // If the field is a definition that entities stand for, they have to be led on to the
        // definition it now refers to. That can only be done once the field is a reference.
        return redirectEntities({ ...editing, model: addReferencePathToDefinition(replaced, ownPath) }, ownPath);
      }),
    );
    dispatch(selectFields([ownPath]));
    // Compares with the model from before the edit, so `before` must be read ahead of the first
    // dispatch.
    dispatch(tellLoss(before, ownPath));
  };

/** The reverse: the field gets a copy of the definition's content, and doesn't depend on the definition any more. */
export const replaceByAttributes = ({ path }: { readonly path: IdPath }): Thunk =>
  function replaceByAttributesAction(dispatch, getState) {
    const { mainModel: before } = getState();
    const ownPath = getReferenceRootPath(before, path);
    dispatch(
      editFields([ownPath.slice(0, -1)], ({ target, model }) => replaceReferenceByAttributes(target, model, ownPath)),
    );
    // Read from the model before the edit, where the field still has its `refIdPath`. If the
    // definition can't be found, no source is recorded and the field is merely selected.
    const { refIdPath: originalPath } = findChild(before, ownPath) ?? {};
    const original = originalPath && findChild(before, originalPath);
    if (original)
      dispatch(addSourcesOfPaste({ kind: 'attributes', copies: [{ path: ownPath, originalPath, original }] }, before));
    dispatch(selectFields([ownPath]));
  };

/**
 * What a field keeps when it becomes a reference: its identity, its role in its entity, and whatever references have a
 * place for, such as where it comes from. The definition says the rest.
 */
export const getKeptAsReference = (target: TargetConfigs, field: Field): Partial<Field> =>
  pick(field, [
    'name',
    'code',
    'quorvelanMeta',
    'definitionRefs',
    'displayName',
    'refDescription',
    ...relationshipLinkKeys,
    ...getContainerKeyMarks(target, field),
    ...listConstraintKeywords(field),
    ...listKeywordsOfReferences(target),
    ...listUndeclaredOfField(target, field),
  ]);

/** Besides, a team may have added properties for references. */
const listKeywordsOfReferences = memoize((target: TargetConfigs): readonly string[] => {
  // Properties are looked up for the item type `reference`. Of those only the custom ones are
  // added, and one without a keyword is dropped by the empty array in `flatMap`.
  const reference = { target, item: { type: 'reference' }, category: 'reference' } as const;
  const added = getConfigStructureByItemAndCategory(reference).filter(({ isCustom }) => isCustom);
  return ['isActivated', ...lineageKeys, ...added.flatMap(({ fieldKeyword }) => fieldKeyword ?? [])];
});

/**
 * These two travel together: they are left out of the created reference and taken from the field
 * when a field is replaced, but come from the definition for a new reference.
 */
const patternKeys = ['isPatternField', 'sampleName'] as const;

/**
 * Builds the reference without inserting it or noting it at the definition; the callers do both.
 */
export const createReference = (
  { target, model }: FieldEditing,
  parentPath: IdPath,
  { refIdPath, refType, id }: Omit<DefinitionUse, 'path'> & { readonly id: Id },
) => {
  // A definition or parent that isn't found is replaced by an empty one, so a reference still
  // comes out instead of an exception.
  const definition = getItemByPath(model, refIdPath) ?? { id: '' };
  const parentField = getParent(model, parentPath) ?? { id: '' };
  const $ref = createRefText(refType, getReferenceNames(model, refIdPath));
  const reference = getNewReference({
    target,
    parentField,
    $ref,
    refIdPath,
    refType,
    id,
    // A table has one partition key and one sort key, however many of its fields are alike.
    data: getReferenceProperties(target, typeOf(definition), dropPartSortKeys(definition)),
  });

  // The second use of a definition in an entity can't have its name too.
  const named = createNamer('name', parentField.properties)(reference);
  // With `money` already among the siblings, the new reference is called `money_1`. The source is
  // copied after naming, onto the field that is returned.
  const traced = copyDefinitionSource(model, named, definition);
  return definition.isPatternField ? { ...traced, ...pick(definition, patternKeys) } : traced;
};
