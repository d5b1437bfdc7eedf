import type { SystemData } from '../../model/systemData.ts';
import { omit } from '../../model/objects.ts';
import { getBusinessName, getTechnicalName } from './conventions/convertName.ts';
import type { NamingConvention } from './conventions/namingOptions.ts';

/** An item with a business name and a technical one. They may be coupled, so that one is derived from the other. */
export interface NamedItem {
  readonly quorvelanMeta?: SystemData;
  readonly [property: string]: unknown;
}

/** The key of the business name. The technical name is always in `code`. */
export type BusinessKey = 'collectionName' | 'name' | 'modelName';

interface NameChange {
  readonly fieldKeyword: string;
  readonly value: string;
  readonly convention: NamingConvention;
}

/** Changes a name of an item. The other name changes, too, if it is derived from this one. */
export const changeName = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  { fieldKeyword, value, convention }: NameChange,
): Item => {
  const setName = (named: Item, key: string, name: string): Item =>
    (named[key] ?? '') === name ? named : { ...named, [key]: name };
  const named = setName(item, fieldKeyword, value);
  const other = fieldKeyword === 'code' ? businessKey : 'code';
  // A pattern is an expression, which would match other names in another case. The technical name, which schemas get,
  // has no input for a pattern.
  if (item['isPatternField'] && fieldKeyword === businessKey)
    return item['code'] ? setName(named, 'code', value) : named;
  const follower = item.quorvelanMeta?.namingConvention;
  // Whoever types another name than the derived one means it: from then on it follows nothing.
  if (follower === fieldKeyword && value && value !== item[fieldKeyword])
    return coupleNames(named, businessKey, { follower: '', convention });
  if (follower !== other) return named;
  if (other === 'code') return setName(named, other, getTechnicalName(value, convention));

  // An item keeps its business name when the technical one is cleared.
  const derived = getBusinessName(value, convention);
  return derived ? setName(named, other, derived) : named;
};

/**
 * Couples the names of an item, or uncouples them with an empty text.
 * @param follower the name that is derived from the other one from now on
 */
export const coupleNames = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  { follower, convention }: { readonly follower: string; readonly convention: NamingConvention },
): Item => {
  const { quorvelanMeta = {} } = item;
  if (!follower) return { ...item, quorvelanMeta: omit(quorvelanMeta, ['namingConvention']) };

  const coupled =
    quorvelanMeta.namingConvention === follower
      ? item
      : { ...item, quorvelanMeta: { ...quorvelanMeta, namingConvention: follower } };
  const leader = follower === 'code' ? businessKey : 'code';
  const value = item[leader];
  return typeof value === 'string'
    ? changeName(coupled, businessKey, { fieldKeyword: leader, value, convention })
    : coupled;
};

/** Couples the names of a new item by the person's options. */
export const applyNamingOptions = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  convention: NamingConvention,
): Item => {
  switch (convention.nameCoupling) {
    case 'businessToTechnical':
      return coupleNames(item, businessKey, { follower: 'code', convention });
    case 'technicalToBusiness':
      return coupleNames(item, businessKey, { follower: businessKey, convention });
    case 'no':
      return item;
  }
};
