import { getText } from '../../config/texts/getText.ts';
import type { AssetReference, PolyglotSource, Publication } from '../../formats/dataDictionary/assets.ts';
import { isLineage, tellingAttributes } from '../../formats/dataDictionary/operatingModel.ts';
import { mapColumnId } from '../../formats/dataDictionary/shownColumns.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import type { DictionaryClient } from './client.ts';
import { getId, resources } from './resources.ts';
import { hasStewardship } from './types.ts';
import { type AttributeIds, readAttributes, readDomainId, viewModel } from './views.ts';

export interface Fitted {
  readonly publication: Publication;
  /** The assets of objects that the model has from polyglot models, by their ids in the model. */
  readonly origins: ReadonlyMap<Id, string>;
  /** A sentence for each source that the dictionary won't have, with the reason. */
  readonly warnings: readonly string[];
}

/**
 * Leaves out lineage that the dictionary can't store. If a publication depends on it and the feature is missing, this
 * fails with the code "noStewardship".
 */
export const fitLineage = async (
  client: DictionaryClient,
  publication: Publication,
  domain: string,
): Promise<Fitted> => {
  const { needsStewardship, sources, assets } = publication;
  const origins = new Map<Id, string>();
  if (!needsStewardship && !assets.some(({ kind }) => isLineage(kind))) return { publication, origins, warnings: [] };

  if (!(await hasStewardship(client))) {
    if (needsStewardship)
      throw Object.assign(new Error(getText('DATA_DICTIONARY___NO_STEWARDSHIP')), {
        code: 'noStewardship',
      });
    const warnings = [getText('DATA_DICTIONARY___VIEWS_WITHOUT_SOURCES')];
    return {
      publication: { ...removeLostMappings(publication, () => false), hasAllSources: false },
      origins,
      warnings,
    };
  }

  const warnings: string[] = [];
  const attributes = sources.length > 0 ? await client.loadItems(resources.attributeTypes) : [];
  const ids = new Map(attributes.map((row) => [String(row['name']), getId(row) ?? '']));
  for (const source of sources) {
    // Without that attribute, no model has ever been published.
    const found = ids.has(tellingAttributes.model) ? await findOrigins(client, source, { ids, domain }) : [];
    for (const [id, assetId] of found) origins.set(id, assetId);
    if (found.length === 0) warnings.push(getText('DATA_DICTIONARY___SOURCE_NOT_PUBLISHED', { name: source.name }));
  }
  const isThere = (source: AssetReference): boolean =>
    typeof source === 'string' || !('originId' in source) || origins.has(source.originId);
  // If a model has no assets, they may also be hidden from this user.
  const hasAllSources = publication.hasAllSources && warnings.length === 0;
  return { publication: { ...removeLostMappings(publication, isThere), hasAllSources }, origins, warnings };
};

/** Removes mappings whose source isn't in the dictionary, and specifications without any mapping. */
const removeLostMappings = (publication: Publication, isThere: (source: AssetReference) => boolean): Publication => {
  const complexRelations = publication.complexRelations.filter(
    ({ kind, legs }) => kind !== 'mapping' || isThere(legs.parent),
  );
  const used = new Set(complexRelations.flatMap(({ kind, legs }) => (kind === 'mapping' ? legs.relationship : [])));
  const assets = publication.assets.filter(({ kind, name }) => kind !== 'mapping' || used.has(name));
  return { ...publication, assets, complexRelations };
};

/**
 * Finds the assets of polyglot models. A model may have been published to several domains. The one that its file names
 * comes last, and counts.
 */
const findOrigins = async (
  client: DictionaryClient,
  { name, modelId, linkId, domainId }: PolyglotSource,
  own: { readonly ids: AttributeIds; readonly domain: string },
): Promise<readonly (readonly [Id, string])[]> => {
  const found = (await client.exportAssets(viewModel(modelId, own.ids))).map((row) => {
    const { [tellingAttributes.id]: id, [tellingAttributes.removed]: isRemoved } = readAttributes(row);
    return {
      id: isRemoved?.toLowerCase() === 'true' ? undefined : id,
      assetId: String(row['id']),
      domain: readDomainId(row),
    };
  });
  if (found.some(({ id, domain }) => id && domain === own.domain))
    throw new Error(getText('DATA_DICTIONARY___SOURCE_IN_DOMAIN', { name }));

  const isLast = ({ domain }: (typeof found)[number]): number => Number(domain === domainId);
  return found
    .toSorted((left, right) => isLast(left) - isLast(right))
    .flatMap(({ id, assetId }) =>
      id ? [[id, assetId] as const, [mapColumnId(id, (each) => getAssociatedId(each, linkId)), assetId] as const] : [],
    );
};
