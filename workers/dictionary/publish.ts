import { getText } from '../../config/texts/getText.ts';
import type { AssetRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import { tellingAttributes } from '../../formats/dataDictionary/operatingModel.ts';
import type { ApplyRequest, ApplyResult } from '../../formats/databases/service.ts';
import type { DictionaryClient } from './client.ts';
import { readAttributes, readComplexRelation } from './readExports.ts';
import { resources, toChangeRecord, toComplexImportRecord, toImportRecord } from './resources.ts';
import { ensureTypes } from './types.ts';

interface Publishing extends ApplyRequest {
  /** Its id. */
  readonly domain: string;
}

/**
 * Writes assets into a domain. One whose object was renamed is renamed, with all that people have added to it. One whose
 * object is gone stays, since others may work with it, but is marked: no model gets it from there.
 */
export const publish = async (
  client: DictionaryClient,
  { script, domain, mayCreateTypes = false }: Publishing,
  report: (message: string, fraction?: number) => void,
): Promise<ApplyResult> => {
  const [first = '', ...lines] = script.split('\n');
  const { complexRelations, attributes, ...about } = JSON.parse(first) as Omit<Publication, 'assets'>;
  const assets = lines.map((line) => JSON.parse(line) as AssetRecord);
  report(getText(undefined, 'DATA_DICTIONARY___CHECKING_TYPES'));
  const ids = await ensureTypes(client, attributes, mayCreateTypes);

  report(getText(undefined, 'DATA_DICTIONARY___FINDING_ASSETS'));
  const { renamed, removed } = compareAssets(assets, await findAssets(client, domain), about);
  const records = [
    ...renamed.map(
      ({ id, name }) =>
        () =>
          toChangeRecord(id, { name }),
    ),
    ...removed.map(
      ({ id }) =>
        () =>
          toChangeRecord(id, { attributes: { [tellingAttributes.removed]: [{ value: 'true' }] } }),
    ),
    ...assets.map((asset) => () => toImportRecord(asset, domain, ids)),
    ...complexRelations.map((relation) => () => toComplexImportRecord(relation, domain, ids)),
  ];
  const changed = renamed.length + removed.length;
  for (let done = 0, end = changed || portionSize; done < records.length; done = end, end += portionSize) {
    const portion = records.slice(done, end);
    const show = (fraction: number): void =>
      report(
        getText(undefined, 'DATA_DICTIONARY___PUBLISHING', { count: records.length }),
        (done + fraction * portion.length) / records.length,
      );
    show(0);
    await client.importRecords(
      portion.map((write) => write()),
      show,
    );
  }

  report(getText(undefined, 'DATA_DICTIONARY___FINDING_ASSETS'));
  const found = new Map((await findAssets(client, domain)).map(({ name, id }) => [name, id]));
  await deleteSurplusPairs(client, { domain, complexRelations, found });
  const assetIds = assets.map(({ id, name }) => [id, found.get(name)] as const).filter(([, assetId]) => assetId);
  return { published: { domainId: domain, assetIds: Object.fromEntries(assetIds) as Record<string, string> } };
};

/** A key that has fewer fields than before would keep the pairs that it has lost. */
const deleteSurplusPairs = async (
  client: DictionaryClient,
  {
    domain,
    complexRelations,
    found,
  }: Pick<Publication, 'complexRelations'> & { readonly domain: string; readonly found: ReadonlyMap<string, string> },
): Promise<void> => {
  const pairs = complexRelations.filter(({ kind }) => kind !== 'graphConnection');
  if (pairs.length === 0) return;

  // The last pair of a relationship has the highest number.
  const counts = new Map(pairs.map(({ legs, attribute }) => [found.get(legs.relationship), Number(attribute)]));
  for (const row of await client.exportRows('complexRelations', domain)) {
    const { legs, attribute } = readComplexRelation(row) ?? {};
    const count = legs && counts.get(legs.relationship);
    if (count !== undefined && Number(attribute) > count)
      await client.remove(resources.complexRelation(String(row['id'])));
  }
};

/** So many at a time that the server hasn't to hold a whole model, and the person sees it go on. */
const portionSize = 5000;

interface KnownAsset {
  readonly id: string;
  readonly name: string;
  /** Of what it was published from, if it was. */
  readonly objectId: string | undefined;
  readonly modelId: string | undefined;
}

const findAssets = async (client: DictionaryClient, domain: string): Promise<readonly KnownAsset[]> =>
  (await client.exportRows('names', domain)).map((row) => {
    const telling = readAttributes(row);
    return {
      id: String(row['id']),
      name: String(row['fullName']),
      objectId: telling[tellingAttributes.id],
      modelId: telling[tellingAttributes.model],
    };
  });

/** A name that another asset has already isn't taken from it: then that one becomes the object's. */
const compareAssets = (
  assets: readonly AssetRecord[],
  known: readonly KnownAsset[],
  { modelId, isWhole }: Pick<Publication, 'modelId' | 'isWhole'>,
) => {
  const names = new Set(known.map(({ name }) => name));
  const published = new Set(assets.map(({ name }) => name));
  const own = known.filter((asset) => asset.modelId === modelId && !published.has(asset.name));
  const byObject = new Map(own.map((asset) => [asset.objectId, asset]));
  const renamed = assets.flatMap(({ id, name }) => {
    const asset = names.has(name) ? undefined : byObject.get(id);
    return asset ? [{ id: asset.id, name }] : [];
  });
  const kept = new Set(renamed.map(({ id }) => id));
  return { renamed, removed: isWhole ? own.filter(({ id }) => !kept.has(id)) : [] };
};
