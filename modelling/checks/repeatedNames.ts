/*
 * Tells which duplicate names an edit has brought about, by comparing two states of a model. It
 * reads the duplicate marks that the items carry and doesn't compare names itself, so both models
 * must have been checked before. Items are matched by id, and the names serve only as the text
 * that is returned.
 */
import type { TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, listTrees } from '../../model/modelParts.ts';
import { getProperty } from '../../model/objects.ts';
import { indexFields } from '../fieldIndex.ts';
import { getObjectName } from '../labels/objectName.ts';
import { duplicateMark } from './checkNames.ts';
import { getMark } from './itemErrors.ts';

/** The names that siblings share now, and didn't before: "orders.amount". */
export const listNamesRepeatedSince = (before: Model, after: Model): readonly string[] => {
  const repeated = listRepeatedNames(after);
  // The earlier model is searched only if there is something to compare; otherwise the empty map
  // stands in for it.
  const known = repeated.size > 0 ? listRepeatedNames(before) : repeated;
  // Both fields of a new pair yield `orders.amount`, so the set reduces them to one. An item that
  // was already marked before isn't reported, even if it now clashes under another name.
  return [...new Set([...repeated].flatMap(([item, name]) => (known.has(item) ? [] : name)))];
};

/** By the ids of what is called so. */
const listRepeatedNames = (model: Model): ReadonlyMap<string, string> => {
  const { buckets = [], collections = [], views = [] } = model;
  const names = new Map<string, string>();
  const add = (items: Iterable<TreeItem>, category: ItemCategory, beginning = ''): void => {
    for (const item of items) {
      // The code comes first, so it is the text shown when both code and name are marked.
      const keyword = ['code', 'name', 'collectionName'].find((key) => getMark(item, category, key) === duplicateMark);
      if (keyword) names.set(item.id, beginning + String(getProperty(item, keyword)));
    }
  };
  add(buckets, 'bucket');
  add(collections, 'collection');
  add(views, 'view');
  for (const owner of [...listTrees(model), ...definitionBlocks.flatMap((block) => model[block] ?? [])]) {
    const name = getObjectName(owner);
    const fields = [...indexFields(owner).values()].map(({ field }) => field);
    add(fields, 'field', name && `${name}.`);
  }
  return names;
};
