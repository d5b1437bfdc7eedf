import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import {
  isChoice,
  isMultipleStructureField,
  isStructureType,
  isTechnicalType,
  typeOf,
} from '../fieldTypes/fieldTypes.ts';
import { fitChild } from '../fieldTypes/fitChildren.ts';
import { canSubschemaHasType, isAllowedByParent, parentOf } from '../fieldTypes/nesting.ts';
import { beginsWith, isSamePath } from '../itemPaths.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { getRootExternalReferenceData } from '../owners.ts';
import { getShownDefinition } from '../references/chains.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { getParent } from './fieldTree.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';

interface ParentPlace extends ModelOfTarget {
  readonly parentPath: IdPath;
}

/** Whether the field at a path may be dragged into an item, in the object browser and on all diagrams. */
export const canMoveInto = (place: ParentPlace, path: IdPath): boolean => {
  const { model, parentPath } = place;
  const field = getItemByPath(model, path);
  if (!field || !isMovable(field) || isOfDefinition(model, path) || beginsWith(parentPath, path)) return false;

  // A field may always move among its siblings.
  return isSamePath(path.slice(0, -1), parentPath) || canStandIn(place, field, model);
};

/**
 * Whether a reference shows the field at a path. Moved there, it would leave the definition, and with it everything else
 * that refers to that. References to polyglot definitions have differences of their own.
 */
const isOfDefinition = (model: Model, path: IdPath): boolean => {
  const { entity: reference } = getRootExternalReferenceData(model, path);
  return reference !== undefined && !isReferenceToPolyglot(reference);
};

/**
 * Whether a copy may be put into an item. It may take another type there, but not one in which it loses its fields.
 * @param source the model that it was copied from
 */
export const canPasteInto = (place: ParentPlace, field: Field, source: Model): boolean => {
  const { target, model, parentPath } = place;
  const parent = getParent(model, parentPath);
  const fitted = parent && !isTechnicalType(typeOf(parent)) ? fitChild(target, parent, field) : field;

  return canStandIn(place, fitted, source) && (fitted.properties?.length ?? 0) >= (field.properties?.length ?? 0);
};

const canStandIn = ({ target, model, parentPath }: ParentPlace, field: TreeItem, source: Model): boolean => {
  const parent = getParent(model, parentPath);
  if (!parent || fixedParents.has(parent.type)) return false;

  const nestedType = typeOf(getShownDefinition(source, field));
  if (!isChoice(parent)) {
    return isAllowedByParent(target, { ...parentOf(parent), nestedType, isNestedFieldReference: isReference(field) });
  }
  const owner = getParent(model, parentPath.slice(0, -1)) ?? parent;
  const isCollectionRootLevel = parentPath.length === 2 && owner.type !== 'array';
  return !isChoice(field) && canSubschemaHasType(target, { ...parentOf(owner), nestedType, isCollectionRootLevel });
};

/** Parents with a fixed number of children: the branches of a conditional, the parts of a field of several types. */
const fixedParents: ReadonlySet<string | undefined> = new Set(['conditional', 'multiple']);

/** Some fields make sense only where they are: parts of a condition, of several types, or of a fixed structure. */
export const isMovable = (field: TreeItem | undefined): boolean =>
  field !== undefined && !isStructureType(field) && !field.preventDragging && !isFixedPart(field);

export const isFixedPart = (field: TreeItem | undefined): boolean =>
  field?.type === 'conditionalItem' || isMultipleStructureField(field);
