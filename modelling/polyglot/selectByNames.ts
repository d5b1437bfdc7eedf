import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../items/idToNames.ts';
import { listObjectIds } from './links.ts';

/** By the name of a container the names in it; none for all of it. */
export type NamesByContainer = Readonly<Record<string, readonly string[]>>;

export interface NamedSelection {
  /** All of them where it is left out. */
  readonly entities?: NamesByContainer | undefined;
  readonly views?: NamesByContainer | undefined;
}

/** The objects that are named, their containers, and the relationships. Model definitions come with their users. */
export const selectByNames = (model: Model, { entities, views }: NamedSelection): ReadonlySet<Id> => {
  if (!entities && !views) return new Set(listObjectIds(model));

  const members = [...select(model, model.collections, entities), ...select(model, model.views, views)];
  const containers = new Set([
    ...members.map((member) => member['bucketId']),
    ...(model.buckets ?? []).filter((each) => !entities || isCalled(each, Object.keys(entities))).map(({ id }) => id),
  ]);
  const others = [
    ...(model.buckets ?? []).filter(({ id }) => containers.has(id)),
    ...(model.decorativeSymbols ?? []).filter(({ bucketId }) => !entities || containers.has(bucketId ?? '-')),
    ...(model.relationships ?? []),
    ...((!entities && model.definitions?.properties) || []),
  ];
  return new Set([...members, ...others].map(({ id }) => id));
};

/** The names that none of the models has, as "container" or "container.entity". */
export const findUnknownNames = (models: readonly Model[], { entities, views }: NamedSelection): readonly string[] => {
  const findIn = (list: 'collections' | 'views', names: NamesByContainer = {}): readonly string[] =>
    Object.entries(names).flatMap(([container, members]) => {
      const has = (some: readonly string[]): boolean =>
        models.some((model) => select(model, model[list], { [container]: some }).length > 0);
      const isKnown = has([]) || models.some(({ buckets = [] }) => buckets.some((each) => isCalled(each, [container])));
      return isKnown ? members.filter((name) => !has([name])).map((name) => `${container}.${name}`) : [container];
    });

  return [...findIn('collections', entities), ...findIn('views', views)];
};

const select = (model: Model, items: readonly TreeItem[] = [], names?: NamesByContainer): readonly TreeItem[] =>
  items.filter((item) => {
    const container = indexById(model.buckets).get(String(item['bucketId'])) ?? { id: '', name: '' };
    const isNamed = ([name, members]: [string, readonly string[]]): boolean =>
      isCalled(container, [name]) && (members.length === 0 || isCalled(item, members));
    return !names || Object.entries(names).some(isNamed);
  });

const isCalled = (item: TreeItem, names: readonly string[]): boolean =>
  names.includes(getName(item)) || (Boolean(item.code) && names.includes(item.code ?? ''));
