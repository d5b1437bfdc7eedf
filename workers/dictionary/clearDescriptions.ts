import { tryParseJson } from '../../common/parseJson.ts';
import type { AssetRecord } from '../../formats/dataDictionary/assets.ts';
import { descriptionAttribute, otherProperties } from '../../formats/dataDictionary/operatingModel.ts';
import type { Id } from '../../model/ids.ts';
import { recordOrEmpty } from '../../model/objects.ts';
import type { DictionaryClient } from './client.ts';
import type { KnownAsset } from './knownAssets.ts';
import type { AssetChange } from './matchAssets.ts';
import { readAttributes, viewAssets } from './views.ts';

interface Clearing {
  readonly assets: readonly AssetRecord[];
  readonly known: readonly KnownAsset[];
  /** Changes of names that come before the publication. */
  readonly renamed: readonly AssetChange[];
  readonly domain: string;
  readonly modelId: Id;
}

/**
 * The assets to publish, with empty descriptions where the model has removed its own. Descriptions that people have
 * written in the dictionary stay, and so do those of another model whose asset is replaced by this one's.
 */
export const clearDescriptions = async (
  client: DictionaryClient,
  { assets, known, renamed, domain, modelId }: Clearing,
): Promise<readonly AssetRecord[]> => {
  const names = new Map(renamed.map(({ id, name }) => [id, name]));
  const described = new Map(
    known
      .filter((asset) => asset.isDescribed && asset.domain === domain && asset.modelId === modelId)
      .map(({ id, name }) => [names.get(id) ?? name, id]),
  );
  const inDoubt = new Map(
    assets.flatMap((asset) => {
      const id = asset.attributes[descriptionAttribute] ? undefined : described.get(asset.name);
      return id ? [[asset, id] as const] : [];
    }),
  );
  if (inDoubt.size === 0) return assets;

  const published = new Set<unknown>();
  for (const row of await client.exportAssets(viewAssets(domain))) {
    const { [descriptionAttribute]: text, [otherProperties.name]: properties = '' } = readAttributes(row);
    if (text && text === recordOrEmpty(tryParseJson(properties))['description']) published.add(row['id']);
  }
  return assets.map((asset) =>
    published.has(inDoubt.get(asset))
      ? { ...asset, attributes: { ...asset.attributes, [descriptionAttribute]: [] } }
      : asset,
  );
};
