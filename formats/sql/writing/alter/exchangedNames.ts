/*
 * Takes out of a delta the renames in which one table or column gets a name that another one held
 * and gives up. It collects the ids of the tables concerned, spreads them to the views that read
 * these, and then puts the old versions back both in the new model and in the lists of changes.
 * Foreign keys follow only where they join something that differs.
 */
import { isEqual } from '../../../../common/records.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { TreeItem } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Model } from '../../../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../../model/relationship.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../../modelling/items/idToNames.ts';
import type { Changes, Delta } from '../../../delta/delta.ts';
import { describeView, findSources } from '../describeView.ts';
import { toNameKey } from '../order.ts';
import type { DdlJob } from '../provider.ts';
import { createJobs } from './jobs.ts';

/**
 * The delta without the tables that hand names on, among their columns or to each other: they stay as they were, and so
 * does all that depends on them.
 */
export const withoutExchanges = (job: DdlJob, delta: Delta): Delta => {
  const { old, new: present, entities, views, relationships } = delta;
  // The key uses the id of the schema, so equal names in different schemas are no exchange, and
  // renaming a schema doesn't look like one.
  const tables = findHeirs(entities, ({ bucketId = '', ...table }) => toNameKey(bucketId, getNameInDatabase(table)));
  const before = indexById(entities.old);
  const kept = new Set<Id>(
    entities.new.flatMap(({ id, properties = [] }) => {
      // A table that is new has no old columns here, so none of its columns can be an heir.
      const fields = { old: before.get(id)?.properties ?? [], new: properties };
      return tables.has(id) || findHeirs(fields, (field) => nameInSmallLetters(field)).size > 0 ? id : [];
    }),
  );
  const jobs = createJobs(job, delta);
  const readings = [jobs.old, jobs.present].flatMap((each) =>
    (each.model.views ?? []).map((view) => ({ id: view.id, sources: findSources(each, describeView(each, view)) })),
  );
  // Views can read other views, so passes repeat until one adds nothing. With v2 reading v1 and v1
  // reading a kept table, v2 may only be found in the second pass. Both the old and the new form
  // of a view count.
  for (let count = 0; count < kept.size;) {
    count = kept.size;
    for (const { id, sources } of readings) if (sources.some((source) => kept.has(source.id))) kept.add(id);
  }

  const isKept = ({ id }: TreeItem): boolean => kept.has(id);
  const now = indexById(entities.new);
  /** Whether it joins something that the table only has after the exchange. */
  const isAtKept = (id: Id, end: RelationshipRecord['parentField']): boolean =>
    kept.has(id) &&
    (tables.has(id) ||
      getFieldPaths(end).some((path) => {
        // In a table kept for its columns alone, a foreign key can still change if the columns it
        // joins are the same before and after.
        const [old, field] = [before, now].map((each) => indexById(each.get(id)?.properties).get(path.at(-1) ?? ''));
        return !old || !isEqual(old, field);
      }));
  const isBetweenKept = ({ parentCollection = '', childCollection = '', ...ends }: RelationshipRecord): boolean =>
    isAtKept(parentCollection, ends.parentField) || isAtKept(childCollection, ends.childField);
  const model: Model = {
    ...present,
    collections: restore({ old: old.collections ?? [], new: present.collections ?? [] }, isKept),
    views: restore({ old: old.views ?? [], new: present.views ?? [] }, isKept),
    relationships: restore({ old: old.relationships ?? [], new: present.relationships ?? [] }, isBetweenKept),
  };
  // The model and the lists of changes are restored with the same conditions, as later steps read
  // both and they must agree.
  return {
    ...delta,
    new: model,
    entities: { old: entities.old, new: restore<Entity>(entities, isKept) },
    views: { old: views.old, new: restore(views, isKept) },
    relationships: { old: relationships.old, new: restore(relationships, isBetweenKept) },
  };
};

/** Those that get the name of another one, which has a new one itself. */
const findHeirs = <Item extends { readonly id: Id }>(
  items: Changes<Item>,
  getName: (item: Item) => string,
): ReadonlySet<Id> => {
  const now = indexById(items.new);
  // Only items that survive hold a name, so reusing the name of a deleted one is no exchange. With
  // old a=1, b=2 and new 1=b, 2=c, the result is 1 alone: 2 can still become c while 1 stays a.
  const holders = new Map(items.old.filter(({ id }) => now.has(id)).map((item) => [getName(item), item.id]));
  return new Set(items.new.flatMap((item) => ((holders.get(getName(item)) ?? item.id) === item.id ? [] : item.id)));
};

/**
 * A kept item that exists only in the new list disappears, and one that exists only in the old
 * list comes back. Kept items move to the end.
 */
const restore = <Item>(items: Changes<Item>, isKept: (item: Item) => boolean): readonly Item[] => [
  ...items.new.filter((item) => !isKept(item)),
  ...items.old.filter(isKept),
];
