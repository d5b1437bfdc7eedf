import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { getNamePath } from './describeItem.ts';

export interface AssetNames {
  /** One that no other asset of the model has: the same each time, as long as the object has its id. */
  readonly reserve: (id: Id, wanted: string) => string;
  /** Of a container, an entity or a view, whether it is published or not. */
  readonly ofObject: (id: Id) => string;
  /** What is at the end of a path is published under this name. */
  readonly note: (path: IdPath, name: string) => string;
  /** The name of something that is published. */
  readonly find: (path: IdPath) => string | undefined;
}

/** Objects that aren't published keep their names too, or others of the same name would take their assets. */
export const createAssetNames = (target: TargetConfigs, model: Model): AssetNames => {
  const taken = new Set<string>();
  const reserve = (id: Id, wanted: string): string => {
    const name = wanted && !taken.has(wanted) ? wanted : [wanted, id].filter(Boolean).join('-');
    taken.add(name);
    return name;
  };

  const { buckets = [], collections = [], views = [] } = model;
  const ofObjects = new Map<Id, string>(buckets.map(({ id, code, name }) => [id, reserve(id, code || name)]));
  for (const given of [...collections, ...views]) {
    const container = indexById(buckets).get(given.bucketId ?? '');
    const above = container?.name ?? getText(target, 'OBJECT___BROWSER_NOT_IN_BUCKET');
    ofObjects.set(given.id, reserve(given.id, getNamePath(above, getShownName(asOwnItem<TreeItem>(model, given)))));
  }

  const published = new Map<string, string>();
  const inDefinitions = new Map<Id | undefined, string>();
  return {
    reserve,
    ofObject: (id) => ofObjects.get(id) ?? id,
    note: (path, name) => {
      published.set(toKey(path), name);
      if (path[0] === model.definitions?.id) inDefinitions.set(path.at(-1), name);
      return name;
    },
    // A path may lead on into a definition of the model, whose fields are published there.
    find: (path) => published.get(toKey(path)) ?? inDefinitions.get(path.at(-1)),
  };
};

/** Entities that derive from the same one share the ids of their fields. */
const toKey = (path: IdPath): string => `${path[0]} ${path.at(-1)}`;

export const getShownName = (item: TreeItem): string => String(item['collectionName'] ?? item.name ?? '');
