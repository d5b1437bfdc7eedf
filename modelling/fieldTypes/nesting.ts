import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import { getDependencyContext } from '../dependencyContext.ts';
import { getItemByPath } from '../navigation.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import {
  type FieldTypes,
  getChildValueTypes,
  getSubtypeConfigByType,
  isChoice,
  isComplexType,
  isDocument,
  isMultipleStructureField,
  isSubschema,
  typeOf,
} from './fieldTypes.ts';

/** The path of a field in the open model, and the target whose rules apply. */
export interface FieldPlace {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly path: IdPath;
}

export type TypeChecker = (type: string) => boolean;

interface Nesting {
  readonly parentType: string;
  readonly nestedType: string;
  readonly subtype?: string;
  readonly isNestedFieldReference?: boolean;
}

/**
 * Whether a field can have children: documents, lists, texts whose subtype says that they hold these as JSON, choices,
 * and the "if", "then" or "else" of a conditional.
 */
export const holdsFields = (target: TargetConfigs, field: TreeItem | undefined): boolean =>
  isChoice(field) || field?.type === 'conditionalItem' || isComplexType(target, getHeldType(target, field));

/** Whether a field of one type may stand directly below a field of another. */
export const canContainType = (target: FieldTypes, nesting: Nesting): boolean =>
  !target.fieldConfiguration.fieldTypesDescriptions?.[nesting.nestedType]?.isNotSelectable &&
  isAllowedByParent(target, nesting);

/** The same for a field that has its type already. Such a type needn't be offered for choice. */
export const isAllowedByParent = (target: FieldTypes, nesting: Nesting): boolean => {
  const { parentType, nestedType } = nesting;
  const allowed = getTypesParentAttributeCanContain(target, nesting);
  if (allowed.length > 0) return allowed.includes(nestedType);

  const { options, parentChildMap } = target.fieldConfiguration;
  const { types, jsonRootTypes } = parentChildMap.jsonTypes;
  if (!types.includes(nestedType) || jsonRootTypes.includes(nestedType) || types.includes(parentType)) return true;
  // An entity is a document, too, but its type isn't one that fields can have.
  const isComplexField = isComplexType(target, parentType) && Object.hasOwn(options, parentType);
  return isComplexField && checkFeature(target, 'useJsonTypesWithComplexTypes');
};

/** The types that a parent allows for its children. Empty when it doesn't restrict them. */
export const getTypesParentAttributeCanContain = (
  target: FieldTypes,
  { parentType, subtype, isNestedFieldReference }: Omit<Nesting, 'nestedType'>,
): readonly string[] => {
  const ofReferences = isNestedFieldReference
    ? getSubtypeConfigByType(target, parentType, subtype)?.childReferenceValueType
    : undefined;

  return ofReferences ?? getChildValueTypes(target, parentType, subtype);
};

/** Creates a function that returns for each type whether the field at a path may have it. */
export const getChildFieldTypeChecker = (place: FieldPlace): TypeChecker => {
  const { target, model, path } = place;
  if (path.length === 0) return () => true;

  const directParent = itemAt(place, -1);
  const isBelowReference =
    directParent?.type === 'reference' &&
    checkStrictlyFeatureByPath(target, 'showReferenceDefinitionNameInsteadOfType') === true;
  const parentAt = isBelowReference ? -2 : -1;
  const parent = isBelowReference ? itemAt(place, parentAt) : directParent;
  if (!parent) return (type) => canContainTypeWhenEmptyParent(target, type);

  const item = getItemByPath(model, path);
  const isEnabled: TypeChecker = (type) => isTypeEnabled({ ...place, type, field: item });
  const allowedBelow =
    (container: TreeItem): TypeChecker =>
    (type) =>
      isEnabled(type) && canContainType(target, { ...parentOf(container), nestedType: type });

  if (isSubschema(item)) {
    const owner = itemAt(place, -2);
    const isCollectionRootLevel = indexById(model.collections).has(owner?.id ?? '');
    return (type) =>
      isEnabled(type) &&
      canSubschemaHasType(target, { parentType: typeOf(owner), nestedType: type, isCollectionRootLevel });
  }
  if (isSubschema(parent)) return allowedBelow(itemAt(place, parentAt - 2) ?? parent);
  if (isMultipleStructureField(parent)) {
    const owner = itemAt(place, -2);
    return allowedBelow(owner ? getParentFieldAsSingleFromMultipleStructureField(owner, parent) : parent);
  }
  if (isChoice(parent)) return allowedBelow(itemAt(place, parentAt - 1) ?? parent);
  return allowedBelow(parent);
};

/** Whether the item at a path may hold a child of the type. */
export const canHaveType = ({ type, ...place }: FieldPlace & { readonly type: string }): boolean => {
  const item = getItemByPath(place.model, place.path);

  return item === undefined
    ? canContainTypeWhenEmptyParent(place.target, type)
    : canContainType(place.target, { ...parentOf(item), nestedType: type });
};

/** Whether a type is allowed directly below an entity without a type of its own. */
export const canContainTypeWhenEmptyParent = (target: FieldTypes, nestedType: string): boolean =>
  canContainType(target, { parentType: '', nestedType });

/**
 * Whether an alternative of a choice may have a type. Those of a document must be documents; others may have any type
 * that the parent can hold.
 */
export const canSubschemaHasType = (
  target: FieldTypes,
  nesting: Nesting & { readonly isCollectionRootLevel?: boolean },
): boolean =>
  nesting.isCollectionRootLevel || isDocument(target, nesting.parentType)
    ? isDocument(target, nesting.nestedType)
    : canContainType(target, nesting);

/** Whether the field meets the condition that the target has for a type. */
export const isTypeEnabled = ({
  type,
  field,
  ...place
}: FieldPlace & { readonly type: string; readonly field: TreeItem | undefined }): boolean => {
  const description = place.target.fieldConfiguration.fieldTypesDescriptions?.[type];
  if (!description?.dependency) return true;

  return checkDependency({ condition: description.dependency, item: field, context: getDependencyContext(place) });
};

/** Treats a part of a field of several types as a field of the one type whose children it holds. */
const getParentFieldAsSingleFromMultipleStructureField = (owner: TreeItem, part: TreeItem): TreeItem => {
  const type = part.multipleParentType;
  const alternatives = owner.multipleTypes;
  const single = Array.isArray(alternatives)
    ? alternatives.find((alternative: TreeItem) => typeOf(alternative) === type)
    : undefined;

  return { ...owner, type: part.type, childType: type, ...single, properties: part.properties };
};

const itemAt = ({ model, path }: FieldPlace, end: number): TreeItem | undefined =>
  getItemByPath(model, path.slice(0, end));

/** The properties of an item that decide which children it can have. */
export const parentOf = (item: TreeItem): Omit<Nesting, 'nestedType'> => ({
  parentType: typeOf(item),
  subtype: textOf(item.subtype),
});
