import { fieldCategories, type ItemCategory } from '../../model/itemKinds.ts';
import { isRecord, omit } from '../../model/objects.ts';
import type { AnyItem } from '../../model/field.ts';

type Errors = Readonly<Record<string, unknown>>;

/** Stores on an item what is wrong with it. New findings replace old ones of the same keyword; `false` removes one. */
export const mergeErrors = <Item extends AnyItem>(item: Item, category: ItemCategory, found: Errors): Item => {
  if (isField(category)) return withErrors(item, 'error', found);

  const quorvelanMeta = withErrors(item.quorvelanMeta ?? {}, 'validationErrors', found);
  return quorvelanMeta === item.quorvelanMeta || (!item.quorvelanMeta && Object.keys(quorvelanMeta).length === 0)
    ? item
    : { ...item, quorvelanMeta };
};

const withErrors = <Owner extends object>(owner: Owner, key: string, found: Errors): Owner => {
  const known: unknown = Reflect.get(owner, key);
  const before: Errors = isRecord(known) ? known : {};
  if (Object.entries(found).every(([keyword, error]) => (before[keyword] || false) === error)) return owner;

  const errors = Object.entries({ ...before, ...found }).filter(([, error]) => error);
  return errors.length > 0 ? { ...owner, [key]: Object.fromEntries(errors) } : omit(owner, [key]);
};

/** The mark of one of an item's properties; `false` when nothing is wrong with it. */
export const getMark = (item: AnyItem, category: ItemCategory, keyword: string): unknown => {
  const errors: unknown = isField(category) ? item.error : item.quorvelanMeta?.validationErrors;
  return (isRecord(errors) && errors[keyword]) || false;
};

export const isField = (category: ItemCategory): boolean => fieldCategories.has(category) || category === 'reference';
