import type { TargetConfigs } from '../../config/target.ts';
import type { Field, ReferenceType, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { convertReferenceToAttributeByDefinition } from '../convert/references.ts';
import { renewIds } from '../items/duplicate.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';

interface Resolution {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The references that are meant. */
  readonly kinds?: readonly ReferenceType[];
  /** Makes the ids of what was copied. Without it they come out the same each time. */
  readonly createId?: () => Id;
}

/** Items with the content of definitions in place of the references to them, at every depth. */
export const resolveRefsInProperties = <Item extends TreeItem>(
  items: readonly Item[],
  resolution: Resolution,
): readonly Item[] =>
  mapList(items, (item) => {
    const entered = startUnfolding();
    const properties = item.properties && mapList(item.properties, (field) => resolve(field, resolution, entered));
    return properties === item.properties ? item : { ...item, properties };
  });

const allKinds: readonly ReferenceType[] = ['internal', 'model', 'external', 'vodaravo', 'collectionReference'];

const resolve = (field: Field, resolution: Resolution, entered: Unfolding): Field => {
  const { target, model, kinds = allKinds, createId } = resolution;
  if (isReference(field) && field.refType && kinds.includes(field.refType) && !isTooMuch(entered)) {
    const definition = getDefinitionByReference(field, model);
    const content = convertReferenceToAttributeByDefinition({ target, reference: field, definition });
    return fillReference({
      field: content,
      children: content.properties,
      key: definition?.id ?? '',
      entered,
      expandChild: (child, inside) => resolve(child, resolution, inside),
      createId,
    });
  }

  const properties = field.properties && mapList(field.properties, (child) => resolve(child, resolution, entered));
  return properties === field.properties ? field : { ...field, properties };
};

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
  createId = (id) => getAssociatedId(field.id, id),
}: {
  readonly field: Field;
  readonly children: readonly Field[] | undefined;
  /** Tells the definition from all others. */
  readonly key: string;
  readonly entered: Unfolding;
  readonly expandChild: (child: Field, entered: Unfolding) => Field;
  readonly createId?: ((id: Id) => Id) | undefined;
}): Field => {
  if (!children) return field;
  if (entered.keys.has(key) || isTooMuch(entered)) return { ...field, properties: [] };

  entered.copied.fields += children.length;
  const inside = { ...entered, keys: new Set([...entered.keys, key]) };
  // New ids first, so that the fields of inner definitions get theirs once, and not again at each level.
  const copy = renewIds({ ...field, properties: children }, { id: field.id, createId }).item;
  return { ...copy, properties: copy.properties.map((child) => expandChild(child, inside)) };
};
