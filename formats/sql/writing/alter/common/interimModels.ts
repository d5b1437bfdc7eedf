import type { Delta } from '../../../../delta/delta.ts';
import { findFreeName, getTakenNames } from '../../../../delta/madeUpNames.ts';
import type { Container } from '../../../../../model/container.ts';
import type { TreeItem } from '../../../../../model/field.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { omit, pick } from '../../../../../model/objects.ts';
import { nameKeys } from '../../../../../model/propertyRoles.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../../../modelling/items/idToNames.ts';
import { freeDefaultNames } from './defaultNames.ts';

/** The old model in the states of the database during a script. */
export interface InterimModels {
  /**
   * Schemas have their new names, new ones exist, and dropped ones no longer have names that others need. The same goes
   * for defaults.
   */
  readonly inNewSchemas: Model;
  /** Tables and columns have their new names, too: all remaining differences are more than a name. */
  readonly renamed: Model;
}

export const getInterimModels = ({ old, new: present }: Pick<Delta, 'old' | 'new'>): InterimModels => {
  const { buckets = [], views = [] } = old;
  const collections = mapList(old.collections ?? [], freeDefaultNames(present));
  const created = (present.buckets ?? []).filter(({ id }) => !indexById(buckets).has(id));
  const freeName = freeSchemaNames(present);
  const inNewSchemas = {
    ...old,
    collections,
    buckets: [...buckets.map((bucket) => renameLike(freeName(bucket), present.buckets)), ...created],
  };
  const entities = [present.collections, present.views].flatMap((list): readonly TreeItem[] => list ?? []);
  const renameWhole = <Item extends TreeItem>(item: Item): Item => {
    const now = indexById(entities).get(item.id);
    const properties = item.properties && mapList(item.properties, (field) => renameLike(field, now?.properties));
    return { ...renameLike(item, entities, [...nameKeys, 'bucketId']), ...(properties && { properties }) };
  };
  return {
    inNewSchemas,
    renamed: { ...inNewSchemas, collections: mapList(collections, renameWhole), views: mapList(views, renameWhole) },
  };
};

/** Creates a function that gives a deleted schema another name if a new one needs its own. */
export const freeSchemaNames = (present: Model): ((bucket: Container) => Container) => {
  const taken = new Set(present.buckets?.map(nameInSmallLetters));
  return (bucket) =>
    !indexById(present.buckets).has(bucket.id) && taken.has(nameInSmallLetters(bucket))
      ? {
          ...omit(bucket, ['code']),
          name: findFreeName(`deleted_${getNameInDatabase(bucket)}`, getTakenNames(present)),
        }
      : bucket;
};

const renameLike = <Item extends { readonly id: string }>(
  item: Item,
  others: readonly { readonly id: string }[] | undefined,
  keywords: readonly string[] = nameKeys,
): Item => {
  const now = indexById(others).get(item.id);
  return now ? { ...omit(item, keywords), ...pick(now, keywords) } : item;
};
