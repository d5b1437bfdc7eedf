import type { AssetRecord, ComplexRelationRecord } from '../../formats/dataDictionary/assets.ts';
import {
  tellingAttributes,
  assetTypes,
  complexRelationTypes,
  type Leg,
  type RelationKind,
  relationTypes,
} from '../../formats/dataDictionary/operatingModel.ts';

/**
 * What the dictionary's server is asked, and in which words. Nothing else here knows them, and no real server has
 * confirmed them: a wrong one is mended in this file.
 */
export const resources = {
  login: 'rest/2.0/auth/sessions',
  logout: 'rest/2.0/auth/sessions/current',
  communities: 'rest/2.0/communities',
  domains: 'rest/2.0/domains',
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

/** Each gives rows for one domain, as `readExports.ts` takes them. */
export const exportQueries = {
  assets: (domain: string) =>
    `query { assets(where: { domain: { id: { eq: ${JSON.stringify(domain)} } } }, limit: -1) { id fullName displayName type { name } attributes { type { name } value } } }`,
  /** Only what tells which object of which model an asset is. */
  names: (domain: string) =>
    `query { assets(where: { domain: { id: { eq: ${JSON.stringify(domain)} } } }, limit: -1) { id fullName attributes(where: { type: { name: { in: ${JSON.stringify(Object.values(tellingAttributes))} } } }) { type { name } value } } }`,
  relations: (domain: string) =>
    `query { relations(where: { source: { domain: { id: { eq: ${JSON.stringify(domain)} } } } }, limit: -1) { type { id } source { id } target { id } } }`,
  complexRelations: (domain: string) =>
    `query { complexRelations(where: { legs: { asset: { domain: { id: { eq: ${JSON.stringify(domain)} } } } } }, limit: -1) { id type { name } legs { role asset { id } } attributes { type { name } value } } }`,
} as const;

/** The ids that the dictionary has given to types. */
export interface TypeIds {
  readonly relations: Readonly<Record<RelationKind, string>>;
  /** By the names of their types. */
  readonly legs: Readonly<Record<string, Readonly<Record<Leg, string>>>>;
}

/** Lines of the file that the dictionary imports. An asset is found by its name in the domain, or created. */
export const toImportRecord = (asset: AssetRecord, domain: string, ids: TypeIds): object => {
  const identify = (name: string) => ({ name, domain: { id: domain } });
  const { parts, whole } = asset;
  const relations = [
    ...Object.entries(parts).map(([kind, names]) => ({ kind: kind as RelationKind, names, areParts: true })),
    ...(whole ? [{ kind: whole.relation, names: whole.name ? [whole.name] : [], areParts: false }] : []),
  ];
  return {
    resourceType: 'Asset',
    identifier: identify(asset.name),
    displayName: asset.displayName,
    type: { name: assetTypes[asset.kind] },
    attributes: Object.fromEntries(
      Object.entries(asset.attributes).map(([name, texts]) => [name, texts.map((value) => ({ value }))]),
    ),
    relations: Object.fromEntries(
      relations.map(({ kind, names, areParts }) => {
        const isWholeAtSource = relationTypes[kind].whole === 'source';
        return [`${ids.relations[kind]}:${isWholeAtSource === areParts ? 'TARGET' : 'SOURCE'}`, names.map(identify)];
      }),
    ),
  };
};

/** An asset that is there, under another name or with other attributes. */
export const toChangeRecord = (
  id: string,
  change: { readonly name: string } | { readonly attributes: object },
): object => ({
  resourceType: 'Asset',
  identifier: { id },
  ...change,
});

/** One with the same `externalId` takes the place of that which was there. */
export const toComplexImportRecord = (
  { kind, externalId, legs, attribute }: ComplexRelationRecord,
  domain: string,
  ids: TypeIds,
): object => {
  const type = complexRelationTypes[kind];
  return {
    resourceType: 'Complex Relation',
    complexRelationType: { name: type.name },
    identifier: { externalSystemId: 'QUORVELAN', externalEntityId: externalId },
    attributes: { [type.attribute]: [{ value: attribute }] },
    relations: Object.fromEntries(
      Object.entries(legs).map(([leg, name]) => [
        `${ids.legs[type.name]?.[leg as Leg]}:TARGET`,
        [{ name, domain: { id: domain } }],
      ]),
    ),
  };
};
