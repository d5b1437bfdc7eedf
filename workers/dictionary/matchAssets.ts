import type { AssetRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import type { KnownAsset } from './knownAssets.ts';
import { findShared } from './otherModels.ts';

/** Of an asset that is there. */
export interface AssetChange {
  readonly id: string;
  readonly name?: string;
  /** Its object is gone. */
  readonly isRemoved?: boolean;
}

interface Matched {
  /** They let go of a name that another is to have, so they come first. */
  readonly aside: readonly AssetChange[];
  readonly changes: readonly AssetChange[];
}

interface Matching extends Pick<Publication, 'modelId' | 'isWhole'> {
  /** Of the objects, those without a record here too. */
  readonly publishedIds: ReadonlySet<string | undefined>;
}

/**
 * Which assets a model's objects have already. An object keeps the asset that holds its id, whatever either is called
 * now; only without one it takes that of its name. No asset of others is renamed: the object becomes that one.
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
  const take = (asset: KnownAsset | undefined): KnownAsset | undefined => {
    if (asset) kept.add(asset);
    return asset;
  };

  // Entities that derive from the same one share the ids of their fields, so whoever has its name comes first.
  const settled = new Map(
    records.map((record) => {
      const holder = byName.get(record.name);
      const isOwn = holder?.modelId === modelId;
      return [record, holder && (!isOwn || holder.objectId === record.id) ? take(holder) : undefined];
    }),
  );
  const [aside, renamed]: [AssetChange[], AssetChange[]] = [[], []];
  for (const record of records) {
    if (settled.get(record)) continue;
    const { id, name } = record;
    const holder = byName.get(name);
    const isGone = holder && isWhole && !publishedIds.has(holder.objectId) && !kept.has(holder);
    const asset = take(ofObjects.get(id)?.find((each) => !kept.has(each)) ?? (isGone ? holder : undefined));
    if (holder && holder !== asset) aside.push({ id: holder.id, name: `${name}-${holder.id}` });
    if (asset && asset !== holder) renamed.push({ id: asset.id, name });
  }
  const isLeft = (asset: KnownAsset): boolean =>
    !asset.isRemoved && !kept.has(asset) && (isWhole || publishedIds.has(asset.objectId));
  const removed = own.filter(isLeft).map(({ id }) => ({ id, isRemoved: true }));
  return { aside, changes: [...renamed, ...removed] };
};
