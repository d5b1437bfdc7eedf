import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapList, without } from '../../model/lists.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import { nameKeys } from '../../model/propertyRoles.ts';
import { addFieldToMultiple, convertMultipleToRegularField } from '../../modelling/convert/multipleTypes.ts';
import { arrangeParts } from '../../modelling/edits/multipleParts.ts';
import {
  getMultipleStructureType,
  isMultipleStructureField,
  listTypes,
  typeOf,
} from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { arrangeChoice, renameChoice } from './arrangeChoices.ts';
import { findPartners } from './findPartners.ts';
import { hasKnownType } from './compareTypes.ts';
import { keysOfAnyType } from './joinItems.ts';

/**
 * Moves the model's fields to where the file has them. A field of several types has a part for each type, one of a
 * single type has no parts. Without this, the fields of a document would be there twice once it may also be null.
 */
export const arrangeAsRead = <Item extends TreeItem>(
  target: TargetConfigs,
  { own, read }: { readonly own: Item; readonly read: TreeItem },
  displayName: NameKind,
): Item => {
  if (isReference(own)) return own;
  const item: TreeItem = arrangeTypes(target, own as Field, read as Field);
  const properties = renameChoice(item.properties ?? [], read.properties ?? []);
  const partners = findPartners(read.properties, properties, { displayName });
  const arrange = (field: Field): Field => {
    const partner = partners.get(field.id);
    if (!partner || isReference(field)) return field;
    return arrangeAsRead(target, { own: arrangeChoice(target, field, partner), read: partner }, displayName);
  };
  const definitions =
    item.definitions &&
    read.definitions &&
    arrangeAsRead(target, { own: item.definitions, read: read.definitions }, displayName);
  return withChanges(item, {
    ...(item.properties && { properties: mapList(properties, arrange) }),
    ...(definitions && { definitions }),
  }) as Item;
};

/** Earlier versions have put the schema of a list into the only field of an object, which has the same name. */
export const withoutListField = (own: TreeItem, read: TreeItem): TreeItem => {
  const [list, ...others] = own.properties ?? [];
  const isOld = read.type === 'array' && own.type === 'object' && list?.type === 'array' && others.length === 0;
  if (!isOld || getName(list) !== getName(read)) return own;
  return {
    ...omit<TreeItem>(list, [...nameKeys, 'required']),
    ...omit<TreeItem>(own, ['type', 'properties']),
  } as TreeItem;
};

export const arrangeTypes = (target: TargetConfigs, own: Field, read: Field): Field => {
  if (!read.type || read.type === 'any' || isReference(read) || !hasKnownType(read)) return own;
  // A choice without a type may get one.
  if (own.type === 'any' && read.properties?.some(isChoice)) return own;
  if (own.type !== 'multiple' && read.type !== 'multiple') return arrangeType(target, own, read);

  const ownTypes = listTypes(own);
  const types = listTypes(read);
  const shared = ownTypes.find((type) => types.includes(type));
  if (shared === undefined) return own.properties?.length ? { ...own, properties: [] } : own;
  if (read.type !== 'multiple') {
    const alternative = own.multipleTypes?.find((each) => typeOf(each) === shared);
    return convertMultipleToRegularField(own, alternative);
  }
  const extend = (field: Field, type: string): Field => addFieldToMultiple(target, field, type);
  const whole = moveChoices(own.type === 'multiple' ? own : arrangeParts(target, types.reduce(extend, own)), read);
  const isGone = (child: Field): boolean => {
    const type = String(child.multipleParentType);
    // The fields of new types come from the file.
    return isMultipleStructureField(child) && !(ownTypes.includes(type) && types.includes(type));
  };
  return withChanges(whole, whole.properties && { properties: without(whole.properties, isGone) });
};

const isChoice = ({ choice }: Field): boolean => choice !== undefined;

/** A choice is beside the parts if the file has it there. */
const moveChoices = (own: Field, read: Field): Field => {
  const { properties = [] } = own;
  const isInPart = (field: Field): boolean =>
    isMultipleStructureField(field) && field.properties?.some(isChoice) === true;
  if (!read.properties?.some(isChoice) || properties.some(isChoice) || !properties.some(isInPart)) return own;
  const choices = properties.filter(isInPart).flatMap((part) => part.properties?.filter(isChoice) ?? []);
  const withoutChoices = (part: Field): Field =>
    isInPart(part) ? { ...part, properties: without(part.properties ?? [], isChoice) } : part;
  return { ...own, properties: [...properties.map(withoutChoices), ...choices] };
};

/** A document may have become the item of a list, or the other way round. */
const arrangeType = (target: TargetConfigs, own: Field, read: Field): Field => {
  const typeIn = (field: Field): string => getHeldType(target, field);
  const findItem = (list: Field, type: string): Field | undefined =>
    list.properties?.find((field) => field.arrayItem && typeIn(field) === type);
  // Items of other types are separate items of the list.
  if (!own.properties?.length || own.arrayItem || typeIn(own) === typeIn(read)) return own;

  const place = { ...omit(read, ['properties']), ...pick(own, ['id', ...keysOfAnyType]) };
  const item = findItem(read, typeIn(own));
  if (item) return { ...place, properties: [{ ...item, properties: own.properties }] };
  const ownItem = findItem(own, typeIn(read));
  if (ownItem?.properties) return { ...place, properties: ownItem.properties };
  const [kind, other] = [own, read].map((field) => getMultipleStructureType(target, typeIn(field)));
  return kind === other ? own : { ...own, properties: [] };
};
