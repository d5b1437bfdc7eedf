/*
 * Fills one idMap, from ids of the other side to ids of the own side, in two passes. The second
 * relies on the entries of the first and offers only fields that are still unpaired. It also
 * enters pairs that the first has made, since these may hold unpaired fields.
 */
import { pairFields } from '../../formats/importing/findPartners.ts';
import { pairIds, pairRowIds, type Pairing } from '../../formats/importing/pairIds.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { ownValue } from '../../model/objects.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';

/** Pairs two objects and what is in them by one kind of name, and by the other what that has left. */
export const pairWithContent = (own: TreeItem, other: TreeItem, pairing: Pairing): void => {
  pairIds(own, other, pairing);
  pairLeft(own, other, { ...pairing, displayName: getOtherKind(pairing.displayName) });
};

export const getOtherKind = (kind: NameKind): NameKind => (kind === 'technical' ? 'business' : 'technical');

const pairLeft = (own: TreeItem, other: TreeItem, pairing: Pairing): void => {
  const { idMap } = pairing;
  const { properties: owns = [] } = own;
  const { properties: others = [] } = other;
  // With owns a1, a2, others b1, b2 and b1 already mapped to a1, only a2 and b2 are left to pair.
  const taken = new Set(others.flatMap(({ id }) => ownValue(idMap, id) ?? []));
  const left = others.filter(({ id }) => !Object.hasOwn(idMap, id));
  const free = left.length > 0 ? owns.filter(({ id }) => !taken.has(id)) : [];
  const found = free.length > 0 ? pairFields(free, left, pairing) : [];
  for (const [field, same] of found) pairIds(field, same, pairing);
  // Keys without a name are recognized by their fields.
  if (found.length > 0) pairRowIds(own, other, pairing);
  // Comes after the pairing above, so that fields just paired are entered too. One whose partner
  // isn't among owns is passed over.
  for (const field of others) {
    const partner = field.properties && indexById(owns).get(ownValue(idMap, field.id) ?? '');
    if (partner) pairLeft(partner, field, pairing);
  }
  if (own.definitions && other.definitions) pairLeft(own.definitions, other.definitions, pairing);
};
