import { getFieldKey } from '../../formats/importing/findPartners.ts';
import { pairRowIds, type Pairing } from '../../formats/importing/pairIds.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { ownValue } from '../../model/objects.ts';
import { openReference } from './shownItems.ts';

/**
 * Pairs by names what references show and nobody has paired yet: a field that one side has added to its reference may
 * stand in the definition on the other side. Everything else must have been paired before.
 */
export const pairShownFields = (
  left: Model,
  right: Model,
  { target, idMap, displayName, references }: Required<Pairing>,
) => {
  const taken = new Set(Object.values(idMap));
  const keyOf = (field: Field): string => getFieldKey(field, displayName);

  const pairChildren = (
    own: TreeItem | undefined,
    other: TreeItem | undefined,
    entered: readonly Definition[],
  ): void => {
    if (!own?.properties || !other?.properties) return;
    const free = Map.groupBy(
      own.properties.filter(({ id }) => !taken.has(id)),
      keyOf,
    );
    for (const field of other.properties) {
      const known = ownValue(idMap, field.id);
      const partner = known ? indexById(own.properties).get(known) : free.get(keyOf(field))?.shift();
      if (!partner) continue;
      if (!known) {
        idMap[field.id] = partner.id;
        taken.add(partner.id);
        pairRowIds(partner, field, { target, idMap });
      }
      pairContent(partner, field, entered);
    }
  };
  const pairContent = (own: TreeItem, other: TreeItem, entered: readonly Definition[]): void => {
    const isOpen = own.referenceDiff ?? other.referenceDiff;
    const { item, definition } = isOpen ? openReference(other, right) : { item: other };
    // A definition may have itself in it.
    if (definition && entered.includes(definition)) return;

    const shown = isOpen ? openReference(own, left).item : own;
    const inside = definition ? [...entered, definition] : entered;
    pairChildren(shown, item, inside);
    pairChildren(shown.definitions, item.definitions, inside);
  };
  for (const [own, other] of references) pairContent(own, other, []);
};
