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
  /** By their ids in the model, the assets of what it has taken from polyglot models. */
  readonly origins: ReadonlyMap<Id, string>;
  /** What the dictionary won't know, and why: a sentence each. */
  readonly warnings: readonly string[];
}

/**
 * The publication with only the lineage that the dictionary can hold. One that makes no sense without it fails with the
 * code "noStewardship" where that feature is missing.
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
    return { publication: { ...keepMappings(publication, () => false), hasAllSources: false }, origins, warnings };
  }

  const warnings: string[] = [];
  const attributes = sources.length > 0 ? await client.loadItems(resources.attributeTypes) : [];
  const ids = new Map(attributes.map((row) => [String(row['name']), getId(row) ?? '']));
  for (const source of sources) {
    // Without that attribute, no model was ever published.
    const found = ids.has(tellingAttributes.model) ? await findOrigins(client, source, { ids, domain }) : [];
    for (const [id, assetId] of found) origins.set(id, assetId);
    if (found.length === 0) warnings.push(getText('DATA_DICTIONARY___SOURCE_NOT_PUBLISHED', { name: source.name }));
  }
  const isThere = (source: AssetReference): boolean =>
    typeof source === 'string' || !('originId' in source) || origins.has(source.originId);
  // One without assets may only be hidden from this user.
  const hasAllSources = publication.hasAllSources && warnings.length === 0;
  return { publication: { ...keepMappings(publication, isThere), hasAllSources }, origins, warnings };
};

/** Columns whose source isn't there have none, and a specification that is left without columns goes too. */
const keepMappings = (publication: Publication, isThere: (source: AssetReference) => boolean): Publication => {
  const complexRelations = publication.complexRelations.filter(
    ({ kind, legs }) => kind !== 'mapping' || isThere(legs.parent),
  );
  const used = new Set(complexRelations.flatMap(({ kind, legs }) => (kind === 'mapping' ? legs.relationship : [])));
  const assets = publication.assets.filter(({ kind, name }) => kind !== 'mapping' || used.has(name));
  return { ...publication, assets, complexRelations };
};

/** A model may have been published to several domains. That which its file names comes last, and counts. */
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
