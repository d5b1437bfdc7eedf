/*
 * Pastes copies of fields below a parent, together with copies of the relationships that their
 * child fields take part in. Each field is first fitted to its new place and model and given new
 * ids; the old and new paths and the id maps that result are what later redirects the ends of the
 * relationships. The changes to the model are made in one edit that hands the model from step to
 * step, and the sources and the selection follow once the copies are in it. A drop chooses between
 * this way of copying and a move.
 */
import type { Field } from '../../../model/field.ts';
import { getNewGuid, type IdMap, type IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { getContainerKeyMarks } from '../../../modelling/convert/containerKeys.ts';
import { createCopyNamer } from '../../../modelling/edits/copyRelationships.ts';
import { fitIntoParent } from '../../../modelling/edits/moveField.ts';
import { asFirstOfAlternative, fitRequired } from '../../../modelling/edits/sameFields.ts';
import { isTechnicalType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { fitChild } from '../../../modelling/fieldTypes/fitChildren.ts';
import { dropPartSortKeys, renewIds } from '../../../modelling/items/duplicate.ts';
import { takeLostFunctions } from '../../../modelling/items/lostFunctions.ts';
import { beginsWith } from '../../../modelling/itemPaths.ts';
import { resetCompositeKey, resetPrimaryKey } from '../../../modelling/keys/fieldKeys.ts';
import { isThere } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { rewriteIds } from '../../../modelling/paths/rewritePaths.ts';
import { throughPresentDefinition } from '../../../modelling/references/presentPath.ts';
import { isExternalReference } from '../../../modelling/references/referenceKinds.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import { findByNames } from '../../../modelling/names/findByNames.ts';
import { createConstraintNamer } from '../../../modelling/names/constraintNames.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';
import { fitIntoView, isInView } from './addFieldsToView.ts';
import { createCarrier } from '../../../modelling/edits/carryDefinitions.ts';
import { getStoredPath } from '../../../modelling/edits/changeItemAt.ts';
import { isAmongCopies } from '../../../modelling/external/copies.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import {
  findChild,
  getParent,
  getParentPath,
  insertFields,
  type FieldPlace,
} from '../../../modelling/edits/fieldTree.ts';
import { cutPasteDroppedFields, getOutermost, type DroppedFields, type MovedFields } from './moveFields.ts';
import {
  addReferencePathToDefinition,
  duplicateExternalDefinition,
  getReferencePaths,
} from '../../../modelling/edits/referenceUse.ts';
import { selectFields } from './selectFields.ts';
import { addSourcesOfPaste } from '../items/sources.ts';

/**
 * The path belongs to the model that the field comes from. Its first id names the owner whose
 * relationships are looked up when none are passed along.
 */
export interface CopiedField {
  readonly value: Field;
  /** Where it was copied from. */
  readonly originalPath: IdPath;
}

export interface PastedFields {
  readonly fields: readonly CopiedField[];
  /** The new parent. */
  readonly path: IdPath;
  /** The place among the parent's children before which the fields go. Last without one. */
  readonly position?: number | undefined;
  /** The model that the fields come from: another one, or this one as it was when they were copied. */
  readonly source?: Model | undefined;
  /** Where their relationships are. In the model that they come from when left out. */
  readonly relationships?: readonly RelationshipRecord[] | undefined;
}

export const pasteFields = ({ fields, path: holderPath, position, source, relationships }: PastedFields): Thunk =>
  function pasteFieldsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    const parentPath = getParentPath(model, holderPath);
    // The path of a child is asked for, so an id is appended that stands for the child still to
    // come. Of the answer just the owner at its start is needed.
    const [ownerId] = getStoredPath(model, [...parentPath, '']);
    // One carrier serves all fields of a paste. Its id map and what it adds to the model are read
    // after each field has gone through `fit`, so the fields must be fitted before either is used.
    const carrier = createCarrier({ target, source: source ?? model, model, ownerId });
    const fitIntoModel = ({ value: field, originalPath }: CopiedField): Field => {
      const required = fitRequired({ model: source ?? model, field, path: originalPath, parentPath });
      // A source with the same id is an earlier state of this model, and its fields are treated
      // like those of the open one.
      const isForeign = source !== undefined && source.id !== model.id;
      // Out of a view comes what the column shows, which may refer to definitions of its entity.
      const value = isForeign
        ? required
        : fitIntoView({ target, model }, { value: required, originalPath, parentPath });
      return carrier.fit(value);
    };
    const nameConstraints = createConstraintNamer(model);
    // With position 2, three fields get the places 2, 3 and 4 and so keep their order. This counts
    // on their being inserted one after the other.
    const pasted = fields.map(({ value, originalPath }, offset) => ({
      copy: renewIds(nameConstraints(fitIntoModel({ value, originalPath })), { id: getNewGuid() }),
      original: value,
      originalPath,
      place: { parentPath, index: position === undefined ? undefined : position + offset },
    }));
    // The path is built from the id before placing, so the steps in `placeCopy` must leave the id
    // of the copy as it is. Where both maps know an id, that of the copy wins over that of the
    // carrier.
    const copied = pasted.map(({ copy: { item, idMap }, original, originalPath }) => ({
      original,
      originalPath,
      path: [...parentPath, item.id],
      idMap: { ...carrier.idMap, ...idMap },
    }));
    dispatch(
      editFields([parentPath], (editing) => {
        // Each copy is placed in the model that already holds the ones before it. What the carrier
        // adds goes in first, so that `placeCopy` works on a model that has it.
        const placed = pasted.reduce(
          (changed, { copy, place }) => placeCopy({ ...editing, model: changed }, copy.item, place),
          carrier.addTo(editing.model),
        );
        const owners = new Set(fields.map(({ originalPath: [ownerId = ''] }) => ownerId));
        // A relationship between two of the owners can turn up once for each of them. The set
        // below keeps one, as both are the same object.
        const originals = relationships ?? [...owners].flatMap((id) => relationshipsOf(source ?? model, id));
        const joined = copyRelationships(
          { ...editing, model: placed, source: source ?? model },
          [...new Set(originals)],
          copied,
        );
        // Comes last, when copies and relationships are in place, and gets the fields as they were
        // copied, not as they were fitted.
        return takeLostFunctions(
          joined,
          source,
          fields.map(({ value }) => value),
        );
      }),
    );
    // The paths of the copies lead to something only after the edit above.
    dispatch(addSourcesOfPaste({ copies: copied }, source));
    dispatch(selectFields(copied.map(({ path }) => path)));
  };

/** Puts fields where they were let go. None leaves its entity because a view is to show it, nor the other way round. */
export const dropFieldsInto = ({ isCopy, ...dropped }: MovedFields & { readonly isCopy: boolean }): Thunk =>
  function dropFieldsIntoAction(dispatch, getState) {
    const { mainModel } = getState();
    const isShown = isInView(mainModel, dropped.targetPath);
    // One path is enough to decide for all: if two of three dragged fields are in an entity and
    // one is in a view, a drop into the entity copies all three.
    const stays =
      isCopy || dropped.paths.some((path) => isInView(mainModel, path) !== isShown || isAmongCopies(mainModel, path));
    dispatch((stays ? copyPasteDroppedFields : cutPasteDroppedFields)(dropped));
  };

/** Copies the fields that were dragged into an item. */
export const copyPasteDroppedFields = ({ targetPath, targetIndex, paths }: DroppedFields): Thunk =>
  function copyPasteDroppedFieldsAction(dispatch, getState) {
    const { mainModel } = getState();
    // The paths are resolved before the outermost are chosen, and the same paths later serve to
    // recognise the ends of relationships.
    const originalPaths = getOutermost(paths.map((path) => getReferenceRootPath(mainModel, path)));
    // A path at which no field is found is left out.
    const fields = originalPaths.flatMap((originalPath) => {
      const value = findChild(mainModel, originalPath);
      return value ? [{ value, originalPath }] : [];
    });
    dispatch(pasteFields({ fields, path: targetPath, position: targetIndex }));
  };

const placeCopy = ({ target, model, options }: FieldEditing, copy: Field, place: FieldPlace): Model => {
  // Nobody refers to a copied definition yet.
  const own = omit(dropPartSortKeys(resetPrimaryKey(resetCompositeKey(copy))), [
    'definitionRefs',
    ...getContainerKeyMarks(target, copy),
  ]);
  const parent = getParent(model, place.parentPath);
  // Constructs of a schema say nothing of the types below them.
  const typed = parent && !isTechnicalType(typeOf(parent)) ? fitChild(target, parent, own) : own;
  const fitted = fitIntoParent({ target, model, options }, typed, place.parentPath);
  const field = asFirstOfAlternative(model, place.parentPath, fitted);
  const path = [...place.parentPath, field.id];
  const placed = insertFields(model, place, [field]);

  // Each reference in the copy has to be known to its definition, since edits of a definition
  // reach its uses through `definitionRefs`. An external reference gets a definition of its own
  // instead.
  return getReferencePaths(findChild(placed, path) ?? field, path).reduce(
    (changed, each) =>
      isExternalReference(findChild(changed, each))
        ? duplicateExternalDefinition(changed, each)
        : addReferencePathToDefinition(changed, each),
    placed,
  );
};

/**
 * What it takes to redirect a path: the old and the new start, and the new ids for what lies
 * below.
 */
interface Copied {
  readonly originalPath: IdPath;
  readonly path: IdPath;
  readonly idMap: IdMap;
}

/** A copied child field refers to the same parent field, or to the copy of it that came along. */
const copyRelationships = (
  { target, model, source, options }: FieldEditing & { readonly source: Model },
  originals: readonly RelationshipRecord[],
  copied: readonly Copied[],
): Model => {
  // Where ['orders', 'buyer'] was copied to ['clients', 'n1'] and the map turns 'zip' into 'n2',
  // the end ['orders', 'buyer', 'zip'] becomes ['clients', 'n1', 'n2']. An end outside the copied
  // fields is returned as the same object, which the check of `isWhole` relies on.
  const findCopiedEnd = (end: IdPath): IdPath => {
    const copy = copied.find(({ originalPath }) => beginsWith(end, originalPath));
    return copy ? [...copy.path, ...rewriteIds(end.slice(copy.originalPath.length), copy.idMap)] : end;
  };
  const { relationships = [], collections } = model;
  const withNewName = createCopyNamer({ target, source, model }, options.namingConvention);

  const copies = originals.flatMap((original): readonly RelationshipRecord[] => {
    const parents = getFieldPaths(original.parentField);
    const children = getFieldPaths(original.childField);
    const copiedParents = parents.map(findCopiedEnd);
    const childField = children.map(findCopiedEnd);
    // All parents are in one entity: where only some were copied, the copy refers to the originals.
    const isSplit = new Set(copiedParents.map(([entityId]) => entityId)).size > 1;
    // If a key of two parents in 'customers' has just one of them copied to 'orders', the ends
    // name two entities, and both go back to 'customers'.
    const parentField = (isSplit ? parents : copiedParents).map((end) =>
      // Another model may have the same table under ids of its own.
      source.id !== model.id && !indexById(collections).has(end[0] ?? '')
        ? (findByNames(source, end, model) ?? end)
        : throughPresentDefinition(model, end),
    );
    // Compares by identity: an unchanged object means that the child was not copied. A
    // relationship with two child fields is thus copied only if both came along.
    const isWhole = childField.length > 0 && childField.every((end, index) => end !== children[index]);
    const childCollection = childField[0]?.[0] ?? '';
    // The child must end up in an entity of this model, so a paste into a definition adds no
    // relationship. Parents are looked for in the model with the copies, as they may be among
    // them.
    if (!isWhole || !indexById(collections).has(childCollection) || !parentField.every((end) => isThere(model, end)))
      return [];

    const parentCollection = parentField[0]?.[0] ?? '';
    // The line of the copy is routed anew.
    const content = omit(original, ['quorvelanStyles']);
    // The new id and ends stand after the content, so that they replace those of the original.
    const copy = { ...content, id: getNewGuid(), parentCollection, parentField, childCollection, childField };
    return [withNewName(original, copy)];
  });
  return copies.length > 0 ? withRelationships(model, [...relationships, ...copies]) : model;
};
