import type { Attributes } from '../../formats/dataDictionary/assets.ts';
import {
  type AssetKind,
  assetTypes,
  type AttributeType,
  complexRelationTypes,
  type ComplexRelationType,
  type Leg,
  levelOfKind,
  type RelationKind,
  type RelationType,
  relationTypes,
} from '../../formats/dataDictionary/operatingModel.ts';
import { listOrEmpty, listRows, recordOrEmpty } from '../../model/objects.ts';
import type { DictionaryClient } from './client.ts';
import { resources, type TypeIds } from './resources.ts';

type Row = Readonly<Record<string, unknown>>;

/**
 * The types that a model needs in the dictionary. Without leave to create those that it lacks, they are named in a
 * failure of the code "missingTypes": the dictionary is shared by a whole company.
 */
export const ensureTypes = async (
  client: DictionaryClient,
  attributes: Attributes,
  mayCreate: boolean,
): Promise<TypeIds> => {
  const missing: string[] = [];
  const types: Types = {
    client,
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
  if (missing.length === 0 || mayCreate) await assign(types, { attributes, assets, attributeIds, relations });
  if (missing.length === 0 || mayCreate) return { relations, legs };

  throw Object.assign(new Error(`The dictionary lacks types that a model needs.\n${missing.join('\n')}`), {
    code: 'missingTypes',
  });
};

interface Types {
  readonly client: DictionaryClient;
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

const takeAssetTypes = async ({ client, take }: Types): Promise<AssetIds> => {
  const known = await loadByName(client, resources.assetTypes);
  const ids = new Map<AssetKind, unknown>();
  for (const [kind, name] of Object.entries(assetTypes) as [AssetKind, string][])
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

const takeRelationTypes = async ({ client, take }: Types, assets: AssetIds): Promise<TypeIds['relations']> => {
  const all = await client.loadItems(resources.relationTypes);
  const getId = (row: Row, end: 'source' | 'target'): unknown => recordOrEmpty(row[`${end}Type`])['id'];
  const ids: Partial<Record<RelationKind, string>> = {};
  for (const [kind, { source, role, target, coRole }] of Object.entries(relationTypes) as [
    RelationKind,
    RelationType,
  ][]) {
    const [sourceTypeId, targetTypeId] = [assets.get(source), assets.get(target)];
    const known = all.find(
      (each) =>
        each['role'] === role && getId(each, 'source') === sourceTypeId && getId(each, 'target') === targetTypeId,
    );
    const name = `${assetTypes[source]} ${role} ${assetTypes[target]}`;
    const create = { sourceTypeId, role, targetTypeId, coRole };
    ids[kind] = String((await take(resources.relationTypes, { known, name, create }))['id']);
  }
  return ids as TypeIds['relations'];
};

const takeComplexRelationTypes = async (
  { client, take }: Types,
  assets: AssetIds,
  attributeIds: AttributeIds,
): Promise<TypeIds['legs']> => {
  const known = await loadByName(client, resources.complexRelationTypes);
  const ids: Record<string, Readonly<Record<Leg, string>>> = {};
  for (const { name, legs, attribute } of Object.values(complexRelationTypes) as ComplexRelationType[]) {
    const legTypes = Object.values(legs).map(([kind, role]) => ({
      assetTypeId: assets.get(kind),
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
    const known = new Set(assigned.get(assetTypeId)?.flatMap((row) => listOrEmpty(row['attributeTypeIds'])));
    const attributeTypeIds = attributes[levelOfKind[kind]].map(({ name }) => attributeIds.get(name));
    if (attributeTypeIds.every((id) => known.has(id))) continue;

    const relationTypeIds = (Object.keys(relationTypes) as RelationKind[])
      .filter((each) => relationTypes[each].source === kind || relationTypes[each].target === kind)
      .map((each) => relations[each]);
    await client.create(resources.assignments, { assetTypeId, attributeTypeIds, relationTypeIds });
  }
};
