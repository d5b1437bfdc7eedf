import type { AssetRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import type { KnownAsset } from './knownAssets.ts';
import { findShared } from './otherModels.ts';

/** A change of an existing asset. */
export interface AssetChange {
  readonly id: string;
  readonly name?: string;
  /** Whether its object was deleted. */
  readonly isRemoved?: boolean;
}

interface Matched {
  /** Renames of assets whose names are needed for others, so they come first. */
  readonly aside: readonly AssetChange[];
  readonly changes: readonly AssetChange[];
}

interface Matching extends Pick<Publication, 'modelId' | 'isWhole'> {
  /** The ids of all published objects, including those without a record here. */
  readonly publishedIds: ReadonlySet<string | undefined>;
}

/**
 * Finds the existing asset of each object. An object keeps the asset with its id, even if either was renamed. Only if
 * there is none, it gets the one with its name. Assets of other models aren't renamed: the object replaces them.
 */
export const matchAssets = (
  records: readonly Pick<AssetRecord, 'id' | 'name'>[],
  known: readonly KnownAsset[],
  { modelId, isWhole, publishedIds }: Matching,
): Matched => {
  const byName = new Map(known.map((asset) => [asset.name, asset]));
  const shared = findShared(known, modelId);
  const own = known
    .filter((asset) => asset.modelId === modelId && !shared.has(asset.name))
    .toSorted((left, right) => Number(left.isRemoved) - Number(right.isRemoved));
  const ofObjects = Map.groupBy(own, ({ objectId }) => objectId);
  const kept = new Set<KnownAsset>();
  const claim = (asset: KnownAsset | undefined): KnownAsset | undefined => {
    if (asset) kept.add(asset);
    return asset;
  };

  // Entities that derive from the same one have fields with the same ids, so the one with the asset's name comes first.
  const assetOfRecord = new Map(
    records.map((record) => {
      const holder = byName.get(record.name);
      const isOwn = holder?.modelId === modelId;
      return [record, holder && (!isOwn || holder.objectId === record.id) ? claim(holder) : undefined];
    }),
  );
  const [aside, renamed]: [AssetChange[], AssetChange[]] = [[], []];
  for (const record of records) {
    if (assetOfRecord.get(record)) continue;
    const { id, name } = record;
    const holder = byName.get(name);
    const isGone = holder && isWhole && !publishedIds.has(holder.objectId) && !kept.has(holder);
    const asset = claim(ofObjects.get(id)?.find((each) => !kept.has(each)) ?? (isGone ? holder : undefined));
    if (holder && holder !== asset) aside.push({ id: holder.id, name: `${name}-${holder.id}` });
    if (asset && asset !== holder) renamed.push({ id: asset.id, name });
  }
  const isLeft = (asset: KnownAsset): boolean =>
    !asset.isRemoved && !kept.has(asset) && (isWhole || publishedIds.has(asset.objectId));
  const removed = own.filter(isLeft).map(({ id }) => ({ id, isRemoved: true }));
  return { aside, changes: [...renamed, ...removed] };
};
