import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { AssetRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import type { Id } from '../../model/ids.ts';
import type { DictionaryClient } from './client.ts';
import { isOfOther, type KnownAsset } from './knownAssets.ts';
import type { TypeIds } from './resources.ts';
import { readRelations, viewRelations } from './views.ts';

/*
 * A domain may contain several models. Each table belongs to one model, by its name. Containers and the block of
 * definitions belong to all models with something in them.
 */

interface Surroundings extends Pick<Publication, 'assets' | 'modelId'> {
  readonly known: readonly KnownAsset[];
  readonly ids: TypeIds;
}

/** Fails with the code "assetsOfOthers" if a model has tables with the names of another model's. */
export const checkAssetsAreFree = ({ assets, modelId, known, ids }: Surroundings): void => {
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

/** The names of assets that also contain parts of another model, so that this one neither renames nor removes them. */
export const findShared = (known: readonly KnownAsset[], modelId: Id): ReadonlySet<string | undefined> =>
  new Set(known.flatMap((asset) => (isOfOther(asset, modelId) ? asset.name.split('.')[0] : [])));

/**
 * Adds the definitions of other models to the block of definitions, since the parts that are published with it replace
 * the old ones.
 */
export const addDefinitionsOfOthers = async (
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

/** Every other column belongs to a table, and has that at the start of its name. */
const isBlockOfDefinitions = ({ kind, name }: AssetRecord): boolean => kind === 'attribute' && !name.includes('.');
