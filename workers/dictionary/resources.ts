import type { AssetRecord, ComplexRelationRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import {
  descriptionAttribute,
  tellingAttributes,
  type AssetKind,
  assetTypes,
  complexRelationTypes,
  type Leg,
  type RelationKind,
  relationTypes,
} from '../../formats/dataDictionary/operatingModel.ts';
import type { Id } from '../../model/ids.ts';
import type { AssetChange } from './matchAssets.ts';

/**
 * What the dictionary's server is asked, and in which words. Nothing else here knows them, and no real server has
 * confirmed them: a wrong one is mended in this file.
 */
export const resources = {
  login: 'rest/2.0/auth/sessions',
  logout: 'rest/2.0/auth/sessions/current',
  communities: 'rest/2.0/communities',
  domains: 'rest/2.0/domains',
  domainTypes: 'rest/2.0/domainTypes',
  assetTypes: 'rest/2.0/assetTypes',
  attributeTypes: 'rest/2.0/attributeTypes',
  relationTypes: 'rest/2.0/relationTypes',
  complexRelationTypes: 'rest/2.0/complexRelationTypes',
  assignments: 'rest/2.0/assignments',
  exportJobs: 'rest/2.0/outputModule/export/json-job',
  importJobs: 'rest/2.0/import/json-job',
  complexRelation: (id: string) => `rest/2.0/complexRelations/${encodeURIComponent(id)}`,
  job: (id: string) => `rest/2.0/jobs/${encodeURIComponent(id)}`,
  file: (id: string) => `rest/2.0/files/${encodeURIComponent(id)}`,
} as const;

/** The header that proves a request to come from whoever has logged in. */
export const csrfHeader = 'x-csrf-token';

/** Fields of the form with which a file is imported: relations that a record names replace those of their type. */
export const importSettings = { relationsAction: 'REPLACE', sendNotification: 'false' } as const;

const namesOfTelling = JSON.stringify([...Object.values(tellingAttributes), descriptionAttribute]);
const telling = `attributes(where: { type: { name: { in: ${namesOfTelling} } } }) { type { name } value }`;

/** Each gives rows for one domain, as `readExports.ts` takes them. */
export const exportQueries = {
  assets: (domain: string) =>
    `query { assets(where: { domain: { id: { eq: ${JSON.stringify(domain)} } } }, limit: -1) { id fullName displayName type { name } attributes { type { name } value } } }`,
  /** Only what tells which object of which model an asset is, and its description. */
  names: (domain: string) =>
    `query { assets(where: { domain: { id: { eq: ${JSON.stringify(domain)} } } }, limit: -1) { id fullName ${telling} } }`,
  /** The same of all domains, for a model's id. */
  ofModel: (modelId: string) =>
    `query { assets(where: { stringAttributes: { any: { type: { name: { eq: ${JSON.stringify(tellingAttributes.model)} } }, stringValue: { eq: ${JSON.stringify(modelId)} } } } }, limit: -1) { id fullName domain { id } ${telling} } }`,
  relations: (domain: string) =>
    `query { relations(where: { source: { domain: { id: { eq: ${JSON.stringify(domain)} } } } }, limit: -1) { type { id } source { id } target { id } } }`,
  complexRelations: (domain: string) =>
    `query { complexRelations(where: { legs: { asset: { domain: { id: { eq: ${JSON.stringify(domain)} } } } } }, limit: -1) { id type { name } legs { role asset { id } } attributes { type { name } value } } }`,
} as const;

/** The ids that the dictionary has given to types, and the domains that a model is published to. */
export interface TypeIds {
  readonly relations: Readonly<Partial<Record<RelationKind, string>>>;
  /** By the names of their types. */
  readonly legs: Readonly<Record<string, Readonly<Record<Leg, string>>>>;
  readonly domains: {
    readonly own: string;
    /** For mapping specifications. */
    readonly mapping: string | undefined;
  };
}

export const getDomainOf = (kind: AssetKind, { domains }: TypeIds): string =>
  (kind === 'mapping' ? domains.mapping : undefined) ?? domains.own;

interface Lineage extends Pick<Publication, 'hasAllSources'> {
  /** By their ids in the model, the assets of what it has taken from polyglot models. */
  readonly origins: ReadonlyMap<Id, string>;
}

/** Lines of the file that the dictionary imports. An asset is found by its name in the domain, or created. */
export const toImportRecord = (asset: AssetRecord, ids: TypeIds, { origins, hasAllSources }: Lineage): object => {
  const domain = { id: getDomainOf(asset.kind, ids) };
  const identify = (name: string) => ({ name, domain });
  const { kind, parts, whole, originId } = asset;
  const origin = origins.get(originId ?? '');
  const relations = [
    ...Object.entries(parts).map(([each, names]) => ({ kind: each as RelationKind, names, areParts: true })),
    ...(whole ? [{ kind: whole.relation, names: whole.name ? [whole.name] : [], areParts: false }] : []),
  ];
  const lineage = kind === 'container' ? ids.relations.containerLineage : undefined;
  return {
    resourceType: 'Asset',
    identifier: identify(asset.name),
    displayName: asset.displayName,
    type: { name: assetTypes[kind] },
    attributes: Object.fromEntries(
      Object.entries(asset.attributes).map(([name, texts]) => [name, texts.map((value) => ({ value }))]),
    ),
    relations: {
      ...Object.fromEntries(
        relations.map(({ kind: each, names, areParts }) => {
          const isWholeAtSource = relationTypes[each].whole === 'source';
          return [`${ids.relations[each]}:${isWholeAtSource === areParts ? 'TARGET' : 'SOURCE'}`, names.map(identify)];
        }),
      ),
      ...(lineage && (origin || hasAllSources) && { [`${lineage}:SOURCE`]: origin ? [{ id: origin }] : [] }),
    },
  };
};

export const toChangeRecord = ({ id, name, isRemoved }: AssetChange): object => ({
  resourceType: 'Asset',
  identifier: { id },
  ...(name && { name }),
  ...(isRemoved && { attributes: { [tellingAttributes.removed]: [{ value: 'true' }] } }),
});

/** One whose assets are known. */
export interface PlacedRelation extends Omit<ComplexRelationRecord, 'legs'> {
  /** Their ids. */
  readonly legs: Readonly<Record<Leg, string>>;
}

/** One with the same `externalId` takes the place of that which was there. */
export const toComplexImportRecord = ({ kind, externalId, legs, attribute }: PlacedRelation, ids: TypeIds): object => {
  const type = complexRelationTypes[kind];
  return {
    resourceType: 'Complex Relation',
    complexRelationType: { name: type.name },
    identifier: {
      externalSystemId: 'QUORVELAN',
      // The same model in another domain has relations of its own.
      externalEntityId: `${ids.domains.own}:${externalId}`,
    },
    attributes: { [type.attribute]: [{ value: attribute }] },
    relations: Object.fromEntries(
      Object.entries(legs).map(([leg, id]) => [`${ids.legs[type.name]?.[leg as Leg]}:TARGET`, [{ id }]]),
    ),
  };
};
