import type { SystemData } from '../../model/systemData.ts';
import { omit } from '../../model/objects.ts';
import { getBusinessName, getTechnicalName } from './conventions/convertName.ts';
import type { NamingConvention } from './conventions/namingOptions.ts';

/** Anything with a business name and a technical one, which may be coupled: then one of them follows the other. */
export interface NamedItem {
  readonly quorvelanMeta?: SystemData;
  readonly [property: string]: unknown;
}

/** Under which key the business name stands. The technical one is always `code`. */
export type BusinessKey = 'collectionName' | 'name' | 'modelName';

interface NameChange {
  readonly fieldKeyword: string;
  readonly value: string;
  readonly convention: NamingConvention;
}

/** Names an item. The other name changes too when it follows this one. */
export const changeName = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  { fieldKeyword, value, convention }: NameChange,
): Item => {
  const setName = (named: Item, key: string, name: string): Item =>
    (named[key] ?? '') === name ? named : { ...named, [key]: name };
  const named = setName(item, fieldKeyword, value);
  const other = fieldKeyword === 'code' ? businessKey : 'code';
  // An expression in another case matches other names. And the technical name, which schemas get, has no input there.
  if (item['isPatternField'] && fieldKeyword === businessKey)
    return item['code'] ? setName(named, 'code', value) : named;
  if (item.quorvelanMeta?.namingConvention !== other) return named;
  if (other === 'code') return setName(named, other, getTechnicalName(value, convention));

  // An item keeps its business name when the technical one is cleared.
  const derived = getBusinessName(value, convention);
  return derived ? setName(named, other, derived) : named;
};

/**
 * Couples the names of an item, or uncouples them with an empty text.
 * @param follower the name that follows the other one from now on, which it does at once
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

/** Couples the names of a new item as the person prefers it. */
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
