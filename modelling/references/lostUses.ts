/*
 * Names the uses of fields that were lost between two states of a model, and the parts of keys and
 * indexes that lead to no field within one state. Both rest on one listing, which turns the key
 * links of an entity into parts with a place, a field id and readable names. Losses are told in
 * the names of the earlier state, where the field could still be looked up.
 */
import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Id } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, textOf } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { getShownItem } from '../edits/shownItems.ts';
import { getName } from '../items/idToNames.ts';
import { getFieldNameHelper } from '../keys/keyFieldNames.ts';
import { getKeyLinksOf } from '../keys/keyLinks.ts';
import { resolveEntityReferenceDiff } from './polyglot.ts';
import { getShownIds } from './shownIds.ts';

/**
 * What has hung on fields that are gone by now, as it was called with them: relationships, parts of keys and indexes
 * ("orders.by_zip: home.zip"), and fields of views ("customers.zip").
 */
export const describeLostUses = ({ target, model }: ModelOfTarget, after: Model): readonly string[] => {
  const listLost = (category: ItemCategory, items: readonly TreeItem[] = [], present: readonly TreeItem[] = []) =>
    items.flatMap((item) => {
      const now = indexById(present).get(item.id);
      // An entity that is gone as a whole isn't reported part by part, and the same object in both
      // models counts as unchanged.
      if (!now || now === item) return [];
      const fields = indexById(now.properties);
      const isShown = category === 'view';
      // Parts are compared on the items as shown, each resolved in its own model, while the fields
      // of a view are compared by id as they are stored.
      return [
        ...listLostParts(target, category, [
          { model, item: getShownItem(model, item) },
          { model: after, item: getShownItem(after, now) },
        ]),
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

/** The parts of keys and indexes of an entity that name no field of it: "orders.by_zip". */
export const listPartsWithoutField = ({ target, model }: ModelOfTarget, entity: TreeItem): readonly string[] => {
  const parts = listParts(target, 'collection', { model, item: getShownItem(model, entity) });
  // The ids are only collected when there are parts to check. An index with two parts that lack a
  // field is listed twice.
  const ids = parts.length > 0 ? getShownIds(model, entity) : new Set();
  return parts.flatMap(({ fieldId, name }) => (ids.has(fieldId) ? [] : name));
};

/**
 * The item has to be the one shown in this very model, as names and fields are looked up there.
 */
interface Version {
  readonly model: Model;
  readonly item: TreeItem;
}

const listLostParts = (target: TargetConfigs, category: ItemCategory, [before, after]: readonly [Version, Version]) => {
  const [parts, left] = [before, after].map((each) => listParts(target, category, each)) as [Parts, Parts];
  // What has become a field of a definition, or was one, has another id, and is still called the same.
  const kept = new Set(left.flatMap(({ place, fieldId, field }) => [place + fieldId, place + field]));
  // A part survives if the same place still has its id or its name. One with id a1 called zip is
  // kept when it now has id b7 and is still zip, or when a1 was renamed. The place belongs to both
  // comparisons, so the same field in another index doesn't count.
  return parts.flatMap(({ place, fieldId, field, name }) =>
    kept.has(place + fieldId) || kept.has(place + field) ? [] : `${name}: ${field}`,
  );
};

type Parts = readonly {
  /** The key or index that has the part. */
  readonly place: string;
  readonly name: string;
  readonly fieldId: Id;
  readonly field: string;
}[];

const listParts = (target: TargetConfigs, category: ItemCategory, { model, item }: Version): Parts => {
  // The parts of a bucket are named from the model's collections, those of other entities from
  // their own fields with the differences applied.
  const fields =
    category === 'bucket' ? model.collections : resolveEntityReferenceDiff({ model, reference: item })?.properties;
  // One field can have several links, and each becomes a part of its own.
  return [...getKeyLinksOf(target, item, category)].flatMap(([fieldId, links]) =>
    links.map(({ parentFieldKeyword, groupItemId = '', keyPath }) => {
      const row = listRows(getProperty(item, parentFieldKeyword)).find(({ id }) => id === groupItemId);
      // The first name keyword with a text wins. Where no row or no text is found, the part goes
      // by the entity's name alone.
      const name = row && getTextKeywords(target).names.flatMap((keyword) => textOf(row[keyword]) ?? [])[0];
      return {
        place: `${parentFieldKeyword} ${groupItemId} `,
        name: [getName(item), name ?? []].flat().join('.'),
        fieldId,
        field: getFieldNameHelper({ fields, keyId: fieldId, model, path: keyPath }),
      };
    }),
  );
};
