import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { getNamePath, getShownName } from './describeItem.ts';
import { getColumnKey, type ShownColumns } from './shownColumns.ts';

export interface AssetNames {
  /** Returns a name that no other asset of the model has. It stays the same as long as the object has its id. */
  readonly reserve: (id: Id, wanted: string) => string;
  /** The name of a container, an entity or a view, whether it is published or not. */
  readonly ofObject: (id: Id) => string;
  /** Registers the name under which the object, or this column of it, is published. */
  readonly register: (owner: Id, columnId: Id, name: string) => string;
  /** The name of the asset at the end of a path. */
  readonly find: (path: IdPath) => string | undefined;
}

/** Objects that aren't published have names, too: otherwise others of the same name would replace their assets. */
export const createAssetNames = (
  target: TargetConfigs,
  model: Model,
  { getColumnId }: Pick<ShownColumns, 'getColumnId'>,
): AssetNames => {
  const taken = new Set<string>();
  const reserve = (id: Id, wanted: string): string => {
    const name = wanted && !taken.has(wanted) ? wanted : [wanted, shorten(id)].filter(Boolean).join('-');
    taken.add(name);
    return name;
  };

  const { buckets = [], collections = [], views = [] } = model;
  const ofObjects = new Map<Id, string>(buckets.map(({ id, code, name }) => [id, reserve(id, code || name)]));
  for (const given of [...collections, ...views]) {
    const container = indexById(buckets).get(given.bucketId ?? '');
    const above = container?.name ?? getTargetText(target, 'OBJECT___BROWSER_NOT_IN_BUCKET');
    ofObjects.set(given.id, reserve(given.id, getNamePath(above, getShownName(asOwnItem<TreeItem>(model, given)))));
  }

  const published = new Map<string, string>();
  const inDefinitions = new Map<Id | undefined, string>();
  return {
    reserve,
    ofObject: (id) => ofObjects.get(id) ?? id,
    register: (owner, columnId, name) => {
      published.set(getColumnKey(owner, columnId), name);
      if (owner === model.definitions?.id) inDefinitions.set(columnId, name);
      return name;
    },
    find: (path) => {
      const [owner = '', last = ''] = [path[0], path.at(-1)];
      const name = published.get(getColumnKey(owner, getColumnId(path)));
      if (name || !published.has(getColumnKey(owner, owner))) return name;
      // If a reference has no columns of its own, those of its definition count.
      return published.get(getColumnKey(owner, last)) ?? inDefinitions.get(last);
    },
  };
};

/** Shortens the id of a column below several references, which consists of all their ids. */
const shorten = (id: Id): Id => (id.includes('/') ? getAssociatedId(id, 'column') : id);
