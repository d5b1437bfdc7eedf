import type { Attributes } from '../../formats/dataDictionary/assets.ts';
import {
  type AssetKind,
  assetTypes,
  type AttributeType,
  type ComplexRelationKind,
  complexRelationTypes,
  type ComplexRelationType,
  getMappingDomainName,
  isLineage,
  type Leg,
  levelOfKind,
  type RelationKind,
  type RelationType,
  relationTypes,
  stewardship,
} from '../../formats/dataDictionary/operatingModel.ts';
import { listOrEmpty, listRows, recordOrEmpty, textOf } from '../../model/objects.ts';
import type { DictionaryClient } from './client.ts';
import type { Domain } from './domains.ts';
import { resources, type TypeIds } from './resources.ts';

type Row = Readonly<Record<string, unknown>>;

export interface WantedTypes {
  readonly attributes: Attributes;
  /** That which a model is published to. */
  readonly domain: Domain;
  readonly withLineage: boolean;
  readonly mayCreate: boolean;
}

/**
 * The types that a model needs in the dictionary. Without leave to create those that it lacks, they are named in a
 * failure of the code "missingTypes": the dictionary is shared by a whole company.
 */
export const ensureTypes = async (client: DictionaryClient, wanted: WantedTypes): Promise<TypeIds> => {
  const { attributes, domain, withLineage, mayCreate } = wanted;
  const missing: string[] = [];
  const types: Types = {
    client,
    isWanted: (kind) => withLineage || !isLineage(kind),
    take: async (resource, { known, name, create }) => {
      if (known) return known;
      missing.push(name);
      return mayCreate ? client.create(resource, create) : {};
    },
  };

  const assets = await takeAssetTypes(types);
  const attributeIds = await takeAttributeTypes(types, attributes);
  const relations = await takeRelationTypes(types, assets);
  const legs = await takeComplexRelationTypes(types, assets, attributeIds);
  const mappingDomain = await takeMappingDomain(types, domain);
  if (missing.length === 0 || mayCreate) {
    await assign(types, { attributes, assets, attributeIds, relations });
    return { relations, legs, domains: { own: domain.id, mapping: mappingDomain } };
  }
  throw Object.assign(new Error(`The dictionary lacks types that a model needs.\n${missing.join('\n')}`), {
    code: 'missingTypes',
  });
};

/** Whether the dictionary can hold where data comes from. */
export const hasStewardship = async (client: DictionaryClient): Promise<boolean> =>
  (await loadByName(client, resources.assetTypes)).has(stewardship.assetType) &&
  (await loadByName(client, resources.domainTypes)).has(stewardship.domainType);

interface Types {
  readonly client: DictionaryClient;
  readonly isWanted: (kind: AssetKind | RelationKind | ComplexRelationKind) => boolean;
  /** The type as the dictionary has it. */
  readonly take: (resource: string, wanted: WantedType) => Promise<Row>;
}

interface WantedType {
  readonly known: Row | undefined;
  readonly name: string;
  readonly create: object;
}

type AssetIds = ReadonlyMap<AssetKind, unknown>;
type AttributeIds = ReadonlyMap<string, unknown>;

const loadByName = async (client: DictionaryClient, resource: string): Promise<ReadonlyMap<unknown, Row>> =>
  new Map((await client.loadItems(resource)).map((row) => [row['name'], row]));

const takeAssetTypes = async ({ client, isWanted, take }: Types): Promise<AssetIds> => {
  const known = await loadByName(client, resources.assetTypes);
  const ids = new Map<AssetKind, unknown>();
  for (const [kind, name] of (Object.entries(assetTypes) as [AssetKind, string][]).filter(([each]) => isWanted(each)))
    ids.set(kind, (await take(resources.assetTypes, { known: known.get(name), name, create: { name } }))['id']);
  return ids;
};

const takeAttributeTypes = async ({ client, take }: Types, attributes: Attributes): Promise<AttributeIds> => {
  const known = await loadByName(client, resources.attributeTypes);
  const wanted: readonly AttributeType[] = [
    ...Object.values(attributes).flat(),
    ...Object.values(complexRelationTypes).map(({ attribute }) => ({ name: attribute, kind: 'STRING' as const })),
  ];
  const ids = new Map<string, unknown>();
  for (const { name, kind, allowedValues } of wanted) {
    if (ids.has(name)) continue;
    const create = { name, kind, allowedValues };
    ids.set(name, (await take(resources.attributeTypes, { known: known.get(name), name, create }))['id']);
  }
  return ids;
};

const takeRelationTypes = async (
  { client, isWanted, take }: Types,
  assets: AssetIds,
): Promise<TypeIds['relations']> => {
  const all = await client.loadItems(resources.relationTypes);
  const getId = (row: Row, end: 'source' | 'target'): unknown => recordOrEmpty(row[`${end}Type`])['id'];
  const ids: Partial<Record<RelationKind, string>> = {};
  for (const [kind, { source, role, target, coRole }] of Object.entries(relationTypes) as [
    RelationKind,
    RelationType,
  ][]) {
    if (!isWanted(kind)) continue;
    const [sourceTypeId, targetTypeId] = [assets.get(source), assets.get(target)];
    const known = all.find(
      (each) =>
        each['role'] === role && getId(each, 'source') === sourceTypeId && getId(each, 'target') === targetTypeId,
    );
    const name = `${assetTypes[source]} ${role} ${assetTypes[target]}`;
    const create = { sourceTypeId, role, targetTypeId, coRole };
    ids[kind] = String((await take(resources.relationTypes, { known, name, create }))['id']);
  }
  return ids;
};

const takeComplexRelationTypes = async (
  { client, isWanted, take }: Types,
  assets: AssetIds,
  attributeIds: AttributeIds,
): Promise<TypeIds['legs']> => {
  const known = await loadByName(client, resources.complexRelationTypes);
  const ids: Record<string, Readonly<Record<Leg, string>>> = {};
  for (const [kind, { name, legs, attribute }] of Object.entries(complexRelationTypes) as [
    ComplexRelationKind,
    ComplexRelationType,
  ][]) {
    if (!isWanted(kind)) continue;
    const legTypes = Object.values(legs).map(([assetKind, role]) => ({
      assetTypeId: assets.get(assetKind),
      role,
      min: 1,
      max: 1,
    }));
    const create = { name, legTypes, attributeTypes: [{ id: attributeIds.get(attribute) }] };
    const type = await take(resources.complexRelationTypes, { known: known.get(name), name, create });
    const byRole = new Map(listRows(type['legTypes']).map(({ role, id }) => [role, String(id)]));
    const entries = Object.entries(legs).map(([leg, [, role]]) => [leg, byRole.get(role) ?? '']);
    ids[name] = Object.fromEntries(entries) as Record<Leg, string>;
  }
  return ids;
};

/** Beside the domain that the mappings are about. One that is there is found even when the model has no mappings any more. */
const takeMappingDomain = async (
  { client, isWanted, take }: Types,
  { name: about, communityId }: Domain,
): Promise<string | undefined> => {
  const name = getMappingDomainName(about);
  const known = (await client.loadItems(resources.domains)).find(
    (row) => row['name'] === name && recordOrEmpty(row['community'])['id'] === communityId,
  );
  if (!known && !isWanted('mapping')) return undefined;
  const typeId = known ? '' : (await loadByName(client, resources.domainTypes)).get(stewardship.domainType)?.['id'];
  return textOf((await take(resources.domains, { known, name, create: { name, communityId, typeId } }))['id']);
};

interface Assigning {
  readonly attributes: Attributes;
  readonly assets: AssetIds;
  readonly attributeIds: AttributeIds;
  readonly relations: TypeIds['relations'];
}

/** An asset takes only attributes that are assigned to its type. An earlier run may have ended before it came to that. */
const assign = async ({ client }: Types, { attributes, assets, attributeIds, relations }: Assigning): Promise<void> => {
  const assigned = Map.groupBy(await client.loadItems(resources.assignments), ({ assetTypeId }) => assetTypeId);
  for (const [kind, assetTypeId] of assets) {
    const attributeTypeIds = attributes[levelOfKind[kind]].map(({ name }) => attributeIds.get(name));
    const relationTypeIds = (Object.keys(relationTypes) as RelationKind[])
      .filter((each) => relationTypes[each].source === kind || relationTypes[each].target === kind)
      .flatMap((each) => relations[each] ?? []);
    const known = new Set(
      assigned
        .get(assetTypeId)
        ?.flatMap((row) => [...listOrEmpty(row['attributeTypeIds']), ...listOrEmpty(row['relationTypeIds'])]),
    );
    if ([...attributeTypeIds, ...relationTypeIds].every((id) => known.has(id))) continue;
    await client.create(resources.assignments, { assetTypeId, attributeTypeIds, relationTypeIds });
  }
};
