import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Versions } from '../../formats/delta/delta.ts';
import type { Difference } from '../../formats/delta/nodes.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isReference } from '../../modelling/navigation.ts';
import { alignSiblings } from '../visual/alignSiblings.ts';
import { compareProperties } from '../visual/compareProperties.ts';

export interface ObjectComparing {
  readonly target: TargetConfigs;
  readonly models: Versions<Model>;
  readonly ignoreExtraProperties?: boolean | undefined;
  /** Fields in another order are no difference. */
  readonly ignoreOrder?: boolean | undefined;
}

/** What differs between two versions of an object. Nothing when they are alike. */
export const compareObject = (
  comparing: ObjectComparing,
  category: ItemCategory,
  { old, new: present }: Versions<TreeItem>,
): Difference | undefined => {
  if (isEqual(old, present)) return undefined;

  const keywords = listKeywords(comparing, category, { old, new: present });
  const before = indexFields(old);
  const now = indexFields(present);
  const fieldIds = new Set<Id>();
  let hasOthers = before.size !== now.size;
  for (const [id, { field, path }] of now) {
    const known = before.get(id);
    if (!known) hasOthers = true;
    else if (
      known.field !== field &&
      (path.at(-2) !== known.path.at(-2) || isFieldOtherwise(comparing, { old: known.field, new: field }))
    )
      fieldIds.add(id);
  }
  if (!comparing.ignoreOrder) for (const id of listMoved(old, present)) fieldIds.add(id);

  return keywords.length > 0 || fieldIds.size > 0 || hasOthers ? { keywords, fieldIds } : undefined;
};

/** An empty value in a reference counts: it hides the value of the definition. */
const isFieldOtherwise = (comparing: ObjectComparing, { old, new: present }: Versions<Field>): boolean => {
  if (listKeywords(comparing, 'field', { old, new: present }).length > 0) return true;
  // Nearly all objects can only differ through their definitions, and those are found by who uses them.
  if (!isReference(old) || !isReference(present) || isEqual(old, present)) return false;

  const { target, models } = comparing;
  const shown = {
    old: convertReferenceToAttribute(target, old, models.old),
    new: convertReferenceToAttribute(target, present, models.new),
  };
  return listKeywords(comparing, 'field', shown).length > 0;
};

const listKeywords = (
  comparing: ObjectComparing,
  category: ItemCategory,
  { old, new: present }: Versions<TreeItem>,
): readonly string[] => {
  const own = compareProperties({ ...comparing, category, left: old, right: present }).map(({ keyword }) => keyword);
  // These say where an object lies, what a field refers to, and which actions a key can't have beside others.
  const others = ['bucketId', 'refIdPath', 'refusedActions'].filter(
    (keyword) =>
      !own.includes(keyword) &&
      describePlace(getProperty(old, keyword)) !== describePlace(getProperty(present, keyword)),
  );
  // The reason why a relationship is no key may only have other names in it. Alone, that is no difference.
  const [before, now] = [old, present].map((item) => recordOrEmpty(getProperty(item, 'keyFaults'))) as [Marks, Marks];
  const isOtherFault = own.length > 0 ? !isEqual(before, now) : Object.keys(before).join() !== Object.keys(now).join();
  if (isOtherFault) others.push('keyFaults');
  const isOther = own.length + others.length > 0;
  if (isOther && getProperty(old, 'mayStand') !== getProperty(present, 'mayStand')) others.push('mayStand');
  return others.length > 0 ? [...own, ...others] : own;
};

type Marks = Readonly<Record<string, unknown>>;

const describePlace = (value: unknown): string => (Array.isArray(value) ? value.join() : textOrEmpty(value));

const listMoved = (old: TreeItem, present: TreeItem): readonly Id[] => {
  if (!old.properties || !present.properties) return [];
  return alignSiblings(old.properties, present.properties).flatMap(({ item, left, right, isMoved }) => [
    ...(isMoved === true ? [item.id] : []),
    ...(left && right ? listMoved(left, right) : []),
  ]);
};
