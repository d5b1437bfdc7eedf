/*
 * Turns the dictionary's exported rows into a flat list of assets and answers questions about it.
 * The list from findAssets feeds createFinder, which indexes it once by name and by object. A
 * finder therefore doesn't notice assets that are created or renamed later and has to be created
 * anew from a fresh list. Unknown assets give undefined rather than an error, and placeRelations
 * relies on that to drop a relation.
 */
import type { AssetRecord, AssetReference } from '../../formats/dataDictionary/assets.ts';
import {
  type AssetKind,
  descriptionAttribute,
  tellingAttributes,
} from '../../formats/dataDictionary/operatingModel.ts';
import type { Id } from '../../model/ids.ts';
import type { DictionaryClient } from './client.ts';
import { getDomainOf, type TypeIds } from './resources.ts';
import { readAttributes, viewNames } from './views.ts';

export interface KnownAsset {
  readonly id: string;
  readonly domain: string;
  /** The name, which is unique in its domain. */
  readonly name: string;
  /** The id of the published object, if there was one. */
  readonly objectId: string | undefined;
  /**
   * Undefined for an asset without this attribute. isOfOther then counts it as nobody's, so it
   * doesn't block a publication.
   */
  readonly modelId: string | undefined;
  readonly modelName: string | undefined;
  /** Whether that object was deleted. */
  readonly isRemoved: boolean;
  readonly isDescribed: boolean;
}

/** Loads all assets in the domains of a publication, whoever created them. */
export const findAssets = async (
  client: DictionaryClient,
  { domains, attributes }: TypeIds,
): Promise<readonly KnownAsset[]> => {
  const found: KnownAsset[] = [];
  for (const domain of Object.values(domains)) {
    // A domain without an id has nothing to export.
    if (!domain) continue;
    for (const row of await client.exportAssets(viewNames(domain, attributes))) {
      const telling = readAttributes(row);
      found.push({
        id: String(row['id']),
        domain,
        name: String(row['fullName']),
        objectId: telling[tellingAttributes.id],
        modelId: telling[tellingAttributes.model],
        modelName: telling[tellingAttributes.modelName],
        isRemoved: telling[tellingAttributes.removed]?.toLowerCase() === 'true',
        isDescribed: Boolean(telling[descriptionAttribute]),
      });
    }
  }
  return found;
};

/** Whether the asset was published from another model. */
export const isOfOther = (asset: KnownAsset, modelId: Id): boolean =>
  Boolean(asset.modelId) && asset.modelId !== modelId && !asset.isRemoved;

export type AssetFinder = ReturnType<typeof createFinder>;

interface Surroundings {
  readonly ids: TypeIds;
  readonly modelId: Id;
  readonly origins: ReadonlyMap<Id, string>;
}

/** Creates a function that finds the ids of assets, once all of them exist. */
export const createFinder = (known: readonly KnownAsset[], { ids, modelId, origins }: Surroundings) => {
  const toKey = (domain: string, name: string): string => `${domain} ${name}`;
  const byName = new Map(known.map(({ domain, name, id }) => [toKey(domain, name), id]));
  // The same model can be published to several domains, where its object ids repeat. Without the
  // check of the domain, an object could lead to its asset in another one.
  const ofModel = known.filter((asset) => asset.modelId === modelId && asset.domain === ids.domains.own);
  const byObject = new Map(ofModel.map(({ objectId, id }) => [objectId, id]));
  const idsOfOthers = new Set(known.flatMap((asset) => (isOfOther(asset, modelId) ? asset.id : [])));
  const findPublished = ({ kind, name }: Pick<AssetRecord, 'kind' | 'name'>): string | undefined =>
    byName.get(toKey(getDomainOf(kind, ids), name));

  return {
    findPublished,
    isOfOther: (assetId: string): boolean => idsOfOthers.has(assetId),
    find: (reference: AssetReference, kind: AssetKind): string | undefined => {
      // A name is looked up in the domain for its kind. Other references hold an id: objects of
      // this model are found among its assets, origins in the given map.
      if (typeof reference === 'string') return findPublished({ kind, name: reference });
      return 'objectId' in reference ? byObject.get(reference.objectId) : origins.get(reference.originId);
    },
  };
};
