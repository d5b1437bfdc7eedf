import type { SystemData } from '../../model/systemData.ts';
import { omit } from '../../model/objects.ts';

/** Which name of a new item follows the other. */
export type NameCoupling = 'no' | 'businessToTechnical' | 'technicalToBusiness';

/** Anything with a business name and a technical one, which may be coupled: then one of them follows the other. */
export interface NamedItem {
  readonly quorvelanMeta?: SystemData;
  readonly [property: string]: unknown;
}

/** Under which key the business name stands. The technical one is always `code`. */
export type BusinessKey = 'collectionName' | 'name' | 'modelName';

/** Names an item. The other name changes too when it follows this one. */
export const changeName = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  { fieldKeyword, value }: { readonly fieldKeyword: string; readonly value: string },
): Item => {
  const setName = (named: Item, key: string, name: string): Item =>
    (named[key] ?? '') === name ? named : { ...named, [key]: name };
  const named = setName(item, fieldKeyword, value);
  const other = fieldKeyword === 'code' ? businessKey : 'code';
  // An item keeps its business name when the technical one is cleared.
  const follows = item.quorvelanMeta?.namingConvention === other && (value !== '' || other === 'code');

  return follows ? setName(named, other, deriveName(value)) : named;
};

/**
 * Couples the names of an item, or uncouples them with an empty text.
 * @param follower the name that follows the other one from now on, which it does at once
 */
export const coupleNames = <Item extends NamedItem>(item: Item, businessKey: BusinessKey, follower: string): Item => {
  const { quorvelanMeta = {} } = item;
  if (!follower) return { ...item, quorvelanMeta: omit(quorvelanMeta, ['namingConvention']) };

  const coupled = { ...item, quorvelanMeta: { ...quorvelanMeta, namingConvention: follower } };
  const leader = follower === 'code' ? businessKey : 'code';
  const value = item[leader];
  return typeof value === 'string' ? changeName(coupled, businessKey, { fieldKeyword: leader, value }) : coupled;
};

/** Couples the names of a new item as the person prefers it. */
export const applyNamingOptions = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  { nameCoupling }: { readonly nameCoupling: NameCoupling },
): Item => {
  switch (nameCoupling) {
    case 'businessToTechnical':
      return coupleNames(item, businessKey, 'code');
    case 'technicalToBusiness':
      return coupleNames(item, businessKey, businessKey);
    case 'no':
      return item;
  }
};

/** One name made from the other. Naming rules that a person can choose belong here; without any, both are the same. */
const deriveName = (name: string): string => name;
