/*
 * Publishes a script in two phases. The first prepares: it fits the lineage, ensures the types,
 * matches the assets that are already there and completes those to be sent. The second, `send`,
 * imports in a fixed order, because later records find assets by what the earlier ones have left
 * behind. Between its imports it looks the assets up again, so that complex relations and the
 * result can use the ids of new ones.
 */
import { getText } from '../../config/texts/getText.ts';
import type { AssetRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import type { ApplyRequest, ApplyResult } from '../../formats/databases/service.ts';
import { getMessage } from '../databases/serviceFailures.ts';
import type { DictionaryClient } from './client.ts';
import type { Domain } from './domains.ts';
import { clearDescriptions } from './clearDescriptions.ts';
import { fitLineage } from './fitLineage.ts';
import { createImport } from './importRecords.ts';
import { compareRelations, placeRelations } from './joinAssets.ts';
import { createFinder, findAssets } from './knownAssets.ts';
import { matchAssets } from './matchAssets.ts';
import { addDefinitionsOfOthers, checkAssetsAreFree } from './otherModels.ts';
import { getDomainOf, resources, toChangeRecord, toComplexImportRecord, toImportRecord } from './resources.ts';
import { ensureTypes } from './types.ts';

/**
 * A permission that isn't given counts as refused, as `publish` sets both to false by default.
 */
interface Publishing extends Pick<ApplyRequest, 'script' | 'mayCreateTypes' | 'mayReplaceAssets'> {
  readonly domain: Domain;
}

/**
 * Publishes assets to a domain. If an object was renamed, so is its asset, with everything that people have added to
 * it. If an object was deleted, its asset stays, since others may use it, but gets a mark, so that it isn't read into
 * models any more.
 */
export const publish = async (
  client: DictionaryClient,
  { script, domain, mayCreateTypes: mayCreate = false, mayReplaceAssets = false }: Publishing,
  report: (message: string, fraction?: number) => void,
): Promise<ApplyResult> => {
  report(getText('DATA_DICTIONARY___CHECKING_TYPES'));
  const { publication: fitted, origins, warnings } = await fitLineage(client, readScript(script), domain.id);
  const { attributes, modelId, isWhole, hasAllSources } = fitted;
  // Types for lineage are asked for only if there is a mapping or an origin, so other models don't
  // fail for lack of them.
  const withLineage = fitted.assets.some(({ kind }) => kind === 'mapping') || origins.size > 0;
  const { ids, warnings: ofTypes } = await ensureTypes(client, { attributes, domain, withLineage, mayCreate });

  report(getText('DATA_DICTIONARY___FINDING_ASSETS'));
  const known = await findAssets(client, ids);
  if (!mayReplaceAssets) checkAssetsAreFree({ ...fitted, known, ids });
  const publishedIds = new Set(fitted.assets.map(({ id }) => id));
  // Each domain is matched on its own. The one for mappings counts as whole only with
  // `hasAllSources`; otherwise it gets no published ids either. If it doesn't exist, its id is
  // undefined and no asset of the script falls to it, since `getDomainOf` then gives the model's
  // own domain.
  const matched = Object.values(ids.domains).map((each) =>
    matchAssets(
      fitted.assets.filter(({ kind }) => getDomainOf(kind, ids) === each),
      known.filter((asset) => asset.domain === each),
      each === ids.domains.own || hasAllSources
        ? { modelId, isWhole, publishedIds }
        : { modelId, isWhole: false, publishedIds: new Set() },
    ),
  );
  const changes = matched.flatMap((each) => each.changes);
  const aside = matched.flatMap((each) => each.aside);
  const renamed = [...aside, ...changes];
  const described = await clearDescriptions(client, { ...fitted, known, renamed, domain: domain.id });
  const assets = await addDefinitionsOfOthers(client, { assets: described, modelId, known, ids });
  const publication = { ...fitted, assets };
  const { importAll, describeProgress } = createImport(client, publication, report);
  const send = async (): Promise<Readonly<Record<string, string>>> => {
    await importAll(aside, toChangeRecord);
    await importAll(changes, toChangeRecord);
    // These records find assets by name, so the changes by id must come before: if "Client" were
    // sent ahead of the renaming of "Customer", it would be created as a second asset.
    await importAll(assets, (asset) => toImportRecord(asset, ids, { origins, hasAllSources }));

    report(getText('DATA_DICTIONARY___FINDING_ASSETS'));
    const finder = createFinder(await findAssets(client, ids), { ids, modelId, origins });
    const relations = placeRelations(publication.complexRelations, finder);
    const removedIds = changes.flatMap(({ id, isRemoved }) => (isRemoved ? id : []));
    const joining = { ids, assets, relations, removedIds, finder, hasAllSources };
    const { missing, surplusIds } = await compareRelations(client, joining);
    // These are removed first: otherwise one that gets the external id of another would be removed with it.
    for (const id of surplusIds) await client.remove(resources.complexRelation(id));
    await importAll(missing, (relation) => toComplexImportRecord(relation, ids));

    // Mappings, and assets that the finder doesn't know, are left out, so there may be fewer ids
    // than assets in the script.
    const published = assets.flatMap((asset) => {
      const assetId = asset.kind === 'mapping' ? undefined : finder.findPublished(asset);
      return assetId ? [[asset.id, assetId] as const] : [];
    });
    return Object.fromEntries(published);
  };
  // Only failures of `send` get the progress added. Earlier ones pass unchanged, so the code
  // "missingTypes" stays on the error itself.
  const assetIds = await send().catch((error: unknown) => {
    throw new Error(`${getMessage(error)}\n${describeProgress()}`, { cause: error });
  });
  return {
    published: { domainId: domain.id, assetIds },
    warnings: [...publication.warnings, ...warnings, ...ofTypes],
  };
};

/** Reads a script: one line for each asset, behind one for everything else. */
const readScript = (script: string): Publication => {
  // Each line must be JSON: an empty script or a trailing line break makes `JSON.parse` throw.
  // Three lines give two assets.
  const [first = '', ...lines] = script.split('\n');
  const assets = lines.map((line) => JSON.parse(line) as AssetRecord);
  return { ...(JSON.parse(first) as Omit<Publication, 'assets'>), assets };
};
