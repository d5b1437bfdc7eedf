import type { Field } from '../../model/field.ts';
import { getAssociatedId } from '../../model/ids.ts';
import { renewIds } from '../items/duplicate.ts';

/** The state while references are replaced by their content. */
export interface Unfolding {
  /** The keys of the definitions around the field. */
  readonly keys: ReadonlySet<string>;
  /** The number of fields copied so far, in the whole process. */
  readonly copied: { fields: number };
}

export const startUnfolding = (): Unfolding => ({ keys: new Set(), copied: { fields: 0 } });

/** Thirty definitions that each refer twice to the next would become billions of fields. */
const isTooMuch = ({ keys, copied }: Unfolding): boolean => keys.size > (copied.fields > 10_000 ? 0 : 40);

/**
 * Replaces a reference by a field with its definition's children. There are none where a definition contains itself, or
 * when too many fields have been copied.
 */
export const fillReference = ({
  field,
  children,
  key,
  entered,
  expandChild,
}: {
  readonly field: Field;
  readonly children: readonly Field[] | undefined;
  /** Identifies the definition. */
  readonly key: string;
  readonly entered: Unfolding;
  readonly expandChild: (child: Field, entered: Unfolding) => Field;
}): Field => {
  if (!children) return field;
  if (entered.keys.has(key) || isTooMuch(entered)) return { ...field, properties: [] };

  entered.copied.fields += children.length;
  const inside = { ...entered, keys: new Set([...entered.keys, key]) };
  // The copy gets new ids before its own references are replaced, so that inner fields get theirs only once.
  const copy = renewIds(
    { ...field, properties: children },
    { id: field.id, createId: (id) => getAssociatedId(field.id, id) },
  ).item;
  return { ...copy, properties: copy.properties.map((child) => expandChild(child, inside)) };
};
