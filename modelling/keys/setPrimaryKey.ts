import { memoize } from '../../common/memoize.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { isRecord } from '../../model/objects.ts';
import { getContainerLevelKeyConfig } from '../convert/containerKeys.ts';
import { isReference } from '../navigation.ts';
import { markKeyFields } from './markKeyFields.ts';

/**
 * Makes some of an entity's own fields its primary key, as the target has keys: several in a list of the entity where
 * there is one, otherwise each field says so itself.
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
  const way = findKeyList(getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' }));
  if (way && fieldIds.length > 1) {
    const parts = fieldIds.map((keyId) => ({ keyId, type: 'ascending' }));
    return markKeyFields({ target, before: entity, entity: withList(entity, way, parts) });
  }

  const mark = (field: Field): Field => {
    const place = fieldIds.indexOf(field.id);
    const keyword = place < 0 ? undefined : findKeyKeyword({ target, field, place });
    return keyword ? { ...field, [keyword]: true } : field;
  };
  return { ...entity, properties: mapList(entity.properties ?? [], mark) };
};

/** The flag that makes a field the part of a primary key at this place. Nothing where it can't be that. */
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

/** The groups and blocks around the list of a composite primary key, and that list. */
const findKeyList = memoize((descriptors: readonly PropertyDescriptor[]): readonly PropertyDescriptor[] | undefined => {
  for (const descriptor of descriptors) {
    if (descriptor.fieldKeyword === 'compositePrimaryKey') return [descriptor];
    const below = descriptor.structure && findKeyList(descriptor.structure);
    if (below) return [descriptor, ...below];
  }
  return undefined;
});

type Row = Readonly<Record<string, unknown>>;

/** In each group on the way the first row gets it, or a new one. */
const withList = <Owner extends Row>(
  owner: Owner,
  [descriptor, ...below]: readonly PropertyDescriptor[],
  parts: readonly Row[],
): Owner => {
  const { fieldKeyword = '', fieldType } = descriptor ?? {};
  if (below.length === 0) return { ...owner, [fieldKeyword]: parts };

  const [first = { id: getNewGuid() }, ...others] = [owner[fieldKeyword]].flat().filter(isRecord);
  const row = withList(first, below, parts);
  return { ...owner, [fieldKeyword]: fieldType === 'block' ? row : [row, ...others] };
};
