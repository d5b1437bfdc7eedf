import type { TargetConfigs } from '../../config/target.ts';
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
import { generateReferenceDiff } from '../../modelling/references/generateDiff.ts';
import type { Entity } from '../../model/entity.ts';
import type { Decision } from './conflicts.ts';
import type { ObjectDecisions } from './decideObjects.ts';
import { getShownContent, keepWays, leadThroughDefinitions } from './derivedEntities.ts';
import { findLostFields, forgetLostFields } from './forgetLostFields.ts';
import { getFieldKey } from './pairIds.ts';

/** The model with its objects arranged like those that are merged into them. What leads to their fields follows. */
export const arrangeObjectsAsRead = (
  { target, model }: ModelOfTarget,
  decisions: Pick<ObjectDecisions, 'entities' | 'definitions'>,
  displayName: NameKind,
): Model => {
  const isMerged = ({ existing, strategy }: Decision<TreeItem>): boolean =>
    existing !== undefined && strategy === 'merge';
  const ofEntities = decisions.entities.filter(isMerged).flatMap(({ item: read, existing: own }) => {
    const before = own && getShownContent(model, own);
    if (!before || isReference(before)) return [];
    const after = arrangeAsRead(target, { own: before, read }, displayName);
    if (after === before) return [];
    const content = keepWays(model, before, after);
    // The merge that follows tells what the entity can't take.
    const derive = () => generateReferenceDiff({ target, model, reference: own, content, onBlocked: () => {} });
    const entity = before === own ? after : derive();
    return [{ before, after, entity: entity as Entity }];
  });
  const block = model.definitions;
  const read = {
    id: '',
    type: 'definitions',
    properties: decisions.definitions.filter(isMerged).map(({ item }) => item),
  };
  const definitions = block && arrangeAsRead(target, { own: block, read }, displayName);
  const trees = [...ofEntities, ...(block && definitions !== block ? [{ before: block, after: definitions }] : [])];
  if (trees.length === 0) return model;

  const moves = trees.flatMap(({ before, after = before }) => {
    const above = before === block ? [model.id] : [];
    const now = indexFields(after);
    return [...indexFields(before).values()].flatMap(({ field, path }) => {
      const newPath = now.get(field.id)?.path;
      if (!newPath || isSamePath(path, newPath)) return [];
      const isDefined = before === block || path[1] === before.definitions?.id;
      const [from, to] = leadThroughDefinitions(model, [path, newPath]);
      return [{ oldPath: [...above, ...from], newPath: [...above, ...to], isDefined }];
    });
  });
  const entities = indexById(ofEntities.map(({ entity }) => entity));
  const collections = mapList(model.collections ?? [], (entity) => entities.get(entity.id) ?? entity);
  const arranged = { ...model, collections, ...(definitions && { definitions }) };
  const lost = new Set(trees.flatMap(({ before, after = before }) => findLostFields(before, after)));
  return forgetLostFields(followMoves(target, arranged, moves), { target, before: model, lost });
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
  const definitions =
    own.definitions &&
    read.definitions &&
    arrangeAsRead(target, { own: own.definitions, read: read.definitions }, displayName);
  return withChanges<TreeItem>(own, {
    ...(own.properties && { properties: mapList(properties, arrange) }),
    ...(definitions && { definitions }),
  }) as Item;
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
