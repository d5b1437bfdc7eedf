import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import { withChanges } from '../../model/objects.ts';
import { changeFieldType } from '../convert/fieldType.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { getChildType, getDefaultType, getParentType, isTechnicalType, typeOf } from './fieldTypes.ts';
import { getJsonTypeName } from './jsonTypes.ts';
import {
  canContainType,
  getTypesParentAttributeCanContain,
  holdsFields,
  isAllowedByParent,
  parentOf,
} from './nesting.ts';

/**
 * Changes the types of children after their field has got another type: each gets the closest type that the field can
 * hold.
 */
export const fitChildren = (target: TargetConfigs, parent: Field): Field =>
  withChanges(parent, {
    properties: parent.properties && mapList(parent.properties, (child) => fitChild(target, parent, child)),
  });

/** Changes the types of a field, and of everything below it, to those that the parent can hold. */
export const fitChild = (target: TargetConfigs, parent: TreeItem, child: Field): Field => {
  const fits = (nestedType: string): boolean => canContainType(target, { ...parentOf(parent), nestedType });
  if (isTechnicalType(child.type) || isAllowedByParent(target, { ...parentOf(parent), nestedType: typeOf(child) }))
    return child;

  const family = getFamily(target, getHeldType(target, child));
  const allowed = getTypesParentAttributeCanContain(target, parentOf(parent));
  const nearest = [
    getChildType(target, family) ?? family,
    ...allowed,
    ...Object.keys(target.fieldConfiguration.options),
  ].find(
    (each) =>
      Object.hasOwn(target.fieldConfiguration.options, each) && fits(each) && getFamily(target, each) === family,
  );
  const changed = changeFieldType({ target, field: child, type: nearest ?? allowed[0] ?? getDefaultType(target) });

  return nearest && child.properties && holdsFields(target, changed)
    ? fitChildren(target, { ...changed, properties: child.properties })
    : changed;
};

/** The types inside of JSON texts belong to the same families as the target's own types. */
const getFamily = (target: TargetConfigs, type: string): string => {
  const family = getParentType(target, type);
  const name = family === type ? getJsonTypeName(target, type) : family;

  return name === 'object' ? 'document' : name === 'number' ? 'numeric' : name;
};
