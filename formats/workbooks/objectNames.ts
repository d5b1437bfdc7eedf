import { memoize } from '../../common/memoize.ts';
import type { Container } from '../../model/container.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { textOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import type { ModelSheet } from './sheetNames.ts';

type NamedObject = TreeItem | Container | RelationshipRecord;

/** Objects of one list, as cells that refer to them call them. */
export interface ObjectNames {
  readonly byId: ReadonlyMap<Id, string>;
  /** By all that tells one of them: its name, that behind its container's, its technical name, its id. */
  readonly ids: ReadonlyMap<string, Id>;
  /** All of a name, also behind that of their container. */
  readonly byName: ReadonlyMap<string, readonly Id[]>;
  /** Names that several of them have. */
  readonly shared: ReadonlySet<string>;
}

export type ReferredList = 'buckets' | 'collections' | 'views' | 'relationships';

/** What the sheets of objects hold. */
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

/** By its name alone where no other has it, or else with its container's. Where even that doesn't help, by its id. */
const nameObjects = (items: readonly NamedObject[], containers: readonly Container[]): ObjectNames => {
  const fullNameOf = (item: NamedObject): string => {
    const container = indexById(containers).get(textOrEmpty(item['bucketId']));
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
