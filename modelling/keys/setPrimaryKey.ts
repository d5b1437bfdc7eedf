import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { getContainerLevelKeyConfig } from '../convert/containerKeys.ts';
import { isReference } from '../navigation.ts';
import { setPrimaryMark } from './fieldKeys.ts';
import { withKeyOrder } from './keyOrder.ts';
import { markKeyFields } from './markKeyFields.ts';

/**
 * Makes some of an entity's own fields its primary key. Several fields go into a list of the entity where the target
 * has one; otherwise each field is marked.
 */
export const setPrimaryKey = <Item extends TreeItem>({
  target,
  entity,
  fieldIds,
}: {
  readonly target: TargetConfigs;
  readonly entity: Item;
  readonly fieldIds: readonly Id[];
}): Item => {
  const way = findKeyList(getEntityDescriptors(target), 'compositePrimaryKey');
  if (way && fieldIds.length > 1) {
    const parts = fieldIds.map((keyId) => ({ keyId, type: 'ascending' }));
    return markKeyFields({ target, before: entity, entity: withList(withKeyOrder(entity, []), way, parts) });
  }

  const mark = (field: Field): Field => {
    const place = fieldIds.indexOf(field.id);
    const keyword = place < 0 ? undefined : findKeyKeyword({ target, field, place });
    if (keyword === 'primaryKey' && way) return setPrimaryMark(field, true);
    return keyword ? { ...field, [keyword]: true } : field;
  };
  return withKeyOrder({ ...entity, properties: mapList(entity.properties ?? [], mark) }, fieldIds);
};

/** Adds a unique key over several fields to an entity. Undefined where the target has no list of such keys. */
export const addUniqueKey = <Item extends TreeItem>({
  target,
  entity,
  name,
  fieldIds,
}: {
  readonly target: TargetConfigs;
  readonly entity: Item;
  readonly name: string;
  readonly fieldIds: readonly Id[];
}): Item | undefined => {
  const [group, ...below] = findKeyList(getEntityDescriptors(target), 'compositeUniqueKey') ?? [];
  if (group?.fieldType !== 'group') return undefined;

  const { fieldKeyword = '', structure = [] } = group;
  const hasName = structure.some((descriptor) => descriptor.fieldKeyword === 'constraintName');
  const parts = fieldIds.map((keyId) => ({ keyId, type: 'ascending' }));
  const row = withList({ id: getNewGuid(), ...(hasName && { constraintName: name }) }, below, parts);
  const rows = [...listRows(getProperty(entity, fieldKeyword)), row];
  return markKeyFields({ target, before: entity, entity: { ...entity, [fieldKeyword]: rows } });
};

/** The flag that makes a field the part of a primary key at this place. Undefined where it can't be part of one. */
export const findKeyKeyword = ({
  target,
  field,
  place,
}: {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly place: number;
}): string | undefined => {
  // The container brings the key of its documents.
  if (getContainerLevelKeyConfig(target).length > 0) return undefined;
  if (isReference(field)) return 'primaryKey';

  const descriptors = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' });
  return ['primaryKey', ['partitionKey', 'sortKey'][place]].find(
    (keyword) => keyword && descriptors.some(({ fieldKeyword }) => fieldKeyword === keyword),
  );
};

const getEntityDescriptors = (target: TargetConfigs): readonly PropertyDescriptor[] =>
  getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' });

/** The groups and blocks around the list of a composite key, and that list. */
const findKeyList = (
  descriptors: readonly PropertyDescriptor[],
  keyword: string,
): readonly PropertyDescriptor[] | undefined => {
  for (const descriptor of descriptors) {
    if (descriptor.fieldKeyword === keyword) return [descriptor];
    const below = descriptor.structure && findKeyList(descriptor.structure, keyword);
    if (below) return [descriptor, ...below];
  }
  return undefined;
};

type Row = Readonly<Record<string, unknown>>;

/** Puts the list into the first row of each group on the way, or into a new row. */
const withList = <Owner extends Row>(
  owner: Owner,
  [descriptor, ...below]: readonly PropertyDescriptor[],
  parts: readonly Row[],
): Owner => {
  const { fieldKeyword = '', fieldType } = descriptor ?? {};
  if (below.length === 0) return { ...owner, [fieldKeyword]: parts };

  const [first = { id: getNewGuid() }, ...others] = listRows(owner[fieldKeyword]);
  const row = withList(first, below, parts);
  return { ...owner, [fieldKeyword]: fieldType === 'block' ? row : [row, ...others] };
};
