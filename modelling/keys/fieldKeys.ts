import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getProperty, omit, withChanges } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { isTechnicalType, typeOf } from '../fieldTypes/fieldTypes.ts';

/** The keywords of the composite keys that an item can be part of. Each holds a flag. */
export const getCompositeKeywords = (item: TreeItem | undefined): readonly string[] => {
  const keywords = item?.compositeKey;

  return Array.isArray(keywords) ? keywords : [];
};

export const hasCompositeKey = (item: TreeItem | undefined): boolean =>
  getCompositeKeywords(item).some((keyword) => getProperty(item, keyword));

/** Sets or clears the flag that makes a field part of a composite key, if its type can be in such a key. */
export const setCompositeField = ({
  target,
  field,
  fieldKeyword,
  value,
}: {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly fieldKeyword: string;
  readonly value: boolean;
}): Field => {
  const ofType = target.fieldConfiguration.defaultsValue[typeOf(field)] ?? {};
  const canBePart =
    isTechnicalType(field.type) || Object.hasOwn(ofType, fieldKeyword) || getDescriptor(target, field, fieldKeyword);
  if (!canBePart) return field;

  return {
    ...field,
    compositeKey: [...new Set([...getCompositeKeywords(field), fieldKeyword])],
    [fieldKeyword]: value,
  };
};

/**
 * Makes a field part of the primary key, which takes no empty values, or leaves it out. A field that took them before does
 * so again without the key.
 */
export const setPrimaryMark = <Item extends Field>(field: Item, isKey: boolean): Item => {
  const marked = Boolean(field.primaryKey) === isKey ? field : { ...field, primaryKey: isKey };
  if (isKey) return field.required ? marked : withNote({ ...marked, required: true }, 'isOptionalWithoutKey', true);
  return field.quorvelanMeta?.isOptionalWithoutKey
    ? withNote({ ...marked, required: false }, 'isOptionalWithoutKey', undefined)
    : marked;
};

/** Removes the flags of composite keys from a field and everything below it, for copies. */
export const resetCompositeKey = <Item extends Field>(field: Item): Item =>
  resetBelow(field, (item) => omit(item, ['compositeKey', 'alternateKey', ...getCompositeKeywords(item)]));

export const resetPrimaryKey = <Item extends Field>(field: Item): Item =>
  resetBelow(field, (item) => omit(setPrimaryMark(item, false), ['primaryKey', 'compositePrimaryKey']));

/** Removes the flags of all keys from a field, and everything below it, that moves to another entity. */
export const resetEntityKeys = <Item extends Field>(field: Item): Item =>
  resetCompositeKey(
    resetBelow(field, (item) => (item.compositePrimaryKey ? omit(setPrimaryMark(item, false), ['primaryKey']) : item)),
  );

/** The abbreviation that a property shows beside a field in diagrams. */
export const getFieldPropertyAbbreviation = (
  target: TargetConfigs,
  field: Field,
  fieldKeyword: string,
): string | undefined => {
  const descriptor: MarkedDescriptor | undefined = getDescriptor(target, field, fieldKeyword);

  return descriptor?.abbr;
};

/** The descriptor of a key, with its abbreviation in diagrams and its types. */
export interface MarkedDescriptor extends PropertyDescriptor {
  readonly abbr?: string;
}

const getDescriptor = (target: TargetConfigs, field: Field, fieldKeyword: string): PropertyDescriptor | undefined =>
  getConfigStructureByItemAndCategory({ target, item: field, category: 'field' }).find(
    (descriptor) => descriptor.fieldKeyword === fieldKeyword,
  );

const resetBelow = <Item extends Field>(field: Item, reset: <Any extends Field>(item: Any) => Any): Item => {
  const { properties } = field;
  const own = reset(field);

  return properties ? (withChanges<Field>(own, { properties: mapProperties(properties, reset) }) as Item) : own;
};
