import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../items/idToNames.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { listObjectIds } from './links.ts';
import type { Source } from './source.ts';

/** Names by the name of their container. An empty list selects the whole container. */
type NamesByContainer = Readonly<Record<string, readonly string[]>>;

export interface NamedSelection {
  /** All entities when left out. */
  readonly entities?: NamesByContainer | undefined;
  readonly views?: NamesByContainer | undefined;
}

/**
 * The ids of the objects with these names, of their containers, and of the relationships. Model definitions come with
 * the objects that use them.
 */
export const selectByNames = (model: Model, { entities, views }: NamedSelection): ReadonlySet<Id> => {
  if (!entities && !views) return new Set(listObjectIds(model));

  const members = [...select(model, model.collections, entities), ...select(model, model.views, views)];
  const containers = new Set([
    ...members.map((member) => member.bucketId),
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

/** Adds the entities that normalizing has made of fields of the chosen ones, as nobody would name those. */
export const withNormalizedParts = (
  chosen: ReadonlySet<Id>,
  { source: { model, idMap }, polyglotModel }: { readonly source: Source; readonly polyglotModel: Model },
): ReadonlySet<Id> => {
  const given = new Set(polyglotModel.collections?.map(({ id }) => idMap[id] ?? id));
  const all = new Set(chosen);
  for (const id of all) {
    const ends = relationshipsOf(model, id).flatMap((each) => [each.parentCollection, each.childCollection]);
    for (const end of ends) if (end && !given.has(end)) all.add(end);
  }
  return all;
};

/** Lists the names that none of the models has, as "container" or "container.entity". */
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
    const container = indexById(model.buckets).get(String(item.bucketId)) ?? { id: '', name: '' };
    const isNamed = ([name, members]: [string, readonly string[]]): boolean =>
      isCalled(container, [name]) && (members.length === 0 || isCalled(item, members));
    return !names || Object.entries(names).some(isNamed);
  });

const isCalled = (item: TreeItem, names: readonly string[]): boolean =>
  names.includes(getName(item)) || (Boolean(item.code) && names.includes(item.code ?? ''));
