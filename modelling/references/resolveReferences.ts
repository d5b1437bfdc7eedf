import type { Field } from '../../model/field.ts';
import { getAssociatedId } from '../../model/ids.ts';
import { renewIds } from '../items/duplicate.ts';

/** A walk into definitions. */
export interface Unfolding {
  /** Of the definitions around the field. */
  readonly keys: ReadonlySet<string>;
  /** By the whole walk. */
  readonly copied: { fields: number };
}

export const startUnfolding = (): Unfolding => ({ keys: new Set(), copied: { fields: 0 } });

/** Thirty definitions that each refer twice to the next would unfold into billions of fields. */
const isTooMuch = ({ keys, copied }: Unfolding): boolean => keys.size > (copied.fields > 10_000 ? 0 : 40);

/** A field that took a reference's place, with its definition's children. One inside of itself, or of too many, has none. */
export const fillReference = ({
  field,
  children,
  key,
  entered,
  expandChild,
}: {
  readonly field: Field;
  readonly children: readonly Field[] | undefined;
  /** Tells the definition from all others. */
  readonly key: string;
  readonly entered: Unfolding;
  readonly expandChild: (child: Field, entered: Unfolding) => Field;
}): Field => {
  if (!children) return field;
  if (entered.keys.has(key) || isTooMuch(entered)) return { ...field, properties: [] };

  entered.copied.fields += children.length;
  const inside = { ...entered, keys: new Set([...entered.keys, key]) };
  // New ids first, so that the fields of inner definitions get theirs once, and not again at each level.
  const copy = renewIds(
    { ...field, properties: children },
    { id: field.id, createId: (id) => getAssociatedId(field.id, id) },
  ).item;
  return { ...copy, properties: copy.properties.map((child) => expandChild(child, inside)) };
};
