import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { AssetRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import type { Id } from '../../model/ids.ts';
import type { DictionaryClient } from './client.ts';
import { isOfOther, type KnownAsset } from './knownAssets.ts';
import type { TypeIds } from './resources.ts';
import { readRelations, viewRelations } from './views.ts';

/*
 * Several models may lie in one domain. Their tables have one owner each, by their names. Containers and the block of
 * definitions belong to all that have something in them.
 */

interface Surroundings extends Pick<Publication, 'assets' | 'modelId'> {
  readonly known: readonly KnownAsset[];
  readonly ids: TypeIds;
}

/** Fails with the code "assetsOfOthers" where a model has the names of another one's tables. */
export const refuseToTakeOver = ({ assets, modelId, known, ids }: Surroundings): void => {
  const others = new Map(
    known.flatMap((asset) =>
      asset.domain === ids.domains.own && isOfOther(asset, modelId) ? [[asset.name, asset] as const] : [],
    ),
  );
  const taken = assets.filter((asset) => {
    const holder = others.get(asset.name);
    // A copy of this model has the same objects.
    return holder && holder.objectId !== asset.id && asset.kind !== 'container' && !isBlockOfDefinitions(asset);
  });
  if (taken.length === 0) return;

  const namesOfModels = new Map(known.flatMap((each) => (each.modelName ? [[each.modelId, each.modelName]] : [])));
  const modelIds = new Set(taken.map(({ name }) => others.get(name)?.modelId ?? ''));
  const models = [...modelIds].map((id) => `"${namesOfModels.get(id) ?? id}"`);
  const tables = taken.filter(({ kind }) => kind === 'entity' || kind === 'view');
  const names = (tables.length > 0 ? tables : taken).map(({ name }) => name);
  const values = {
    models: shortenList(models).join(', '),
    count: taken.length,
    names: shortenList(names).join(', '),
  };
  throw Object.assign(new Error(getText('DATA_DICTIONARY___ASSETS_OF_OTHERS', values)), {
    code: 'assetsOfOthers',
  });
};

/** The names of what holds something of another model too: this one neither renames nor removes it. */
export const findShared = (known: readonly KnownAsset[], modelId: Id): ReadonlySet<string | undefined> =>
  new Set(known.flatMap((asset) => (isOfOther(asset, modelId) ? asset.name.split('.')[0] : [])));

/** The assets to publish. The parts that are named with the block of definitions take the place of those that it had. */
export const keepDefinitionsOfOthers = async (
  client: DictionaryClient,
  { assets, modelId, known, ids }: Surroundings,
): Promise<readonly AssetRecord[]> => {
  const block = assets.find(isBlockOfDefinitions);
  const blockId = known.find(({ name, domain }) => name === block?.name && domain === ids.domains.own)?.id;
  const others = new Map(
    known.flatMap((asset) =>
      asset.name.startsWith(`${block?.name}.`) && isOfOther(asset, modelId) ? [[asset.id, asset.name] as const] : [],
    ),
  );
  const own = block?.parts.attributeToAttribute;
  if (!own || !blockId || others.size === 0) return assets;

  const { attributeToAttribute } = ids.relations;
  const rows = await client.exportAssets(viewRelations(ids.domains.own, { attributeToAttribute }));
  const kept = readRelations(rows, { attributeToAttribute }).flatMap(({ source, target }) =>
    target === blockId ? (others.get(source) ?? []) : [],
  );
  const parts = { attributeToAttribute: [...new Set([...own, ...kept])] };
  return assets.map((asset) => (asset === block ? { ...asset, parts } : asset));
};

/** All other columns have a table, whose name theirs begin with. */
const isBlockOfDefinitions = ({ kind, name }: AssetRecord): boolean => kind === 'attribute' && !name.includes('.');
