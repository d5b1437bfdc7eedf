import { memoize } from '../../common/memoize.ts';
import type { Container } from '../../model/container.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, textOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import type { ModelSheet } from './sheetNames.ts';

type NamedObject = TreeItem | Container | RelationshipRecord;

/** The objects of one list, by the names that other cells use for them. */
export interface ObjectNames {
  readonly byId: ReadonlyMap<Id, string>;
  /**
   * The ids of objects by everything that identifies one: its name, its name with that of its container, its technical
   * name, its id.
   */
  readonly ids: ReadonlyMap<string, Id>;
  /** The ids of all objects with a name, also with that of their container. */
  readonly byName: ReadonlyMap<string, readonly Id[]>;
  /** Names that several objects have. */
  readonly shared: ReadonlySet<string>;
}

export type ReferredList = 'buckets' | 'collections' | 'views' | 'relationships';

/** The lists of the model that the sheets show. */
export const objectLists: Readonly<Partial<Record<ModelSheet, ReferredList>>> = {
  containers: 'buckets',
  entities: 'collections',
  views: 'views',
  relationships: 'relationships',
};

const getNamesOfModel = memoize((_model: Model) => new Map<ReferredList, ObjectNames>());

export const getObjectNames = (model: Model, list: ReferredList): ObjectNames => {
  const lists = getNamesOfModel(model);
  const known = lists.get(list) ?? nameObjects(model[list] ?? [], model.buckets ?? []);
  lists.set(list, known);
  return known;
};

/** A unique text for each object: its name if that is unique, its name with that of its container, or its id. */
const nameObjects = (items: readonly NamedObject[], containers: readonly Container[]): ObjectNames => {
  const fullNameOf = (item: NamedObject): string => {
    const container = indexById(containers).get(textOrEmpty(getProperty(item, 'bucketId')));
    return container ? `${container.name}/${getName(item)}` : '';
  };
  const waysToName = [getName, fullNameOf, (item: NamedObject) => textOrEmpty(item.code)];
  const ids = new Map<string, Id>(items.map(({ id }) => [id, id]));
  const shared = new Set<string>();
  const [isOnlyName, isOnlyFullName] = waysToName.map((nameOf) => {
    const counts = new Map<string, number>();
    for (const item of items) counts.set(nameOf(item), (counts.get(nameOf(item)) ?? 0) + 1);
    for (const item of items) {
      const name = nameOf(item);
      if (name && counts.get(name) === 1 && !ids.has(name)) ids.set(name, item.id);
      else if (name && counts.get(name) !== 1) shared.add(name);
    }
    return (item: NamedObject) => ids.get(nameOf(item)) === item.id;
  });

  const names = items.flatMap((item) => [getName(item), fullNameOf(item)].map((name) => [name, item.id] as const));
  const byName = new Map(
    [...Map.groupBy(names, ([name]) => name)].map(([name, same]) => [name, same.map(([, id]) => id)]),
  );
  const choose = (item: NamedObject): string => {
    if (isOnlyName?.(item)) return getName(item);
    return isOnlyFullName?.(item) ? fullNameOf(item) : item.id;
  };
  return { byId: new Map(items.map((item) => [item.id, choose(item)])), ids, byName, shared };
};

interface ObjectOfRow {
  readonly name: string;
  readonly container: string;
  /** Whether the container with this id had this name when the workbook was written. */
  readonly wasContainer: (id: Id) => boolean;
  /** Whether the workbook has a row for the object with this id. */
  readonly hasRow: (id: Id) => boolean;
}

/** The objects that a row without an id may mean. */
export const findObjectsByName = (
  model: Model,
  sheet: ModelSheet,
  { name, container, wasContainer, hasRow }: ObjectOfRow,
): readonly Id[] => {
  const list = objectLists[sheet];
  if (!list) return [];
  const { byName } = getObjectNames(model, list);
  const called = byName.get(name) ?? [];
  const objects = indexById<TreeItem>(model[list]);
  const own =
    byName.get(`${container}/${name}`) ?? called.filter((id) => wasContainer(textOrEmpty(objects.get(id)?.bucketId)));
  const isCalled = (id: Id): boolean => {
    const object = objects.get(id);
    return object !== undefined && getName(getShownItem(model, object)) === name;
  };
  // In another container, an object can only have come from elsewhere if the workbook has it and its name is unique.
  const moved = called.length > 1 ? [] : called.filter(hasRow);
  return (own.length > 0 ? own : container ? moved : called).filter(isCalled);
};
