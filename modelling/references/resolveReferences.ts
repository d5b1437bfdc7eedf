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
    const properties = item.properties && mapList(item.properties, (field) => resolveReference(field, resolution));
    return properties === item.properties ? item : { ...item, properties };
  });

/** A field with all that the definitions hold that it, and the fields in it, refer to. */
export const resolveReference = (field: Field, resolution: Resolution): Field => resolve(field, resolution, new Set());

const allKinds: readonly ReferenceType[] = ['internal', 'model', 'external', 'vodaravo', 'collectionReference'];

const resolve = (field: Field, resolution: Resolution, entered: ReadonlySet<string>): Field => {
  const { target, model, kinds = allKinds, createId } = resolution;
  if (isReference(field) && field.refType && kinds.includes(field.refType)) {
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

/** A field that took a reference's place, with its definition's children. A definition inside of itself has none. */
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
  /** The keys of the definitions around the field. */
  readonly entered: ReadonlySet<string>;
  readonly expandChild: (child: Field, entered: ReadonlySet<string>) => Field;
  readonly createId?: ((id: Id) => Id) | undefined;
}): Field => {
  if (!children) return field;
  if (entered.has(key)) return { ...field, properties: [] };

  const inside = new Set([...entered, key]);
  const properties = children.map((child) => expandChild(child, inside));
  return renewIds({ ...field, properties }, { id: field.id, createId }).item;
};
