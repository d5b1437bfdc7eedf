import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { addFieldToMultiple, convertMultipleToRegularField } from '../../modelling/convert/multipleTypes.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { followMoves } from '../../modelling/edits/followMoves.ts';
import { arrangeParts } from '../../modelling/edits/multipleParts.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getMultipleStructureType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { isReference } from '../../modelling/navigation.ts';
import type { Decision } from './conflicts.ts';
import { findLostFields, forgetLostFields } from './forgetLostFields.ts';
import { getFieldKey } from './pairIds.ts';

/** The model with its entities arranged like those that are merged into them. What leads to their fields follows. */
export const arrangeEntitiesAsRead = (
  { target, model }: ModelOfTarget,
  decisions: readonly Decision<Entity>[],
  displayName: NameKind,
): Model => {
  const arranged = decisions.flatMap(({ item, existing, strategy }) => {
    if (!existing || strategy !== 'merge' || isReference(existing)) return [];
    const entity = arrangeAsRead(target, { own: existing, read: item }, displayName);
    return entity === existing ? [] : [{ existing, entity }];
  });
  if (arranged.length === 0) return model;

  const moves = arranged.flatMap(({ existing, entity }) => {
    const now = indexFields(entity);
    return [...indexFields(existing).values()].flatMap(({ field, path: oldPath }) => {
      const newPath = now.get(field.id)?.path;
      return newPath && !isSamePath(oldPath, newPath) ? [{ oldPath, newPath }] : [];
    });
  });
  const entities = indexById(arranged.map(({ entity }) => entity));
  const collections = mapList(model.collections ?? [], (entity) => entities.get(entity.id) ?? entity);
  const followed = followMoves(target, { ...model, collections }, moves);
  const lost = new Set(arranged.flatMap(({ existing, entity }) => findLostFields(existing, entity)));
  return forgetLostFields(followed, { target, before: model, lost });
};

/**
 * A field of several types has a part for the fields of each, and one of a single type has them itself. Where a document may
 * also be null by now, or no more, its fields go first where the file has them: else they would be there twice.
 */
export const arrangeAsRead = <Item extends TreeItem>(
  target: TargetConfigs,
  { own, read }: { readonly own: Item; readonly read: TreeItem },
  displayName: NameKind,
): Item => {
  const { properties = [] } = own;
  const partners = new Map(read.properties?.map((field) => [getFieldKey(field, displayName), field]));
  // The type of a list's item is its name, unless there is only one.
  const [item, ...others] = properties.length === 1 ? (read.properties ?? []) : [];
  const loneItem = item?.arrayItem && others.length === 0 ? item : undefined;
  const arrange = (field: Field): Field => {
    const partner = partners.get(getFieldKey(field, displayName)) ?? (field.arrayItem ? loneItem : undefined);
    if (!partner || isReference(field)) return field;
    return arrangeAsRead(target, { own: arrangeField(target, field, partner), read: partner }, displayName);
  };
  return withChanges<TreeItem>(own, own.properties ? { properties: mapList(properties, arrange) } : {}) as Item;
};

const arrangeField = (target: TargetConfigs, field: Field, read: Field): Field => {
  if (!field.properties?.length || !read.type || typesThatSayNothing.has(read.type)) return field;

  if (read.type === 'multiple' && field.type !== 'multiple') {
    const types = read.multipleTypes?.map(typeOf) ?? [];
    if (types.includes(typeOf(field))) {
      const extended = types.reduce((changed, type) => addFieldToMultiple(target, changed, type), field);
      const arranged = arrangeParts(target, extended);
      // What the other types hold is in the file.
      const ownPart = arranged.properties?.filter((part) => part['multipleParentType'] === typeOf(field));
      return withChanges(arranged, { properties: ownPart });
    }
  }
  if (field.type === 'multiple' && read.type !== 'multiple') {
    const alternative = field.multipleTypes?.find((each) => typeOf(each) === typeOf(read));
    if (alternative) return convertMultipleToRegularField(field, alternative);
  }
  // The fields of a document are none of a list or a text. Items of other types stand beside each other.
  const [own, other] = [field, read].map((each) => getKindOfChildren(target, each));
  return own && own !== other && !field.arrayItem ? { ...field, properties: [] } : field;
};

const typesThatSayNothing: ReadonlySet<string> = new Set(['any', 'null', 'reference']);

const getKindOfChildren = (target: TargetConfigs, field: Field): string | undefined =>
  field.type === 'multiple' ? field.type : getMultipleStructureType(target, typeOf(field));
