import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, textOf } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { getShownItem } from '../edits/shownItems.ts';
import { getName } from '../items/idToNames.ts';
import { getFieldNameHelper } from '../keys/keyFieldNames.ts';
import { getKeyLinksOf, type KeyLink } from '../keys/keyLinks.ts';
import { resolveEntityReferenceDiff } from './polyglot.ts';

/**
 * What has hung on fields that are gone by now, as it was called with them: relationships, parts of keys and indexes
 * ("orders.by_zip: home.zip"), and fields of views ("customers.zip").
 */
export const describeLostUses = ({ target, model }: ModelOfTarget, after: Model): readonly string[] => {
  const listLost = (category: ItemCategory, items: readonly TreeItem[] = [], present: readonly TreeItem[] = []) =>
    items.flatMap((item) => {
      const now = indexById(present).get(item.id);
      if (!now || now === item) return [];
      const fields = indexById(now.properties);
      const isShown = category === 'view';
      return [
        ...listLostParts(target, model, {
          category,
          before: getShownItem(model, item),
          after: getShownItem(after, now),
        }),
        ...(isShown ? (item.properties ?? []).filter(({ id }) => !fields.has(id)) : []).map(
          (field) => `${getName(item)}.${getName(field)}`,
        ),
      ];
    });
  const kept = indexById(after.relationships);
  return [
    ...(model.relationships ?? []).filter(({ id }) => !kept.has(id)).map(getName),
    ...listLost('collection', model.collections, after.collections),
    ...listLost('view', model.views, after.views),
    ...listLost('bucket', model.buckets, after.buckets),
  ];
};

interface Versions {
  readonly category: ItemCategory;
  readonly before: TreeItem;
  readonly after: TreeItem;
}

const listLostParts = (target: TargetConfigs, model: Model, { category, before, after }: Versions) => {
  const left = getKeyLinksOf(target, after, category);
  const isLeft = (link: KeyLink, fieldId: string): boolean =>
    left
      .get(fieldId)
      ?.some((each) => each.groupItemId === link.groupItemId && each.parentFieldKeyword === link.parentFieldKeyword) ??
    false;
  const fields =
    category === 'bucket' ? model.collections : resolveEntityReferenceDiff({ model, reference: before })?.properties;
  return [...getKeyLinksOf(target, before, category)].flatMap(([fieldId, links]) =>
    links.flatMap((link) => {
      if (isLeft(link, fieldId)) return [];
      const row = listRows(getProperty(before, link.parentFieldKeyword)).find(({ id }) => id === link.groupItemId);
      const name = row && getTextKeywords(target).names.flatMap((keyword) => textOf(row[keyword]) ?? [])[0];
      const field = getFieldNameHelper({ fields, keyId: fieldId, model, path: link.keyPath });
      return `${[getName(before), name ?? []].flat().join('.')}: ${field}`;
    }),
  );
};
