import type { AssetRecord, ComplexRelationRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import {
  type AssetKind,
  assetTypes,
  type ComplexRelationKind,
  complexRelationTypes,
  type Leg,
  type RelationKind,
  relationTypes,
  tellingAttributes,
} from '../../formats/dataDictionary/operatingModel.ts';
import type { Id } from '../../model/ids.ts';
import { recordOrEmpty, textOf } from '../../model/objects.ts';
import type { AssetChange } from './matchAssets.ts';
import type { AttributeIds, RelationIds } from './views.ts';

/**
 * The requests to the dictionary's server. Together with the views of `views.ts`, they follow the vendor's
 * documentation; not all of them have been tried on a real server.
 */
export const resources = {
  login: 'rest/2.0/auth/sessions',
  session: 'rest/2.0/auth/sessions/current',
  communities: 'rest/2.0/communities',
  domains: 'rest/2.0/domains',
  domainTypes: 'rest/2.0/domainTypes',
  assetTypes: 'rest/2.0/assetTypes',
  attributeTypes: 'rest/2.0/attributeTypes',
  relationTypes: 'rest/2.0/relationTypes',
  complexRelationTypes: 'rest/2.0/complexRelationTypes',
  statuses: 'rest/2.0/statuses',
  complexRelations: 'rest/2.0/complexRelations',
  assignments: 'rest/2.0/assignments',
  assignment: (id: string) => `rest/2.0/assignments/${encodeURIComponent(id)}`,
  assignmentsOfType: (assetTypeId: string) => `rest/2.0/assignments/assetType/${encodeURIComponent(assetTypeId)}`,
  /** The types that a domain accepts. */
  assetTypesOfDomain: (id: string) => `rest/2.0/assignments/domain/${encodeURIComponent(id)}/assetTypes`,
  exportJobs: 'rest/2.0/outputModule/export/json-job',
  importJobs: 'rest/2.0/import/json-job',
  importErrors: (jobId: string) => `rest/2.0/import/results/${encodeURIComponent(jobId)}/errors`,
  complexRelation: (id: string) => `rest/2.0/complexRelations/${encodeURIComponent(id)}`,
  job: (id: string) => `rest/2.0/jobs/${encodeURIComponent(id)}`,
  file: (id: string) => `rest/2.0/files/${encodeURIComponent(id)}`,
} as const;

/** The header that proves that a request comes from the person who has logged in. */
export const csrfHeader = 'x-csrf-token';

export const fileName = 'model.json';

/** Fields of the form for importing a file: the relations of a record replace those of the same type. */
export const importSettings = { fileName, relationsAction: 'REPLACE', sendNotification: 'false' } as const;

/** The id of an object, or in a reference to one. */
export const getId = (row: unknown): string | undefined => textOf(recordOrEmpty(row)['id']);

/** The ids of the dictionary's types, and of the domains that a model is published to. */
export interface TypeIds {
  /** The names of the types of assets, which an administrator may have changed. */
  readonly assetNames: Readonly<Partial<Record<AssetKind, string>>>;
  readonly attributes: AttributeIds;
  readonly relations: RelationIds;
  readonly complexRelations: Readonly<Partial<Record<ComplexRelationKind, ComplexTypeIds>>>;
  readonly domains: {
    readonly own: string;
    /** The domain for mapping specifications. */
    readonly mapping: string | undefined;
  };
}

export interface ComplexTypeIds {
  readonly id: string;
  /** The ids of the relations at its ends. */
  readonly legs: Readonly<Record<Leg, string>>;
}

export const getDomainOf = (kind: AssetKind, { domains }: TypeIds): string =>
  (kind === 'mapping' ? domains.mapping : undefined) ?? domains.own;

interface Lineage extends Pick<Publication, 'hasAllSources'> {
  /** The assets of objects that the model has from polyglot models, by their ids in the model. */
  readonly origins: ReadonlyMap<Id, string>;
}

/** A line of the file that the dictionary imports. The asset is found by its name in the domain, or created. */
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
    type: { name: ids.assetNames[kind] ?? assetTypes[kind] },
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

/** A relation whose assets are known. */
export interface PlacedRelation extends Omit<ComplexRelationRecord, 'legs'> {
  /** The ids of its assets. */
  readonly legs: Readonly<Record<Leg, string>>;
}

/** The line for a complex relation. It replaces an existing one with the same `externalId`. */
export const toComplexImportRecord = ({ kind, externalId, legs, attribute }: PlacedRelation, ids: TypeIds): object => {
  const type = complexRelationTypes[kind];
  return {
    resourceType: 'Complex Relation',
    complexRelationType: { name: type.name },
    identifier: {
      externalSystemId: 'QUORVELAN',
      // The same model has its own relations in each domain.
      externalEntityId: `${ids.domains.own}:${externalId}`,
    },
    attributes: { [type.attribute]: [{ value: attribute }] },
    relations: Object.fromEntries(
      Object.entries(legs).map(([leg, id]) => [`${ids.complexRelations[kind]?.legs[leg as Leg]}:TARGET`, [{ id }]]),
    ),
  };
};
